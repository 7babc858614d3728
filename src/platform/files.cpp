#include "platform/files.h"

#include <QCoreApplication>
#include <QDir>
#include <QDirIterator>
#include <QHash>
#include <QMutex>
#include <QSaveFile>
#include <QStandardPaths>
#include <QTemporaryFile>

#include <fcntl.h>
#include <unistd.h>

#include <filesystem>

namespace platform {
namespace {

struct Folders {
    QMutex lock;
    QString documents;
    bool areDocumentsPrivate = false;
    QString resources;
    QHash<QString, QHash<QString, QString>> names;  // by folder of the resources: paths by name
};

Folders& folders()
{
    static auto* folders = new Folders;
    return *folders;
}

QString usualResourcesFolder()
{
    if (const auto named = qEnvironmentVariable("SMARTHOME_RESOURCES"); !named.isEmpty())
        return named;
    if (QCoreApplication::instance()) {
        const QString beside = QCoreApplication::applicationDirPath() + "/resources";
        if (QFileInfo(beside).isDir())
            return beside;
    }
    return QStringLiteral(RESOURCES_FOLDER);
}

// The files of one folder by their names with and without extension; full names come first.
QHash<QString, QString> namesOf(const QString& folder)
{
    QHash<QString, QString> names;
    const auto files = QDir(folder).entryInfoList(QDir::Files, QDir::Name);
    for (const auto& file : files)
        names.insert(file.fileName(), file.filePath());
    for (const auto& file : files) {
        if (const auto name = file.completeBaseName(); !names.contains(name))
            names.insert(name, file.filePath());
    }
    return names;
}

// Waits until one file lies on the disk; of a folder, only the list of its names.
bool syncEntry(const QString& path)
{
    const int entry = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    const bool isSynced = entry >= 0 && (::fsync(entry) == 0 || errno == EINVAL);  // some disks can't
    ::close(entry);
    return isSynced;
}

}  // namespace

QString documentsFolder()
{
    QMutexLocker locked(&folders().lock);
    auto& folder = folders().documents;
    if (folder.isEmpty())
        folder = qEnvironmentVariable("SMARTHOME_DOCUMENTS");
    if (folder.isEmpty())
        folder =
            QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/smarthome/documents";
    if (!QFileInfo::exists(folder))
        folders().areDocumentsPrivate = !QDir().mkpath(folder);
    if (!std::exchange(folders().areDocumentsPrivate, true))  // earlier versions left it open to others
        QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    return folder;
}

void setDocumentsFolder(const QString& folder)
{
    QMutexLocker locked(&folders().lock);
    folders().documents = folder;
    folders().areDocumentsPrivate = false;
}

QString documentsFault()
{
    const auto folder = documentsFolder();
    std::error_code fault;
    std::filesystem::create_directories(folder.toStdString(), fault);  // says why there is none
    QTemporaryFile file(folder + "/XXXXXX");
    constexpr int aBlock = 4096;
    if (!fault && file.open() && file.write(QByteArray(aBlock, 0)) == aBlock && file.flush())
        return {};
    return QStringLiteral("nothing can be kept in %1: %2")
        .arg(folder, fault ? QString::fromStdString(fault.message()) : file.errorString());
}

QString resource(const QString& name)
{
    QMutexLocker locked(&folders().lock);
    if (folders().resources.isEmpty())
        folders().resources = usualResourcesFolder();
    if (name.isEmpty() || name.startsWith('/') || name.split('/').contains(QStringLiteral("..")))
        return {};
    // Pictures are asked for by the hundred, also those that don't exist, so each folder is listed only once.
    const auto cut = name.lastIndexOf('/');
    const QString folder = folders().resources + '/' + name.left(std::max(cut, qsizetype(0)));
    auto known = folders().names.find(folder);
    if (known == folders().names.end())
        known = folders().names.insert(folder, namesOf(folder));
    return known->value(name.mid(cut + 1));
}

void setResourcesFolder(const QString& folder)
{
    QMutexLocker locked(&folders().lock);
    folders().resources = folder;
    folders().names.clear();
}

QString insideFolder(const QString& folder, const QString& name)
{
    if (folder.isEmpty() || name.startsWith('/') || name.contains('\\') || name.contains(QChar(0)))
        return {};
    const auto parts = name.split('/', Qt::SkipEmptyParts);
    if (parts.isEmpty())
        return {};
    const QString root = QFileInfo(folder).canonicalFilePath();
    QString path = QDir::cleanPath(folder);
    for (const auto& part : parts) {
        if (part == QLatin1String("..") || part == QLatin1String("."))
            return {};
        path += '/' + part;
        if (const QFileInfo info(path); info.isSymLink()) {
            const QString target = info.canonicalFilePath();  // nothing for a link that leads nowhere yet
            if (target != root && !target.startsWith(root + '/'))
                return {};
        }
    }
    return path;
}

QString insideDocuments(const QString& name)
{
    const QString first = name.section('/', 0, 0, QString::SectionSkipEmpty);
    for (const auto* own : {preferencesFolder, databaseFolder}) {
        if (first.compare(QLatin1String(own), Qt::CaseInsensitive) == 0)  // as some file systems compare
            return {};
    }
    return insideFolder(documentsFolder(), name);
}

std::optional<QByteArray> readFile(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    auto content = file.readAll();
    if (file.error() != QFileDevice::NoError)
        return {};
    return content;
}

bool writeFile(const QString& path, const QByteArray& content, Access access, QString* error)
{
    QDir().mkpath(QFileInfo(path).path());
    QSaveFile file(path);
    const bool written =
        file.open(QIODevice::WriteOnly) &&
        (access == Access::Usual || file.setPermissions(QFile::ReadOwner | QFile::WriteOwner)) &&
        file.write(content) == content.size() && file.flush() &&  // commit() overlooks what fails here
        file.commit();
    if (!written && error)
        *error = path + ": " + file.errorString();
    return written;
}

bool syncToDisk(const QString& path)
{
    if (path.isEmpty())
        return false;
    constexpr auto kinds = QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot;
    for (QDirIterator below(path, kinds, QDirIterator::Subdirectories); below.hasNext();) {
        if (!syncEntry(below.next()))
            return false;
    }
    // Its name lies in the folder above. New folders above that one go to the disk along with it.
    return syncEntry(path) && syncEntry(QFileInfo(path).path());
}

QStringList filesIn(const QString& folder)
{
    if (folder.isEmpty())  // to QDir, the working directory
        return {};
    return QDir(folder).entryList(QDir::Files | QDir::Hidden, QDir::Name);
}

bool removePath(const QString& path)
{
    const QFileInfo info(path);
    if (path.isEmpty())
        return false;
    if (info.isDir() && !info.isSymLink())
        return QDir(path).removeRecursively();
    return (!info.exists() && !info.isSymLink()) || QFile::remove(path);
}

qint64 sizeOf(const QString& path)
{
    const QFileInfo info(path);
    if (!info.isDir())
        return info.size();
    qint64 size = 0;
    for (QDirIterator files(path, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
         files.hasNext();) {
        files.next();
        size += files.fileInfo().size();
    }
    return size;
}

}  // namespace platform
