#include "adding/gateway/preparegatewayvc.h"

#include "adding/gateway/hubsheet.h"
#include "cloud/data/error.h"
#include "home/commonhandle.h"
#include "home/notices.h"
#include "home/session.h"
#include "linkage/upkeep.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "screens/hubvisit.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/geometry.h"

namespace adding {
namespace {

using namespace ui;
using home::KRCommonHandle;
using model::ZDUserDefault;

class PrepareGatewayCell : public TableViewCell {
public:
    PrepareGatewayCell()
    {
        setBackgroundColor(Qt::transparent);
        setSelectionStyle(Selection::None);
        addPicture({.frame = {0, 2, 300, 40},
                    .name = Image::named("首次添加Ostrel列表条目背景.png").stretchable(),
                    .mode = ContentMode::Stretch});
        addView({.frame = {5, 7, 30, 30}, .fill = look::white, .radius = 15})
            ->setUserInteractionEnabled(false);
        addPicture({.frame = {8, 10, 24, 24}, .name = "S【Ostrel管理】$Ostrel图标.png"});
        titleLabel = addLabel({.frame = {43, 0, 247, 44}, .color = look::white, .shrinks = true});
    }

    std::shared_ptr<Label> titleLabel;
};

void showMain(const Controller& from)
{
    if (from.isOnTop())
        JJNavigationController::sharedInstance().popToMain();
}

void lastButtonClick()
{
    cloud::ZuvoUserSDK::sharedUserSDK().logout(ZDUserDefault::sharedDefault().userToken(), {});
    home::endSession();
}

}  // namespace

// The list

void PrepareGatewayVC::viewDidLoad()
{
    auto& page = *view();
    page.addPicture(
            {.frame = page.bounds(), .name = "D【登录】$登录页面背景.png", .mode = ContentMode::Stretch})
        ->setGrowsWithParent(true);
    table_ = page.add<TableView>(QRectF(10, 30, 300, page.height() - 170));
    table_->setGrowsWithParent(true);
    table_->setBackgroundColor(Qt::transparent);
    table_->setSeparatorColor({});
    table_->setShowsVerticalScrollIndicator(false);
    table_->setDataSource(this);
    table_->setDelegate(this);
    const auto foot = page.addView({.frame = {0, page.height() - 140, 320, 140}});
    foot->setStaysAtBottom(true);
    rotateImageView_ = foot->addPicture({.frame = {140, 0, 40, 40}, .name = "C【初始引导】$等待旋转.png"});
    const auto scanButton = foot->addButton({.frame = {100, 50, 120, 25},
                                             .title = "重新扫描",
                                             .size = 13,
                                             .color = look::blue,
                                             .background = "C【初始引导】$重新扫描按钮.png",
                                             .pressedBackground = "C【初始引导】$重新扫描按钮_h.png"});
    scanButton->onTap(this, &PrepareGatewayVC::scanButtonClick);
    const auto lastButton = foot->addButton({.frame = {20, 90, 280, 40},
                                             .title = "返回上一步",
                                             .background = "C【初始引导】$返回上一步.png",
                                             .pressedBackground = "C【初始引导】$返回上一步_h.png"});
    lastButton->onTap(this, [] { lastButtonClick(); });
    setCurrentData(KRCommonHandle::broadcastInfo());
}

void PrepareGatewayVC::viewWillAppear(bool)
{
    Window::key()->setStatusBar(Window::StatusBar::Light);
}

void PrepareGatewayVC::setCurrentData(const home::Broadcasts& hubs)
{
    currentData_ = hubs;
    table_->reloadData();
}

std::shared_ptr<TableViewCell> PrepareGatewayVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto cell = table.reusableCell<PrepareGatewayCell>("PrepareGatewayCell");
    cell->titleLabel->setText(nameOf(*currentData_[path.row]));
    return cell;
}

void PrepareGatewayVC::scanButtonClick()
{
    auto& lan = KRCommonHandle::sharedClient();
    rotate360DegreeWithTime(*rotateImageView_, 1);
    KovraConfigSDK::sharedConfigSDK().searchGateway();
    lan.unSetBlock(this);
    lan.setBlock(this, [this, &lan](const home::Broadcasts& heard) {
        lan.unSetBlock(this);
        stopRotating(*rotateImageView_);
        setCurrentData(heard);
    });
}

void PrepareGatewayVC::didSelectRow(TableView&, const IndexPath& path)
{
    if (binding_.isUnderWay())
        return;
    const QString gwId = currentData_[path.row]->gwId;
    const screens::HubVisit how{.timeOut = hubTimedOut, .asks = {event_status_2}, .failure = hubUnreached};
    const auto open = [gwId](home::HubDone done) { openNewHub(gwId, std::move(done)); };
    screens::visitHub(*this, gwId, how, open, [=, this](const screens::HubOutcome& outcome) {
        if (!outcome.ok || !isOnTop())
            return;
        if (home::ownHub(gwId))
            makeToast(alreadyAdded());
        else
            bind(outcome.gateway, outcome.typedPassword);
    });
}

// A hub whose password had to be typed has one of its own already.
void PrepareGatewayVC::bind(const std::shared_ptr<Gateway>& gateway, bool isNewPwd)
{
    setCurrentData(withoutHub(currentData_, gateway->gwId));
    binding_.send(bindingOf(*gateway), guard([=, this](bool ok, const cloud::Answer& answer) {
                      if (!ok)
                          return cloud::ZuvoError::httpFailureWithInfo(answer.json);
                      isNewPwd ? showMain(*this) : pushPage(std::make_shared<PrepareGatewayAddVC>(*gateway));
                  }));
}

// The form

void PrepareGatewayAddVC::loadView()
{
    setView(std::make_shared<screens::PrepareGatewayAddView>(wholeScreen()));
}

void PrepareGatewayAddVC::viewDidLoad()
{
    auto& bar = form().fakeNavigationBar();
    bar.leftButton().onTap(this, [this] { popPage(); });
    bar.setRightTitle("下一步").onTap(this, &PrepareGatewayAddVC::clickNextButton);
    form().gatewayNameTF().setText(gateway_.gwAlias());
    form().loadStatus(gateway_.gwAppId);
}

void PrepareGatewayAddVC::clickNextButton()
{
    view()->endEditing();
    const QString name = form().gatewayNameTF().text(), key = form().gatewayPwdTF().text();
    if (name == gateway_.gwAlias() && key.isEmpty())
        return showMain(*this);
    if (form().isPasswordTooLong())
        return;
    const auto hub = std::make_shared<home::ZuvoModel>();
    hub->gwId = gateway_.gwId;
    hub->appId = gateway_.gwAppId;
    const screens::HubVisit how{.timeOut = hubTimedOut,
                                .texts = {{event_gateway_update_refused, "信息更新失败"}},
                                .failure = hubUnreached};
    const auto update = [=](home::HubDone done) { hub->updateAlias(name, key, std::move(done)); };
    screens::visitHub(*this, hub->gwId, how, update, [=, this](const screens::HubOutcome& outcome) {
        if (!outcome.ok)
            return;
        if (!key.isEmpty())  // else the hub has kept its key
            ZDUserDefault::sharedDefault().setGwPwd(key, hub->gwId);
        makeToast("信息更新成功");
        const auto& changed = outcome.gateway ? *outcome.gateway : gateway_;
        linkage::hubChanged(hub->appId, changed);  // it may have been the user's before
        hub->synWithGateway(changed, [](const cloud::Answer& answer) {
            answer.isAccepted() ? platform::notify(home::hubPasswordChanged) : showBindingError(answer);
        });
        showMain(*this);
    });
}

}  // namespace adding
