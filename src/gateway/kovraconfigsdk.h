#pragma once

#include "gateway/models.h"
#include "gateway/protocol/mainctr.h"
#include "platform/owner.h"

#include <QStringList>

#include <array>
#include <cstring>
#include <functional>
#include <type_traits>

// The application's one way to the hubs on the home network. Requests answer 0 when they were sent (else see
// mainctr.h); their outcome follows as an event. Reads answer copies of what the library holds, or nothing.
// From the main loop only.
class KovraConfigSDK : public platform::Owner {
public:
    static KovraConfigSDK& sharedConfigSDK();
    KovraConfigSDK(const KovraConfigSDK&) = delete;
    KovraConfigSDK& operator=(const KovraConfigSDK&) = delete;

    // Who listens hears every event of every hub, in the order of registration, until it unregisters or is
    // gone; a pair registered twice hears it twice. Who joins during a delivery hears the next event.
    template <class T, class Class>
    void registerMainControlCallback(T* owner, void (Class::*operation)(const Params&, int event))
    {
        callbacks_.push_back(std::make_shared<MyCallBack>(MyCallBack{
            owner, owner->life(), keyOf(operation),
            [owner, operation](const Params& params, int event) { (owner->*operation)(params, event); }}));
    }
    void registerMainControlCallback(const platform::Owner* owner,
                                     std::function<void(const Params&, int event)> function);
    template <class T, class Class>
    void unregisterMainControlCallback(T* owner, void (Class::*operation)(const Params&, int event))
    {
        unregister(owner, keyOf(operation));
    }
    void unregisterAllMainControlCallbackWithDelegate(const platform::Owner* owner);

    // Finding hubs. Events: search started, one for each new hub, search ended.
    int searchGateway();
    void searchClearGateway();                      // forgets the hubs that were found
    void setOwnGateways(const QStringList& gwIds);  // no flood of others keeps these from being found
    QList<std::shared_ptr<Broadcast>> getBroadcasts() const;
    int getBroadcastSize() const;
    std::shared_ptr<Broadcast> getBroadcastWithId(const QString& gwId) const;
    std::shared_ptr<Broadcast> getBroadcastWithPos(int pos) const;

    // The session with a hub that was found.
    int connectGatewayWithId(const QString& gwId);
    int disconnectGatewayWithId(const QString& gwId);
    void terminateGateway();  // all of them
    int helloGatewayWithId(const QString& gwId, const QString& key);
    int byeGatewayWithId(const QString& gwId);

    // As much of a name as a hub keeps, of its own or of an end point.
    static QString nameAsKept(const QString& name);

    // The hub itself.
    int updateGatewayWithId(const QString& gwId, const QString& alia, const QString& key);
    std::shared_ptr<Gateway> getGatewayInfoWithId(const QString& gwId) const;
    int getGatewayVersionWithId(const QString& gwId);  // the answer stands in the hub's information
    int gateWayUpgradeWithId(const QString& gwId, int type, int code, const QString& epId = {});
    int setGatewayWifi(const QString& gwId, const QString& ssid, const QString& pwd, int auth);
    int gatewayConfigTimeZoneWithGwId(const QString& gwId, int timeZone);  // hours from UTC plus 12

    // Its end points.
    int flashEndPointListWithId(const QString& gwId);
    int queryEndPointWithId(const QString& gwId, const QString& eui);
    int addEndPointWithId(const QString& gwId, const QString& eui, const QString& name);
    int modifyEndPointWithId(const QString& gwId, const QString& eui, const QString& name);
    int removeEndPointWithId(const QString& gwId, const QString& eui);
    int endpointAddAllStartWithId(const QString& gwId);
    int endpointAddAllStopWithId(const QString& gwId);
    int getEndPointSizeWithId(const QString& gwId) const;  // -1 without a connection
    std::shared_ptr<Endpoint> getEndPointWithPos(const QString& gwId, int pos) const;
    std::shared_ptr<Endpoint> getEndPointWithEui(const QString& gwId, const QString& eui) const;

    // Hands the home Wi-Fi to a new hub, while the phone is joined to the hub's own access point.
    int configWifiWithSSID(const QString& ssid, const QString& pwd, int auth = 6);
    int configWifiStop();

    QString versionInfo() const { return QStringLiteral("2.0.7"); }

private:
    using OperationKey = std::array<unsigned char, 32>;
    struct MyCallBack {
        const platform::Owner* owner;
        std::weak_ptr<const void> life;
        OperationKey operation;  // empty for a function
        std::function<void(const Params&, int event)> call;
        bool ended = false;
    };

    KovraConfigSDK();
    template <class Operation>
    static OperationKey keyOf(Operation operation)
    {
        OperationKey key{};
        static_assert(sizeof(operation) <= sizeof(key));
        std::memcpy(key.data(), &operation, sizeof(operation));
        return key;
    }
    void unregister(const platform::Owner* owner, const OperationKey& operation);
    void deliver(const Params& params, int event);

    mainctr* iMainCtr_;
    std::vector<std::shared_ptr<MyCallBack>> callbacks_;
};
