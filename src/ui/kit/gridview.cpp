#include "ui/kit/gridview.h"

#include <QScopedValueRollback>

namespace ui {
namespace {

constexpr double tolerance = 0.1;  // three items of 106.67 fit into 320

int howMany(double room, double size, double spacing)
{
    return std::max(1, int(std::floor((room + spacing + tolerance) / std::max(1.0, size + spacing))));
}

}  // namespace

// GridCell

GridCell::GridCell(const QString& reuseIdentifier) : identifier_(reuseIdentifier)
{
    content_ = add<View>();
}

void GridCell::setDeleteBadge(const Image& image, QPointF offset)
{
    if (badge_)
        badge_->removeFromSuperview();
    badge_ = nullptr;
    setTouchMargins({});
    if (image.isNull())
        return;
    badge_ = add<Button>(QRectF(offset, image.size()));
    badge_->setImage(image);
    badge_->setHidden(true);
    badge_->on(Event::UpInside, this, [this] {
        for (auto* view = superview(); view; view = view->superview()) {
            if (auto* grid = dynamic_cast<GridView*>(view))
                return grid->deleteTapped(*this);
        }
    });
}

void GridCell::showBadge(bool shown, bool animated)
{
    shown = shown && allowsEditing_;
    if (!badge_ || badge_->isHidden() != shown)
        return;
    badge_->setHidden(!shown);
    const QRectF place = badge_->frame();  // it may stand out of the cell
    setTouchMargins(shown ? QMarginsF(std::max(0.0, -place.left()), std::max(0.0, -place.top()),
                                      std::max(0.0, place.right() - width()), 0)
                          : QMarginsF());
    if (!shown || !animated)
        return;
    badge_->setAlpha(0);
    animate(200ms, [&] { badge_->setAlpha(1); });
}

void GridCell::layoutSubviews()
{
    content_->setFrame(0, 0, width(), height());
}

QSizeF GridDataSource::sizeForItem(GridView& grid, int)
{
    return grid.itemSize();
}

// GridView

GridView::GridView(const QRectF& frame, Arrangement arrangement) : ScrollView(frame)
{
    setArrangement(arrangement);
    // A touch that only stops the glide is no tap, and of a double tap only the first half counts.
    const auto isFirst = [this](const Touch& touch) {
        const bool onlyStops = isDecelerating() && touch.view().get() == this;
        return !onlyStops && touch.taps == 1;
    };
    recognise<TapGesture>([this](Gesture& tap) { tapped(tap); })->shouldReceive = isFirst;
    recognise<LongPressGesture>([this](Gesture& press) { pressed(press); })->shouldBegin =
        [this](Gesture& press) {
            const auto cell = cellForItem(indexForItemAtPoint(press.location(*this)).value_or(-1));
            return allowsEditing_ && !editing_ && cell && cell->allowsEditing();
        };
}

void GridView::setDataSource(Delegate<GridDataSource> source)
{
    change(source_, source);
}

void GridView::setDelegate(Delegate<GridDelegate> delegate)
{
    delegate_ = delegate;
    ScrollView::setDelegate(delegate);
}

void GridView::setArrangement(Arrangement arrangement)
{
    change(arrangement_, arrangement);
    setPagingEnabled(arrangement == Arrangement::Pages);
}

bool GridView::sourceHas(int index) const
{
    return source_ && index >= 0 && index < source_->numberOfItems(const_cast<GridView&>(*this));
}

// Arrangement

void GridView::measure()
{
    measured_ = true;
    std::vector<QSizeF> sizes;
    {
        const QScopedValueRollback busy(busy_, true);
        const int count = source_ ? std::max(0, source_->numberOfItems(*this)) : 0;
        for (int i = 0; i < count; ++i)
            sizes.push_back(source_->sizeForItem(*this, i));
    }
    frames_.clear();
    arrange(sizes);
    setNeedsLayout();
}

void GridView::arrange(const std::vector<QSizeF>& sizes)
{
    if (arrangement_ == Arrangement::Line) {
        double x = edges_.left(), high = 0;
        for (const QSizeF& size : sizes) {
            frames_.emplace_back(QPointF(x, edges_.top()), size);
            x += size.width() + spacing_;
            high = std::max(high, size.height());
        }
        const double end = sizes.empty() ? 0 : x - spacing_ + edges_.right();
        return setContentSize(QSizeF(end, edges_.top() + high + edges_.bottom()));
    }
    // All items of a grid have the size of the first.
    const QSizeF size = sizes.empty() ? itemSize_ : sizes.front();
    const QSizeF room =
        bounds().size() - QSizeF(edges_.left() + edges_.right(), edges_.top() + edges_.bottom());
    columns_ = howMany(room.width(), size.width(), spacing_);
    const double block = columns_ * (size.width() + spacing_) - spacing_;
    const double left = centered_ ? std::max(edges_.left(), (width() - block) / 2) : edges_.left();
    const bool pages = arrangement_ == Arrangement::Pages;
    const int perPage =
        pages ? columns_ * howMany(room.height(), size.height(), spacing_) : std::max(1, int(sizes.size()));
    for (int i = 0; i < int(sizes.size()); ++i) {
        const int page = i / perPage, row = i % perPage / columns_, column = i % columns_;
        frames_.emplace_back(QPointF(page * width() + left + column * (size.width() + spacing_),
                                     edges_.top() + row * (size.height() + spacing_)),
                             size);
    }
    if (pages)
        setContentSize(QSizeF((int(sizes.size()) + perPage - 1) / perPage * width(), 0));
    else
        setContentSize(QSizeF(0, frames_.empty() ? 0 : frames_.back().bottom() + edges_.bottom()));
}

int GridView::numberOfPages() const
{
    return width() > 0 ? int(std::ceil(contentSize().width() / width() - 0.001)) : 0;
}

QRectF GridView::rectForItem(int index) const
{
    return index >= 0 && index < numberOfItems() ? frames_[size_t(index)] : QRectF();
}

// Showing

void GridView::boundsChanged(const QRectF& old)
{
    if (old.size() != bounds().size())
        measured_ = false;
    ScrollView::boundsChanged(old);
    setNeedsLayout();
}

void GridView::layoutSubviews()
{
    if (busy_)
        return;
    if (!measured_)
        reloadData();
    showCells();
}

void GridView::reloadData()
{
    measured_ = false;
    setNeedsLayout();
    if (busy_)
        return;  // in a later pass
    for (const auto& [index, cell] : std::exchange(cells_, {}))
        pool_.give(cell);
    measure();
}

void GridView::showCells()
{
    const QScopedValueRollback busy(busy_, true);  // whoever is asked here may want a reload
    const QRectF seen = bounds().united(shownBounds());
    std::erase_if(cells_, [&](const auto& entry) {
        if (rectForItem(entry.first).intersects(seen) || entry.second->isMoving())
            return false;
        pool_.give(entry.second);
        return true;
    });
    for (int i = 0; i < numberOfItems(); ++i) {
        if (frames_[size_t(i)].intersects(seen))
            showCell(i);
    }
    const auto isShown = [this](const auto& cell) {
        return std::ranges::any_of(cells_, [&](const auto& entry) { return entry.second == cell; });
    };
    pool_.tidy(cells_.size() + 8, isShown);
}

void GridView::showCell(int index)
{
    const QRectF rect = frames_[size_t(index)];
    const auto found = cells_.find(index);
    auto cell = found == cells_.end() ? nullptr : found->second;
    if (!cell) {
        if (!sourceHas(index))
            return;  // gone since the last reload: its place stays empty
        cell = source_->cellForItem(*this, index);
        if (!cell)
            cell = std::make_shared<GridCell>();
        pool_.forget(cell);
        cells_.emplace(index, cell);
        withoutAnimation([&] {
            if (cell->superview() != this)
                insertSubview(cell, 0);  // below what covers the cells
            cell->setFrame(rect);
            cell->setAlpha(1);
        });
        cell->showBadge(editing_, false);
    }
    if (cell->frame() != rect)
        cell->setFrame(rect);
}

void GridView::removeItem(int index, bool animated)
{
    rowsWillMove();
    const auto gone = cells_.find(index);
    if (busy_ || !measured_ || !animated || !window() || gone == cells_.end())
        return reloadData();
    const auto cell = gone->second;
    std::map<int, std::shared_ptr<GridCell>> rest;
    for (const auto& [old, other] : cells_) {
        if (old != index)
            rest.emplace(old > index ? old - 1 : old, other);
    }
    cells_ = std::move(rest);
    const auto changes = [&] {
        cell->setUserInteractionEnabled(false);
        cell->setAlpha(0);
        measure();
        showCells();
    };
    busy_ = true;  // animate() lays out first, which mustn't show the change yet
    animate(
        300ms, [&] { busy_ = false, changes(); },
        [cell, life = life(), this](bool) {
            cell->setUserInteractionEnabled(true);
            cell->removeFromSuperview();
            if (!life.expired())
                setNeedsLayout();
        });
}

std::shared_ptr<GridCell> GridView::cellForItem(int index)
{
    if (!busy_)
        layoutIfNeeded();
    const auto found = cells_.find(index);
    return found == cells_.end() ? nullptr : found->second;
}

std::optional<int> GridView::indexForCell(const View& view) const
{
    for (const auto& [index, cell] : cells_) {
        if (view.isInside(*cell))
            return index;
    }
    return std::nullopt;
}

std::optional<int> GridView::indexForItemAtPoint(QPointF point) const
{
    const auto found =
        std::ranges::find_if(frames_, [&](const QRectF& frame) { return frame.contains(point); });
    return found == frames_.end() ? std::nullopt : std::optional(int(found - frames_.begin()));
}

// Touches

void GridView::tapped(const Gesture& tap)
{
    const auto self = weak_from_this().lock();
    const auto index = indexForItemAtPoint(tap.location(*this));
    if (!delegate_)
        return;
    if (!index)
        delegate_->didTapEmptySpace(*this);
    else if (!editing_ && sourceHas(*index))
        delegate_->didTapItem(*this, *index);
}

void GridView::pressed(const Gesture& press)
{
    if (press.state() == Gesture::State::Began)
        setEditing(true);
}

void GridView::setEditing(bool editing, bool animated)
{
    if (editing == editing_)
        return;
    editing_ = editing;
    for (const auto& [index, cell] : cells_)
        cell->showBadge(editing, animated);
    if (delegate_)
        delegate_->didChangeEditing(*this, editing);
}

void GridView::deleteTapped(const GridCell& cell)
{
    const auto self = weak_from_this().lock();
    const auto index = indexForCell(cell);
    if (index && sourceHas(*index) && delegate_ && delegate_->mayDeleteItem(*this, *index))
        delegate_->deleteItem(*this, *index);
}

}  // namespace ui
