#include "adding/devices/krguidvc.h"

#include "adding/devices/camerasteps.h"
#include "adding/gateway/epconfigvc.h"
#include "home/commonhandle.h"
#include "model/devicetypes.h"
#include "platform/files.h"
#include "platform/json.h"
#include "ui/kit/pages.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/autodialog.h"
#include "ui/widgets/geometry.h"

namespace adding {
namespace {

using namespace ui;

class KRGuidCell : public TableViewCell {
public:
    KRGuidCell()
    {
        setBackgroundColor(look::formGround);
        setAccessoryType(Accessory::Disclosure);
        setSelectionStyle(Selection::None);
        deviceImageView = addPicture({.frame = {15, 10, 32, 32}});
        deviceLabel = addLabel({.frame = {62, 0, 220, 52}});
    }

    std::shared_ptr<ImageView> deviceImageView;
    std::shared_ptr<Label> deviceLabel;
};

using KRGuideHelloView = StepView;

void popToMain()
{
    JJNavigationController::sharedInstance().popToMain(false);
}

}  // namespace

void KRGuidVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpBar("添加设备");
    view()->setBackgroundColor(look::formGround);
    initGroup();
    constexpr double top = barHeight + 37;
    table_ = view()->add<TableView>(QRectF(0, top, 320, view()->height() - top));
    table_->setGrowsWithParent(true);
    table_->setBackgroundColor(look::formGround);
    table_->setShowsVerticalScrollIndicator(false);
    table_->setRowHeight(52);
    table_->setDataSource(this);
    table_->setDelegate(this);
    view()->addLine({0, top, 320, 0.5}, look::rule);
    const auto list =
        platform::readFile(platform::resource(isGatewayGuid_ ? "DeviceGroupGw" : "DeviceGroup"));
    dataArray_ = platform::parseJson(list.value_or(QByteArray())).toArray();
    showGroup(0);
}

void KRGuidVC::initGroup()
{
    std::vector<std::shared_ptr<Button>> tabs;
    for (const QString group : {"所有", "安防", "控制", "感应", "能源"}) {
        const QString picture = "X【消息中心】$类型切换" + group;
        const auto tab = tabs.emplace_back(std::make_shared<Button>());
        dress(*tab, {.title = group,
                     .size = 13,
                     .color = look::softText,
                     .selectedColor = look::blue,
                     .picture = picture + ".png",
                     .pressed = picture + "_h.png",
                     .selected = picture + "_h.png",
                     .tag = int(tabs.size())});
        tab->setContentInsets({0, 0, 0, 10});  // the table covers that much
    }
    tabs.front()->setSelected(true);
    const auto groupView = view()->add<GuideTitleBar>(QRectF(0, barHeight, 320, 47));
    groupView->setButtonArray(tabs);
    groupView->setDelegate(this);
}

void KRGuidVC::showGroup(int index)
{
    singleDataArray_.clear();
    for (const auto& entry : dataArray_.at(index).toArray()) {
        if (const auto row = entry.toObject(); !row.isEmpty())
            singleDataArray_.push_back({row.begin().key().toInt(), row.begin()->toString()});
    }
    table_->reloadData();
    table_->setContentOffset({});
}

std::shared_ptr<TableViewCell> KRGuidVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto& row = singleDataArray_[size_t(path.row)];
    const auto cell = table.reusableCell<KRGuidCell>("KRGuidCell");
    cell->deviceImageView->setImage(Image::named(model::deviceIconNameForEpType(row.type, true)));
    cell->deviceLabel->setText(row.label);
    return cell;
}

void KRGuidVC::didSelectRow(TableView&, const IndexPath& path)
{
    if (isOnTop())
        add(singleDataArray_[size_t(path.row)].type);
}

void KRGuidVC::add(int type)
{
    static const QHash<int, Flow> ownHubs = {{101, Flow::ZuvoConfigMgr},
                                             {102, Flow::CalveroConfigMgr},
                                             {model::airCleanerType, Flow::AirCleanerConfigMgr},
                                             {model::wifiSocketType, Flow::WifiSocketConfigMgr},
                                             {model::sweepRobotType, Flow::SweepRobotConfigMgr}};
    const auto root = isGatewayGuid_ && supperViewController() ? supperViewController() : shared_from_this();
    if (ownHubs.contains(type)) {
        ConfigProcessMgr::startConfig(ownHubs[type], *root);
    } else if (type == model::cameraType || type == model::liveCameraType) {
        const auto choice = std::make_shared<KRCamNetChooseVC>();
        choice->setSupperViewController(root);
        pushPage(choice);
    } else if (type != model::foreignCameraType) {
        ConfigProcessMgr::startConfig(
            type == model::motionSensorType ? Flow::DrevoConfigMgr : Flow::ZigbeeConfigMgr, *this);
    }
}

void KRGuidVC::navLeft()
{
    popToMain();
}

void KROneKeyVC::viewDidLoad()
{
    KRGuidVC::viewDidLoad();
    setHeight(tableView(), tableView().height() - 85);
    const auto foot = view()->addView({.frame = {0, view()->height() - 85, 320, 85}});
    foot->setStaysAtBottom(true);
    foot->addLine({0, 0, 320, 0.5}, look::rule);
    foot->addLabel({.frame = {0, 0, 320, 25},
                    .text = "一次添加主机附近所有已通电的设备",
                    .size = 11,
                    .color = look::softText,
                    .align = Qt::AlignCenter});
    const auto oneKeyBtn =
        foot->addButton({.frame = {0, 25, 320, 60}, .title = "智能一键添加", .fill = look::answer});
    oneKeyBtn->onTap(this, &KROneKeyVC::autoBtnClick);
}

// A hub that was just added by its code can be chosen once it has told its access id: it is asked as soon as
// it is heard.
void KROneKeyVC::viewDidAppear(bool animated)
{
    KRGuidVC::viewDidAppear(animated);
    hubsForEndPoints();
    home::KRCommonHandle::sharedClient().setBlock(this, [](const auto&) { hubsForEndPoints(); });
}

void KROneKeyVC::viewWillDisappear(bool animated)
{
    KRGuidVC::viewWillDisappear(animated);
    home::KRCommonHandle::sharedClient().unSetBlock(this);
}

void KROneKeyVC::autoBtnClick()
{
    std::vector<ZuvoAutoDialog::Hub> hubs;
    for (const auto& hub : hubsForEndPoints())
        hubs.push_back({hub->gwId, nameOf(*hub)});
    const auto dialog = Window::key()->add<ZuvoAutoDialog>();
    dialog->whichBgAction(ZuvoAutoDialog::Chooser);
    dialog->showMyZuvo(
        hubs, whileAlive([this](const QString& gwId) { pushPage(makePage("OneKeyWaitingVC", gwId)); }));
    dialog->loadUiConfig();
}

void KRGuideHelloVC::loadView()
{
    const auto page = std::make_shared<KRGuideHelloView>(wholeScreen());
    setView(page);
    auto& bar = page->fakeNavigationBar();
    bar.setIsLightContent(true);
    bar.titleLabel().setText("添加设备");
    bar.leftButton().onTap(this, [] { popToMain(); });
    bar.setRightTitle("跳过").onTap(this, [] { popToMain(); });
    page->addHeading("你好！");
    page->addPicture({.frame = {0, 150, 320, page->height() - 300}, .name = "vhost_add_welcome_icon.png"})
        ->setGrowsWithParent(true);
    page->addTip({35, page->height() - 115, 250, 70},
                 "欢迎使用zuvo智慧生活系统\n我们将一步步引导您完成设备的安装")
        ->setStaysAtBottom(true);
    page->addBottomButton("开始").onTap(this, &KRGuideHelloVC::beginButtonClick);
}

void KRGuideHelloVC::beginButtonClick()
{
    const auto list = std::make_shared<KRGuidVC>();
    list->setSupperViewController(supperViewController());
    pushPage(list);
}

}  // namespace adding
