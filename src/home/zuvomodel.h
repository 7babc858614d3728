#pragma once

#include "home/device.h"

namespace home {

// One hub of the user: its record in the cloud, its end points, and short pieces of work with it on the home
// network.
class ZuvoModel : public KRDevice {
public:
    static std::shared_ptr<ZuvoModel> zuvoWithDevice(const KRDevice& device);  // the hub of that device

    Devices devices{};  // as last loaded
    // Whether the cloud has just told its status, and its end points. Else they are from earlier, or missing.
    bool isCurrent = false, hasCurrentDevices = false;
    void dropDevice(const QString& epId);  // from that list only
    // Whether it is a Wi-Fi device that serves as its own hub. An unknown ability is taken from the home
    // network.
    bool gwEnabled();

    // In the cloud.
    using Loaded = std::function<void(bool ok)>;
    void getStatus(Loaded done);
    void searchDevices(cloud::Done done);  // on failure the devices stay as they were
    void remoteDelete(Loaded done) const;
    // Tells the cloud the alias and the access id that the hub has now, then takes the access id over from
    // the hub. The answer is the cloud's; a failure has been shown to the user by then.
    void synWithGateway(const Gateway& gateway, cloud::Done done);
    void synToUser(cloud::Done done);  // the same with the model's own access id; takes over the alias, too

    // On the home network. Connects and says hello; the connection then stays open for one of the next three,
    // and other visits to the hub wait.
    void connectWithBlock(HubDone done);
    void disconnect() { connection_.reset(); }
    void versionWithBlock(HubDone done);  // answers with the versions in "gateway"
    void upgradeWithBlock(HubDone done);  // to "version"
    // These connect by themselves. The new alias is taken over when the hub accepts it.
    void deleteDevice(const QString& epId, HubDone done) const;
    // The hub keeps the stored password unless another is given.
    void updateAlias(const QString& alias, const std::optional<QString>& password, HubDone done);

private:
    void sync(const QString& newAppId, bool takeAlias, cloud::Done done);
    void readAgain(bool takeAlias);
    void request(const HubWork& work, const std::function<int(KovraConfigSDK&)>& send, HubDone done);

    std::shared_ptr<HubConnection> connection_;
};

using Hubs = QList<std::shared_ptr<ZuvoModel>>;

// One equal id is enough: a hub's access id may have changed since, and a hub that was added by its code may
// have no other.
inline bool isSameHub(const ZuvoModel& hub, const ZuvoModel& other)
{
    return isSameId(hub.appId, other.appId) || isSameId(hub.gwId, other.gwId);
}

}  // namespace home
