#include "ui/kit/tablecell.h"

#include "ui/kit/control.h"
#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/paint.h"
#include "ui/kit/tableview.h"

namespace ui {
namespace {

constexpr double margin = 15;
constexpr double markWidth = 8;

// A row's own label: a new text moves its neighbour.
class CellLabel : public Label {
    void textChanged() override
    {
        Label::textChanged();
        if (auto* content = superview())
            content->superview()->setNeedsLayout();
    }
};

}  // namespace

TableViewCell::TableViewCell(Style style, const QString& reuseIdentifier)
    : identifier_(reuseIdentifier), style_(style)
{
    setBackgroundColor(Qt::white);
    hasPaintOver = true;
    content_ = add<View>();
}

Label& TableViewCell::label(std::shared_ptr<Label>& label, double size, const QColor& color)
{
    if (!label) {
        label = std::make_shared<CellLabel>();
        label->setFont(font(size));
        label->setTextColor(color);
        content_->addSubview(label);
        setNeedsLayout();
    }
    return *label;
}

ImageView& TableViewCell::imageView()
{
    if (!image_) {
        image_ = content_->add<ImageView>();
        image_->setContentMode(ContentMode::Fit);
        setNeedsLayout();
    }
    return *image_;
}

void TableViewCell::setAccessoryType(Accessory accessory)
{
    if (accessory_ == accessory)
        return;
    accessory_ = accessory;
    setNeedsLayout();
}

void TableViewCell::setAccessoryView(const std::shared_ptr<View>& view)
{
    if (accessoryView_ == view)
        return;
    if (accessoryView_)
        accessoryView_->removeFromSuperview();
    accessoryView_ = view;
    if (view)
        addSubview(view);
    setNeedsLayout();
}

void TableViewCell::setBackdrop(std::shared_ptr<View>& place, const std::shared_ptr<View>& view, int index)
{
    if (place == view)
        return;
    if (place)
        place->removeFromSuperview();
    place = view;
    if (view)
        insertSubview(view, index);
}

void TableViewCell::setSelectedBackgroundView(const std::shared_ptr<View>& view)
{
    setBackdrop(selectedBackground_, view, background_ ? 1 : 0);
    if (view)
        view->setAlpha((selected_ || highlighted_) && selectionStyle_ != Selection::None ? 1 : 0);
}

void TableViewCell::setSelected(bool selected, bool animated)
{
    if (std::exchange(selected_, selected) != selected)
        showSelection(animated);
}

void TableViewCell::setHighlighted(bool highlighted, bool animated)
{
    if (std::exchange(highlighted_, highlighted) != highlighted)
        showSelection(animated);
}

void TableViewCell::showSelection(bool animated)
{
    const bool shown = (selected_ || highlighted_) && selectionStyle_ != Selection::None;
    if (shown && !selectedBackground_) {
        auto gray = std::make_shared<View>(QRectF(QPointF(), bounds().size()));
        gray->setBackgroundColor(look::track);
        setSelectedBackgroundView(gray);
    }
    if (!selectedBackground_ || selectedBackground_->alpha() == (shown ? 1 : 0))
        return;
    const auto change = [&] { selectedBackground_->setAlpha(shown ? 1 : 0); };
    if (animated)
        animate(300ms, change);
    else
        change();
}

void TableViewCell::setSeparator(const QColor& color, double left, double right)
{
    if (color == separator_ && left == separatorLeft_ && right == separatorRight_)
        return;
    separator_ = color;
    separatorLeft_ = left;
    separatorRight_ = right;
    setNeedsDisplay();
}

// Touches

TableView* TableViewCell::table() const
{
    for (auto* view = superview(); view; view = view->superview()) {
        if (auto* table = dynamic_cast<TableView*>(view))
            return table;
    }
    return nullptr;
}

void TableViewCell::touchesBegan(Touch& touch)
{
    const auto* table = this->table();
    if (!table)
        return View::touchesBegan(touch);
    pressed_ = table->allowsSelection() && touch.taps == 1;  // a double tap chooses a row once
    if (pressed_)
        setHighlighted(true);
}

void TableViewCell::touchesMoved(Touch& touch)
{
    const QPointF way = touch.position - touch.start;
    if (std::hypot(way.x(), way.y()) > 10)
        touchesCancelled(touch);
}

void TableViewCell::touchesEnded(Touch& touch)
{
    const auto self = weak_from_this().lock();
    auto* table = this->table();
    if (std::exchange(pressed_, false) && table && pointInside(touch.location(*this)))
        table->tapped(*this);
    setHighlighted(false);
}

void TableViewCell::touchesCancelled(Touch&)
{
    pressed_ = false;
    setHighlighted(false);
}

// Layout

void TableViewCell::layoutSubviews()
{
    const QRectF all(0, 0, width(), height());
    content_->setFrame(all);
    if (background_)
        background_->setFrame(all);
    if (selectedBackground_)
        selectedBackground_->setFrame(all);
    double right = width() - margin;
    if (accessoryView_) {
        const QSizeF size = accessoryView_->frame().size();
        right -= size.width();
        accessoryView_->setFrame(QRectF(QPointF(right, (height() - size.height()) / 2), size));
        right -= 10;
    } else if (accessory_ != Accessory::None) {
        right -= markWidth + 10;
    }
    double left = margin;
    if (image_ && !image_->image().isNull()) {
        QSizeF size = image_->image().size();
        if (size.height() > height() - 8)
            size.scale(QSizeF(1e6, height() - 8), Qt::KeepAspectRatio);
        image_->setFrame(QRectF(QPointF(left, (height() - size.height()) / 2), size));
        left += size.width() + margin;
    }
    if (text_ || detail_)
        layoutTexts(QRectF(left, 0, std::max(0.0, right - left), height()));
}

void TableViewCell::layoutTexts(const QRectF& room)
{
    if (style_ == Style::Subtitle && detail_ && !detail_->text().isEmpty()) {
        const double first = lineHeight(textLabel().font()), second = lineHeight(detail_->font());
        const double top = (room.height() - first - second - 3) / 2;
        text_->setFrame(room.x(), top, room.width(), first);
        detail_->setFrame(room.x(), top + first + 3, room.width(), second);
        return;
    }
    QRectF rest = room;
    if (detail_) {
        // The title goes first, but leaves the detail a third.
        const double title = text_ ? text_->sizeThatFits(room.size()).width() + 10 : 0;
        const double detail = std::ceil(detail_->sizeThatFits(room.size()).width());
        const double width = std::min(detail, std::max(room.width() / 3, room.width() - title));
        detail_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        detail_->setFrame(room.right() - width, 0, width, room.height());
        rest.setRight(room.right() - width - (width > 0 ? 10 : 0));
    }
    if (text_)
        text_->setFrame(rest);
}

void TableViewCell::paintOver(QPainter& painter)
{
    if (separator_.alpha() > 0 && separator_.isValid()) {
        const double x = shownBounds().x();  // the line stays when the row slides
        fillRect(painter,
                 QRectF(x + separatorLeft_, height() - 0.5, width() - separatorLeft_ - separatorRight_, 0.5),
                 separator_);
    }
    if (accessoryView_ || accessory_ == Accessory::None)
        return;
    const double x = width() - margin - markWidth, y = height() / 2;
    painter.setBrush(Qt::NoBrush);
    if (accessory_ == Accessory::Disclosure) {
        painter.setPen(QPen(look::pale, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline(QPolygonF({{x + 1, y - 6}, {x + 7, y}, {x + 1, y + 6}}));
    } else {
        painter.setPen(QPen(look::blue, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline(QPolygonF({{x - 4, y}, {x, y + 5}, {x + 8, y - 5}}));
    }
}

}  // namespace ui
