#pragma once

#include "model/stmodel.h"
#include "platform/files.h"
#include "platform/preferences.h"

#include <QTemporaryDir>

namespace testing_support {

// A documents folder with preferences and records of its own for one test, gone with the test.
class OwnDocuments {
public:
    OwnDocuments() { moveTo(folder_.path()); }
    ~OwnDocuments() { moveTo({}); }

    QString path(const QString& name) const { return folder_.filePath(name); }

private:
    static void moveTo(const QString& folder)
    {
        platform::setDocumentsFolder(folder);
        platform::preferences().reload();
        model::STDBUtil::closeDB();
    }

    QTemporaryDir folder_;
};

}  // namespace testing_support

using testing_support::OwnDocuments;
