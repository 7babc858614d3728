#pragma once

#include "gateway/protocol/messages.h"
#include "simulator/peers/household.h"

#include <QTcpServer>
#include <QUdpSocket>

#include <memory>
#include <vector>

namespace simulator {

class Gate;
class HubSession;

// End points that are switched on and belong to no hub yet, as in the file of the household. One that names a
// "hub" is in reach of that one alone.
struct WaitingEndPoints {
    explicit WaitingEndPoints(Simulator&) {}
    std::vector<QJsonObject> all;
};

// A hub on the home network: it announces itself and serves the phones that connect. What hangs on it is in
// the household.
class LanHub : public platform::Owner {
public:
    LanHub(Simulator& home, Hub& hub);
    ~LanHub();

    Hub& hub() { return hub_; }
    Household& household() { return household_; }
    void announce();
    void setInReach(bool inReach);  // of the phone; else neither hears the other

    // To the phones that have a session, or to all of them but one.
    void tell(std::int16_t type, const EndPoint* about = nullptr, const HubSession* except = nullptr);

    // A device in reach joins when the hub adds it by its id, or adds all that it hears, up to 32.
    void bring(const QJsonObject& device);
    void setAddingAll(bool adding);
    void takeAllInReach();  // if it is adding all
    bool add(const QString& id, const QString& alias);
    bool remove(const QString& id);

    // The firmware of the hub (no end point) and of its end points, those with something new on offer first.
    std::vector<version_entry> versions();
    // The upgrade takes a step whenever a phone asks for the versions. That of a low-energy device waits
    // until the device has been woken to synchronise.
    bool upgrade(const upgrade_entry& wanted);
    void offer(const QString& endPoint, const QString& version, const QString& description);
    bool synchronise(const QString& endPoint);
    void loseUpgrades();  // as after a restart; they are still on offer

    // The status with which it answers requests of a type in place of doing them; 0: it does them.
    static constexpr int silence = -1, later = -2;  // later: held until another status is set
    std::map<std::int16_t, int> refusals;
    void refuse(std::int16_t request, int status);

private:
    struct Offer {
        QString endPoint;
        QString version;
        QString description;
        int status = 0;  // 1 waiting for the device, 2 downloading, 3 installing
        bool isAwake = false;
    };
    version_entry versionOf(const QString& endPoint, const QString& current) const;
    bool isLowEnergy(const QString& endPoint) const;
    void stepUpgrades();

    Hub& hub_;
    Household& household_;
    QTcpServer server_;
    Gate* gate_ = nullptr;  // of the simulator's, for as long as it runs
    QUdpSocket voice_;
    std::vector<std::unique_ptr<HubSession>> sessions_;
    std::vector<QJsonObject>& waiting_;
    bool addingAll_ = false;
    bool inReach_ = true;
    std::vector<Offer> offers_;
};

}  // namespace simulator
