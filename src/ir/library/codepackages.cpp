#include "ir/library/codepackages.h"

#include "cloud/data/error.h"
#include "cloud/user/usersdk.h"
#include "model/devicetypes.h"
#include "model/fileoperate.h"
#include "model/userdefault.h"
#include "platform/files.h"
#include "platform/latelibrary.h"
#include "platform/log.h"

#include <QDirIterator>
#include <QTemporaryDir>

#include <fcntl.h>
#include <minizip/unzip.h>
#include <sys/stat.h>

namespace ir {
namespace {

constexpr qint64 largestPackage = 32 << 20;
constexpr int mostEntries = 50000;
constexpr int mostFolders = 20000;
constexpr int deepestEntry = 8;  // names in a path

struct Entry {
    QString name;
    bool isLink;
};

// Packers may put "./" or "/" before a part of a name, and those of Windows backslashes between them.
QString plainName(QString stored)
{
    static const QRegularExpression here("(^|/)(\\.?/)+");
    return stored.replace('\\', '/').replace(here, "\\1");
}

std::optional<Entry> currentEntry(unzFile zip)
{
    unz_file_info64 info;
    char stored[512];
    if (LIBMINIZIP(unzGetCurrentFileInfo64)(zip, &info, stored, sizeof stored, nullptr, 0, nullptr, 0) !=
            UNZ_OK ||
        info.size_filename >= sizeof stored)
        return std::nullopt;
    return Entry{plainName(QString::fromUtf8(stored, qsizetype(info.size_filename))),
                 S_ISLNK(info.external_fa >> 16)};
}

bool goToEntry(unzFile zip, const QString& name)
{
    int next = LIBMINIZIP(unzGoToFirstFile)(zip);
    for (; next == UNZ_OK; next = LIBMINIZIP(unzGoToNextFile)(zip)) {
        if (const auto entry = currentEntry(zip); entry && entry->name == name)
            return true;
    }
    return false;
}

// What a Mac puts beside whatever it packs. None of it is unpacked.
bool isFromMac(const QString& name)
{
    return name.startsWith(QLatin1String("__MACOSX/")) || name.startsWith(QLatin1String("._")) ||
           name == QLatin1String(".DS_Store");
}

using Archive = std::unique_ptr<void, decltype(&unzClose)>;

Archive openArchive(const QString& path)
{
    return Archive(LIBMINIZIP(unzOpen64)(QFile::encodeName(path)), LIBMINIZIP(unzClose));
}

// Files and folders are counted before any is made. One name may ask for several folders.
bool isOfUsualSize(unzFile zip)
{
    QSet<QString> folders;
    int count = 0, next = LIBMINIZIP(unzGoToFirstFile)(zip);
    for (; next == UNZ_OK; next = LIBMINIZIP(unzGoToNextFile)(zip)) {
        const auto entry = currentEntry(zip);
        if (entry && isFromMac(entry->name))
            continue;
        if (!entry || entry->name.count('/') > deepestEntry)
            return false;
        for (auto end = entry->name.lastIndexOf('/'); end > 0; end = entry->name.lastIndexOf('/', end - 1))
            folders += entry->name.left(end);
        if (++count > mostEntries || folders.size() > mostFolders)
            return false;
    }
    return next == UNZ_END_OF_LIST_OF_FILE && count > 0;
}

// The sizes that an archive states aren't believed: what counts against the room is what comes out of it.
bool unpackFile(unzFile zip, const QString& path, qint64& room)
{
    QFile file(path);
    if (!QDir().mkpath(QFileInfo(path).path()) || !file.open(QFile::WriteOnly) ||
        LIBMINIZIP(unzOpenCurrentFile)(zip) != UNZ_OK)
        return false;
    char piece[16384];
    int size = 0;
    while ((size = LIBMINIZIP(unzReadCurrentFile)(zip, piece, sizeof piece)) > 0) {
        if ((room -= size) < 0 || file.write(piece, size) != size)
            return false;
    }
    if (size != 0 || LIBMINIZIP(unzCloseCurrentFile)(zip) != UNZ_OK || !file.flush())
        return false;
    // Has the disk begin to write already, since syncToDisk() waits for one file after the other.
    ::sync_file_range(file.handle(), 0, 0, SYNC_FILE_RANGE_WRITE);
    return true;
}

bool unpackEntry(unzFile zip, const QString& top, const QString& into, qint64& room)
{
    const auto entry = currentEntry(zip);
    if (entry && entry->name.isEmpty())  // the folder in which it was packed
        return true;
    const auto path = entry ? platform::insideFolder(into, entry->name) : QString();
    if (path.isEmpty() || entry->isLink)
        return false;
    if (isFromMac(entry->name))
        return true;
    if (!entry->name.startsWith(top + '/'))
        return false;
    return entry->name.endsWith('/') ? QDir().mkpath(path) : unpackFile(zip, path, room);
}

bool unpackAll(unzFile zip, const QString& top, const QString& into)
{
    if (!isOfUsualSize(zip))
        return false;
    qint64 room = largestPackage;
    int next = LIBMINIZIP(unzGoToFirstFile)(zip);
    for (; next == UNZ_OK; next = LIBMINIZIP(unzGoToNextFile)(zip)) {
        if (!unpackEntry(zip, top, into, room))
            return false;
    }
    return next == UNZ_END_OF_LIST_OF_FILE && !QDir(into + '/' + top).isEmpty();
}

bool replaceFolder(const QString& folder, const QString& by)
{
    const QString old = by + ".old";
    if (QFileInfo::exists(folder) && !QDir().rename(folder, old))
        return false;
    if (QDir().rename(by, folder))
        return true;
    QDir().rename(old, folder);
    return false;
}

bool hasEmptyFile(const QString& folder)
{
    for (QDirIterator each(folder, QDir::Files, QDirIterator::Subdirectories); each.hasNext();) {
        if (each.nextFileInfo().size() == 0)
            return true;
    }
    return false;
}

}  // namespace

CodePackage CodePackage::scan()
{
    return CodePackage(std::nullopt);
}

CodePackage CodePackage::control(const QString& identifier)
{
    return CodePackage(IRDeviceAddPublic::protocolCodePacakge(identifier));
}

QString CodePackage::name() const
{
    if (!code_)
        return QStringLiteral("irp/scan_protocol");
    return code_->isEmpty() || code_->contains('/') ? QString() : "irp/control_protocol/" + *code_;
}

QString CodePackage::folder() const
{
    return platform::insideDocuments(name());
}

bool CodePackage::isPresent() const
{
    return !folder().isEmpty() && model::KRFileOperate::ifExistsFileOrFolder(name()) &&
           (!code_ || !hasEmptyFile(folder()) || unzip());
}

bool CodePackage::isWhole(const QString& file) const
{
    const auto path = platform::insideFolder(folder(), file);
    if (path.isEmpty() || QFileInfo(path).size() > 0)
        return true;
    const auto zip = openArchive(folder() + ".zip");
    if (!zip)
        return false;
    const auto entry = QFileInfo(folder()).fileName() + '/' + file;
    if (!goToEntry(zip.get(), entry))
        return true;  // there has never been one
    qint64 room = largestPackage;
    if (unpackFile(zip.get(), path, room))
        return true;
    QFile::resize(path, 0);
    return false;
}

bool CodePackage::unzip() const
{
    const auto place = folder();
    if (place.isEmpty() || !IRDeviceAddPublic::unzipFile(place + ".zip", QFileInfo(place).path()))
        return false;
    // What a power cut takes of the scan package, with its thousands of files, is unpacked or fetched again:
    // see isWhole().
    return !code_ || platform::syncToDisk(place);
}

void CodePackage::fetch(cloud::Done done) const
{
    const auto unpack = [package = *this, done](const cloud::Answer& answer) {
        if (!answer.ok || package.unzip())
            return done(answer);
        done(cloud::Answer::failure(QStringLiteral("解压失败")));
    };
    const auto token = model::ZDUserDefault::sharedDefault().userToken();
    const auto& sdk = cloud::ZuvoUserSDK::sharedUserSDK();
    code_ ? sdk.get_ircode(token, *code_, {}, unpack) : sdk.get_scan(token, {}, unpack);
}

void CodePackage::whenPresent(platform::Task then) const
{
    if (isPresent())
        return then();
    fetch([then](const cloud::Answer& answer) {
        answer.ok ? then() : cloud::ZuvoError::httpFailureWithInfo(answer.json);
    });
}

namespace IRDeviceAddPublic {

QString protocolCodePacakge(const QString& identifier)
{
    return identifier.size() == 7 ? '0' + identifier : identifier;
}

bool unzipScanProtocolFile()
{
    return CodePackage::scan().unzip();
}

bool unzipControlProtocolFile(const QString& packageCode)
{
    return CodePackage::control(packageCode).unzip();
}

bool unzipFile(const QString& archive, const QString& dstDir)
{
    const auto zip = openArchive(archive);
    if (!zip)
        return false;
    QDir().mkpath(dstDir);
    for (const auto& left : QDir(dstDir).entryList({".unpacking-*"}, QDir::Dirs | QDir::Hidden))
        platform::removePath(dstDir + '/' + left);  // the application was ended while it unpacked
    const auto top = QFileInfo(archive).completeBaseName();
    const QTemporaryDir aside(dstDir + "/.unpacking-XXXXXX");
    const bool done = aside.isValid() && unpackAll(zip.get(), top, aside.path()) &&
                      replaceFolder(dstDir + '/' + top, aside.filePath(top));
    LOG(done ? QStringLiteral("解压成功") : QStringLiteral("解压失败"));
    return done;
}

QList<Type> supportType(QList<Type> types)
{
    types.removeIf(
        [](const Type& type) { return model::irPageClassNameForKind(type.type_id.toInt()).isEmpty(); });
    return types;
}

QString typeImageNameWithId(int kind)
{
    return QStringLiteral("ir_device_add_type_%1.png").arg(kind);
}

QString brandImageNameWithId(int brand)
{
    return QStringLiteral("ir_device_add_brand_%1.png").arg(brand);
}

}  // namespace IRDeviceAddPublic
}  // namespace ir
