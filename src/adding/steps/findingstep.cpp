#include "adding/steps/findingstep.h"

#include "adding/steps/awaydevices.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "screens/hubvisit.h"

namespace adding {

using home::KRCommonHandle;

void FindingStep::viewDidAppear(bool)
{
    if (const auto flow = configMgr())
        binding_ = flow->binding();
    shownSince_ = platform::now();
    startLoad();
}

void FindingStep::startLoad()
{
    KRCommonHandle::sharedClient().setBlock(this, [this](const auto& heard) {
        if (!home::KRDataCache::sharedInstance().knowsHubs())  // any that is heard could be the user's
            return AwayDevices::refresh();
        const auto asked = std::make_shared<int>(0);
        const auto told = whileAlive([=, this] {
            if (--*asked == 0)
                foundMore();
        });
        for (const auto& device : wantedAmong(heard))
            *asked += home::identifyHub(device->gwId, told);
        found(cameraGw(heard));
    });
}

void FindingStep::viewWillDisappear(bool)
{
    KRCommonHandle::sharedClient().unSetBlock(this);
    attempt_.drop();
    connecting_ = false;
}

void FindingStep::foundMore()
{
    if (isOnTop())
        found(cameraGw(KRCommonHandle::broadcastInfo()));
}

home::Broadcasts FindingStep::cameraGw(const home::Broadcasts& heard) const
{
    auto others = wantedAmong(heard);
    others.removeIf([this](const auto& other) {
        return home::mayBeOwnHub(other->gwId) ||
               (wanted_ != NamedHub && isAnothers(other->gwId, shownSince_));
    });
    return others;
}

home::Broadcasts FindingStep::wantedAmong(const home::Broadcasts& heard) const
{
    auto others = KRCommonHandle::gatewayFilter(heard);
    others.removeIf([this](const auto& other) {
        if (wanted_ == NamedHub)
            return !home::isSameId(other->gwId, param<QString>());
        return bool(other->gwAbility & home::hasEndPoints) != (wanted_ == AnyHub);
    });
    return others;
}

QString FindingStep::nameOf(const Broadcast& device) const
{
    return device.gwAlias.isEmpty() ? devName() : device.gwAlias;
}

void FindingStep::connectToGw(const Broadcast& device, const QString& wrongPassword)
{
    connecting_ = true;
    const screens::HubVisit how{.seconds = 40,
                                .timeOut = hubTimedOut,
                                .asks = {event_status_2},
                                .hubName = nameOf(device),
                                .texts = {{event_status_2, wrongPassword}}};
    const auto open = [gwId = device.gwId](home::HubDone done) {
        openNewHub(gwId, [=](const home::HubAnswer& opened) {
            if (opened.ok && !home::ownHub(gwId))  // also when the page has been left meanwhile
                sendTimeZone(gwId);
            done(opened);
        });
    };
    screens::visitHub(*this, device.gwId, how, open,
                      guard(attempt_.next(), [=, this](const screens::HubOutcome& outcome) {
                          connecting_ = false;
                          if (!outcome.ok)
                              return outcome.cancelled || outcome.isLate ? gaveUp(device) : fail();
                          outcome.connection->close();
                          home::ownHub(device.gwId) ? foundOwn(device) : reached(device, outcome.gateway);
                      }));
}

// The account knew the device only by its access id until now, so it looked new.
void FindingStep::foundOwn(const Broadcast&)
{
    KRCommonHandle::sharedClient().unSetBlock(this);
    startLoad();
    foundMore();
}

void FindingStep::reached(const Broadcast& device, const std::shared_ptr<Gateway>& gateway)
{
    if (wanted_ != AnyHub)
        return stepNext(gateway);
    const auto answered = [=, this, visit = attempt_.current()](bool ok, const cloud::Answer& answer) {
        if (!ok)
            showBindingError(answer);
        if (!visit.expired())
            ok ? stepNext(gateway) : fail();
    };
    binding_.send({gateway->gwAppId, device.gwId, device.gwAlias}, guard(answered));
}

}  // namespace adding
