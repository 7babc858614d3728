#include "adding/devices/ccconfigcameravc.h"

#include "adding/gateway/wifihandover.h"
#include "home/commonhandle.h"
#include "platform/notifications.h"
#include "screens/zuvoreachability.h"
#include "ui/kit/toast.h"

namespace adding {
namespace {

using namespace ui;
using provisioning::Transmitter;

KovraConfigSDK& sdk()
{
    return KovraConfigSDK::sharedConfigSDK();
}

}  // namespace

void CCConfigCameraVC::viewDidLoad()
{
    auto& page = *view();
    bar().titleLabel().setText("配置摄像头");
    bar().leftButton().onTap(this, [this] { popPage(); });
    page.addLabel(
        {.frame = {20, 75, 280, 90},
         .text =
             "1、保证摄像头不连网线并处于开机状态。\n2、输入无线网络名称及访问密码，\n     点击扫描添加。",
         .size = 14,
         .lines = 0,
         .spacing = 4});
    addFields();
    const auto showPwdButton =
        page.addButton({.frame = {9, 290, 40, 40}, .picture = "选中3.png", .selected = "选中3_h.png"});
    showPwdButton->setTouchMargins({0, 0, 70, 0});  // its name, too
    showPwdButton->onTap(this, &CCConfigCameraVC::showPwdButtonClick);
    page.addLabel({.frame = {49, 290, 80, 40}, .text = "显示字符"});
    page.addButton({.frame = {20, 350, 280, 44},
                    .title = "扫描添加",
                    .background = "camera_sure.png",
                    .pressedBackground = "camera_sure_h.png"})
        ->onTap(this, &CCConfigCameraVC::sureButtonClick);
}

void CCConfigCameraVC::addFields()
{
    const auto add = [this](double top, const QString& placeholder, ReturnKey key) {
        return form().addRoundedField(
            {.frame = {20, top, 280, 40}, .placeholder = placeholder, .returnKey = key, .padding = 10});
    };
    ssidTF_ = add(185, "输入SSID", ReturnKey::Next);
    ssidTF_->on(Event::EndedOnExit, this, [this] { view()->endEditing(); });
    pwdTF_ = add(235, "输入密码", ReturnKey::Go);
    pwdTF_->setSecureTextEntry(true);
    pwdTF_->on(Event::EndedOnExit, this, &CCConfigCameraVC::sureButtonClick);
}

void CCConfigCameraVC::viewDidAppear(bool)
{
    showCurrentWifi();
    network_ = platform::observe(screens::netWorkChanged, [this](const auto&) { showCurrentWifi(); });
}

void CCConfigCameraVC::showCurrentWifi()
{
    const auto current = home::currentWifiSSID();
    const auto before = current.isEmpty() ? shownWifi_ : std::exchange(shownWifi_, current);
    const auto name = ssidTF_->text();
    const bool isTyped = !name.isEmpty() && name != before;
    if (!isTyped || (!before.isEmpty() && shownWifi_ != before))
        ssidTF_->setText(current);
}

void CCConfigCameraVC::viewWillDisappear(bool)
{
    network_.reset();
    stopSending();
}

void CCConfigCameraVC::showPwdButtonClick(Button& box)
{
    pwdTF_->setSecureTextEntry(box.isSelected());
    box.setSelected(!box.isSelected());
}

void CCConfigCameraVC::sureButtonClick()
{
    view()->endEditing();
    const WifiEntry wifi{ssidTF_->text(), pwdTF_->text()};
    if (wifi.ssid.isEmpty())
        makeToast("请输入当前wifi的ssid");
    else if (type_ == byHandOver)
        handOver(wifi);
    else if (type_ == byMulticast)
        multicast(wifi);
}

void CCConfigCameraVC::handOver(const WifiEntry& wifi)
{
    if (!WifiHandOver::fits(wifi))
        return makeToast(wifiTooLong);
    if (sdk().configWifiWithSSID(wifi.ssid, wifi.pwd) != 0)
        return makeToast(wifiNotSent);
    confirmations_ = 0;
    sdk().registerMainControlCallback(this, &CCConfigCameraVC::searchHac);
    waitingView_ = std::make_shared<ZuvoCountUpView>(view()->bounds());
    waitingView_->setTimeCount(30);
    waitingView_->showInView(*view(), whileAlive([this](bool) { stopSending(); }));
}

void CCConfigCameraVC::searchHac(const Params&, int event)
{
    if (event == event_wifi_accepted)
        static_cast<ZuvoCountUpView&>(*waitingView_)
            .messageLabel()
            .setText(QString::number(++confirmations_));
    else if (event == event_wifi_stopped)
        stopSending();
}

void CCConfigCameraVC::multicast(const WifiEntry& wifi)
{
    if (!Transmitter::fits(Transmitter::Camera, wifi.ssid, wifi.pwd))
        return makeToast(wifiTooLong);
    if (!transmitter_.start(wifi.ssid, wifi.pwd))
        return makeToast(wifiNotSent);
    waitingView_ = std::make_shared<ZuvoCountDownView>(view()->bounds());
    waitingView_->setTimeCount(60);
    waitingView_->setIsModal(false);
    waitingView_->showInView(*view(), whileAlive([this](bool byPage) {
        stopSending();
        if (!byPage)
            popPage();
    }));
}

void CCConfigCameraVC::stopSending()
{
    const auto waiting = std::exchange(waitingView_, nullptr);
    if (!waiting)
        return;
    sdk().unregisterAllMainControlCallbackWithDelegate(this);
    if (type_ == byHandOver)
        sdk().configWifiStop();
    transmitter_.stop();
    waiting->closeView();
}

}  // namespace adding
