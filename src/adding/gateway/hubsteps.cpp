#include "adding/gateway/hubsteps.h"

#include "adding/gateway/modulehubsteps.h"
#include "adding/steps/configfailurevc.h"
#include "adding/steps/gwconfigvc.h"
#include "adding/steps/gweditvc.h"
#include "adding/steps/pages.h"
#include "home/commonhandle.h"
#include "ui/kit/toast.h"

namespace adding {

ZuvoPrepareVC::ZuvoPrepareVC()
    : ConfigPrepareVC({.title = "接通电源",
                       .picture = "F【Ostrel引导】$图示接通电源.png",
                       .detail = "将设备背面电源开关拨动到ON",
                       .button = "下一步"})
{
}

void ZuvoPrepareVC::next()
{
    const auto ssid = home::currentWifiSSID();
    ssid.isEmpty() ? ui::makeToast("请先将手机连接到wifi") : stepNext(ssid);
}

void ZuvoStartVC::viewDidLoad()
{
    ConfigStep::viewDidLoad();
    ZuvoStartView& page = stepView();
    page.addHeading("连接主机");
    page.addPicture({.frame = {0, 150, 320, 80}, .name = "S【摄像头引导】$1.jpg"});
    page.addTip({30, 260, 260, 220}, accessPointInstructions(), Qt::AlignLeft);
    page.addBottomButton("下一步").onTap(this, &ZuvoStartVC::next);
}

void ZuvoStartVC::next()
{
    const auto gwMac = hubIdOfAccessPoint(home::currentWifiSSID());
    gwMac ? stepNext(Joined{param<QString>(), *gwMac}) : ui::makeToast("请先连接到指定WIFI");
}

// The phone has joined the hub's Wi-Fi by now, so the form shows the Wi-Fi that it was on at the end of the
// first step. If that was the hub's, too, the form is empty.
void ZuvoOnlineVC::viewWillAppear(bool animated)
{
    WifiEntryStep::viewWillAppear(animated);
    showWifi(param<ZuvoStartVC::Joined>().ssid);
}

void ZuvoOnlineVC::beginButtonClick()
{
    // After a failure the phone may have joined the Wi-Fi of another hub.
    const auto hubHere = [] { return hubIdOfAccessPoint(home::currentWifiSSID()); };
    const auto gwMac = hubHere().value_or(param<ZuvoStartVC::Joined>().gwMac);
    // Or the hub has joined the home's all the same, and its own is gone.
    if (!home::isAtHubAccessPoint() && home::KRCommonHandle::localBroadcastWithGwId(gwMac))
        return stepNext(gwMac);
    handOver_.start(*view(), entry(), [=, this] { stepNext(hubHere().value_or(gwMac)); });
}

void registerHubSteps()
{
    using provisioning::Transmitter;
    ui::registerPages<ZuvoPrepareVC, ZuvoStartVC, ZuvoOnlineVC, MTListVC, MTSuccessVC>();
    registerStep<GWConfigVC>(
        "ZuvoConfigVC",
        GWConfigVC::Plan{
            .wanted = FindingStep::NamedHub,
            .look = {.scene = GWConfigView::Lights,
                     .picture = "F【Ostrel引导】$图示等待灯光指示2.png",
                     .title = "观察主机",
                     .tip = "1、绿灯开始闪烁，主机开始接收WiFi名和密码，橙灯、绿灯熄灭，开始重启。\n"
                            "2、如果您的手机未能自动连入刚才输入的WiFi网络，"
                            "请再次打开手机端的WiFi设置页面，选择连入您刚才输入的WiFi网络。"},
            .backEndsFlow = true});
    registerStep<GWEditVC>("ZuvoEditVC", "S【Ostrel管理】$Ostrel图标.png");

    registerStep<GWOnlineVC>("MTOnlineVC", Transmitter::PacketLengths,
                             GWOnlineVC::Look{.picture = "L【卡维Ostrel】图标无线连接",
                                              .tip = "请先确认局域网环境\n并输入当前网络的WIFI密码",
                                              .button = "下一步",
                                              .buttonColor = ui::rgb(0x03A8ED)});
    registerStep<GWConfigVC>(
        "MTConfigVC",
        GWConfigVC::Plan{.way = Transmitter::PacketLengths,
                         .wanted = FindingStep::AnyHub,
                         .look = {.scene = GWConfigView::Centred,
                                  .picture = "L【卡维Ostrel】图标Ostrel",
                                  .tip = "亲，请耐心等待一会哦～\n确保设备处于通电状态，并且WIFI密码正确",
                                  .maxTime = 90}});

    const ConfigFailureVC::Look failure{
        .hints = {{"1.请检查您家中的主机是否正常工作，以及互联网信号是否稳定后重试。"
                   "（主机需接通电源和连接互联网才可激活。）",
                   "F【Ostrel引导】$图示5米之内.png", 80, 100},
                  {"2.请您检查手机是否正确连人您的WiFi网络。检查您的网络ID和访问密码是否正确。"
                   "路由器是否开启了DHCP分配服务，或者是否有访问限制，如开启了静态路由、MAC地址过滤等。"
                   "确认后请重试一次。",
                   "F【Ostrel引导】$图示路由器.png", 120, 70},
                  {"3.重置主机，用牙签点击背部RESET，1秒后松开。等待30秒后点击重试按钮。",
                   "F【Ostrel引导】$图示重启Ostrel.png"}},
        .service = "4.如还是无法搜索到,请联系客服",
        .button = "重试",
        .color = Qt::black};
    for (const auto* name : {"ZuvoFailureVC", "MTFailureVC"})
        registerStep<ConfigFailureVC>(name, failure);
}

}  // namespace adding
