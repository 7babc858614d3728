#include "adding/gateway/miniguide.h"

#include "adding/gateway/hubsheet.h"
#include "adding/steps/awaydevices.h"
#include "cloud/data/notifychannel.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "ui/kit/pagedots.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace adding {
namespace {

using namespace ui;

const QString rejoin =
    "如果您的手机未能自动连入刚才输入的WIFI网络，请再次打开手机端的WIFI设置页面，"
    "选择连入您刚才输入的WIFI网络。";
const QRectF faceFrame(80.5, 111, 159, 159);

}  // namespace

void ZuvoMiniGWStepBaseVC::setUp(const Look& look)
{
    auto& page = *view();
    const auto bgImageView =
        page.addPicture({.frame = page.bounds(), .name = "zuvo_bg_guide.jpg", .mode = ContentMode::Stretch});
    bgImageView->setGrowsWithParent(true);
    skipButton_ = page.addButton(
        {.frame = {261, 43, 50, 21}, .title = "跳过", .size = 14, .background = "zuvo_btn_small.png"});
    skipButton_->setTouchMargins({10, 10, 9, 10});
    skipButton_->onTap(this, &ZuvoMiniGWStepBaseVC::skipButtonClick);

    const auto foot = page.addView({.frame = {0, page.height() - 186, 320, 186}});
    foot->setStaysAtBottom(true);
    foot->addLabel({.frame = {21, 0, 200, 30},
                    .text = QStringLiteral("STEP%1").arg(look.dot + 1),
                    .size = 18,
                    .color = look::white});
    foot->addLabel({.frame = {21, 30, 278, 75 + look.buttonDrop},
                    .text = look.text,
                    .size = 12,
                    .color = look::white,
                    .align = Qt::AlignLeft | Qt::AlignTop,
                    .lines = 0});
    foot->addButton({.frame = {21, 105 + look.buttonDrop, 278, 36},
                     .title = look.button,
                     .size = 16,
                     .background = "zuvo_btn.png",
                     .hidden = look.button.isEmpty()})
        ->onTap(this, &ZuvoMiniGWStepBaseVC::nextButtonClick);
    const auto dots = foot->add<PageDots>(QRectF(110, 146 + look.dotsDrop, 100, 20));
    dots->setUserInteractionEnabled(false);
    dots->setNumberOfPages(5);
    dots->setCurrentPage(look.dot);
    dots->setCurrentColor(rgb(0xF6FBFE));
    dots->setOtherColor(rgb(0x8ECAED));
}

void ZuvoMiniGWStepBaseVC::addCaption(const QRectF& frame, const QString& text, double size)
{
    view()->addLabel(
        {.frame = frame, .text = text, .size = size, .color = look::white, .align = Qt::AlignCenter});
}

void ZuvoMiniGWStepBaseVC::viewWillAppear(bool)
{
    Window::key()->setStatusBar(Window::StatusBar::Light);
}

void ZuvoMiniGWStepBaseVC::skipButtonClick()
{
    if (isOnTop())
        JJNavigationController::sharedInstance().popToMain(false);
}

void ZuvoMiniGWStep1VC::viewDidLoad()
{
    setUp({.dot = 0, .text = "接通主机电源，电源指示灯变亮。"});
    view()->addPicture({.frame = {88, 101, 144, 164}, .name = "zuvo_guide1.png"});
    KovraConfigSDK::sharedConfigSDK().searchClearGateway();
    KovraConfigSDK::sharedConfigSDK().searchGateway();
}

void ZuvoMiniGWStep1VC::nextButtonClick()
{
    const auto wifi = home::currentWifiSSID();
    if (!wifi.isEmpty() && std::exchange(shownWifi_, wifi) != wifi)
        *typed_ = {cloud::isHubAccessPoint(wifi) ? QString() : wifi};
    pushPage(std::make_shared<ZuvoMiniGWStep2VC>(typed_));
}

void ZuvoMiniGWStep2VC::viewDidLoad()
{
    setUp({.dot = 1, .text = accessPointInstructions(), .buttonDrop = 15, .dotsDrop = 10});
    view()->addPicture({.frame = {54, 101.6, 212, 188.8}, .name = "zuvo_guide2.png"});
}

void ZuvoMiniGWStep2VC::nextButtonClick()
{
    if (const auto id = hubIdOfAccessPoint(home::currentWifiSSID()))
        pushPage(std::make_shared<ZuvoMiniGWStep3VC>(typed_, *id));
    else
        makeToast("请先连接到指定WIFI");
}

void ZuvoMiniGWStep3VC::viewDidLoad()
{
    setUp({.dot = 2,
           .text = "请在上面的输入框中输入要加入WIFI的网络名称和密码，点击【初始化主机】。",
           .button = "初始化主机",
           .buttonDrop = 15,
           .dotsDrop = 10});
    addCaption({0, 120, 320, 40}, "主机配置", 16);
    wifiSsidTF_ =
        view()->addField({.frame = {20, 165, 280, 40}, .placeholder = "请输入WIFI名称", .clears = true});
    wifiPwdTF_ = view()->addField(
        {.frame = {20, 210, 280, 40}, .placeholder = "请输入密码", .secure = true, .clears = true});
    for (const auto& field : {wifiSsidTF_, wifiPwdTF_}) {
        field->setBackground(Image::named("首次添加Ostrel列表条目背景.png").stretchable());
        field->setLeftPadding(10);
        field->setTextColor(look::white);
        field->setTintColor(look::white);
        field->setPlaceholderColor(look::veil);
    }
    wifiSsidTF_->setText(typed_->ssid);
    wifiPwdTF_->setText(typed_->pwd);
}

void ZuvoMiniGWStep3VC::viewWillDisappear(bool)
{
    *typed_ = {wifiSsidTF_->text(), wifiPwdTF_->text()};
    handOver_.stop();
}

void ZuvoMiniGWStep3VC::nextButtonClick()
{
    view()->endEditing();
    handOver_.start(*view(), {wifiSsidTF_->text(), wifiPwdTF_->text()},
                    [this] { pushPage(std::make_shared<ZuvoMiniGWStep4VC>(miniMac_)); });
}

void ZuvoMiniGWStep4VC::viewDidLoad()
{
    setUp({.dot = 3,
           .text =
               "主机重启中，等待已配置设备弹出，点击弹出的设备。(看到指示灯全亮说明重启完毕，" + rejoin + ")",
           .button = {},
           .buttonDrop = 20,
           .dotsDrop = 12});
    skipButton().setHidden(true);
    const QColor glow = rgb(0x4AFEDE);
    circleView_ = view()->add<ProgressRing>(QRectF(70, 85, 180, 180));
    circleView_->setTrackColor(rgb(0xFFFFFF, 0.5));
    circleView_->setProgressColor(glow);
    circleView_->setProgress(1);
    timeLabel_ = view()->addLabel({.frame = circleView_->frame(),
                                   .text = QString::number(time_),
                                   .size = 90,
                                   .color = glow,
                                   .align = Qt::AlignCenter});
    view()->addLabel(
        {.frame = {200, 188, 30, 30}, .text = "s", .size = 16, .color = glow, .align = Qt::AlignCenter});
    addCaption({0, 270, 320, 30}, "主机重启倒计时", 14);
    platform::every(this, 1s, [this] { timeChange(); });
    platform::every(this, 300ms, [this] { progressChange(); });
}

void ZuvoMiniGWStep4VC::viewDidAppear(bool)
{
    home::KRCommonHandle::sharedClient().setBlock(
        this, [this](const home::Broadcasts& heard) { hubsHeard(heard); });
    popupEnded_ = platform::observe(addGateway, [this](const auto& notice) { popupEnded(notice); });
}

void ZuvoMiniGWStep4VC::viewDidDisappear(bool)
{
    home::KRCommonHandle::sharedClient().unSetBlock(this);
    popupEnded_ = {};
}

// On its own Wi-Fi the hub hasn't joined the home's yet. One that the account has already was only told
// another Wi-Fi: no popup offers it.
void ZuvoMiniGWStep4VC::hubsHeard(const home::Broadcasts& heard)
{
    const auto& cache = home::KRDataCache::sharedInstance();
    if (heard.isEmpty() || !cache.knowsHubs() || !isOnTop() || home::isAtHubAccessPoint())
        return;
    if (const auto known = cache.zuvoWithGwId(miniMac_); known && isAmong(heard)) {
        stopProgress();
        AwayDevices::drop(known->appId);
        return pushPage(std::make_shared<ZuvoMiniGWStepSuccessVC>());
    }
    const auto offers = home::KRCommonHandle::gatewayFilter(heard);
    isHubFound_ = isAmong(offers);
    ZuvoGateWayView::offer(*view(), offers);
}

void ZuvoMiniGWStep4VC::timeChange()
{
    if (--time_ >= 0)
        return timeLabel_->setText(QString::number(time_));
    stopProgress();
    circleView_->setProgress(0);
    // It goes on waiting for the popup, which comes no more if the hub is switched off: leave a way out.
    skipButton().setHidden(false);
    if (!isHubFound_)
        pushPage(std::make_shared<ZuvoMiniGWStepFailureVC>());
}

void ZuvoMiniGWStep4VC::progressChange()
{
    circleView_->setProgress(std::max(0.0, circleView_->progress() - 0.3 / restartSeconds));
}

bool ZuvoMiniGWStep4VC::isAmong(const home::Broadcasts& hubs) const
{
    return std::ranges::any_of(hubs, [this](const auto& hub) { return home::isSameId(hub->gwId, miniMac_); });
}

void ZuvoMiniGWStep4VC::popupEnded(const platform::Notice& notice)
{
    const auto* hubs = std::any_cast<home::Broadcasts>(&notice.object);
    if (!isOnTop() || !hubs || !isAmong(*hubs))
        return;
    stopProgress();
    if (notice.info["addstatus"].toBool())
        pushPage(std::make_shared<ZuvoMiniGWStepSuccessVC>());
    else
        pushPage(std::make_shared<ZuvoMiniGWStepFailureVC>());
}

void ZuvoMiniGWStepSuccessVC::viewDidLoad()
{
    setUp({.dot = 4,
           .text = "主机已连入WIFI网络，\n欢迎加入Tarmio智能大家庭！",
           .button = {},
           .buttonDrop = 20,
           .dotsDrop = 12});
    view()->addPicture({.frame = faceFrame, .name = "zuvo_smile_guide.png"});
    platform::after(this, 1s, whileAlive([this] { skipButtonClick(); }));
}

void ZuvoMiniGWStepFailureVC::viewDidLoad()
{
    setUp({.dot = 3,
           .text = "主机正在重启中，看到指示灯全亮说明重启完毕，" + rejoin,
           .button = "再试一次",
           .buttonDrop = 20,
           .dotsDrop = 12});
    view()->addPicture({.frame = faceFrame, .name = "zuvo_cry_guide.png"});
    addCaption({0, 275, 320, 30}, "添加失败请重试", 14);
}

void ZuvoMiniGWStepFailureVC::nextButtonClick()
{
    auto& stack = JJNavigationController::sharedInstance();
    const auto* first = stack.existViewController("ZuvoMiniGWStep1VC");
    if (first && isOnTop())
        stack.popTo(*first);
    else
        pushPage(std::make_shared<ZuvoMiniGWStep1VC>());
}

}  // namespace adding
