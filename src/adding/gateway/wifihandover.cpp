#include "adding/gateway/wifihandover.h"

#include "gateway/kovraconfigsdk.h"
#include "home/commonhandle.h"
#include "platform/settings.h"
#include "ui/kit/toast.h"

namespace adding {
namespace {

using ui::makeToast;

constexpr auto failed = "向主机发送wifi信息失败了。。";

KovraConfigSDK& sdk()
{
    return KovraConfigSDK::sharedConfigSDK();
}

}  // namespace

std::optional<QString> hubIdOfAccessPoint(const QString& ssid)
{
    if (!ssid.startsWith("rurured", Qt::CaseInsensitive))
        return std::nullopt;
    const auto parts = ssid.split('_');
    return parts.size() == 2 ? parts.last() : QString();
}

QString accessPointInstructions()
{
    return QStringLiteral(
               "1、按【home】键返回桌面。\n2、点击【设置】图标，进入【无线局域网】。\n"
               "3、连接到带有“RuruRed_”的无线网络\n     (密码为：%1)。\n"
               "4、连接成功后回来，点击【下一步】。")
        .arg(platform::settingText("hub.accessPointPassword"));
}

bool WifiHandOver::fits(const WifiEntry& wifi)
{
    constexpr int room = 128;
    return wifi.ssid.toUtf8().size() <= room && wifi.pwd.toUtf8().size() <= room;
}

void WifiHandOver::start(ui::View& page, const WifiEntry& wifi, platform::Task accepted)
{
    if (wifi.ssid.isEmpty())
        return makeToast("请输入要接入wifi的ssid");
    if (!fits(wifi))
        return makeToast(wifiTooLong);
    if (sdk().configWifiWithSSID(wifi.ssid, wifi.pwd) != 0)
        return makeToast(failed);
    if (!std::exchange(accepted_, std::move(accepted)))
        sdk().registerMainControlCallback(this, &WifiHandOver::searchHac);
    waiting_ = ui::Waiting(page, {.seconds = 30, .timeOut = "向主机发送wifi信息超时了。。"});
    if (!home::isAtHubAccessPoint())  // the hub may have restarted, as after a wrong pass phrase
        makeToast("请先连接到指定WIFI");
}

void WifiHandOver::stop()
{
    if (!std::exchange(accepted_, nullptr))
        return;
    sdk().unregisterAllMainControlCallbackWithDelegate(this);
    sdk().configWifiStop();
    waiting_.end();
}

// The sending goes on after a refusal, and the hub may still accept.
void WifiHandOver::searchHac(const Params&, int event)
{
    if (event == event_wifi_accepted) {
        const auto accepted = accepted_;
        stop();
        sdk().searchClearGateway();
        sdk().searchGateway();
        accepted();
    } else if (event == event_wifi_refused) {
        waiting_.end();
        makeToast(failed);
    } else if (event == event_wifi_stopped) {
        waiting_.end();
    }
}

}  // namespace adding
