#include "ui/kit/catalogue.h"

#include "ui/kit/icons.h"
#include "ui/kit/illustration.h"
#include "ui/kit/look.h"

#include <QJsonArray>
#include <QSet>

namespace ui {
namespace {

using Fault = Catalogue::Fault;

QJsonObject merged(QJsonObject below, const QJsonObject& above)
{
    for (auto value = above.begin(); value != above.end(); ++value)
        below[value.key()] = value.value();
    return below;
}

QColor color(const QString& text)
{
    static const QRegularExpression digits(QStringLiteral("^[0-9A-Fa-f]{6}([0-9A-Fa-f]{2})?$"));
    if (const auto named = look::named(text); named.isValid())
        return named;
    if (!digits.match(text).hasMatch())
        throw Fault{QStringLiteral("no such colour: %1").arg(text)};
    QColor color('#' + text.left(6));
    if (text.size() == 8)
        color.setAlpha(text.right(2).toInt(nullptr, 16));
    return color;
}

void checkAttributes(const QJsonValue& entry)
{
    static const QSet<QString> known = {"size",  "fill",  "fillTo",    "border",  "borderWidth", "radius",
                                        "inset", "glyph", "glyphSize", "color",   "turn",        "parts",
                                        "at",    "style", "cases",     "pressed", "svg"};
    const auto names = entry.toObject().keys();
    for (const auto& name : names) {
        if (!known.contains(name))
            throw Fault{QStringLiteral("no such attribute: %1").arg(name)};
    }
}

}  // namespace

Catalogue::Catalogue(const QJsonObject& content, const Catalogue* shared, const Paths& illustrations)
    : styles_(merged(shared ? shared->styles_ : QJsonObject(), content["styles"].toObject())),
      tables_(merged(shared ? shared->tables_ : QJsonObject(), content["tables"].toObject())),
      pictures_(content["pictures"].toObject()),
      twins_(shared ? shared->twins_ : QStringList()),
      illustrations_(illustrations)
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
        const char* kind = first && styles_.contains(word) ? "style"
                           : look::named(word).isValid()   ? "color"
                                                           : "glyph";
        if (attributes.contains(kind))
            throw Fault{QStringLiteral("can't be used here: %1").arg(word)};
        if (kind == QLatin1String("glyph") && !icons::has(word))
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
    auto beneath = styles_["default"].toObject();
    if (own.contains("svg"))
        beneath.remove("size");  // an illustration has its own
    return merged(merged(beneath, styles_[style].toObject()), own);
}

std::optional<QJsonObject> Catalogue::member(const Family& family, const QString& name) const
{
    // A pattern is compiled at its first use, which most never need.
    const QStringView written(family.name);
    if (!name.startsWith(written.left(written.indexOf('*'))) ||
        !name.endsWith(written.mid(written.lastIndexOf('*') + 1)))
        return std::nullopt;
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

// With the ending of a twin, such as "_h", only families whose own names end so count. In another one the *
// would take the ending for a part of its text.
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

QString Catalogue::plainName(const QString& name) const
{
    const auto ending = std::ranges::find_if(twins_, [&](const QString& e) { return name.endsWith(e); });
    return ending == twins_.end() ? name : name.chopped(ending->size());
}

std::optional<PictureLook> Catalogue::look(const QString& name) const
{
    const QString plainName = this->plainName(name);
    if (const auto own = find(name, name.mid(plainName.size())))
        return resolve(*own);
    const auto plain = plainName == name ? std::nullopt : find(plainName, {});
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
    look.color = colorOf("color");
    if (const auto svg = attributes["svg"].toString(); !svg.isEmpty()) {
        QString fault = QStringLiteral("no such illustration");
        if (illustrations_.contains(svg))
            look.svg = readIllustration(illustrations_[svg], look.color, fault);
        if (!look.svg)
            throw Fault{svg + ".svg: " + fault};
    }
    const auto size = attributes["size"];
    look.size = size.isArray() ? QSizeF(size[0].toDouble(), size[1].toDouble())
                               : QSizeF(size.toDouble(), size.toDouble());
    if (look.size.isEmpty() && look.svg)
        look.size = look.svg->size();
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
    look.glyphSize = attributes["glyphSize"].toDouble(std::min(look.size.width(), look.size.height()));
    look.turn = attributes["turn"].toDouble();
    const auto parts = attributes["parts"].toArray();
    for (const auto& part : parts) {
        look.parts.push_back(resolve(withStyle(part)));
        const auto at = part.toObject().value("at");
        look.parts.back().corner = QPointF(at[0].toDouble(), at[1].toDouble());
    }
    return look;
}

QStringList Catalogue::members(const QString& entry) const
{
    QStringList members{entry};
    const auto cases = pictures_[entry]["cases"].toArray();
    for (const auto& name : cases) {
        if (!tables_.contains(name.toString()))
            throw Fault{QStringLiteral("no such table: %1").arg(name.toString())};
        QStringList longer;
        const auto texts = tables_[name.toString()].toObject().keys();
        for (const auto& member : std::as_const(members)) {
            for (const auto& text : texts)
                longer += QString(member).replace(member.indexOf('*'), 1, text == "*" ? "?" : text);
        }
        members = longer;
    }
    return members.replaceInStrings("*", "?");
}

QStringList Catalogue::names() const
{
    QStringList names;
    for (auto picture = pictures_.begin(); picture != pictures_.end(); ++picture)
        names += members(picture.key());
    return names;
}

// Every entry and every row of the tables, so that a fault shows at once and not when a screen opens.
void Catalogue::check() const
{
    QString current;
    try {
        for (auto style = styles_.begin(); style != styles_.end(); ++style) {
            current = style.key();
            checkAttributes(style.value());
        }
        for (auto picture = pictures_.begin(); picture != pictures_.end(); ++picture) {
            current = picture.key();
            checkAttributes(picture.value());
            for (const auto& member : members(current))
                look(member);
        }
    } catch (const Fault& fault) {
        throw Fault{fault.text, current};
    }
}

}  // namespace ui
