#pragma once

#include "home/zuvomanager.h"
#include "model/mode.h"

namespace home {

// Told when the user has got all default modes, as far as the cloud could make the missing ones.
inline constexpr auto modesDefault = "modes_default";

using Modes = QList<model::KRMode>;
using Rules = QList<cloud::Rule_With_Mode>;

// What the user owns in the cloud, as last loaded. A failed load leaves the lists as they were, and a reply
// that comes after the login has ended is dropped.
class KRDataCache : public platform::Owner {
public:
    static KRDataCache& sharedInstance();  // loads modes and rules when first used
    KRDataCache(const KRDataCache&) = delete;
    KRDataCache& operator=(const KRDataCache&) = delete;

    void initCache();  // after each login: loads modes and rules
    void clear();

    // These load from the cloud.
    void gateWay_list(cloud::Found<Hubs> done);
    // The end points of all hubs, in the hubs' order. The answer is marked as stored when some of them are
    // from an earlier load.
    void endpoint_all(cloud::Found<Devices> done);
    void modesAll(cloud::Found<Modes> done);  // the first in a login makes the default modes that are missing
    void modesNamed(cloud::Found<Modes> done);
    void modesAnonymity(cloud::Found<Modes> done);
    void linkageAll(cloud::Found<Rules> done);
    void linkageNamed(cloud::Found<Rules> done);
    void linkageAnonymity(cloud::Found<Rules> done);

    bool knowsHubs() const { return hubs_.has_value(); }
    Hubs gateway_list() const { return hubs_.value_or(Hubs()); }
    const Devices& endpoint_all() const { return devices_; }
    const Modes& modes_all() const { return modes_; }
    Modes modes_named() const;
    Modes modes_default() const;    // the ones that every user has
    Modes modes_anonymity() const;  // made on the user's behalf
    const Rules& linkage_all() const { return rules_; }
    Rules linkage_named() const;
    Rules linkage_anonymity() const;
    void dropRule(int ruleId);  // the cloud has deleted it

    // These search what is loaded already.
    std::shared_ptr<KRDeviceInfo> getDeviceWithEpId(const QString& epId) const;
    Devices getDeviceWithEpType(int epType) const;
    std::shared_ptr<ZuvoModel> zuvoWithGwId(const QString& gwId) const;
    std::shared_ptr<ZuvoModel> zuvoWithAppId(const QString& appId) const;
    std::shared_ptr<ZuvoModel> zuvoWithDevice(const KRDevice& device) const
    {
        return zuvoWithGwId(device.gwId);
    }

private:
    KRDataCache() { initCache(); }
    void buildDefaultModes(const Modes& present);
    void takeHubs(const Hubs& hubs);
    void doubtHubs();  // they couldn't be read
    void takeDevices(const ZuvoModel& loaded);

    std::optional<Hubs> hubs_;
    Devices devices_;
    Modes modes_;
    Rules rules_;
    QString builtFor_;  // the login for which the default modes were looked after
};

}  // namespace home
