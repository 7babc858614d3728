#include "ui/kit/pictures.h"

#include "platform/files.h"
#include "platform/json.h"
#include "ui/kit/icons.h"
#include "ui/kit/picturelook.h"

#include <QHash>
#include <QImageReader>
#include <QRegularExpression>

#include <cstdio>
#include <cstdlib>

namespace ui {
namespace {

constexpr int keptNames = 4000;

struct Fault {
    QString text;
};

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

class Catalogue {
public:
    Catalogue() = default;
    explicit Catalogue(const QJsonObject& content);

    std::optional<PictureLook> look(const QString& name) const;

private:
    struct Family {
        QString name;
        QRegularExpression pattern;
    };

    QJsonObject attributes(const QJsonValue& entry) const;
    QJsonObject withStyle(const QJsonValue& entry) const;
    std::optional<QJsonObject> find(const QString& name, const QString& ending) const;
    std::optional<QJsonObject> member(const Family& family, const QString& name) const;
    QColor color(const QString& text) const;
    PictureLook resolve(const QJsonObject& attributes) const;

    QJsonObject colors_, styles_, tables_, pictures_;
    QStringList twins_;
    std::vector<Family> families_;  // the most telling name first
};

QJsonObject merged(QJsonObject below, const QJsonObject& above)
{
    for (auto value = above.begin(); value != above.end(); ++value)
        below[value.key()] = value.value();
    return below;
}

Catalogue::Catalogue(const QJsonObject& content)
    : colors_(content["colors"].toObject()),
      styles_(content["styles"].toObject()),
      tables_(content["tables"].toObject()),
      pictures_(content["pictures"].toObject())
{
    const auto twins = content["twins"].toArray();
    for (const auto& ending : twins)
        twins_ += ending.toString();
    const auto names = pictures_.keys();
    for (const auto& name : names) {
        if (!name.contains('*'))
            continue;
        const QString pattern = QRegularExpression::escape(name).replace("\\*", "(.+)");
        families_.push_back({name, QRegularExpression(QRegularExpression::anchoredPattern(pattern))});
    }
    std::ranges::sort(families_, [](const Family& a, const Family& b) {  // the longest name first
        return std::pair(b.name.size(), a.name) < std::pair(a.name.size(), b.name);
    });
}

QColor Catalogue::color(const QString& text) const
{
    static const QRegularExpression digits(QStringLiteral("^[0-9A-Fa-f]{6}([0-9A-Fa-f]{2})?$"));
    const QString value = colors_[text].toString(text);
    if (!digits.match(value).hasMatch())
        throw Fault{QStringLiteral("no such colour: %1").arg(text)};
    QColor color('#' + value.left(6));
    if (value.size() == 8)
        color.setAlpha(value.right(2).toInt(nullptr, 16));
    return color;
}

// The short form becomes the long one.
QJsonObject Catalogue::attributes(const QJsonValue& entry) const
{
    if (entry.isObject())
        return entry.toObject();
    if (!entry.isString())
        throw Fault{QStringLiteral("must be a text or an object")};
    QJsonObject attributes;
    const auto words = entry.toString().split(' ', Qt::SkipEmptyParts);
    for (const auto& word : words) {
        const bool first = attributes.isEmpty();
        const char* kind = first && styles_.contains(word) ? "style" : icons::has(word) ? "glyph" : "color";
        if (attributes.contains(kind))
            throw Fault{QStringLiteral("can't be used here: %1").arg(word)};
        if (kind == QLatin1String("color") && !colors_.contains(word))
            throw Fault{QStringLiteral("no such style, glyph or colour: %1").arg(word)};
        attributes[kind] = word;
    }
    return attributes;
}

QJsonObject Catalogue::withStyle(const QJsonValue& entry) const
{
    const auto own = attributes(entry);
    const QString style = own["style"].toString();
    if (!style.isEmpty() && !styles_.contains(style))
        throw Fault{QStringLiteral("no such style: %1").arg(style)};
    return merged(merged(styles_["default"].toObject(), styles_[style].toObject()), own);
}

std::optional<QJsonObject> Catalogue::member(const Family& family, const QString& name) const
{
    const auto match = family.pattern.match(name);
    if (!match.hasMatch())
        return std::nullopt;
    auto look = withStyle(pictures_[family.name]);
    const auto cases = look["cases"].toArray();
    for (qsizetype i = 0; i < cases.size(); ++i) {
        const auto table = tables_[cases[i].toString()].toObject();
        const QString text = match.captured(int(i) + 1);
        if (!table.contains(text) && !table.contains("*"))
            return std::nullopt;
        look = merged(look, attributes(table.contains(text) ? table[text] : table["*"]));
    }
    return look;
}

// A family speaks for twins only when its own name has their ending.
std::optional<QJsonObject> Catalogue::find(const QString& name, const QString& ending) const
{
    if (!name.contains('*') && pictures_.contains(name))
        return withStyle(pictures_[name]);
    for (const auto& family : families_) {
        if (!family.name.endsWith(ending))
            continue;
        if (auto look = member(family, name))
            return look;
    }
    return std::nullopt;
}

std::optional<PictureLook> Catalogue::look(const QString& name) const
{
    const auto ending = std::ranges::find_if(twins_, [&](const QString& e) { return name.endsWith(e); });
    const bool twin = ending != twins_.end();
    if (const auto own = find(name, twin ? *ending : QString()))
        return resolve(*own);
    if (!twin)
        return std::nullopt;
    const auto plain = find(name.chopped(ending->size()), {});
    if (!plain)
        return std::nullopt;
    return resolve(merged(*plain, attributes((*plain)["pressed"])));
}

PictureLook Catalogue::resolve(const QJsonObject& attributes) const
{
    PictureLook look;
    const auto colorOf = [&](const char* key) {
        return attributes.contains(QLatin1String(key)) ? color(attributes[key].toString()) : QColor();
    };
    const auto size = attributes["size"];
    look.size = size.isArray() ? QSizeF(size[0].toDouble(), size[1].toDouble())
                               : QSizeF(size.toDouble(), size.toDouble());
    if (look.size.isEmpty())
        throw Fault{QStringLiteral("has no size")};
    look.fill = colorOf("fill");
    look.fillTo = colorOf("fillTo");
    look.border = colorOf("border");
    look.borderWidth = attributes["borderWidth"].toDouble(1);
    look.radius = attributes["radius"].toDouble();
    look.inset = attributes["inset"].toDouble();
    look.glyph = attributes["glyph"].toString();
    if (!look.glyph.isEmpty() && !icons::has(look.glyph))
        throw Fault{QStringLiteral("no such glyph: %1").arg(look.glyph)};
    look.color = colorOf("color");
    look.glyphSize = attributes["glyphSize"].toDouble(std::min(look.size.width(), look.size.height()));
    look.turn = attributes["turn"].toDouble();
    const auto parts = attributes["parts"].toArray();
    for (const auto& part : parts) {
        look.parts.push_back(resolve(merged(styles_["default"].toObject(), part.toObject())));
        const auto at = part.toObject()["at"];
        look.parts.back().corner = QPointF(at[0].toDouble(), at[1].toDouble());
    }
    return look;
}

// Every entry and every row of the tables, so that a fault shows at once and not when a screen opens.
void checkCatalogue(const QJsonObject& content, QString& current)
{
    static const QSet<QString> known = {"size",  "fill",  "fillTo",    "border", "borderWidth", "radius",
                                        "inset", "glyph", "glyphSize", "color",  "turn",        "parts",
                                        "at",    "style", "cases",     "pressed"};
    const auto checkNames = [](const QJsonValue& entry) {
        const auto names = entry.toObject().keys();
        for (const auto& name : names) {
            if (!known.contains(name))
                throw Fault{QStringLiteral("no such attribute: %1").arg(name)};
        }
    };
    const Catalogue catalogue(content);
    const auto styles = content["styles"].toObject();
    for (auto style = styles.begin(); style != styles.end(); ++style) {
        current = style.key();
        checkNames(style.value());
    }
    const auto tables = content["tables"].toObject();
    const auto pictures = content["pictures"].toObject();
    for (auto picture = pictures.begin(); picture != pictures.end(); ++picture) {
        current = picture.key();
        checkNames(picture.value());
        QStringList members{picture.key()};
        const auto cases = picture.value().toObject()["cases"].toArray();
        for (const auto& name : cases) {
            if (!tables.contains(name.toString()))
                throw Fault{QStringLiteral("no such table: %1").arg(name.toString())};
            QStringList longer;
            const auto texts = tables[name.toString()].toObject().keys();
            for (const auto& member : std::as_const(members)) {
                for (const auto& text : texts)
                    longer += QString(member).replace(member.indexOf('*'), 1, text == "*" ? "?" : text);
            }
            members = longer;
        }
        for (auto& member : members)
            catalogue.look(member.replace('*', '?'));
    }
}

struct Loaded {
    Catalogue catalogue;
    QHash<QString, Image> images;
    bool tried = false;
};

Loaded& loaded()
{
    static Loaded loaded;
    return loaded;
}

int lineOf(const QString& text, const QString& key)
{
    const QRegularExpression member('"' + QRegularExpression::escape(key) + "\"\\s*:");
    return int(text.left(std::max<qsizetype>(0, text.indexOf(member))).count('\n')) + 1;
}

Image make(const QString& name)
{
    for (const auto* ending : {".png", ".jpg"}) {
        if (const auto file = platform::resource("pictures/" + name + ending); !file.isEmpty())
            return Image(std::make_shared<FilePicture>(file));
    }
    const auto look = loaded().catalogue.look(name);
    return look ? pictureOf(*look) : Image();
}

}  // namespace

QString loadPictures(const QString& path)
{
    const QString file = path.isEmpty() ? platform::resource(QStringLiteral("pictures.json")) : path;
    loaded() = {};
    loaded().tried = true;
    const auto text = platform::readFile(file);
    if (!text)
        return (file.isEmpty() ? QStringLiteral("pictures.json") : file) + QStringLiteral(": can't be read");
    if (!icons::isInstalled())
        return QStringLiteral("the font \"Material Design Icons\" is not installed");
    platform::JsonFault fault;
    const auto all = platform::parseJson(*text, &fault);
    if (fault.line == 0 && !all.isObject())
        fault = {1, QStringLiteral("the catalogue must be one object")};
    const auto content = all.toObject();
    QString current;
    try {
        if (fault.line == 0)
            checkCatalogue(content, current);
    } catch (const Fault& found) {
        fault = {lineOf(QString::fromUtf8(*text), current), current + ": " + found.text};
    }
    if (fault.line > 0)
        return QStringLiteral("%1:%2: %3").arg(file).arg(fault.line).arg(fault.text);
    loaded().catalogue = Catalogue(content);
    return {};
}

Image pictureNamed(const QString& name)
{
    if (!loaded().tried) {
        if (const auto fault = loadPictures(); !fault.isEmpty()) {
            std::fprintf(stderr, "%s\n", qUtf8Printable(fault));
            std::_Exit(EXIT_FAILURE);
        }
    }
    const bool extended = name.endsWith(".png") || name.endsWith(".jpg");
    const QString plain = extended ? name.chopped(4) : name;
    auto& images = loaded().images;
    const auto known = images.constFind(plain);
    if (known != images.constEnd())
        return *known;
    if (images.size() >= keptNames)
        images.clear();
    return *images.insert(plain, plain.isEmpty() ? Image() : make(plain));
}

}  // namespace ui
