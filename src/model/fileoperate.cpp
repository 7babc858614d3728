#include "model/fileoperate.h"

#include "platform/files.h"
#include "platform/log.h"

#include <QDateTime>
#include <QDir>

#include <algorithm>

namespace model {
namespace {

constexpr qint64 fullLog = 1024;
const QString logFilePrefix = QStringLiteral("smarthome");

// The first log that has room, or a new one.
QString locateFile(const QString& folder)
{
    const auto logs = QDir(folder).entryInfoList({logFilePrefix + "_*"}, QDir::Files, QDir::Name);
    const auto found = std::ranges::find_if(logs, [](const QFileInfo& log) { return log.size() < fullLog; });
    if (found != logs.end())
        return found->filePath();
    return folder + '/' + logFilePrefix + '_' + QDateTime::currentDateTime().toString("yyyyMMddHHmmss") +
           ".txt";
}

}  // namespace

bool KRFileOperate::copyFileAtPath(const QString& name, const QString& newName)
{
    const QString from = platform::insideDocuments(name);
    const QString to = platform::insideDocuments(newName);
    return !from.isEmpty() && !to.isEmpty() && QFile::copy(from, to);
}

bool KRFileOperate::createFolder(const QString& name)
{
    const QString path = platform::insideDocuments(name);
    return !path.isEmpty() && !QFile::exists(path) && QDir().mkpath(path);
}

bool KRFileOperate::ifExistsFileOrFolder(const QString& name)
{
    const QString path = platform::insideDocuments(name);
    return !path.isEmpty() && QFileInfo(path).isDir() && !QDir(path).isEmpty();
}

bool KRFileOperate::deleteFolderAtPath(const QString& path)
{
    if (path.isEmpty())  // QDir would take it for the working directory
        return false;
    const auto entries =
        QDir(path).entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot | QDir::Hidden | QDir::System);
    return std::ranges::count_if(entries,
                                 [](const QFileInfo& e) { return !platform::removePath(e.filePath()); }) == 0;
}

bool KRFileOperate::saveFileAtPath(const QString& path, const QByteArray& data)
{
    return !QFile::exists(path) && platform::writeFile(path, data);
}

double KRFileOperate::folderSizeAtPath(const QString& path)
{
    return double(platform::sizeOf(path)) / (1024 * 1024);
}

bool KRFileOperate::appendStringInfo(const QString& text)
{
    if (text.isNull())
        return false;
    const QString folder = platform::documentsFolder() + "/test";
    QFile log(locateFile(folder));
    const QByteArray line = text.toUtf8() + '\n';
    if (!QDir().mkpath(folder) || !log.open(QIODevice::Append)) {
        LOG(QStringLiteral("Open of file for writing failed"));
        return false;
    }
    return log.write(line) == line.size() && log.flush();
}

}  // namespace model
