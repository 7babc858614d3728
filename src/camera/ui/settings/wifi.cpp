// The settings that are made at the camera itself: its Wi-Fi and its motion alarm.
#include "camera/ui/settings/krcamsettingvc.h"
#include "home/commonhandle.h"
#include "platform/log.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/prompts.h"

namespace camera {

namespace {

const QString networkNotFound = QStringLiteral("摄像头没有找到该Wi-Fi网络");

}  // namespace

// The camera is handed over to the phone's network: it looks for that, is told its pass phrase, and restarts.

void KRCAMSettingVC::wifiConfig()
{
    if (isUpgrading())
        return;
    const auto ssid = home::currentWifiSSID();
    if (ssid.isEmpty())
        return ui::makeToast(*view(), "请先将手机连接到Wi-Fi网络");
    // A camera that is told no pass phrase for a network that has one is gone until it is added anew.
    const auto typed = [this, ssid](const QString& password) {
        const auto scan = [=, this] { scanFor(ssid, password); };
        password.isEmpty() ? ask("该Wi-Fi没有密码吗？", scan) : scan();
    };
    ui::KRPwdAlertView::showInView(*view(), ssid, {}, whileAlive(typed));
}

void KRCAMSettingVC::scanFor(const QString& ssid, const QString& password)
{
    wifiParams_ = {.enable = 1, .ssid = ssid, .authtype = 2, .wpa_psk = password};
    if (!session_->canCarry(wifiParams_))
        return endHandOver("Wi-Fi名称或密码过长，或含有“&”等摄像头不支持的字符");
    channels().SetWifiParamsDelegate(cameraID(), this);
    if (!channels().SetSystemParams(cameraID(), scanWifi))
        return endHandOver(notConnected);
    handOver_ = HandOver::Scanning;
    // A camera that sees no network at all doesn't answer.
    const auto timedOut = [this] {
        endHandOver(handOver_ == HandOver::Scanning ? networkNotFound : "操作超时");
    };
    waitingForCamera_ = ui::Waiting(*view(), {.seconds = 30, .timedOut = whileAlive(timedOut)});
}

void KRCAMSettingVC::WifiScanResult(Did did, const ScanResult& network, bool bEnd)
{
    if (handOver_ == HandOver::None || did != cameraID())
        return;
    if (network.ssid == wifiParams_.ssid) {
        wifiParams_.authtype = network.security;
        wifiParams_.mode = network.mode;
        wifiParams_.channel = network.channel;
        if (!channels().SetWifi(cameraID(), wifiParams_))
            return endHandOver(notConnected);
        handOver_ = HandOver::Sent;
    }
    if (bEnd && handOver_ == HandOver::Scanning)
        endHandOver(networkNotFound);
}

// Only the answer to new settings comes without the network's name, unless the camera has a cable.
void KRCAMSettingVC::WifiParams(Did, const WifiSettings& wifi)
{
    if (handOver_ == HandOver::Sent && wifi.ssid.isEmpty())
        endHandOver("wifi配置中,摄像头正在重启");
}

void KRCAMSettingVC::WifiWasRefused(Did)
{
    if (handOver_ == HandOver::Sent)
        endHandOver("操作失败");
}

// Once the settings are sent, the camera is expected to hang up.
void KRCAMSettingVC::cameraIsOffline()
{
    isMotionKnown_ = false;
    buttonEnable(motionAlarm);  // no answer comes any more, and a tap says so
    if (handOver_ == HandOver::Scanning)
        endHandOver(notConnected);
}

void KRCAMSettingVC::endHandOver(const QString& text)
{
    handOver_ = HandOver::None;
    wifiParams_ = {};
    waitingForCamera_.end();
    ui::makeToast(*view(), text);
}

// The motion alarm

// The switch rests until the camera has answered: until then it may show the wrong state.
void KRCAMSettingVC::getMotionAlarmStatus()
{
    channels().SetAlarmDelegate(cameraID(), this);
    isMotionKnown_ = false;
    if (channels().SetSystemParams(cameraID(), getParams))
        buttonDisable(motionAlarm);
}

void KRCAMSettingVC::AlarmProtocolResult(const AlarmParams& alarm)
{
    LOG(QStringLiteral("motion_armed:%1").arg(alarm.motion_armed));
    setMotionDetect(alarm.motion_armed != 0);
}

void KRCAMSettingVC::setMotionDetect(bool isArmed)
{
    motionDetect_ = isArmed;
    isMotionKnown_ = true;
    buttonEnable(motionAlarm);
}

void KRCAMSettingVC::motionSense()
{
    if (isUpgrading())
        return;
    const AlarmParams alarm{.motion_armed = motionDetect_ ? 0 : 1,
                            .motion_sensitivity = 6,
                            .input_armed = 6,
                            .ioin_level = 6,
                            .iolinkage = 6,
                            .ioout_level = 6,
                            .record = 1};
    if (!channels().SetAlarm(cameraID(), alarm))
        return ui::makeToast(*view(), notConnected);
    motionDetect_ = !motionDetect_;
    getMotionAlarmStatus();
}

}  // namespace camera
