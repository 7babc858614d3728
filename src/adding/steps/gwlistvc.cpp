#include "adding/steps/gwlistvc.h"

#include "home/commonhandle.h"
#include "ui/widgets/geometry.h"

namespace adding {
namespace {

using namespace ui;

class GWListCell : public TableViewCell {
public:
    GWListCell(const QString& identifier, const QString& picture) : TableViewCell(Style::Default, identifier)
    {
        setSelectionStyle(Selection::None);
        addPicture({.frame = {10, 10, 40, 40}, .name = picture});
        title = addLabel({.frame = {60, 10, 200, 40}, .size = 14, .color = steplook::black, .shrinks = true});
    }

    std::shared_ptr<Label> title;
};

}  // namespace

void FoundListStep::addTable(const QRectF& frame, const QString& rowPicture)
{
    rowPicture_ = rowPicture;
    table_ = view()->add<TableView>(frame);
    table_->setGrowsWithParent(true);
    table_->setBackgroundColor(steplook::ground);
    table_->setSeparatorColor({});
    table_->setShowsVerticalScrollIndicator(false);
    table_->setRowHeight(60);
    table_->setDataSource(this);
    table_->setDelegate(this);
}

void FoundListStep::viewWillAppear(bool animated)
{
    FindingStep::viewWillAppear(animated);
    found(param<home::Broadcasts>());
}

void FoundListStep::found(const home::Broadcasts& candidates)
{
    found_ = candidates;
    table_->reloadData();
}

void FoundListStep::searchAgain()
{
    found(candidates(home::KRCommonHandle::broadcastInfo()));
    KovraConfigSDK::sharedConfigSDK().searchGateway();
}

std::shared_ptr<TableViewCell> FoundListStep::cellForRow(TableView& table, const IndexPath& path)
{
    const QString identifier = "gwlistCell";
    auto cell = std::static_pointer_cast<GWListCell>(table.dequeueReusableCell(identifier));
    if (!cell) {
        cell = std::make_shared<GWListCell>(identifier, rowPicture_);
        dressCell(*cell);
    }
    cell->title->setText(nameOf(*found_[path.row]));
    return cell;
}

void FoundListStep::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    if (!isConnecting())
        connectToGw(*found_[path.row]);
}

void GWListVC::viewDidLoad()
{
    FoundListStep::viewDidLoad();
    auto& page = stepView();
    page.addHeading(devName() + "确认");
    page.addTip({0, 140, 320, 20}, "搜索到以下" + devName())->setTextColor(steplook::accent);
    page.addButton({.frame = {130, 160, 60, 60}, .picture = "S【摄像头引导】$刷新.png"})
        ->onTap(this, &GWListVC::refreshButtonClick);
    addTable({20, 225, 280, page.height() - 225 - 44}, picture_);
    page.addBottomButton("返回").onTap(this, &GWListVC::leftButtonClick);
}

void GWListVC::dressCell(TableViewCell& cell)
{
    cell.setBackgroundColor(Qt::transparent);
    cell.setBackgroundView(std::make_shared<ImageView>(Image::named("camera_bg.png")));
    cell.setSelectedBackgroundView(std::make_shared<ImageView>(Image::named("camera_bg_h.png")));
}

void GWListVC::refreshButtonClick(Button& button)
{
    platform::cancel(turning_);
    rotate360DegreeWithTime(button, 1);
    turning_ = platform::after(&button, 1s, [&button] { stopRotating(button); });
    searchAgain();
}

}  // namespace adding
