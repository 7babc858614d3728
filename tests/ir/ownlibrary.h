#pragma once

#include "platform/database.h"
#include "platform/files.h"

#include <gtest/gtest.h>
#include <QTemporaryDir>

// While it lives, the code library is the application's with these changes.
class OwnLibrary {
public:
    explicit OwnLibrary(const QByteArray& changes)
    {
        const auto text = platform::readFile(platform::resource("orlimo.sql")).value_or(QByteArray());
        platform::Database library;
        EXPECT_TRUE(library.open(path()) && library.exec(text + changes + "; pragma journal_mode=delete"))
            << qPrintable(library.error());
        platform::setResourcesFolder(folder_.path());
    }
    ~OwnLibrary() { platform::setResourcesFolder({}); }

    QString path() const { return folder_.filePath("orlimo.db"); }

private:
    QTemporaryDir folder_;
};
