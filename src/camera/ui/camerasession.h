#pragma once

#include "camera/channel/firmware.h"
#include "home/device.h"
#include "platform/guard.h"
#include "platform/registration.h"

namespace camera {

// The data points of a camera.
enum Point {
    signPoint = 1,
    videoCommandPoint = 2,
    videosPoint = 3,
    pictureCommandPoint = 4,
    picturesPoint = 5,
    cardPoint = 7,
    upgradePoint = 9,
};

// The camera's cruises. Each is stopped by the number after its own.
enum Cruise { CruiseUpDown = 26, CruiseAcross = 28 };

// Told when a camera has installed new firmware.
inline constexpr auto cameraVersionNew = "cameraVersionNew";
// Said when a request can't be sent.
inline const QString notConnected = QStringLiteral("摄像头未连接");

// What the pages of a camera hear of its session.
class SessionFollower {
public:
    virtual ~SessionFollower() = default;
    // The channel may be a new one: streams and delegates have to be given again.
    virtual void cameraDidGoOnline() {}
    // Called with every new status but `online`, and so when the application goes into the background.
    virtual void cameraIsOffline() {}
    virtual void cameraDidTellVersion(const QString& /*sysver*/) {}
    // There is no newest one when the camera or its maker's service didn't tell.
    virtual void firmwareWasChecked(const std::optional<Firmware>& /*newest*/, bool /*isNewer*/) {}
};

// The one connection to a camera, which all its pages share. While it is open it ends when the application
// goes into the background, and begins anew when that comes back. A camera that can't be reached is tried
// again every 15 seconds; one that refuses the login isn't.
class CameraSession : public platform::Owner,
                      public ChannelListener,
                      public std::enable_shared_from_this<CameraSession> {
public:
    CameraSession();

    // From the cloud. A malformed answer changes nothing, so the camera may still be without an id. If the
    // camera has refused the login, a changed one is tried at once.
    void readCredentials(const home::EPDevice& device, cloud::Done done);
    const QString& cameraID() const { return cameraID_; }
    bool canCarry(const WifiSettings& wifi) const;  // in a request, beside the login

    void open();  // nothing without an id
    void close();
    void reconnect() { ConnectToCamera(); }  // over a new link, while it is open
    bool isOpen() const { return isOpen_; }
    bool isOnline() const { return status_ == online; }
    bool isComing() const { return isOpen_ && !isInBackground_ && !isOnline() && !hasGivenUp(); }
    // The camera can't be reached, or refuses the login. It holds through all further tries, until the camera
    // is back or the application returns to the foreground.
    bool hasGivenUp() const { return failure_.has_value(); }
    bool isTurnedDown() const;  // by the camera, which isn't asked again with this login
    CP2PChannelManagement& channels() { return channels_; }

    bool startCruise(Cruise cruise);
    // A cruise goes on until the camera is told to stop. So the stop is sent again over each new link until
    // the camera has it, and a session that was closed meanwhile stays open for it, for a minute at most.
    void stopCruises();

    void follow(platform::Delegate<SessionFollower> follower);
    void checkFirmware();  // the followers hear of the newest check only

    void P2PStatus(Did did, StatusType type, int status) override;

private:
    void ConnectToCamera();
    void startP2P() { channels_.Start(cameraID_, cameraUser_, cameraPwd_); }
    void stopCamera();
    void setStatus(int status);
    void sendCruiseStops();
    void part();
    void endParting();
    void tell(const std::function<void(SessionFollower&)>& news);

    CP2PChannelManagement channels_;
    QString cameraID_, cameraUser_, cameraPwd_;
    std::vector<platform::Delegate<SessionFollower>> followers_;
    platform::Registration background_, foreground_;
    platform::Newest checking_;
    platform::TimerId carried_ = 0, parting_ = 0, again_ = 0;
    int status_ = disconnected;
    std::optional<int> failure_;  // the status with which the connecting last ended without the camera
    bool isOpen_ = false;
    bool hasCruised_ = false;
    bool isInBackground_ = false;
};

using SharedSession = std::shared_ptr<CameraSession>;

}  // namespace camera
