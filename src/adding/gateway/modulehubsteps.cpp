#include "adding/gateway/modulehubsteps.h"

#include "devices/hubs/myzuvoeditvc.h"
#include "home/datacache.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/geometry.h"
#include "ui/widgets/loadingview.h"

namespace adding {
namespace {

using namespace ui;

const QColor darkGray = rgb(0x4D4D4D), lightGray = rgb(0xA3A3A3);

}  // namespace

void MTListVC::viewDidLoad()
{
    FoundListStep::viewDidLoad();
    MTListView& page = stepView();
    page.addHeading("选择主机", 118, 36);
    page.addTip({0, 210, 320, 18}, "请选择以下您需要添加的主机型号")->setTextColor(darkGray);
    page.addLine({0, 238, 320, 0.5}, look::rule);
    addTable({0, 238.5, 320, page.height() - 238.5 - 60}).setBounces(false);
    tipRefreshLabel_ = page.addTip({0, page.height() - 88, 320, 28}, "正在刷新，请稍后...");
    tipRefreshLabel_->setBackgroundColor(look::formGround);  // it stands over the last row
    tipRefreshLabel_->setStaysAtBottom(true);
    const auto refreshButton =
        page.addBottomButtons({{.title = "刷新", .size = 20, .color = look::step, .fill = look::white}}, 60)
            .front();
    refreshButton->onTap(this, &MTListVC::refreshButtonClick);
    refreshImg_ = refreshButton->addPicture({.frame = {190, 18, 24, 24}, .name = "L【卡维Ostrel】等待.png"});
    endRefresh();
}

void MTListVC::dressCell(MTListCell& cell)
{
    cell.cameraImageView->setImage(Image::named("L【卡维Ostrel】mini启动图标.png"));
    cell.setBackgroundColor(look::rowGround);
    cell.addLine({0, 59.5, 320, 0.5}, look::rule);
}

void MTListVC::refreshButtonClick()
{
    tipRefreshLabel_->setHidden(false);
    refreshImg_->setHidden(false);
    rotate360DegreeWithTime(*refreshImg_, 1);
    platform::cancel(myTimer_);
    myTimer_ = platform::after(this, 2s, [this] { endRefresh(); });
    searchAgain();
}

void MTListVC::endRefresh()
{
    tipRefreshLabel_->setHidden(true);
    refreshImg_->setHidden(true);
    stopRotating(*refreshImg_);
}

void MTSuccessVC::viewDidLoad()
{
    ConfigStep::viewDidLoad();
    setNavTitle("智能家庭主机+添加");
    auto& page = stepView();
    page.addHeading("完成", 118, 36);
    page.addPicture({.frame = {88, page.height() / 2 - 72, 144, 144}, .name = "L【卡维Ostrel】图标完成.png"});
    page.addLabel({.frame = {0, page.height() - 145, 320, 40},
                   .text = "添加成功!\n您可以前往修改设备的名称和管理密码",
                   .size = 13,
                   .color = darkGray,
                   .align = Qt::AlignCenter,
                   .lines = 0})
        ->setStaysAtBottom(true);
    const auto buttons =
        page.addBottomButtons({{.title = "以后再说", .color = lightGray, .fill = look::white},
                               {.title = "前往修改", .color = look::step, .fill = look::white}},
                              60);
    buttons[0]->onTap(this, &MTSuccessVC::leftButtonAction);
    buttons[1]->onTap(this, &MTSuccessVC::rightButtonAction);
}

void MTSuccessVC::rightButtonAction()
{
    const auto listed = [this](const auto&, const auto&) {
        if (isOnTop())
            openHubForm();
    };
    home::KRDataCache::sharedInstance().gateWay_list(Waiting(*view()).until(guard(listed)));
}

void MTSuccessVC::openHubForm()
{
    const auto hub =
        home::KRDataCache::sharedInstance().zuvoWithGwId(param<std::shared_ptr<Gateway>>()->gwId);
    if (!hub)
        return makeToast("获取主机信息失败，请重试");
    hub->islocal = true;
    const auto form = std::make_shared<devices::MyZuvoEditVC>(hub);
    if (auto* main = JJNavigationController::sharedInstance().existViewController("KRMainVC"))
        form->setSupperViewController(main->shared_from_this());
    pushPage(form);
}

}  // namespace adding
