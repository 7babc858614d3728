#include "ui/kit/tableview.h"

#include "ui/kit/look.h"
#include "ui/kit/rowswipe.h"

namespace ui {

double TableDelegate::heightForRow(TableView& table, const IndexPath&)
{
    return table.rowHeight();
}

double TableDelegate::heightForHeader(TableView& table, int)
{
    return table.sectionHeaderHeight();
}

double TableDelegate::heightForFooter(TableView& table, int)
{
    return table.sectionFooterHeight();
}

TableView::TableView(const QRectF& frame, Style style) : ScrollView(frame), style_(style)
{
    setBackgroundColor(style == Style::Plain ? look::white : look::ground);
    setAlwaysBounceVertical(true);
    swipePan_ = recognise<PanGesture>(
        [this](Gesture&) {
            if (swipe_)
                swipe_->panned(*swipePan_);
        },
        PanGesture::Axis::Horizontal);
    swipePan_->shouldBegin = [this](Gesture& pan) { return beginSwipe(pan); };
    swipePan_->shouldReceive = [this](const Touch& touch) {
        return !isMeantForAnother(touch.location(*this));
    };
}

TableView::~TableView() = default;

void TableView::setDataSource(Delegate<TableDataSource> source)
{
    source_ = source;
    measured_ = false;
    setNeedsLayout();
}

void TableView::setDelegate(Delegate<TableDelegate> delegate)
{
    delegate_ = delegate;
    ScrollView::setDelegate(delegate);
    measured_ = false;
    setNeedsLayout();
}

void TableView::setRowHeight(double height)
{
    rowHeight_ = height;
    measured_ = false;
    setNeedsLayout();
}

void TableView::setSectionHeaderHeight(double height)
{
    headerHeight_ = height;
    measured_ = false;
    setNeedsLayout();
}

void TableView::setSectionFooterHeight(double height)
{
    footerHeight_ = height;
    measured_ = false;
    setNeedsLayout();
}

void TableView::setSeparatorColor(const QColor& color)
{
    separatorColor_ = color;
    setNeedsLayout();
}

void TableView::setSeparatorInset(double left, double right)
{
    separatorLeft_ = left;
    separatorRight_ = right;
    setNeedsLayout();
}

// What is where

bool TableView::sourceHas(const IndexPath& path) const
{
    auto& self = const_cast<TableView&>(*this);
    return source_ && path.section >= 0 && path.row >= 0 && path.section < source_->numberOfSections(self) &&
           path.row < source_->numberOfRowsInSection(self, path.section);
}

bool TableView::has(const IndexPath& path) const
{
    return path.row >= 0 && path.row < numberOfRows(path.section);
}

int TableView::numberOfRows(int section) const
{
    return section >= 0 && section < numberOfSections() ? sections_[size_t(section)].count() : 0;
}

QRectF TableView::rectForRow(const IndexPath& path) const
{
    if (!has(path))
        return {};
    const auto& rows = sections_[size_t(path.section)].rows;
    const double top = rows[size_t(path.row)];
    return QRectF(0, top, width(), rows[size_t(path.row) + 1] - top);
}

std::shared_ptr<TableViewCell> TableView::cellForRow(const IndexPath& path)
{
    if (!busy_ && !frozen_)
        layoutIfNeeded();
    const auto found = cells_.find(path);
    return found == cells_.end() ? nullptr : found->second;
}

std::vector<std::shared_ptr<TableViewCell>> TableView::visibleCells()
{
    if (!busy_ && !frozen_)
        layoutIfNeeded();
    std::vector<std::shared_ptr<TableViewCell>> cells;
    for (const auto& [path, cell] : cells_)
        cells.push_back(cell);
    return cells;
}

std::optional<IndexPath> TableView::indexPathForCell(const View& view) const
{
    for (const auto& [path, cell] : cells_) {
        if (view.isInside(*cell))
            return path;
    }
    return std::nullopt;
}

std::optional<IndexPath> TableView::indexPathForRowAtPoint(QPointF point) const
{
    for (int section = 0; section < numberOfSections(); ++section) {
        const auto& rows = sections_[size_t(section)].rows;
        const auto next = std::ranges::upper_bound(rows, point.y());
        if (next != rows.begin() && next != rows.end())
            return IndexPath{section, int(next - rows.begin()) - 1};
    }
    return std::nullopt;
}

void TableView::scrollToRow(const IndexPath& path, Position position, bool animated)
{
    if (!measured_)
        measure();
    if (!has(path))
        return;
    QRectF row = rectForRow(path);
    const auto& section = sections_[size_t(path.section)];
    if (style_ == Style::Plain)
        row.setTop(row.top() - (section.rows.front() - section.top));  // its header lies above it
    if (position == Position::None)
        return scrollToRect(row, animated);
    const QMarginsF inset = contentInset();
    const double room = height() - inset.top() - inset.bottom() - row.height();
    const double above = position == Position::Top ? 0 : position == Position::Middle ? room / 2 : room;
    const double y = std::clamp(row.top() - above - inset.top(), minimumOffset().y(), maximumOffset().y());
    setContentOffset(QPointF(contentOffset().x(), y), animated);
}

// Selection

void TableView::selectRow(const IndexPath& path, bool animated, Position position)
{
    if (selected_ && *selected_ != path)
        deselectRow(*selected_, animated);
    if (!measured_)
        measure();
    if (!has(path))
        return;
    selected_ = path;
    if (const auto found = cells_.find(path); found != cells_.end())
        found->second->setSelected(true, animated);
    if (position != Position::None)
        scrollToRow(path, position, animated);
}

void TableView::deselectRow(const IndexPath& path, bool animated)
{
    if (selected_ == path)
        selected_.reset();
    if (const auto found = cells_.find(path); found != cells_.end())
        found->second->setSelected(false, animated);
}

void TableView::tapped(TableViewCell& cell)
{
    const auto self = weak_from_this().lock();
    const auto path = indexPathForCell(cell);
    if (!path || !sourceHas(*path))
        return;
    if (selected_ && *selected_ != *path) {
        const auto old = *selected_;
        deselectRow(old, false);
        if (delegate_ && sourceHas(old))
            delegate_->didDeselectRow(*this, old);
    }
    selectRow(*path);
    if (delegate_ && sourceHas(*path))
        delegate_->didSelectRow(*this, *path);
}

// The delete button

bool TableView::beginSwipe(const Gesture& pan)
{
    const auto toHere = toWindow().inverted();
    const QPointF start = toHere.map(pan.touch().start);
    const QPointF way = toHere.map(pan.touch().position) - start;
    if (swipe_ && swipe_->isOpen())
        return swipe_->takesDrag(way);
    const auto hit = ScrollView::hitTest(start);
    if (hit && hit.get() != this && !indexPathForCell(*hit))
        return false;  // on what covers the row, such as the notice of a failed reading
    const auto path = indexPathForRowAtPoint(start);
    if (way.x() >= 0 || !path || !sourceHas(*path) || !source_->canEditRow(*this, *path))
        return false;
    const auto cell = cellForRow(*path);
    if (!cell)
        return false;
    closeSwipe(false);
    swipeCell_ = cell;
    swipe_ = std::make_shared<RowSwipe>(*cell);
    swipe_->setButtons(
        {{delegate_ ? delegate_->titleForDeleteButton(*this, *path) : QStringLiteral("删除")}});
    swipe_->tapped = [this](int) { deleteTapped(); };
    return true;
}

void TableView::deleteTapped()
{
    const auto self = weak_from_this().lock();
    const auto path = swipeCell_ ? indexPathForCell(*swipeCell_) : std::nullopt;
    if (path && sourceHas(*path))
        source_->commitDelete(*this, *path);
    closeSwipe();
}

bool TableView::hasOpenRow() const
{
    const auto swipe = swipePan_->state();  // the finger may rest before the row has moved
    return swipe == Gesture::State::Began || swipe == Gesture::State::Changed ||
           std::ranges::any_of(cells_, [](const auto& row) { return row.second->bounds().x() != 0; });
}

void TableView::closeSwipe(bool animated)
{
    if (!swipe_)
        return;
    swipe_->setOpen(false, animated);
    if (animated)
        return;  // the button stays behind the row's end until the next one
    swipe_->setButtons({});
    swipe_ = nullptr;
    swipeCell_ = nullptr;
}

// While a delete button is open, a touch anywhere else closes it and does nothing more.
std::shared_ptr<View> TableView::hitTest(QPointF point)
{
    auto hit = ScrollView::hitTest(point);
    const bool closes = hit && swipe_ && swipe_->isOpen() && !swipe_->holds(*hit);
    return closes ? shared_from_this() : hit;
}

void TableView::touchesBegan(Touch& touch)
{
    ScrollView::touchesBegan(touch);
    closeSwipe();
}

}  // namespace ui
