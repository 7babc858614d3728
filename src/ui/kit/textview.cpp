#include "ui/kit/textview.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"

#include <QKeyEvent>

namespace ui {
namespace {

constexpr QColor tint = look::blue;

}  // namespace

TextView::TextView(const QRectF& frame, const QString& text) : ScrollView(frame), text_(text)
{
    style_.font = ui::font(14);
    style_.lines = 0;
    style_.lineBreak = LineBreak::Words;
    changed();
}

void TextView::setText(const QString& text)
{
    text_ = text;
    if (editing_)
        editing_->setText(text);
    changed();
}

void TextView::setEditable(bool editable)
{
    editable_ = editable;
    if (!editable)
        resignFirstResponder();
}

QSizeF TextView::sizeThatFits(QSizeF room) const
{
    const double wide = std::max(1.0, room.width() - padding_.left() - padding_.right());
    return SetText(text_, style_, QSizeF(wide, 0)).size().grownBy(padding_);
}

void TextView::changed()
{
    setting_.reset();
    const double high = setting().size().height() + padding_.top() + padding_.bottom();
    setContentSize(QSizeF(width(), high));
    setNeedsDisplay();
}

void TextView::boundsChanged(const QRectF& old)
{
    if (old.width() != width())
        changed();
    ScrollView::boundsChanged(old);
}

const SetText& TextView::setting() const
{
    if (setting_)
        return *setting_;
    auto style = style_;
    QColor selection = tint;
    selection.setAlphaF(0.3F);
    if (editing_)
        style.ranges += editing_->shownRanges(selection);
    const double wide = std::max(1.0, width() - padding_.left() - padding_.right());
    return setting_.emplace(editing_ ? editing_->shownText() : text_, style, QSizeF(wide, 0));
}

void TextView::paint(QPainter& painter)
{
    setting().draw(painter, QPointF(padding_.left(), padding_.top()), color_);
    if (editing_ && editing_->cursorShows())
        painter.fillRect(cursorRect(), tint);
}

// Editing

bool TextView::canBecomeFirstResponder() const
{
    return editable_;
}

void TextView::didBecomeFirstResponder()
{
    beginTyping(text_, true);
    editing_->setHints(Qt::ImhMultiLine);
    cursorChanged(true);
}

void TextView::didResignFirstResponder()
{
    if (endTyping())
        changed();
}

void TextView::edited(const QString& text)
{
    text_ = text;
    changed();
}

void TextView::cursorChanged(bool moved)
{
    setNeedsDisplay();
    if (!moved || !editing_)
        return;
    changed();
    scrollToRect(cursorRect().marginsAdded(padding_), false);
    inputMethodFollows();
}

void TextView::keyboardEvent(QEvent& event)
{
    const auto editing = editing_;
    if (!editing)
        return event.ignore();
    if (event.type() == QEvent::KeyPress) {
        const auto& key = static_cast<QKeyEvent&>(event);
        event.accept();
        if (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter)
            return editing->insert("\n");
        if (moveByLines(key))
            return;
    }
    editing->handle(event);
}

// Up and down, and to the ends of a line: the editor knows no lines.
bool TextView::moveByLines(const QKeyEvent& key)
{
    const bool vertical = key.key() == Qt::Key_Up || key.key() == Qt::Key_Down;
    const bool ends = key.key() == Qt::Key_Home || key.key() == Qt::Key_End;
    if ((!vertical && !ends) || key.modifiers() & Qt::ControlModifier)
        return false;
    const QRectF at = cursorRect();
    QPointF to = at.center();
    if (ends)
        to.setX(key.key() == Qt::Key_Home ? 0 : width());
    else
        to.ry() += (at.height() + style_.lineSpacing) * (key.key() == Qt::Key_Up ? -1 : 1);
    editing_->moveCursor(positionAt(to), key.modifiers() & Qt::ShiftModifier);
    return true;
}

void TextView::touchesEnded(Touch& touch)
{
    const auto self = shared_from_this();
    ScrollView::touchesEnded(touch);
    if (becomeFirstResponder() && editing_)
        editing_->press(positionAt(touch.location(*this)), touch.taps);
}

int TextView::positionAt(QPointF point) const
{
    const auto& layout = setting().layout();
    const QPointF place = point - QPointF(padding_.left(), padding_.top());
    const double high = lineHeight(style_.font);
    for (int i = 0; i < layout.lineCount(); ++i) {
        const auto line = layout.lineAt(i);
        const double middle = line.y() + line.height() / 2;
        const bool last = i == layout.lineCount() - 1;
        if (!last && place.y() > middle + (high + style_.lineSpacing) / 2)
            continue;
        const int position = line.xToCursor(place.x());
        // The place behind a wrapped line is the next line's first.
        const int end = line.textStart() + line.textLength();
        return !last && position >= end ? end - 1 : position;
    }
    return 0;
}

QRectF TextView::cursorRect() const
{
    const auto& layout = setting().layout();
    const int position = editing_ ? editing_->shownCursor() : 0;
    const auto line = layout.lineForTextPosition(position);
    if (!line.isValid())
        return {};
    const double high = lineHeight(style_.font);
    const double middle = line.y() + line.height() / 2;
    return QRectF(padding_.left() + line.cursorToX(position), padding_.top() + middle - high / 2, 2, high);
}

}  // namespace ui
