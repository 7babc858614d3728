#include "ui/kit/font.h"

#include "ui/kit/look.h"
#include "ui/kit/rowswipe.h"
#include "ui/kit/tableview.h"
#include "ui/kit/window.h"

#include <QScopedValueRollback>

// How a table measures its rows, shows those in sight, and lets them come and go.
namespace ui {
namespace {

constexpr double thin = 0.5;  // a header of less height is none

std::shared_ptr<View> titleView(const QString& title, bool plain)
{
    auto view = std::make_shared<View>(QRectF(0, 0, 320, 28));
    if (plain)
        view->setBackgroundColor(look::ground);
    auto label = view->add<Label>(QRectF(15, 0, 290, 28), title);
    label->setFont(plain ? boldFont(14) : font(13));
    label->setTextColor(look::softText);
    return view;
}

// Whether the source has as many rows now as these changes make of those that are shown.
bool agrees(TableView& table, TableDataSource* source, const std::vector<IndexPath>& removed,
            const std::vector<IndexPath>& inserted)
{
    if (!source || source->numberOfSections(table) != table.numberOfSections())
        return false;
    for (int i = 0; i < table.numberOfSections(); ++i) {
        const auto isHere = [i](const IndexPath& path) { return path.section == i; };
        const auto count = table.numberOfRows(i) - std::ranges::count_if(removed, isHere) +
                           std::ranges::count_if(inserted, isHere);
        if (source->numberOfRowsInSection(table, i) != count)
            return false;
    }
    return true;
}

}  // namespace

// Measuring: only heights are asked for, no row is made.

void TableView::measure()
{
    if (busy_) {
        measured_ = false;
        return setNeedsLayout();
    }
    busy_ = true;
    measured_ = true;
    auto old = std::move(sections_);
    sections_.clear();
    double y = 0;
    const int count = source_ ? source_->numberOfSections(*this) : 0;
    for (int i = 0; i < count && source_; ++i) {  // it may leave while it is asked
        auto& section = sections_.emplace_back();
        if (size_t(i) < old.size()) {
            section.header = std::exchange(old[size_t(i)].header, nullptr);
            section.footer = std::exchange(old[size_t(i)].footer, nullptr);
        }
        measureSection(i, y);
    }
    for (auto& section : old)
        dropEdges(section);
    busy_ = false;
    setContentSize(QSizeF(0, y));
    setNeedsLayout();
}

void TableView::measureSection(int index, double& y)
{
    auto& section = sections_[size_t(index)];
    section.top = y;
    y += edgeHeight(index, true);
    const int count = std::max(0, source_->numberOfRowsInSection(*this, index));
    section.rows.reserve(size_t(count) + 1);
    section.rows.push_back(y);
    for (int row = 0; row < count; ++row) {
        y += std::max(0.0, delegate_ ? delegate_->heightForRow(*this, {index, row}) : rowHeight_);
        section.rows.push_back(y);
    }
    y += edgeHeight(index, false);
    section.bottom = y;
}

double TableView::edgeHeight(int index, bool header)
{
    double height = header ? headerHeight_ : footerHeight_;
    if (delegate_)
        height = header ? delegate_->heightForHeader(*this, index) : delegate_->heightForFooter(*this, index);
    if (height >= 0)
        return height;
    const auto view = edgeView(index, header);
    const double none = style_ == Style::Plain ? 0 : 18;
    return view ? view->frame().height() : none;
}

std::shared_ptr<View> TableView::edgeView(int index, bool header)
{
    auto& section = sections_[size_t(index)];
    auto& view = header ? section.header : section.footer;
    if (view)
        return view;
    const QScopedValueRollback busy(busy_, true);
    if (delegate_)
        view = header ? delegate_->viewForHeader(*this, index) : delegate_->viewForFooter(*this, index);
    if (!view && source_) {
        const QString title =
            header ? source_->titleForHeader(*this, index) : source_->titleForFooter(*this, index);
        if (!title.isEmpty())
            view = titleView(title, style_ == Style::Plain);
    }
    return view;
}

void TableView::dropEdges(Section& section)
{
    for (auto* view : {&section.header, &section.footer}) {
        if (*view && (*view)->superview() == this)
            (*view)->removeFromSuperview();
        *view = nullptr;
    }
}

// Showing

void TableView::boundsChanged(const QRectF& old)
{
    const auto self = weak_from_this().lock();
    ScrollView::boundsChanged(old);
    setNeedsLayout();
}

void TableView::layoutSubviews()
{
    if (frozen_ || busy_)
        return;
    if (!measured_)
        reload([](const IndexPath&) { return true; });
    showRows();
    showEdges();
}

QRectF TableView::seen() const
{
    return bounds().united(shownBounds());  // where an animation of the bounds ends, and where it is now
}

void TableView::showRows()
{
    const QScopedValueRollback busy(busy_, true);  // whoever is asked here may want a reload
    const QRectF seen = this->seen();
    std::erase_if(cells_, [&](const auto& entry) {
        const auto& [path, cell] = entry;
        const QRectF rect = rectForRow(path);
        if ((has(path) && rect.bottom() > seen.top() && rect.top() < seen.bottom()) || cell->isMoving())
            return false;
        recycle(cell);
        return true;
    });
    const auto count = sections_.size();
    for (size_t i = 0; i < count && measured_; ++i) {
        const auto& rows = sections_[i].rows;
        if (rows.back() <= seen.top() || rows.front() >= seen.bottom())
            continue;
        const auto first = std::ranges::upper_bound(rows, seen.top());
        for (auto row = std::max<long>(0, first - rows.begin() - 1);
             row + 1 < long(rows.size()) && rows[size_t(row)] < seen.bottom() && measured_; ++row)
            showRow({int(i), int(row)});
    }
    pool_.tidy(cells_.size() + 8, [this](const auto& cell) { return isShown(cell); });
}

void TableView::showRow(const IndexPath& path)
{
    const QRectF rect = rectForRow(path);
    auto found = cells_.find(path);
    const bool isNew = found == cells_.end();
    if (isNew) {
        if (rect.height() <= 0)
            return;
        const auto cell = makeCell(path);
        if (!cell)
            return;
        found = cells_.emplace(path, cell).first;
        const bool inserted = change_ && std::ranges::count(change_->inserted, path);
        withoutAnimation([&] {
            if (cell->superview() != this)
                insertSubview(cell, 0);
            cell->setFrame(inserted ? rect : rect.translated(0, closingUp_));
            cell->setAlpha(inserted ? 0 : 1);
            cell->setSelected(selected_ == path);
        });
        if (inserted)
            cell->setAlpha(1);
    }
    const auto cell = found->second;
    if (cell->frame() != rect)
        cell->setFrame(rect);
    const bool last = style_ == Style::Grouped && path.row + 1 == numberOfRows(path.section);
    cell->setSeparator(separatorColor_, last ? 0 : separatorLeft_, last ? 0 : separatorRight_);
    if (isNew && delegate_)
        delegate_->willDisplayCell(*this, *cell, path);
}

std::shared_ptr<TableViewCell> TableView::makeCell(const IndexPath& path)
{
    if (!sourceHas(path))
        return nullptr;  // gone since the last reload: its place stays empty
    auto cell = source_->cellForRow(*this, path);
    if (!cell)
        cell = std::make_shared<TableViewCell>();
    pool_.forget(cell);
    return cell;
}

void TableView::showEdges()
{
    const QScopedValueRollback busy(busy_, true);
    const QRectF seen = this->seen();
    const double top = bounds().top() + contentInset().top();
    for (int i = 0; i < numberOfSections(); ++i) {
        const auto& section = sections_[size_t(i)];
        const double header = section.rows.front() - section.top, end = section.rows.back();
        double y = section.top;
        if (style_ == Style::Plain)
            y = std::max(y, std::min(top, end - header));  // stays while its rows pass
        showEdge(i, true, y, header, seen);
        showEdge(i, false, end, sections_[size_t(i)].bottom - end, seen);
    }
}

void TableView::showEdge(int index, bool header, double y, double height, const QRectF& seen)
{
    const auto& section = sections_[size_t(index)];
    if (height < thin || y >= seen.bottom() || y + height <= seen.top()) {
        const auto view = header ? section.header : section.footer;
        if (view && view->superview() == this && !view->isMoving())
            view->removeFromSuperview();
        return;
    }
    const auto view = edgeView(index, header);
    if (!view)
        return;
    const QRectF frame(0, y, width(), height);
    if (view->superview() != this) {  // it comes above the rows, but below what covers them
        const auto isRow = [](const auto& child) { return dynamic_cast<TableViewCell*>(child.get()); };
        const auto last = std::ranges::find_if(subviews().rbegin(), subviews().rend(), isRow);
        withoutAnimation([&] {
            insertSubview(view, int(last.base() - subviews().begin()));
            view->setFrame(frame);
        });
    }
    if (view->frame() != frame)
        view->setFrame(frame);
}

// Reuse

void TableView::recycle(const std::shared_ptr<TableViewCell>& cell)
{
    if (cell == swipeCell_)
        closeSwipe(false);
    cell->pressed_ = false;
    cell->setHighlighted(false);
    cell->setSelected(false);
    pool_.give(cell);
}

bool TableView::isShown(const std::shared_ptr<TableViewCell>& cell) const
{
    return std::ranges::any_of(cells_, [&](const auto& entry) { return entry.second == cell; });
}

// Changes

// To be called while the rows are still those from before.
void TableView::sourceHasChanged()
{
    if (busy_ || !measured_ || !source_)
        return;
    int count = 0;
    for (int i = 0; i < numberOfSections(); ++i)
        count -= numberOfRows(i);
    for (int i = 0; i < source_->numberOfSections(*this); ++i)
        count += source_->numberOfRowsInSection(*this, i);
    if (count < 0 || hasOpenRow())
        rowsWillMove();
    if (count < 0 && window() && !isDragging())  // a finger that rests on a row would have the next one
        window()->cancelTouches(*this);
}

void TableView::reloadData()
{
    sourceHasChanged();
    selected_.reset();
    for (size_t i = 0; !busy_ && i < sections_.size(); ++i)
        dropEdges(sections_[i]);
    reload([](const IndexPath&) { return true; });
}

void TableView::reloadSections(const std::vector<int>& sections)
{
    sourceHasChanged();
    for (int section : sections) {
        if (!busy_ && section >= 0 && section < numberOfSections())
            dropEdges(sections_[size_t(section)]);
    }
    reload([&](const IndexPath& path) { return std::ranges::count(sections, path.section) > 0; });
}

void TableView::reloadRow(const IndexPath& path)
{
    reload([&](const IndexPath& other) { return other == path; });
}

void TableView::reload(const std::function<bool(const IndexPath&)>& which)
{
    if (busy_) {
        measured_ = false;  // in a later pass
        return setNeedsLayout();
    }
    std::vector<std::shared_ptr<TableViewCell>> leaving;  // recycling one may reload again
    std::erase_if(cells_, [&](const auto& entry) {
        if (!which(entry.first))
            return false;
        leaving.push_back(entry.second);
        return true;
    });
    for (const auto& cell : leaving)
        recycle(cell);
    measure();
}

std::optional<IndexPath> TableView::Change::moved(IndexPath path) const
{
    if (std::ranges::count(removed, path))
        return std::nullopt;
    path.row -= int(std::ranges::count_if(
        removed, [&](const IndexPath& gone) { return gone.section == path.section && gone.row < path.row; }));
    auto places = inserted;
    std::ranges::sort(places);
    for (const auto& place : places)
        path.row += place.section == path.section && place.row <= path.row;
    return path;
}

void TableView::insertRows(const std::vector<IndexPath>& paths, bool animated)
{
    apply({{}, paths}, animated);
}

void TableView::deleteRows(const std::vector<IndexPath>& paths, bool animated)
{
    apply({paths, {}}, animated);
}

void TableView::apply(const Change& change, bool animated)
{
    sourceHasChanged();
    if (busy_ || !measured_ || !animated || !window() ||
        !agrees(*this, source_.get(), change.removed, change.inserted))
        return reloadData();
    std::vector<std::shared_ptr<TableViewCell>> fading;
    double closingUp = 0;
    for (const auto& path : change.removed)
        closingUp += rectForRow(path).height();
    for (const auto& [path, cell] : std::exchange(cells_, {})) {
        if (const auto to = change.moved(path))
            cells_.emplace(*to, cell);
        else
            fading.push_back(cell);
    }
    if (selected_)
        selected_ = change.moved(*selected_);
    frozen_ = true;
    const auto changes = [&] {
        frozen_ = false;
        change_ = &change;
        closingUp_ = closingUp;
        for (const auto& cell : fading) {
            cell->setUserInteractionEnabled(false);
            cell->setAlpha(0);
            sendToBack(*cell);
        }
        measure();
        showRows();  // not layoutIfNeeded(), which would also move what new rows hold
        showEdges();
        change_ = nullptr;
        closingUp_ = 0;
    };
    animate(300ms, changes, [this, life = life(), fading](bool) {
        for (const auto& cell : fading) {
            cell->setUserInteractionEnabled(true);
            cell->setAlpha(1);
            if (life.expired() || !isShown(cell))
                cell->removeFromSuperview();
        }
        if (!life.expired())
            setNeedsLayout();  // rows that have moved out of sight go
    });
}

}  // namespace ui
