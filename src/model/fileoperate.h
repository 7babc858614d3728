#pragma once

#include <QByteArray>
#include <QString>

// Files and folders of the documents folder, beside what platform/files.h offers (reading, removing, sizes).
// Names are relative to the documents folder, and never leave it.
namespace model::KRFileOperate {

// Copies a file to a name that isn't taken.
bool copyFileAtPath(const QString& name, const QString& newName);
bool createFolder(const QString& name);          // false, too, when something is there already
bool ifExistsFileOrFolder(const QString& name);  // whether it is a folder that holds something

// These take full paths.
bool deleteFolderAtPath(const QString& path);                      // all that is in it; the folder stays
bool saveFileAtPath(const QString& path, const QByteArray& data);  // unless something is there already
double folderSizeAtPath(const QString& path);                      // in MiB

// Adds a line to the newest of the small text files in "test". Never pass a secret.
bool appendStringInfo(const QString& text);

}  // namespace model::KRFileOperate
