#include "adding/steps/gwconfigvc.h"

#include "adding/steps/wifientry.h"
#include "platform/log.h"
#include "provisioning/module/netserviceinfo.h"
#include "ui/kit/toast.h"

namespace adding {

GWConfigVC::GWConfigVC(Plan plan) : FindingStep(plan.wanted), plan_(std::move(plan)), configSender_(plan_.way)
{
}

void GWConfigVC::loadView()
{
    setView(std::make_shared<GWConfigView>(wholeScreen(), plan_.look));
}

void GWConfigVC::viewDidLoad()
{
    FindingStep::viewDidLoad();
    waitingView().beginButton().onTap(this, &GWConfigVC::leftButtonClick);
    waitingView().setTimeOutBlock(whileAlive([this] { fail(); }));
    if (plan_.way == provisioning::Transmitter::PacketLengths) {
        bonjour_ = platform::observe(provisioning::bonjourScannedWifiSettingDevice,
                                     [this](const auto& notice) { onGetNewDevice(notice); });
    }
}

void GWConfigVC::startLoad()
{
    FindingStep::startLoad();
    waitingView().openPointTimer();
    waitingView().openTimer();
    startConfig();
}

// When nothing can be sent, the step waits all the same: the device may have joined at an earlier attempt.
void GWConfigVC::startConfig()
{
    if (const auto wifi = param<WifiEntry>(); !configSender_.start(wifi.ssid, wifi.pwd))
        ui::makeToast(wifiNotSent);
}

void GWConfigVC::viewWillDisappear(bool animated)
{
    FindingStep::viewWillDisappear(animated);
    waitingView().closeView();
    stopConfig();
}

void GWConfigVC::found(const home::Broadcasts& candidates)
{
    if (candidates.isEmpty() || isConnecting())
        return;
    stopConfig();
    if (candidates.size() > 1)
        return subStepNext(candidates);
    waitingView().pauseTimer();
    connectToGw(*candidates.first(), "请输入正确的密码");
}

void GWConfigVC::onGetNewDevice(const platform::Notice& notice)
{
    const auto* module = std::any_cast<std::shared_ptr<provisioning::NetServiceInfo>>(&notice.object);
    if (!module || deviceString_.contains((*module)->macAddress))
        return;
    deviceString_ += (*module)->macAddress;
    LOG("modules announced: " + deviceString_.join(", "));
}

}  // namespace adding
