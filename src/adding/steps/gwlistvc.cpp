#include "adding/steps/gwlistvc.h"

#include "home/commonhandle.h"
#include "ui/kit/toast.h"
#include "ui/widgets/geometry.h"

namespace adding {

using namespace ui;

GWListCell::GWListCell() : TableViewCell(Style::Default, "gwlistCell")
{
    setSelectionStyle(Selection::None);
    cameraImageView = addPicture({.frame = {10, 10, 40, 40}});
    titleLabel = addLabel({.frame = {60, 10, 200, 40}, .size = 14, .color = Qt::black, .shrinks = true});
}

TableView& FoundListStep::addTable(const QRectF& frame)
{
    tableView_ = view()->add<TableView>(frame);
    tableView_->setGrowsWithParent(true);
    tableView_->setBackgroundColor(look::formGround);
    tableView_->setSeparatorColor({});
    tableView_->setShowsVerticalScrollIndicator(false);
    tableView_->setRowHeight(60);
    tableView_->setDataSource(this);
    tableView_->setDelegate(this);
    return *tableView_;
}

void FoundListStep::viewWillAppear(bool animated)
{
    FindingStep::viewWillAppear(animated);
    found(param<home::Broadcasts>());
}

void FoundListStep::found(const home::Broadcasts& candidates)
{
    gwArray_ = candidates;
    tableView_->reloadData();
}

void FoundListStep::foundOwn(const Broadcast& device)
{
    makeToast(alreadyAdded(devName()));
    FindingStep::foundOwn(device);
    if (gwArray_.isEmpty())
        subStepPrevious();  // the step below goes on sending the Wi-Fi
}

void FoundListStep::searchAgain()
{
    found(cameraGw(home::KRCommonHandle::broadcastInfo()));
    KovraConfigSDK::sharedConfigSDK().searchGateway();
}

std::shared_ptr<TableViewCell> FoundListStep::cellForRow(TableView& table, const IndexPath& path)
{
    auto cell = std::static_pointer_cast<GWListCell>(table.dequeueReusableCell("gwlistCell"));
    if (!cell) {
        cell = std::make_shared<GWListCell>();
        dressCell(*cell);
    }
    cell->titleLabel->setText(nameOf(*gwArray_[path.row]));
    return cell;
}

void FoundListStep::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    if (!isConnecting())
        connectToGw(*gwArray_[path.row]);
}

void GWListVC::viewDidLoad()
{
    FoundListStep::viewDidLoad();
    GWListView& page = stepView();
    page.addHeading(devName() + "确认");
    page.addTip({0, 140, 320, 20}, "搜索到以下" + devName())->setTextColor(look::step);
    const auto refreshButton =
        page.addButton({.frame = {130, 160, 60, 60}, .picture = "S【摄像头引导】$刷新.png"});
    refreshButton->onTap(this, &GWListVC::refreshButtonClick);
    addTable({20, 225, 280, page.height() - 225 - 44});
    page.addBottomButton("返回").onTap(this, &GWListVC::leftButtonClick);
}

void GWListVC::dressCell(GWListCell& cell)
{
    cell.cameraImageView->setImage(Image::named(picture_));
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
