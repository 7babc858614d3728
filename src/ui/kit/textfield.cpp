#include "ui/kit/textfield.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/window.h"

#include <QKeyEvent>

namespace ui {
namespace {

constexpr double clearSize = 16;
constexpr double cursorWidth = 2;
constexpr auto secretHints =
    Qt::ImhHiddenText | Qt::ImhSensitiveData | Qt::ImhNoPredictiveText | Qt::ImhNoAutoUppercase;

// Those that a finger could reach: not hidden, and not below a popup.
void collectFields(View& view, Window& window, std::vector<std::shared_ptr<View>>& fields)
{
    if (dynamic_cast<TextField*>(&view)) {
        auto touched = window.hitTest(view.toWindow().map(view.bounds().center()));
        if (touched.get() == &view)
            fields.push_back(std::move(touched));
    }
    for (const auto& child : view.subviews())
        collectFields(*child, window, fields);
}

// The tab key of a desktop.
void focusNeighbour(View& field, bool backwards)
{
    std::vector<std::shared_ptr<View>> fields;
    if (auto* window = field.window())
        collectFields(*window, *window, fields);
    if (backwards)
        std::ranges::reverse(fields);
    const auto own = std::ranges::find_if(fields, [&](const auto& one) { return one.get() == &field; });
    if (own != fields.end())
        (own + 1 == fields.end() ? fields.front() : own[1])->becomeFirstResponder();
}

}  // namespace

TextField::TextField(const QRectF& frame) : Control(frame)
{
    style_.font = ui::font(17);
}

void TextField::setText(const QString& text)
{
    style_.ranges.clear();
    text_ = text;
    isFilledIn_ = !isEditing();
    if (editing_)
        editing_->setText(text);
    cursorChanged(true);
}

void TextField::setFontSize(double size, int start, int length)
{
    QTextCharFormat format;
    format.setFont(ui::font(size));
    style_.ranges.append({start, length, format});
    setNeedsDisplay();
}

void TextField::setStretchBG(const QString& picture)
{
    stretchBG_ = picture;
    setBackground(Image::named(picture).stretchable());
}

void TextField::setFieldType(int type)
{
    fieldType_ = type;
    if (type != 0)
        return;
    setKeyboardKind(KeyboardKind::Ascii);
    setClearButtonMode(Shown::WhileEditing);
    setReturnKey(ReturnKey::Done);
}

void TextField::setSecureTextEntry(bool secure)
{
    secure_ = secure;
    isSecret_ = isSecret_ || secure;
    tellHints();
    cursorChanged(true);
}

void TextField::setKeyboardKind(KeyboardKind kind)
{
    keyboard_ = kind;
    tellHints();
}

void TextField::tellHints()
{
    if (const auto editing = editing_)
        editing->setHints(hintsOf(keyboard_) | (isSecret_ ? secretHints : Qt::ImhNone), secure_);
}

// What stands at the ends

void TextField::setLeftView(const std::shared_ptr<View>& view, Shown mode)
{
    setSide(left_, view, mode);
}

void TextField::setRightView(const std::shared_ptr<View>& view, Shown mode)
{
    setSide(right_, view, mode);
}

void TextField::setSide(Side& side, const std::shared_ptr<View>& view, Shown mode)
{
    if (side.view && side.view != view)
        side.view->removeFromSuperview();
    side = {view, mode};
    if (view)
        addSubview(view);
    setNeedsLayout();
}

bool TextField::shows(Shown mode) const
{
    return mode == Shown::Always || mode == (isEditing() ? Shown::WhileEditing : Shown::UnlessEditing);
}

void TextField::layoutSubviews()
{
    const auto place = [this](const Side& side, bool atRight) {
        if (!side.view)
            return;
        const QSizeF size = side.view->frame().size();
        side.view->setHidden(!shows(side.mode));
        side.view->setFrame(
            QRectF(QPointF(atRight ? width() - size.width() : 0, (height() - size.height()) / 2), size));
    };
    place(left_, false);
    place(right_, true);
}

QRectF TextField::textRect() const
{
    const double edge = border_ == Border::None ? 0 : border_ == Border::Line ? 3 : 7;
    const bool hasLeft = left_.view && shows(left_.mode);
    const bool hasRight = right_.view && shows(right_.mode);
    const double from = (hasLeft ? left_.view->frame().right() : edge) + leftPadding_;
    double to = (hasRight ? right_.view->frame().left() : width() - edge) - rightPadding_;
    if (!clearRect().isEmpty())
        to = std::min(to, clearRect().left() - 4);
    return QRectF(from, 0, std::max(0.0, to - from), height());
}

QRectF TextField::clearRect() const
{
    const bool taken = right_.view && shows(right_.mode);
    if (text_.isEmpty() || taken || !shows(clearMode_))
        return {};
    return QRectF(width() - clearSize - 6, (height() - clearSize) / 2, clearSize, clearSize);
}

// Editing

bool TextField::canBecomeFirstResponder() const
{
    if (!isEnabled())
        return false;
    return isEditing() || !delegate_ || delegate_->shouldBeginEditing(const_cast<TextField&>(*this));
}

void TextField::didBecomeFirstResponder()
{
    beginTyping(text_, false);
    tellHints();
    setNeedsLayout();
    cursorChanged(true);
    if (delegate_)
        delegate_->didBeginEditing(*this);
    send(Event::EditingBegan);
}

void TextField::didResignFirstResponder()
{
    if (!endTyping())
        return;
    scroll_ = 0;
    setNeedsLayout();
    if (delegate_)
        delegate_->didEndEditing(*this);
    send(Event::EditingEnded);
}

void TextField::stateChanged()
{
    if (!isEnabled())
        resignFirstResponder();
    Control::stateChanged();
}

void TextField::keyboardEvent(QEvent& event)
{
    const auto editing = editing_;
    if (!editing)
        return event.ignore();
    if (event.type() == QEvent::KeyPress) {
        const auto& key = static_cast<QKeyEvent&>(event);
        event.accept();
        if (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter)
            return pressReturn();
        if (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab)
            return focusNeighbour(*this, key.key() == Qt::Key_Backtab);
        if (!offers(keyboard_, key.text()))
            return;
    }
    if (secure_ && isFilledIn_)
        editing->select(0, int(text_.size()));
    editing->handle(event);
}

bool TextField::mayEdit(int start, int length, const QString& replacement)
{
    return !delegate_ || delegate_->shouldChange(*this, start, length, replacement);
}

void TextField::edited(const QString& text)
{
    text_ = text;
    isFilledIn_ = false;
    style_.ranges.clear();
    send(Event::EditingChanged);
}

void TextField::clear()
{
    setText({});
    send(Event::EditingChanged);
}

void TextField::pressReturn()
{
    const auto self = shared_from_this();
    editing_->finishComposing();
    if (returnNeedsText_ && text_.isEmpty())
        return;
    if (delegate_ && !delegate_->shouldReturn(*this))
        return;
    if (!isHeard(Event::EndedOnExit))
        return;
    send(Event::EndedOnExit);
    resignFirstResponder();
}

// Keeps the cursor in sight.
void TextField::cursorChanged(bool moved)
{
    setNeedsDisplay();
    if (!moved || !editing_)
        return;
    const SetText text = setting();
    const double room = std::max(2.0, textRect().width());
    const double x = text.layout().lineAt(0).cursorToX(editing_->shownCursor());
    scroll_ = std::clamp(scroll_, x - room + cursorWidth, x);
    scroll_ = std::clamp(scroll_, 0.0, std::max(0.0, text.size().width() - room + cursorWidth));
    inputMethodFollows();
}

QVariant TextField::inputMethodQuery(Qt::InputMethodQuery query) const
{
    return isEditing() && query == Qt::ImEnterKeyType ? enterKeyOf(returnKey_) : askEditing(query);
}

// Touches

void TextField::touchesBegan(Touch& touch)
{
    Control::touchesBegan(touch);
    const QPointF place = touch.location(*this);
    const bool isSeen = touch.taps == 1 && !clearRect().isEmpty();  // else the first tap may have brought it
    clears_ = isSeen && clearRect().adjusted(-8, -12, 8, 12).contains(place);
    if (const auto editing = editing_; editing && !clears_)
        editing->press(positionAt(place), touch.taps);
}

void TextField::touchesMoved(Touch& touch)
{
    Control::touchesMoved(touch);
    if (const auto editing = editing_; editing && !clears_)
        editing->drag(positionAt(touch.location(*this)));
}

void TextField::touchesEnded(Touch& touch)
{
    const auto self = shared_from_this();
    Control::touchesEnded(touch);
    const QPointF place = touch.location(*this);
    if (!pointInside(place))
        return;
    if (std::exchange(clears_, false))
        return clear();
    if (!isEditing() && becomeFirstResponder() && editing_)
        editing_->press(positionAt(place), 1);
}

// Drawing

SetText TextField::setting() const
{
    auto style = style_;
    if (secure_)
        style.font = ui::font(style.font.pixelSize() * 0.6);  // dots as wide as letters
    if (!editing_)
        return SetText(secure_ ? dots(text_) : text_, style, QSizeF(std::max(1.0, textRect().width()), 0));
    style.lineBreak = LineBreak::Clip;
    style.alignment = Qt::AlignLeft;
    QColor selection = tint_;
    selection.setAlphaF(0.3F);
    style.ranges += editing_->shownRanges(selection);
    return SetText(editing_->shownText(), style, {});
}

QPointF TextField::placeOf(const SetText& text) const
{
    const QRectF room = textRect();
    const double rest = editing_ ? room.width() - text.size().width() : 0;
    double x = room.x() - scroll_;
    if (rest > 0)
        x += style_.alignment & Qt::AlignHCenter ? rest / 2 : style_.alignment & Qt::AlignRight ? rest : 0;
    return QPointF(x, (height() - text.size().height()) / 2);
}

int TextField::positionAt(QPointF point) const
{
    const SetText text = setting();
    return text.layout().lineAt(0).xToCursor(point.x() - placeOf(text).x());
}

QRectF TextField::cursorRect(const SetText& text) const
{
    const QRectF room = textRect();
    const double x = placeOf(text).x() + text.layout().lineAt(0).cursorToX(editing_->shownCursor());
    const double high = lineHeight(style_.font);
    return QRectF(std::clamp(x, room.x(), std::max(room.x(), room.right() - cursorWidth)),
                  (height() - high) / 2, cursorWidth, high);
}

void TextField::paint(QPainter& painter)
{
    paintFrame(painter);
    painter.save();
    painter.setClipRect(textRect().adjusted(-1, 0, 1, 0), Qt::IntersectClip);
    paintText(painter);
    painter.restore();
    paintClearButton(painter);
}

void TextField::paintFrame(QPainter& painter) const
{
    if (!background_.isNull())
        background_.draw(painter, bounds());
    if (border_ == Border::None)
        return;
    const QRectF edge = bounds().adjusted(0.5, 0.5, -0.5, -0.5);
    const double radius = border_ == Border::Rounded ? 5 : 0;
    painter.setPen(QPen(border_ == Border::Line ? QColor(Qt::black) : look::pale, 1));
    const bool filled = border_ == Border::Rounded && backgroundColor().alpha() == 0;
    painter.setBrush(filled ? QBrush(Qt::white) : QBrush(Qt::NoBrush));
    painter.drawRoundedRect(edge, radius, radius);
}

void TextField::paintText(QPainter& painter) const
{
    if (text_.isEmpty() && !(editing_ && editing_->isComposing())) {
        auto style = style_;
        style.ranges.clear();
        const SetText hint(placeholder_, style, QSizeF(std::max(1.0, textRect().width()), 0));
        hint.draw(painter, QPointF(textRect().x(), (height() - hint.size().height()) / 2), placeholderColor_);
    }
    const SetText text = setting();
    text.draw(painter, placeOf(text), isEnabled() ? textColor_ : look::gray);
    if (editing_ && editing_->cursorShows())
        painter.fillRect(cursorRect(text), tint_);
}

void TextField::paintClearButton(QPainter& painter) const
{
    const QRectF place = clearRect();
    if (place.isEmpty())
        return;
    painter.setPen(Qt::NoPen);
    painter.setBrush(look::pale);
    painter.drawEllipse(place);
    const QRectF cross = place.adjusted(5, 5, -5, -5);
    painter.setPen(QPen(Qt::white, 1.5, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(cross.topLeft(), cross.bottomRight());
    painter.drawLine(cross.topRight(), cross.bottomLeft());
}

}  // namespace ui
