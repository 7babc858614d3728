// Tables, swipeable rows, refreshing and grids.
#include "ui/demo/examples.h"
#include "ui/kit/colors.h"
#include "ui/kit/font.h"
#include "ui/kit/gridview.h"
#include "ui/kit/look.h"
#include "ui/kit/refresh.h"
#include "ui/kit/swipecell.h"
#include "ui/kit/tableview.h"

namespace demo {
namespace {

// Shared by all the lists below, which index into it or copy from it and leave it unchanged.
const QStringList devices = {"客厅的灯", "卧室的灯", "空调",   "窗帘",   "插座",       "门锁",
                             "摄像机",   "电视",     "加湿器", "净化器", "扫地机器人", "热水器"};

// A round coloured mark with the first character of a name.
class Mark : public ui::Drawing {
public:
    // The name must not be empty, since front() needs a character. The hue depends on that first
    // character alone, so equal initials share a colour: "×" is 215, and 215 * 47 % 360 gives 25.
    Mark(const QString& name, double size)
        : letter_(name.left(1)), hue_(name.front().unicode() * 47 % 360), size_(size)
    {
    }
    QSizeF size() const override { return QSizeF(size_, size_); }
    void draw(QPainter& painter, const QRectF& rect) const override
    {
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor::fromHsv(hue_, 110, 220));
        painter.drawEllipse(rect);
        painter.setPen(Qt::white);
        // Follows the drawn rectangle, not size_, so the letter keeps its proportion when the
        // image is scaled: 40 high gives a font of 18.
        painter.setFont(ui::boldFont(rect.height() * 0.45));
        painter.drawText(rect, Qt::AlignCenter, letter_);
    }

private:
    QString letter_;
    int hue_;
    double size_;
};

ui::Image mark(const QString& name, double size = 32)
{
    return ui::Image(std::make_shared<Mark>(name, size));
}

// Section 0 shows names_ and can be edited; section 1 has three fixed rows that never touch
// names_.
class Rows : public platform::Owner, public ui::TableDataSource, public ui::TableDelegate {
public:
    int numberOfSections(ui::TableView&) override { return 2; }
    int numberOfRowsInSection(ui::TableView&, int section) override
    {
        return int(section == 0 ? names_.size() : 3);
    }
    QString titleForHeader(ui::TableView&, int section) override
    {
        return section == 0 ? "左滑可以删除" : "其它样式";
    }
    QString titleForFooter(ui::TableView&, int section) override
    {
        return section == 0 ? "点按一行会选中它" : QString();
    }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override
    {
        // Must come before names_ is indexed, because rows of section 1 have no entry there.
        if (path.section == 1)
            return other(path.row);
        auto cell = table.reusableCell("device", ui::TableViewCell::Style::Value);
        cell->textLabel().setText(names_[path.row]);
        cell->imageView().setImage(mark(names_[path.row]));
        // Depends on the position and not on the device: of the five rows at the start, 1 and 4
        // are offline.
        cell->detailTextLabel().setText(path.row % 3 == 1 ? "离线" : "在线");
        cell->setAccessoryType(ui::TableViewCell::Accessory::Disclosure);
        return cell;
    }
    bool canEditRow(ui::TableView&, const ui::IndexPath& path) override { return path.section == 0; }
    // The name goes first, so that the row count already answers 4 instead of 5 if the table asks
    // during deleteRow.
    void commitDelete(ui::TableView& table, const ui::IndexPath& path) override
    {
        names_.removeAt(path.row);
        table.deleteRow(path);
    }
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override { table.deselectRow(path); }

private:
    // Makes a new cell each time instead of reusing one, so the checkmark and the disabled
    // selection cannot turn up in another row.
    std::shared_ptr<ui::TableViewCell> other(int row) const
    {
        auto cell = std::make_shared<ui::TableViewCell>(ui::TableViewCell::Style::Subtitle);
        cell->textLabel().setText(row == 0 ? "两行文字" : row == 1 ? "打勾" : "不可选中");
        if (row == 0)
            cell->detailTextLabel().setText("第二行较小，颜色较浅");
        if (row == 1)
            cell->setAccessoryType(ui::TableViewCell::Accessory::Checkmark);
        if (row == 2)
            cell->setSelectionStyle(ui::TableViewCell::Selection::None);
        return cell;
    }

    // A copy, so deleting rows leaves devices and other pages as they are.
    QStringList names_ = devices.mid(0, 5);
};

class Swipes : public platform::Owner, public ui::TableDataSource, public ui::SwipeCellDelegate {
public:
    // Must be called before a button can be tapped, as swipeButtonTapped uses the label without
    // checking it.
    void setLog(std::shared_ptr<ui::Label> log) { log_ = std::move(log); }

    // Rows index straight into devices, so this may not exceed its twelve names.
    int numberOfRowsInSection(ui::TableView&, int) override { return 5; }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override
    {
        auto cell = table.reusableCell<ui::SwipeCell>("swipe");
        cell->textLabel().setText(devices[path.row]);
        // The position is the index that swipeButtonTapped receives: 0 renames, 1 deletes.
        cell->setRightButtons({{"改名", ui::look::blue}, {"删除"}});
        cell->setSwipeDelegate(this);
        if (path.row == 1)
            cell->showButtons(false);
        return cell;
    }
    // Only reports the choice in the label; no name or row is changed.
    void swipeButtonTapped(ui::SwipeCell& cell, int index) override
    {
        log_->setText((index == 0 ? "改名：" : "删除：") + cell.textLabel().text());
        cell.hideButtons();
    }

private:
    std::shared_ptr<ui::Label> log_;
};

// Loads twelve more rows at a time, a second after it was asked.
class Loading : public platform::Owner, public ui::TableDataSource {
public:
    int numberOfRowsInSection(ui::TableView&, int) override { return count_; }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override
    {
        auto cell = table.reusableCell("row");
        // The names repeat after twelve while the numbers run on: row 12 reads "13. 客厅的灯".
        cell->textLabel().setText(
            QString("%1. %2").arg(path.row + 1).arg(devices[path.row % devices.size()]));
        return cell;
    }
    // Has to run before refresh(), which uses header_. Both callbacks hold the table by reference,
    // so it must outlive them. The header asks for the first 12 rows again, the footer for 12 more
    // than are shown at that moment.
    void attach(ui::TableView& table)
    {
        header_ = table.add<ui::RefreshHeader>([this, &table] { load(table, 12); });
        footer_ = table.add<ui::LoadMoreFooter>([this, &table] { load(table, count_ + 12); });
    }
    void refresh() { header_->beginRefreshing(); }

private:
    void load(ui::TableView& table, int count)
    {
        // A new request replaces a waiting one, so a refresh and a load-more cannot both change
        // the count.
        platform::cancelAll(this);
        platform::after(this, std::chrono::seconds(1), [this, &table, count] {
            // Set before reloadData, which makes the table ask for the number of rows.
            count_ = count;
            table.reloadData();
            // Header and footer are both ended, whichever of them asked, since the request of one
            // may have replaced that of the other.
            header_->endRefreshing();
            // The count goes 12, 24, 36, 48; at 48 the footer is told there is no more. A refresh
            // sets it back to 12, which lets the footer work again.
            if (count_ < 48)
                footer_->endRefreshing();
            else
                footer_->endRefreshingWithNoMoreData();
        });
    }

    std::shared_ptr<ui::RefreshHeader> header_;
    std::shared_ptr<ui::LoadMoreFooter> footer_;
    int count_ = 12;
};

class Tiles : public platform::Owner, public ui::GridDataSource, public ui::GridDelegate {
public:
    int numberOfItems(ui::GridView&) override { return int(names_.size()); }
    std::shared_ptr<ui::GridCell> cellForItem(ui::GridView& grid, int index) override
    {
        // A new cell for each call, so the picture and label added below cannot pile up in a used
        // one.
        auto cell = std::make_shared<ui::GridCell>();
        const double width = grid.itemSize().width();
        // With the width of 70 used here the picture spans 15 to 55, and the label under it ends
        // at 66 of 70.
        cell->contentView().add<ui::ImageView>(QRectF(width / 2 - 20, 6, 40, 40), mark(names_[index]));
        auto label = cell->contentView().add<ui::Label>(QRectF(0, 48, width, 18), names_[index]);
        label->setFont(ui::font(12));
        label->setAlignment(Qt::AlignCenter);
        cell->setDeleteBadge(mark("×", 18));
        return cell;
    }
    // Same order as for table rows: the data shrinks before the grid is told.
    void deleteItem(ui::GridView& grid, int index) override
    {
        names_.removeAt(index);
        grid.removeItem(index);
    }

private:
    QStringList names_ = devices;
};

// The table is given a plain pointer, so the page keeps the source alive through keep(). The width
// of 320 is not zero, so block() centres the table instead of widening it.
template <class Source>
std::shared_ptr<ui::TableView> table(Examples& page, const std::shared_ptr<Source>& source, double height,
                                     ui::TableView::Style style = ui::TableView::Style::Plain)
{
    auto view = page.block(std::make_shared<ui::TableView>(QRectF(0, 0, 320, height), style));
    view->setDataSource(page.keep(source).get());
    return view;
}

}  // namespace

void rows(Examples& page)
{
    const auto source = std::make_shared<Rows>();
    table(page, source, 500, ui::TableView::Style::Grouped)->setDelegate(source.get());
}

void swipes(Examples& page)
{
    page.heading("向左拖动一行");
    const auto rows = std::make_shared<Swipes>();
    table(page, rows, 230);
    // The note is made after the table so that it stands below it, which is why the label reaches
    // the source only now.
    rows->setLog(page.note("还没有按过"));
}

void refreshing(Examples& page)
{
    const auto source = std::make_shared<Loading>();
    source->attach(*table(page, source, 440));
    // The plain pointer stays valid because table() has already handed the source to the page.
    page.action("刷新", [source = source.get()] { source->refresh(); });
}

void grids(Examples& page)
{
    // Each grid gets its own Tiles, so deleting in one leaves the others full. Four items fill a
    // row exactly: 4 * 70 plus 3 gaps of 8 is 304, which is 320 less the side insets of 8.
    const auto make = [&](ui::GridView::Arrangement arrangement, double height) {
        const auto tiles = page.keep(std::make_shared<Tiles>());
        auto grid = page.block(std::make_shared<ui::GridView>(QRectF(0, 0, 320, height), arrangement));
        grid->setItemSize(QSizeF(70, 70));
        grid->setSpacing(8);
        grid->setEdgeInsets(QMarginsF(8, 4, 8, 4));
        grid->setDataSource(tiles.get());
        grid->setDelegate(tiles.get());
        return grid;
    };
    page.heading("按行，长按进入编辑");
    auto rows = make(ui::GridView::Arrangement::Rows, 240);
    rows->setAllowsEditing(true);
    // Reads the state from the grid on each tap, so the button stays right when editing was
    // started by a long press.
    page.action("编辑", [rows = rows.get()] { rows->setEditing(!rows->isEditing()); });
    page.heading("按页");
    make(ui::GridView::Arrangement::Pages, 160)->setPagingEnabled(true);
    page.heading("一行");
    make(ui::GridView::Arrangement::Line, 80);
}

}  // namespace demo
