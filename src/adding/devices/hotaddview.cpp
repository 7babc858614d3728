#include "adding/devices/hotaddview.h"

#include "adding/devices/ccconfigcameravc.h"
#include "adding/gateway/codesteps.h"
#include "adding/gateway/miniguide.h"
#include "home/commonhandle.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace adding {
namespace {

using namespace ui;

void addDevice(Controller& from)
{
    const auto flow = ConfigProcessMgr::startConfig(Flow::ZigbeeConfigMgr, from);
    if (!systemReadsCodes())
        flow->subStepNext();
}

void addMiniZuvo(Controller& from)
{
    from.pushPage(std::make_shared<ZuvoMiniGWStep1VC>());
}

void configCamera(Controller& from)
{
    from.pushPage(std::make_shared<CCConfigCameraVC>(CCConfigCameraVC::byHandOver));
}

const struct {
    const char *title, *icon;
    void (*open)(Controller& from);
} addItemArray[] = {
    {"添加新设备", "alert_item_epoint.png", addDevice},
    {"添加2.0版本主机", "alert_item_zuvo.png", addMiniZuvo},
    {"添加摄像头wifi", "alert_item_camera.png", configCamera},
};
constexpr int entryCount = int(std::size(addItemArray));

}  // namespace

void HotAddView::showViewWithData(const home::Broadcasts& data, platform::Task finishBlock)
{
    auto& window = *Window::key();
    const auto others = home::KRCommonHandle::gatewayFilter(data);
    if (const auto shown = openIn<HotAddView>(window))
        return shown->setBcArray(others);
    const auto popup = std::make_shared<HotAddView>(window.bounds());
    popup->setBcArray(others);
    popup->open(window, std::move(finishBlock));
}

void HotAddView::hideView()
{
    if (const auto shown = openIn<HotAddView>(*Window::key()))
        shown->closeView();
}

HotAddView::HotAddView(const QRectF& frame) : HubSheet(frame, look::foundGround, TableView::Style::Grouped)
{
    tableView().setSectionHeaderHeight(10);
    tableView().setSectionFooterHeight(0.1);
}

void HotAddView::setBcArray(const home::Broadcasts& hubs)
{
    HubSheet::setBcArray(hubs);
    titleLabel().setText(hubs.isEmpty() ? "未发现网关" : QStringLiteral("发现%1个网关").arg(hubs.size()));
}

double HotAddView::panelHeight() const
{
    return std::min(44.0 * double(bcArray().size() + entryCount) + 60, 400.0);
}

void HotAddView::layoutSubviews()
{
    HubSheet::layoutSubviews();
    tableView().setFrame(10, 30, 300, popUpBgView().height() - 30);
}

int HotAddView::numberOfRowsInSection(TableView& table, int section)
{
    return section == 0 ? HubSheet::numberOfRowsInSection(table, section) : entryCount;
}

std::shared_ptr<TableViewCell> HotAddView::cellForRow(TableView& table, const IndexPath& path)
{
    const bool isFirst = path.row == 0, isLast = path.row == numberOfRowsInSection(table, path.section) - 1;
    const auto ground = QStringLiteral("add_cell_") + (isFirst  ? isLast ? "all" : "up"
                                                       : isLast ? "down"
                                                                : "mid");
    const auto cell = table.reusableCell<HotAddCell>("HotAddCell");
    if (path.section == 0)
        cell->fill("alert_item_add.png", "添加 " + nameOf(*bcArray()[path.row]), ground);
    else
        cell->fill(addItemArray[path.row].icon, addItemArray[path.row].title, ground);
    return cell;
}

void HotAddView::didSelectRow(TableView& table, const IndexPath& path)
{
    if (path.section == 0)
        return HubSheet::didSelectRow(table, path);
    closeView();
    addItemArray[path.row].open(*JJNavigationController::sharedInstance().topViewController());
}

}  // namespace adding
