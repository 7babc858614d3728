#include "adding/steps/wifientry.h"

#include "adding/steps/awaydevices.h"
#include "cloud/data/notifychannel.h"
#include "home/commonhandle.h"
#include "platform/log.h"
#include "screens/zuvoreachability.h"
#include "ui/kit/toast.h"

namespace adding {

using namespace ui;

void hideBehindEye(ZuvoTextField& field)
{
    auto& eye = field.rightButton();
    eye.setImage(Image::named("F【Ostrel引导】$密码不可见.png"));
    eye.setImage(Image::named("F【Ostrel引导】$密码可见.png"), State::Selected);
    field.setSecureTextEntry(true);
    eye.onTap(&field, [&field, &eye] {
        eye.setSelected(!eye.isSelected());
        field.setSecureTextEntry(!eye.isSelected());
    });
}

void WifiEntryStep::viewDidLoad()
{
    ConfigStep::viewDidLoad();
    GWOnlineView& page = stepView();
    page.addHeading("无线连接", 75);
    page.addPicture({.frame = {0, 155, 320, 80}, .name = look_.picture});
    page.addTip({35, 255, 250, 50}, look_.tip);
    const double top = std::min(355.0, page.height() - 165);  // a low window's button would cover them
    ssidTF_ = addField(top, "确认wifi帐号");
    ssidTF_->rightButton().setImage(Image::named("S【摄像头引导】$wifi.jpg"));
    ssidTF_->rightButton().setUserInteractionEnabled(false);
    showWifi(home::currentWifiSSID());
    pwdTF_ = addField(top + 54, "输入wifi密码");
    pwdTF_->setKeyboardKind(KeyboardKind::Ascii);
    hideBehindEye(*pwdTF_);
    page.addBottomButtons({{.title = look_.button, .color = look_.buttonColor}}).front()->onTap(this, [this] {
        hideKeyBoard();
        beginButtonClick();
    });
    keyboard_ = observeKeyboard([this](const KeyboardChange& change) { keepClearOfKeyboard(change.height); });
}

std::shared_ptr<ZuvoTextField> WifiEntryStep::addField(double top, const QString& hint)
{
    const auto field = view()->add<ZuvoTextField>(QRectF(20, top, 280, 44));
    field->rightLabel().setText(hint);
    field->on(Event::EndedOnExit, this, &WifiEntryStep::hideKeyBoard);
    return field;
}

void WifiEntryStep::keepClearOfKeyboard(double keyboardHeight)
{
    const auto* edited = ssidTF_->isFirstResponder()  ? ssidTF_.get()
                         : pwdTF_->isFirstResponder() ? pwdTF_.get()
                                                      : nullptr;
    const double covered = edited ? edited->frame().bottom() - (view()->height() - keyboardHeight) : 0;
    animate(300ms, [&] { view()->setBounds({QPointF(0, std::max(0.0, covered)), view()->bounds().size()}); });
}

// A Wi-Fi that is gone for a moment, also when the form opens, changes nothing, nor does a hub's own. A name
// that the user has typed before the phone joined a Wi-Fi stays. The pass phrase belongs to the name beside
// it, and is cleared when another Wi-Fi replaces that.
void WifiEntryStep::showWifi(const QString& name)
{
    if (name.isEmpty() || cloud::isHubAccessPoint(name))
        return;
    const auto before = std::exchange(shownWifi_, name);
    const auto typed = ssidTF_->text();
    if (name == before || name == typed || (before.isEmpty() && !typed.isEmpty()))
        return;
    ssidTF_->setText(name);
    if (!before.isEmpty())
        pwdTF_->setText({});
}

void GWOnlineVC::viewDidAppear(bool)
{
    AwayDevices::refresh();
    showWifi(home::currentWifiSSID());
    network_ = platform::observe(screens::netWorkChanged, [this](const auto&) {
        LOG("---:" + home::currentWifiSSID());
        showWifi(home::currentWifiSSID());
    });
}

void GWOnlineVC::beginButtonClick()
{
    const auto wifi = entry();
    if (wifi.ssid.isEmpty())
        return makeToast("请输入当前wifi的ssid");
    if (!provisioning::Transmitter::fits(way_, wifi.ssid, wifi.pwd))
        return makeToast(wifiTooLong);
    AwayDevices::note();
    KovraConfigSDK::sharedConfigSDK().searchClearGateway();
    KovraConfigSDK::sharedConfigSDK().searchGateway();
    stepNext(wifi);
}

}  // namespace adding
