#include "linkage/ui/chooser.h"

#include "cloud/data/datasdk.h"
#include "cloud/user/account.h"
#include "devices/base/listicon.h"
#include "home/listedendpoint.h"
#include "screens/timeviews.h"
#include "ui/kit/forms.h"
#include "ui/widgets/loadingview.h"

namespace linkage {

using namespace ui;
using cloud::Answer;
using cloud::userSDK;
using cloud::userToken;

SLAddConditionCell::SLAddConditionCell()
{
    setGround(*this, "智能列表条目背景.png");
    select_ = addButton({.frame = {8, 11, 40, 40}, .picture = "选中3.png", .selected = "选中3_h.png"});
    icon_ = addPicture({.frame = {58, 15, 32, 32}});
    name_ = addLabel({.frame = {105, 15, 130, 30}, .size = 12});
    config_ = addButton({.picture = "首页设置按钮.png"});
}

void SLAddConditionCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    config_->setFrame(width() - 50, 13, 36, 36);
}

SLAddConditionVC::SLAddConditionVC(Purpose purpose, Groups selectedEp, RetBlock retBlock)
    : purpose_(purpose), mutableSelectedEp_(std::move(selectedEp)), retBlock_(std::move(retBlock))
{
}

void SLAddConditionVC::loadView()
{
    setView(std::make_shared<SLAddConditionView>(wholeScreen(), barHeight, 63, look::formGround));
}

void SLAddConditionVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpBar(purpose_ == Purpose::Conditions ? "选择条件" : "选择执行动作", Back, Text);
    topBar().setRightTitle("确定").titleLabel().setFont(font(14));
    if (purpose_ == Purpose::Conditions) {
        const auto timeDevice = SLLinkagePublic::timeDeviceInfoWithExeTime({});
        timeDevice->setAlias("时间条件");
        devices_ += timeDevice;
    }
    tableView().setSeparatorColor(look::line);
    serve(tableView(), this);
    epList();
}

void SLAddConditionVC::epList()
{
    const auto take = [this, waiting = Waiting(*view())](
                          const std::optional<QList<cloud::GatewayBinding>>& found, const Answer& answer) {
        auto hubs = found.value_or(QList<cloud::GatewayBinding>());
        hubs.removeIf([](const auto& hub) { return hub.app_id.isEmpty(); });
        for (const auto& hub : hubs)
            loadEndPoints(hub, waiting);
        if (hubs.isEmpty())
            waiting.end();
        if (!found)
            say(answer);
    };
    userSDK().search_gw(userToken(), guard(take));
}

// Each hub's rows appear as soon as it has answered.
void SLAddConditionVC::loadEndPoints(const cloud::GatewayBinding& hub, const Waiting& waiting)
{
    const auto take = [this, hub](const Answer& answer) {
        const auto entries = answer.list();
        if (!entries)
            return say(answer);
        for (const QJsonValue entry : *entries) {
            const auto device = home::listedEndPoint(hub.app_id, entry);
            device->gwId = hub.gw_id;
            if (isOffered(*device, purpose_))
                devices_ += device;
        }
        tableView().reloadData();
    };
    cloud::ZuvoDataSDK::sharedDataSDK().listDeviceEp(hub.app_id, waiting.until(guard(take)));
}

std::shared_ptr<TableViewCell> SLAddConditionVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto& device = *devices_[path.row];
    const auto filled = [&](auto row) {
        row->setSelectionStyle(TableViewCell::Selection::None);
        row->deviceLabel().setText(device.alias());
        row->configButton().setUserInteractionEnabled(false);
        const bool isChosen = !recordsOf(mutableSelectedEp_, device.epId()).isEmpty();
        row->selectButton().setSelected(isChosen);
        row->selectButton().setTag(isChosen);  // a double tap that drops it doesn't open its editor
        row->selectButton().onTap(this, &SLAddConditionVC::selectButtonClick);
        return row;
    };
    if (device.appId == timeAccessId)
        return filled(table.reusableCell<screens::SLTimeConditionCell>("timeConditionCell"));
    auto row = filled(table.reusableCell<SLAddConditionCell>("addConditionCell"));
    row->deviceImageView().setImage(devices::listIconOf(device));
    return row;
}

// The tick drops a chosen device. The rest of its row, the gear included, opens what was chosen.
void SLAddConditionVC::selectButtonClick(Button& button)
{
    const auto path = tableView().indexPathForCell(button);
    if (!path)
        return;
    const auto& device = devices_[path->row];
    if (recordsOf(mutableSelectedEp_, device->epId()).isEmpty())
        return edit(device);
    removeGroup(mutableSelectedEp_, device->epId());
    tableView().reloadData();
}

void SLAddConditionVC::edit(const Device& device)
{
    const auto changed = [this] { tableView().reloadData(); };
    if (device->appId == timeAccessId)
        choice_.openTime(mutableSelectedEp_, changed);
    else
        choice_.open(device, purpose_, mutableSelectedEp_, changed);
}

void SLAddConditionVC::navRight()
{
    if (retBlock_ && isOnTop())
        retBlock_(mutableSelectedEp_);
    popPage();
}

}  // namespace linkage
