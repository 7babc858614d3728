#include "ui/kit/label.h"

#include "ui/kit/font.h"

namespace ui {

Label::Label(const QRectF& frame, const QString& text) : View(frame), text_(text)
{
    style_.font = ui::font(17);
    setUserInteractionEnabled(false);
}

void Label::setText(const QString& text)
{
    if (text_ == text && style_.ranges.isEmpty())
        return;
    text_ = text;
    style_.ranges.clear();
    setting_.reset();
    textChanged();
}

void Label::setTextColor(const QColor& color)
{
    color_ = color;
    setNeedsDisplay();
}

void Label::setShadow(const QColor& color, QPointF offset)
{
    shadowColor_ = color;
    shadowOffset_ = offset;
    setNeedsDisplay();
}

void Label::format(int from, int length, const std::function<void(QTextCharFormat&)>& change)
{
    const int size = int(text_.size());
    from = std::clamp(from, 0, size);
    length = length < 0 ? size - from : std::min(length, size - from);
    if (length == 0)
        return;
    QTextLayout::FormatRange range{from, length, {}};
    change(range.format);
    style_.ranges.append(range);
    setting_.reset();
    textChanged();
}

void Label::setTextColor(const QColor& color, int from, int length)
{
    format(from, length, [&](QTextCharFormat& format) { format.setForeground(color); });
}

void Label::setFont(const QFont& font, int from, int length)
{
    format(from, length, [&](QTextCharFormat& format) { format.setFont(font); });
}

void Label::setStruck(int from, int length)
{
    format(from, length, [](QTextCharFormat& format) { format.setFontStrikeOut(true); });
}

QSizeF Label::sizeThatFits(QSizeF room) const
{
    if (text_.isEmpty())
        return {};
    auto style = style_;
    style.minimumScale = 1;
    return SetText(text_, style, QSizeF(style.lines == 1 ? 0 : room.width(), 0)).size();
}

const SetText& Label::setting() const
{
    if (!setting_ || setting_->room() != bounds().size())
        setting_.emplace(text_, style_, bounds().size());
    return *setting_;
}

void Label::paint(QPainter& painter)
{
    if (text_.isEmpty() || bounds().isEmpty())
        return;
    const auto& text = setting();
    const double rest = height() - text.size().height();
    const double y = style_.alignment & Qt::AlignTop      ? 0
                     : style_.alignment & Qt::AlignBottom ? rest
                                                          : rest / 2;
    if (shadowColor_.isValid())
        text.draw(painter, bounds().topLeft() + QPointF(0, y) + shadowOffset_, shadowColor_);
    text.draw(painter, bounds().topLeft() + QPointF(0, y), color_);
}

}  // namespace ui
