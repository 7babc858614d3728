#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <optional>

// The documents folder, the resources that come with the application, and safe file operations.
namespace platform {

// Where the application keeps its files, open to their owner alone; made when missing. SMARTHOME_DOCUMENTS
// names another one.
QString documentsFolder();
void setDocumentsFolder(const QString& folder);  // nothing: the usual one again
// Why nothing can be kept there, such as a full disk; nothing when it can.
QString documentsFault();

// The full path of a resource, named relative to the resources folder ("pictures/按钮.png"), with or without
// its extension; nothing when there is none. The folder is "resources" beside the program, or
// SMARTHOME_RESOURCES.
QString resource(const QString& name);
void setResourcesFolder(const QString& folder);  // nothing: the usual one again

// The path of a name from outside in a folder; nothing when the name is empty or would leave the folder: by
// "..", an absolute path, a backslash, a NUL, or a symbolic link.
QString insideFolder(const QString& folder, const QString& name);
// The same in the documents folder, where it also refuses what would touch the preferences, the secrets or
// the database.
QString insideDocuments(const QString& name);
inline constexpr auto preferencesFolder = "Preferences";
inline constexpr auto databaseFolder = "DBFile";

// All operations refuse an empty path: insideFolder() gives one for a name that it refuses.

enum class Access { Usual, OwnerOnly };

// The whole file; nothing when it can't be read.
std::optional<QByteArray> readFile(const QString& path);
// Puts the whole content in place at once. When that fails, on a full disk for instance, the old file stays.
bool writeFile(const QString& path, const QByteArray& content, Access access = Access::Usual,
               QString* error = nullptr);
// Waits until a file, or a folder with all it holds, lies on the disk under its name. Before that, a sudden
// loss of power takes it away or leaves it empty. False when the disk fails.
bool syncToDisk(const QString& path);

// Names of the files (not folders) of a folder, sorted.
QStringList filesIn(const QString& folder);
// Removes a file or a folder with all it holds; true when nothing of it is left.
bool removePath(const QString& path);
// Bytes of a file, or of all files below a folder; 0 when there is none.
qint64 sizeOf(const QString& path);

}  // namespace platform
