#pragma once

#include "linkage/commands.h"
#include "ui/kit/tableview.h"

// What the pages of this room have in common.
namespace linkage {

using Device = std::shared_ptr<home::KRDeviceInfo>;

// The end point as the data cache has it, or the device itself where the cache doesn't know its type.
Device asCached(const Device& device);
// The end point as its hub's list in the cloud has it now; none when that failed or lacks it.
void lookUpDevice(const home::KRDeviceInfo& device, std::function<void(const Device& found)> done);

// Stretches a picture behind a row. Without a second one the row doesn't show that it is pressed.
void setGround(ui::TableViewCell& row, const QString& picture, const QString& pressed = {});

// A table without lines and scroll bars that fills a page from there down, behind all else.
std::shared_ptr<ui::TableView> addTable(ui::View& page, double top, double rowHeight, const QColor& ground);

// The view of a page that is such a table.
class TablePageView : public ui::View {
public:
    TablePageView(const QRectF& frame, double top, double rowHeight, const QColor& ground)
        : View(frame), table_(addTable(*this, top, rowHeight, ground))
    {
    }
    ui::TableView& tableView() { return *table_; }

private:
    std::shared_ptr<ui::TableView> table_;
};

// The page is the table's data source and delegate.
template <class Page>
void serve(ui::TableView& table, Page* page)
{
    table.setDelegate(page);
    table.setDataSource(page);
}

}  // namespace linkage
