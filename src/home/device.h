#pragma once

#include "cloud/data/signedclient.h"
#include "home/hubrequest.h"
#include "platform/owner.h"

namespace home {

// Bits of a hub's ability.
enum Ability {
    hasEndPoints = 1,  // a hub proper; without it, a Wi-Fi device that is its own hub
    isWired = 2,       // with the bit above: a hub of the first generation
    takesCoap = 4,     // data-point commands on the home network
};

// What hubs and end points have in common. Models are shared: pages, lists and requests hold the same one.
class KRDevice : public platform::Owner {
public:
    virtual ~KRDevice() = default;

    virtual QString alias() const { return alias_; }
    void setAlias(const QString& alias) { alias_ = alias; }

    QString appId{};  // the hub's access id in the cloud
    QString gwId{};   // the hub's id on the home network
    int battery = 0;
    int signal = 0;
    int ability = 0;
    bool online = false;
    bool exists = true;    // still belongs to the user
    bool islocal = false;  // its hub was heard on the home network
    std::shared_ptr<Version> version{};
    QString desc{};

protected:
    mutable QString alias_;
};

// A device behind a hub.
class EPDevice : public KRDevice {
public:
    QString alias() const override;  // the id takes the place of a missing one, and stays

    QString epId() const { return epId_; }
    void setEpId(const QString& epId);  // kept in lower case
    QString epType{};                   // the decimal type code
    QJsonArray dataPoints{};            // their ids

    // These three ask the cloud, and answer once. lastDataFromDP() tells the user of a failure before that,
    // unless `tellsFailure` is false.
    void dpList(std::function<void(const std::optional<QJsonArray>& dataPoints)> done);
    void lastDataFromDP(int dpId, cloud::Done done, bool tellsFailure = true) const;
    // The hub's state, then that of the end point if the hub is on line; "online" is taken over.
    void getStatus(cloud::Done done);

    // Renames the end point through its hub on the home network. Answers with event_endpoint_modified,
    // event_endpoint_modify_refused, or what else ended the work (see HubAnswer). A device that is its own
    // hub gets the name in the cloud, too. The model keeps its alias.
    void updateAlias(const QString& alias, HubDone done) const;

private:
    QString epId_;
};

// The pseudo end point that stands for the time of day in the conditions of linkages.
inline constexpr auto timeEpId = "-FFFFFFFFFFFF";

// An end point as device pages, scenes and linkages hold it: with the command for one of its data points.
class KRDeviceInfo : public EPDevice {
public:
    int dpid = 0;
    QString dpCommand{};  // a JSON object as text
    QString method{};
    QString roomId{};
    QString icon{};
    bool noticeOn = false;

    double delayTime() const { return delayTime_; }  // of the command; -1 for none
    void setDelayTime(double delay) { delayTime_ = delay >= 1 ? delay : -1; }

private:
    double delayTime_ = -1;
};

using Devices = QList<std::shared_ptr<KRDeviceInfo>>;

}  // namespace home
