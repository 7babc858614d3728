#include "ui/kit/text.h"

#include "ui/kit/font.h"
#include "ui/kit/readahead.h"

namespace ui {
namespace {

constexpr double unlimited = 1e6;
// The middle of a Chinese character, and of a capital, lies in the middle of such a line.
constexpr double ascent = 0.98;
constexpr double descent = 0.22;
const QChar ellipsis(0x2026);

QFont systemFont(double size, QFont::Weight weight)
{
    static const QFont base = [] {
        awaitFonts();
        QFont font(QStringLiteral("Noto Sans CJK SC"));
        font.setHintingPreference(QFont::PreferNoHinting);  // the canvas may have any scale
        return font;
    }();
    QFont font = base;
    font.setPixelSize(std::max(1, qRound(size)));
    font.setWeight(weight);
    return font;
}

// Qt fills rectangles with the processor's widest registers and leaves them in use, which makes drawing
// glyphs afterwards three times as slow.
[[gnu::noinline]] void freeWideRegisters()
{
#ifdef __x86_64__
    static const bool hasThem = __builtin_cpu_supports("avx");
    if (hasThem)
        asm volatile("vzeroupper");
#endif
}

QTextOption optionOf(const TextStyle& style)
{
    QTextOption option;
    option.setUseDesignMetrics(true);
    option.setWrapMode(style.lineBreak == LineBreak::Characters ? QTextOption::WrapAnywhere
                                                                : QTextOption::WrapAtWordBoundaryOrAnywhere);
    return option;
}

bool hasEllipsis(LineBreak lineBreak)
{
    return lineBreak == LineBreak::Head || lineBreak == LineBreak::Middle || lineBreak == LineBreak::Tail;
}

double pixelSize(const QTextLayout& layout, const QTextLine& line)
{
    int size = layout.font().pixelSize();
    for (const auto& range : layout.formats()) {
        if (range.start < line.textStart() + line.textLength() &&
            range.start + range.length > line.textStart() &&
            range.format.hasProperty(QTextFormat::FontPixelSize))
            size = std::max(size, range.format.font().pixelSize());
    }
    return size;
}

// Puts an ellipsis in the place of some characters; ranges behind them move along.
QList<QTextLayout::FormatRange> withoutCharacters(QList<QTextLayout::FormatRange> ranges, int from, int count)
{
    const auto moved = [=](int position) {
        return position <= from ? position : position >= from + count ? position - count + 1 : from + 1;
    };
    for (auto& range : ranges) {
        const int end = moved(range.start + range.length);
        range.start = moved(range.start);
        range.length = end - range.start;
    }
    return ranges;
}

}  // namespace

QFont font(double size)
{
    return systemFont(size, QFont::Normal);
}

QFont boldFont(double size)
{
    return systemFont(size, QFont::Bold);
}

double lineHeight(const QFont& font)
{
    return font.pixelSize() * (ascent + descent);
}

QSizeF textSize(const QString& text, const QFont& font, double width)
{
    TextStyle style;
    style.font = font;
    style.lines = 0;
    return SetText(text, style, QSizeF(width, 0)).size();
}

SetText::SetText(const QString& text, const TextStyle& style, QSizeF room) : room_(room)
{
    set(text, style, 1);
    if (style.minimumScale >= 1)
        return;
    while (cut_ && scale_ > style.minimumScale)
        set(text, style, std::max(style.minimumScale, scale_ - 0.04));
}

void SetText::set(const QString& text, const TextStyle& style, double scale)
{
    scale_ = scale;
    const double width = room_.width() > 0 ? room_.width() / scale : unlimited;
    const double height = room_.height() > 0 ? room_.height() / scale : unlimited;
    QString plain = text;
    plain.replace('\n', QChar::LineSeparator);
    layout_ = std::make_unique<QTextLayout>(plain, style.font);
    layout_->setTextOption(optionOf(style));
    layout_->setCacheEnabled(true);
    layout_->setFormats(style.ranges);
    const int fitting = linesThatFit(style, height);
    const int most = style.lines > 0 ? std::min(style.lines, fitting) : fitting;
    setLines(style, most, width);
    cut_ = cutLast(style, width);
    if (cut_ && hasEllipsis(style.lineBreak))
        setLines(style, most, width);
    place(style, width);
}

int SetText::linesThatFit(const TextStyle& style, double height) const
{
    // The space above and below the characters may stand out a little.
    const double line = lineHeight(style.font);
    return std::max(1, int((height + style.lineSpacing + line / 4) / (line + style.lineSpacing)));
}

void SetText::setLines(const TextStyle& style, int most, double width)
{
    layout_->beginLayout();
    for (int i = 0; i < most; ++i) {
        auto line = layout_->createLine();
        if (!line.isValid())
            break;
        // The last line has been cut to its width already.
        const bool last = cut_ && i == most - 1 && hasEllipsis(style.lineBreak);
        line.setLineWidth(last ? unlimited : width);
    }
    layout_->endLayout();
}

// Answers whether a part of the text doesn't fit. In a mode with an ellipsis, the ellipsis takes its place.
bool SetText::cutLast(const TextStyle& style, double width)
{
    const QString text = layout_->text();
    if (layout_->lineCount() == 0)
        return false;
    const auto last = layout_->lineAt(layout_->lineCount() - 1);
    if (last.textStart() + last.textLength() >= text.size() && last.naturalTextWidth() <= width + 0.5)
        return false;
    if (!hasEllipsis(style.lineBreak))
        return true;

    const int start = last.textStart();
    auto end = text.indexOf(QChar::LineSeparator, start);
    if (end < 0)
        end = text.size();
    const bool more = end < text.size();
    QTextLayout whole(text.mid(start, end - start), style.font);
    whole.setTextOption(layout_->textOption());
    auto ranges = layout_->formats();
    for (auto& range : ranges)
        range.start -= start;
    whole.setFormats(ranges);
    whole.beginLayout();
    auto line = whole.createLine();
    line.setLineWidth(unlimited);
    whole.endLayout();
    const double room = std::max(0.0, width - textSize(QString(ellipsis), style.font).width());
    const double natural = line.naturalTextWidth();
    // QTextLine::xToCursor() is lost among joined characters of several fonts.
    const auto at = [&](double x) {
        int position = 0;
        for (int next = 0; next < whole.text().size() && line.cursorToX(next) <= x;
             next = whole.nextCursorPosition(next))
            position = next;
        return position;
    };
    const auto after = [&](double x) { return whole.nextCursorPosition(at(x)); };
    int from = start;
    int to = int(end);
    if (style.lineBreak == LineBreak::Tail || more)
        from = natural <= room ? int(end) : start + at(room);
    else if (style.lineBreak == LineBreak::Head)
        to = start + after(natural - room);
    else {
        from = start + at(room / 2);
        to = start + after(natural - room / 2);
    }
    layout_->setText(text.left(from) + ellipsis + text.mid(to, end - to));
    layout_->setFormats(withoutCharacters(style.ranges, from, to - from));
    return true;
}

void SetText::place(const TextStyle& style, double width)
{
    double y = 0;
    double widest = 0;
    for (int i = 0; i < layout_->lineCount(); ++i)
        widest = std::max(widest, layout_->lineAt(i).naturalTextWidth());
    const double room = width < unlimited ? width : widest;
    for (int i = 0; i < layout_->lineCount(); ++i) {
        auto line = layout_->lineAt(i);
        const double size = pixelSize(*layout_, line);
        const double rest = room - line.naturalTextWidth();
        const double x = style.alignment & Qt::AlignHCenter ? rest / 2
                         : style.alignment & Qt::AlignRight ? rest
                                                            : 0;
        if (i > 0)
            y += style.lineSpacing;
        line.setPosition(QPointF(x, y + ascent * size - line.ascent()));
        y += (ascent + descent) * size;
    }
    size_ = QSizeF(std::ceil(widest), y);
    glyphs_ = layout_->formats().isEmpty() ? layout_->glyphRuns() : QList<QGlyphRun>();
}

void SetText::draw(QPainter& painter, QPointF corner, const QColor& color) const
{
    painter.setPen(color);
    freeWideRegisters();
    const auto drawAt = [&](QPointF place) {
        if (glyphs_.isEmpty())
            return layout_->draw(&painter, place);
        for (const auto& run : glyphs_)
            painter.drawGlyphRun(place, run);
    };
    if (scale_ == 1)
        return drawAt(corner);
    const auto before = painter.worldTransform();
    painter.translate(corner);
    painter.scale(scale_, scale_);
    drawAt(QPointF());
    painter.setWorldTransform(before);
}

}  // namespace ui
