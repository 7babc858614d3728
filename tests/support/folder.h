#pragma once

#include "platform/files.h"

#include <QTemporaryDir>

namespace testing_support
{

// A documents folder of its own for one test, gone with the test.
class OwnDocuments
{
public:
    OwnDocuments() { platform::setDocumentsFolder(folder_.path()); }
    ~OwnDocuments() { platform::setDocumentsFolder({}); }

    QString path(const QString& name) const { return folder_.filePath(name); }

private:
    QTemporaryDir folder_;
};

}  // namespace testing_support

using testing_support::OwnDocuments;
