#include "camera/ui/camerasession.h"

#include "camera/channel/cgi.h"
#include "camera/p2p/p2p.h"
#include "platform/log.h"
#include "platform/notifications.h"
#include "platform/phone.h"

namespace camera {

using namespace std::chrono_literals;

namespace {

QString nameOf(int status)
{
    static const QStringList names{
        "P2PStatusConnecting",    "P2PStatusInitialing",     "P2PStatusOnline",
        "P2PStatusConnectFailed", "P2PStatusDisconnected",   "P2PStatusInvalidID",
        "CameraIsNotOnline",      "P2PStatusConnectTimeout", "P2PStatusInvaliduserpwd"};
    return names.value(status, "P2PStatusUnknown");
}

// Whether the connecting has ended without the camera.
bool isFailure(int status)
{
    return status != connecting && status != initialising && status != online && status != disconnected;
}

bool mayPass(int failure)
{
    return failure == notOnline || failure == connectTimedOut || failure == connectFailed;
}

// Cameras that may still cruise although nobody watches: the next session with one of them stops it, too.
QSet<QString> leftCruising;

// Tells the camera's version as soon as it has come.
struct FirmwareCheck : KRCameraPublic {
    void P2PCameraStatusSysver(const QString& sysver, const QString& appver, const QString& oemid) override
    {
        KRCameraPublic::P2PCameraStatusSysver(sysver, appver, oemid);
        heard(sysver);
    }
    std::function<void(const QString&)> heard;
};

}  // namespace

CameraSession::CameraSession()
{
    channels_.owner = this;
    background_ = platform::observe(platform::phonenotice::didEnterBackground, [this](const auto&) {
        isInBackground_ = true;
        failure_.reset();
        if (hasCruised_)
            stopCruises();  // else the camera would turn for as long as nobody watches
        if (!platform::isWaiting(carried_))
            return stopCamera();
        again_ = platform::after(this, 1s, [this] { stopCamera(); });  // at the latest
    });
    foreground_ = platform::observe(platform::phonenotice::willEnterForeground, [this](const auto&) {
        isInBackground_ = false;
        ConnectToCamera();
    });
}

void CameraSession::readCredentials(const home::EPDevice& device, cloud::Done done)
{
    const auto take = [this, done](const cloud::Answer& answer) {
        const auto parts = answer.object().value_or(QJsonObject()).value("sign").toString().split('/');
        auto login = std::tie(cameraID_, cameraUser_, cameraPwd_);
        if (parts.size() > 2 && login != std::tie(parts[0], parts[1], parts[2])) {
            login = std::tie(parts[0], parts[1], parts[2]);
            if (isTurnedDown())
                open();
        }
        done(answer);
    };
    device.lastDataFromDP(signPoint, platform::guard(this, take), false);
}

bool CameraSession::isTurnedDown() const
{
    return failure_ && !mayPass(*failure_);
}

bool CameraSession::canCarry(const WifiSettings& wifi) const
{
    const auto request = Request::of(setWifi, wifi);
    return request && !request->withLogin(cameraUser_, cameraPwd_).isEmpty();
}

// The connection

void CameraSession::open()
{
    isOpen_ = !cameraID_.isEmpty();
    failure_.reset();
    ConnectToCamera();
}

void CameraSession::close()
{
    if (!isOpen_ || !leftCruising.contains(cameraID_) || hasGivenUp())
        part();
    else if (!platform::isWaiting(parting_))
        parting_ = platform::after(this, 1min, [self = shared_from_this()] { self->part(); });
}

void CameraSession::part()
{
    isOpen_ = false;
    stopCamera();
}

void CameraSession::ConnectToCamera()
{
    if (!isOpen_ || isInBackground_)
        return;
    p2p::prepare();
    stopCamera();
    startP2P();
}

void CameraSession::stopCamera()
{
    platform::cancel(again_);
    checking_.drop();
    channels_.StopAll();
    setStatus(disconnected);
}

void CameraSession::P2PStatus(Did, StatusType type, int status)
{
    if (type != connectionStatus)  // the path "relayed" has the number of "online"
        return;
    LOG("P2PStatus  " + nameOf(status));
    setStatus(status);
}

void CameraSession::setStatus(int status)
{
    if (std::exchange(status_, status) == status)
        return;
    platform::cancel(carried_);
    if (isOnline()) {
        failure_.reset();
    } else if (isFailure(status) && !isTurnedDown()) {  // a refusal outlasts a lost link
        failure_ = status;
        if (mayPass(status))
            again_ = platform::after(this, 15s, [this] { ConnectToCamera(); });
        else  // or the channel would try this login again whenever the link breaks
            again_ = platform::after(this, 15s, [this] { isTurnedDown() ? channels_.StopAll() : void(); });
    }
    if (isOnline())
        leftCruising.contains(cameraID_) ? sendCruiseStops() : endParting();
    tell(isOnline() ? &SessionFollower::cameraDidGoOnline : &SessionFollower::cameraIsOffline);
}

// Cruising

bool CameraSession::startCruise(Cruise cruise)
{
    if (!channels_.PTZControl(cameraID_, cruise))
        return false;
    leftCruising.remove(cameraID_);
    return hasCruised_ = true;
}

void CameraSession::stopCruises()
{
    if (std::exchange(hasCruised_, false))
        leftCruising.insert(cameraID_);
    sendCruiseStops();
}

void CameraSession::sendCruiseStops()
{
    for (const int cruise : {CruiseAcross, CruiseUpDown})
        channels_.PTZControl(cameraID_, cruise + 1);
    platform::cancel(carried_);
    if (!isOnline())
        return;
    carried_ = platform::every(this, 100ms, [this] {
        if (!channels_.hasDelivered(cameraID_))
            return;
        platform::cancel(carried_);
        leftCruising.remove(cameraID_);
        if (isInBackground_)
            stopCamera();
        endParting();
    });
}

void CameraSession::endParting()
{
    if (!platform::isWaiting(parting_))
        return;
    platform::post([self = shared_from_this()] {});  // the timer may be all that keeps it
    platform::cancel(parting_);
    part();
}

// The pages

void CameraSession::follow(platform::Delegate<SessionFollower> follower)
{
    std::erase_if(followers_, [](const auto& one) { return !one; });
    followers_.push_back(follower);
}

void CameraSession::tell(const std::function<void(SessionFollower&)>& news)
{
    for (const auto& follower : std::vector(followers_)) {  // one may open a page that follows, too
        if (follower)
            news(*follower.get());
    }
}

void CameraSession::checkFirmware()
{
    const auto round = checking_.next();
    const auto check = std::make_shared<FirmwareCheck>();
    check->cameraID = cameraID_;
    check->m_P2PChannelMgt = &channels_;
    check->heard = platform::guard(this, round, [this](const QString& sysver) {
        tell([&](SessionFollower& page) { page.cameraDidTellVersion(sysver); });
    });
    check->newVersion(platform::guard(this, round, [this, &check = *check](bool isNewer) {
        tell([&](SessionFollower& page) { page.firmwareWasChecked(check.firmware(), isNewer); });
    }));
}

}  // namespace camera
