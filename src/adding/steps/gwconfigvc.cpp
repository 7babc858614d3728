#include "adding/steps/gwconfigvc.h"

#include "adding/steps/awaydevices.h"
#include "adding/steps/wifientry.h"
#include "cloud/data/notifychannel.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "home/notices.h"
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
    waitingView().setTimeOutBlock(whileAlive([this] { timeIsUp(); }));
    if (plan_.way == provisioning::Transmitter::PacketLengths) {
        bonjour_ = platform::observe(provisioning::bonjourScannedWifiSettingDevice,
                                     [this](const auto& notice) { onGetNewDevice(notice); });
    }
}

void GWConfigVC::startLoad()
{
    FindingStep::startLoad();
    givenUp_.clear();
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
    if (isConnecting() || endWithThoseBack(flowBegan_) || candidates.isEmpty())
        return;
    // Each search hears somebody else's again, but a new device needs longer than from one to the next.
    const bool isTelling = plan_.way != provisioning::Transmitter::Cable;
    if (isTelling && candidates.size() == 1 && givenUp_.count(candidates.first()->gwId) > 1)
        return;
    stopConfig();
    if (candidates.size() > 1)
        return subStepNext(candidates);
    waitingView().pauseTimer();
    connectToGw(*candidates.first(), "请输入正确的密码");
}

// What was found may be somebody else's, and the new device still has to be told.
void GWConfigVC::gaveUp(const Broadcast& device)
{
    givenUp_ += device.gwId;
    waitingView().resumeTimer();
    startConfig();
}

// A device that an earlier flow has noted as away may have been back before this flow began, and the user
// adds another one. So it counts only now, and only if no new device is there, which may have joined since
// the last search.
void GWConfigVC::timeIsUp()
{
    const bool hasNewOne = !cameraGw(home::KRCommonHandle::broadcastInfo()).isEmpty();
    if (!endWithThoseBack(hasNewOne ? flowBegan_ : platform::Ms(0)))
        fail();
}

// Whether a device of the account is the one that this step waits for. Every device at home is heard soon
// after a search has begun, so only one that was away can have been told the Wi-Fi now.
bool GWConfigVC::hasComeBack(const Broadcast& heard, const home::ZuvoModel& known, platform::Ms since) const
{
    if (plan_.wanted == NamedHub)  // on its own Wi-Fi it hasn't tried the home's yet
        return home::isSameId(heard.gwId, param<QString>()) &&
               !cloud::isHubAccessPoint(home::currentWifiSSID());
    const bool isHub = heard.gwAbility & home::hasEndPoints;
    return isHub == (plan_.wanted == AnyHub) && AwayDevices::contain(known, plan_.types, since);
}

// Devices that are back come before any new one: in a family with several accounts, the others' look new.
bool GWConfigVC::endWithThoseBack(platform::Ms since)
{
    QStringList names, accessIds;
    for (const auto& heard : home::KRCommonHandle::broadcastInfo()) {
        const auto known = home::ownHub(heard->gwId);
        if (!known || !hasComeBack(*heard, *known, since))
            continue;
        names += known->alias().isEmpty() ? nameOf(*heard) : known->alias();
        accessIds += known->appId;
    }
    if (names.isEmpty() || !isOnTop())
        return false;
    ui::makeToast(names.join("、") + "已重新连接，无需再次添加");
    std::ranges::for_each(accessIds, AwayDevices::drop);
    platform::notify(home::deviceAdded);  // the home page reads again who is on line
    exit();
    return true;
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
