#include "adding/devices/devicesteps.h"

#include "adding/steps/awaydevices.h"
#include "adding/steps/configfailurevc.h"
#include "adding/steps/configpreparevc.h"
#include "adding/steps/gwconfigvc.h"
#include "adding/steps/gweditvc.h"
#include "adding/steps/gwlistvc.h"
#include "adding/steps/pages.h"
#include "adding/steps/wifientry.h"
#include "model/devicetypes.h"

namespace adding {
namespace {

using provisioning::Transmitter;

// What a kind of device shows in the steps of its flow, and how it is told the Wi-Fi.
struct Family {
    Flow flow;
    QList<int> types;
    Transmitter::Way way;
    QString icon;
    QString preparePicture, prepareText;
    QString noun, distancePicture;  // the first hint after a failure
    QString reset, resetPicture;    // the second
    bool namesService = true;
};

const QList<int> cameras{model::cameraType, model::liveCameraType};
const QString cameraReset =
    "2.如仍不能添加，请尝试恢复出厂设置：长按Reset键10秒后松开，"
    "语音提示\"复位完成，即将重启设备\"，成功恢复出厂设置。";

// clang-format off
const Family families[] = {
    {Flow::AirCleanerConfigMgr, {model::airCleanerType}, Transmitter::PacketLengths, "K【空气净化器】$添加图标小",
     "K【空气净化器】$说明准备", {},
     "空气净化器", "K【空气净化器】$说明wifi距离",
     "2.长按“设置”键5秒，空气质量数值变为888。此时设备开始恢复出厂设置。等待30秒，wifi信号灯闪烁后，便可重新添加设备。",
     "K【空气净化器】$恢复出厂设置"},
    {Flow::WifiSocketConfigMgr, {model::wifiSocketType}, Transmitter::Wificast, "K【凯普乐插座】添加图标小.png",
     "K【凯普乐插座】准备图.png", "插入电源，长按ON/OFF键3秒\n当蓝灯开始闪烁时，点击下一步",
     "wifi插座", "K【凯普乐插座】说明wifi距离.png",
     "2.长按ON/OFF键，蓝色信号灯闪烁后，便可重新添加设备", "K【凯普乐插座】准备图.png"},
    {Flow::SweepRobotConfigMgr, {model::sweepRobotType}, Transmitter::Wificast, "Z【中原扫地机】添加图标小.png",
     "Z【中原扫地机】准备图.png", "长按免碰开关键，听到“嘀”一声，同时数码管显示“cd”,便可添加设备",
     "扫地机器人", "Z【中原扫地机】说明wifi距离.png",
     "2.长按免碰开关键，听到“嘀”一声，同时数码管显示“cd”,便可重新添加设备。", "Z【中原扫地机】准备图.png", false},
    {Flow::CameraConfigMgr, cameras, Transmitter::Camera, "camera_config_camera.png",
     "S【摄像头引导】$5.jpg", "欢迎使用摄像头，先把摄像头连接上电源线，\n让我们开始吧！",
     "摄像头", "S【摄像头引导】$4.jpg", cameraReset, "S【摄像头引导】$3.jpg"},
    {Flow::KRCamLanConfigMgr, cameras, Transmitter::Cable, "camera_config_camera.png",
     "S【摄像头引导】$5.jpg", "将您的摄像头连接上电源线以及网线,\u00A0\n并保证您的手机与摄像头在同一网络下面。",
     "摄像头", "S【摄像头引导】$4.jpg", cameraReset, "S【摄像头引导】$3.jpg"},
};
// clang-format on

// A camera gets its power and its cable while this page is seen. So the page notes which devices are away: no
// Wi-Fi form follows that would do it.
struct WiredPrepareVC : ConfigPrepareVC {
    using ConfigPrepareVC::ConfigPrepareVC;

    void viewDidAppear(bool) override { AwayDevices::note(); }
};

ConfigFailureVC::Look failureOf(const Family& family)
{
    const auto check = QStringLiteral(
        "1.请检查您家中的%1是否正常工作，以及互联网信号是否稳定后重试。"
        "（%1需接通电源和连接互联网才可激活。）");
    ConfigFailureVC::Look look{.hints = {{check.arg(family.noun), family.distancePicture, 80, 100},
                                         {family.reset, family.resetPicture}},
                               .again = family.way == Transmitter::Cable ? Role::Prepare : Role::Online};
    if (!family.namesService)
        look.service.clear();
    return look;
}

void registerStepOf(const Family& family, const FlowDefinition::Step& step)
{
    const ConfigPrepareVC::Look prepare{
        .picture = family.preparePicture, .detail = family.prepareText, .isDetailSmall = true};
    switch (step.role) {
        case Role::Prepare:
            return family.way == Transmitter::Cable ? registerStep<WiredPrepareVC>(step.page, prepare)
                                                    : registerStep<ConfigPrepareVC>(step.page, prepare);
        case Role::Online:
            return registerStep<GWOnlineVC>(step.page, family.way);
        case Role::Config:
            return registerStep<GWConfigVC>(
                step.page,
                GWConfigVC::Plan{.way = family.way, .types = family.types, .look = {.picture = family.icon}});
        case Role::List:
            if (!ui::hasPage(step.page))  // the cameras share theirs
                registerStep<GWListVC>(step.page, family.icon);
            return;
        case Role::Edit:
            return registerStep<GWEditVC>(
                step.page, family.icon,
                family.way == Transmitter::Cable ? GWEditVC::NextStep : GWEditVC::EndFlow);
        case Role::Fail:
            return registerStep<ConfigFailureVC>(step.page, failureOf(family));
        default:
            return;  // a page of its own
    }
}

}  // namespace

void registerDeviceSteps()
{
    for (const auto& family : families) {
        for (const auto& step : definitionOf(family.flow).steps)
            registerStepOf(family, step);
    }
    registerStep<ConfigPrepareVC>(
        "DrevoPrepareVC",
        ConfigPrepareVC::Look{.picture = "Y【Drevo引导】$设备示意图1.png",
                              .detail = "欢迎使用移动多联传感器\n取出电池绝缘片，让我们开始吧"});
    registerStep<ConfigPrepareVC>(
        "DrevoStartVC",
        ConfigPrepareVC::Look{.title = "启动",
                              .picture = "Y【Drevo引导】$设备示意图2.png",
                              .detail = "顶部按钮短按1秒后松开\n灯光快闪2下后，扫描背面二维码",
                              .button = "扫描二维码"});
}

}  // namespace adding
