#include "ui/kit/pictures.h"

#include "platform/files.h"
#include "platform/json.h"
#include "platform/mistake.h"
#include "ui/kit/catalogue.h"
#include "ui/kit/icons.h"
#include "ui/kit/illustration.h"
#include "ui/kit/look.h"

#include <QDirIterator>
#include <QImageReader>

#include <cstdio>
#include <cstdlib>
#include <future>

namespace ui {
namespace {

constexpr int keptNames = 4000;

// A picture file; its pixels are read when they are drawn.
class FilePicture : public Drawing {
public:
    explicit FilePicture(const QString& path) : path_(path), size_(QImageReader(path).size()) {}

    QSizeF size() const override { return size_; }
    void draw(QPainter& painter, const QRectF& rect) const override
    {
        painter.drawImage(rect, QImage(path_));
    }

private:
    QString path_;
    QSizeF size_;
};

struct Room {
    QString file, text;
    Catalogue catalogue;
};

// What asking for a name gives; a picture may come with a fault.
struct Found {
    Image image;
    QString fault;
};

struct Loaded {
    QString folder;
    std::vector<Room> rooms;  // the shared one first
    Catalogue::Paths illustrations;
    QHash<QString, size_t> entered;  // the room of each name
    QMap<QString, QString> doubled;  // the fault of each name
    QHash<QString, Found> found;
};

bool isRead = false;
std::future<QString> reading;  // while it is valid, what is loaded belongs to its thread

Loaded& loaded()
{
    static Loaded loaded;
    return loaded;
}

QString faultAt(const Room& room, const QString& key, const QString& fault)
{
    const QRegularExpression member('"' + QRegularExpression::escape(key) + "\"\\s*:");
    const auto line = room.text.left(std::max<qsizetype>(0, room.text.lastIndexOf(member))).count('\n') + 1;
    return QStringLiteral("%1:%2: %3: %4").arg(room.file).arg(line).arg(key, fault);
}

// The names in "pictures" as they are written: of two that are alike, a JSON reader tells only one.
QStringList writtenNames(const QString& text)
{
    QStringList names;
    QString last, object;
    int depth = 0;
    for (qsizetype at = 0; at < text.size(); ++at) {
        const QChar c = text[at];
        if (c == '"') {
            const auto start = ++at;
            while (at < text.size() && text[at] != '"')
                at += text[at] == '\\' ? 2 : 1;
            last = text.mid(start, at - start);
        } else if (c == ':' && depth == 1) {
            object = last;
        } else if (c == ':' && depth == 2 && object == "pictures") {
            names += last;
        } else {
            depth += int(c == '{') - int(c == '}');
        }
    }
    return names;
}

QStringList filesBelow(const QString& folder)
{
    QStringList files;
    for (QDirIterator each(folder, QDir::Files, QDirIterator::Subdirectories); each.hasNext();)
        files += each.next();
    files.sort();
    return files;
}

QString readRoom(const QString& file)
{
    auto& all = loaded();
    const auto text = platform::readFile(file);
    if (!text)
        return file + QStringLiteral(": can't be read");
    platform::JsonFault fault;
    const auto content = platform::parseJson(*text, &fault);
    if (fault.line == 0 && !content.isObject())
        fault = {1, QStringLiteral("the catalogue must be one object")};
    if (fault.line > 0)
        return QStringLiteral("%1:%2: %3").arg(file).arg(fault.line).arg(fault.text);
    const auto* shared = all.rooms.empty() ? nullptr : &all.rooms.front().catalogue;
    all.rooms.push_back(
        {file, QString::fromUtf8(*text), Catalogue(content.toObject(), shared, all.illustrations)});
    for (const auto& name : writtenNames(all.rooms.back().text)) {
        const QString other =
            all.entered.contains(name) ? all.rooms[all.entered[name]].file : all.illustrations.value(name);
        if (other.isEmpty())
            all.entered.insert(name, all.rooms.size() - 1);
        else
            all.doubled.insert(name, faultAt(all.rooms.back(), name, "is entered in " + other + " too"));
    }
    return {};
}

QString readCatalogues()
{
    auto& all = loaded();
    all = {};
    const QString shared = platform::resource(QStringLiteral("pictures/pictures.json"));
    if (shared.isEmpty())
        return QStringLiteral("pictures/pictures.json: no such file among the resources");
    all.folder = QFileInfo(shared).path();
    QStringList files(shared);
    for (const auto& file : filesBelow(all.folder)) {
        if (file.endsWith(QLatin1String("/pictures.json")) && file != shared)
            files += file;
        if (!file.endsWith(QLatin1String(".svg")))
            continue;
        const QString name = QFileInfo(file).completeBaseName();
        if (all.illustrations.contains(name))
            all.doubled.insert(name, file + ": is entered as " + all.illustrations[name] + " too");
        all.illustrations.insert(name, file);
    }
    for (const auto& file : std::as_const(files)) {
        if (const auto fault = readRoom(file); !fault.isEmpty())
            return fault;
    }
    return {};
}

// The first picture waits for both the catalogues and the fonts, so they are read side by side.
QString readAll()
{
    if (!reading.valid())
        readPicturesAhead();
    const bool hasIcons = icons::isInstalled();
    const auto fault = reading.get();
    isRead = true;
    return hasIcons ? fault : QStringLiteral("the font \"Material Design Icons\" is not installed");
}

Found illustration(const QString& file)
{
    QString fault;
    const auto drawing = readIllustration(file, look::blue, fault);
    return {Image(drawing), drawing ? QString() : file + ": " + fault};
}

Found entry(const Room& room, const QString& name)
{
    try {
        const auto look = room.catalogue.look(name);
        return {look ? pictureOf(*look) : Image(), {}};
    } catch (const Catalogue::Fault& fault) {
        return {{}, faultAt(room, name, fault.text)};
    }
}

Found make(const QString& name)
{
    const auto& all = loaded();
    for (const auto* ending : {".png", ".jpg"}) {
        if (const auto file = platform::resource("pictures/" + name + ending); !file.isEmpty())
            return {Image(std::make_shared<FilePicture>(file)), {}};
    }
    if (all.illustrations.contains(name))
        return illustration(all.illustrations[name]);
    if (all.entered.contains(name) && !name.contains('*'))
        return entry(all.rooms[all.entered[name]], name);
    for (const auto& room : all.rooms) {  // a twin, or one of a family
        if (auto found = entry(room, name); !found.image.isNull() || !found.fault.isEmpty())
            return found;
    }
    return {{}, QStringLiteral("nobody has drawn the picture \"%1\"").arg(name)};
}

void readOnce()
{
    if (isRead)
        return;
    if (const auto fault = readAll(); !fault.isEmpty()) {
        std::fprintf(stderr, "%s\n", qUtf8Printable(fault));
        std::_Exit(EXIT_FAILURE);
    }
}

Found find(const QString& name)
{
    const bool extended = name.endsWith(".png") || name.endsWith(".jpg");
    const QString plain = extended ? name.chopped(4) : name;
    if (plain.isEmpty())
        return {};
    readOnce();
    auto& known = loaded().found;
    if (const auto found = known.constFind(plain); found != known.constEnd())
        return *found;
    if (known.size() >= keptNames)
        known.clear();
    auto found = make(plain);
    found.fault = loaded().doubled.value(plain, found.fault);
    return *known.insert(plain, found);
}

QString roomOf(const QString& file)
{
    return QFileInfo(file).path().mid(loaded().folder.size() + 1);
}

}  // namespace

Image pictureNamed(const QString& name)
{
    const auto found = find(name);
    if (!found.fault.isEmpty())
        platform::mistake(found.fault);
    return found.image;
}

bool hasPicture(const QString& name)
{
    return !find(name).image.isNull();
}

QString loadPictures()
{
    if (const auto fault = readAll(); !fault.isEmpty())
        return fault;
    const auto& all = loaded();
    if (!all.doubled.isEmpty())
        return all.doubled.first();
    for (const auto& file : all.illustrations) {
        if (const auto found = illustration(file); found.image.isNull())
            return found.fault;
    }
    for (const auto& room : all.rooms) {
        try {
            room.catalogue.check();
        } catch (const Catalogue::Fault& fault) {
            return faultAt(room, fault.entry, fault.text);
        }
    }
    return {};
}

void readPicturesAhead()
{
    isRead = false;
    reading = std::async(std::launch::async, readCatalogues);
}

void awaitPictures()
{
    if (reading.valid())
        reading.wait();
}

QStringList picturesOfRoom(const QString& room)
{
    readOnce();
    QStringList names;
    for (const auto& each : loaded().rooms) {
        if (roomOf(each.file) == room)
            names += each.catalogue.names();
    }
    for (const auto& [name, file] : loaded().illustrations.asKeyValueRange()) {
        if (roomOf(file) == room)
            names += name;
    }
    names.sort();
    return names;
}

QStringList roomsWithPictures()
{
    readOnce();
    QStringList rooms;
    for (const auto& room : loaded().rooms)
        rooms += roomOf(room.file);
    for (const auto& file : std::as_const(loaded().illustrations))
        rooms += roomOf(file);
    rooms.removeDuplicates();
    return rooms;
}

}  // namespace ui
