#include "ui/kit/icons.h"

#include "ui/kit/readahead.h"

#include <QFont>
#include <QHash>
#include <QRawFont>
#include <QStandardPaths>
#include <QtEndian>

namespace ui::icons {
namespace {

constexpr double pixelSize = 96;

struct IconFont {
    QRawFont font;
    QByteArray names;
    QHash<QByteArrayView, quint32> glyphs;  // the keys point into `names`
};

// The font's own table of names: for each glyph the number of its name, then the names, each after its
// length. Numbers below 258 stand for names that all fonts share.
QHash<QByteArrayView, quint32> glyphNames(const QByteArray& table)
{
    constexpr int header = 32;
    constexpr int sharedNames = 258;
    const auto number = [&](qsizetype at) {
        return at + 2 <= table.size() ? int(qFromBigEndian<quint16>(table.constData() + at)) : 0;
    };
    const int count = number(header);
    QList<QByteArrayView> names;
    for (qsizetype at = header + 2 + 2 * count; at < table.size();) {
        const int length = quint8(table[at]);
        names.append(
            QByteArrayView(table).sliced(at + 1, std::min<qsizetype>(length, table.size() - at - 1)));
        at += 1 + length;
    }
    QHash<QByteArrayView, quint32> glyphs;
    glyphs.reserve(count);
    for (int glyph = 0; glyph < count; ++glyph) {
        const int name = number(header + 2 + 2 * glyph) - sharedNames;
        if (name >= 0 && name < names.size())
            glyphs.insert(names[name], quint32(glyph));
    }
    return glyphs;
}

// Asked by its name, the system may give a packed form of the font, which takes ten times as long to open.
QRawFont openFont(const QString& family)
{
    const auto unpacked = QStandardPaths::locate(
        QStandardPaths::GenericDataLocation,
        QStringLiteral("fonts/truetype/materialdesignicons-webfont/materialdesignicons-webfont.ttf"));
    if (!unpacked.isEmpty())
        return QRawFont(unpacked, pixelSize, QFont::PreferNoHinting);
    QFont font(family);
    font.setPixelSize(int(pixelSize));
    font.setHintingPreference(QFont::PreferNoHinting);
    return QRawFont::fromFont(font);
}

const IconFont& iconFont()
{
    static const IconFont loaded = [] {
        awaitFonts();
        const QString family = QStringLiteral("Material Design Icons");
        IconFont icons{openFont(family), {}, {}};
        if (icons.font.familyName() == family)
            icons.names = icons.font.fontTable("post");
        icons.glyphs = glyphNames(icons.names);
        return icons;
    }();
    return loaded;
}

}  // namespace

bool isInstalled()
{
    return !iconFont().glyphs.isEmpty();
}

bool has(const QString& name)
{
    return iconFont().glyphs.contains(name.toLatin1());
}

QPainterPath outline(const QString& name)
{
    const auto& icons = iconFont();
    const auto glyph = icons.glyphs.find(name.toLatin1());
    if (glyph == icons.glyphs.end())
        return {};
    const double height = icons.font.ascent() + icons.font.descent();
    const QTransform toUnit =
        QTransform::fromTranslate(0, icons.font.ascent()) * QTransform::fromScale(1 / height, 1 / height);
    return toUnit.map(icons.font.pathForGlyph(*glyph));
}

}  // namespace ui::icons
