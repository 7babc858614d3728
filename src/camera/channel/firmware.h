#pragma once

#include "camera/channel/manager.h"

namespace camera {

// The newest firmware of a camera's line, as its maker's service names it.
struct Firmware {
    QString name;  // its version; nothing when the service knows none
    QString downloadServer, downloadFile;

    bool isNewerThan(const QString& version) const;  // runs of digits count as numbers
};

// Answers nothing when the service couldn't be asked.
void fetchNewestFirmware(const QString& sysVer, std::function<void(const std::optional<Firmware>&)> done);

// Tells whether there is newer firmware for a camera. For that it takes the place of the channel's status
// listener. To be made shared: it keeps itself alive until it has answered.
class KRCameraPublic : public platform::Owner,
                       public ChannelListener,
                       public std::enable_shared_from_this<KRCameraPublic> {
public:
    QString cameraID;
    CP2PChannelManagement* m_P2PChannelMgt = nullptr;  // used during newVersion only

    // Answers once, in a later turn: false also when the camera or the service doesn't tell.
    void newVersion(std::function<void(bool isNewer)> retBlock);
    const std::optional<Firmware>& firmware() const { return firmware_; }

    void P2PCameraStatusSysver(const QString& sysver, const QString& appver, const QString& oemid) override;

private:
    bool getCameraStatus();
    void answer(bool isNewer);

    std::vector<std::function<void(bool)>> waiting_;
    std::optional<Firmware> firmware_;
    quint64 silence_ = 0;
};

}  // namespace camera
