#pragma once

#include "platform/mainloop.h"

#include <QDateTime>
#include <QJsonObject>
#include <QString>

#include <functional>
#include <map>
#include <memory>
#include <vector>

namespace simulator {

class Simulator;

// A file of the simulator's data folder.
QByteArray dataFile(const QString& name);
QJsonObject dataObject(const QString& name);

inline bool sameId(const QString& one, const QString& other)
{
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

struct Record {
    QDateTime time;
    QByteArray value;
    QString name;  // of a stored file
};

// What an end point can be told or tells, as the cloud describes it, with its present value and earlier ones.
struct DataPoint {
    QJsonObject description;
    QJsonArray reports;  // what the device does on certain commands
    QByteArray value;
    std::vector<Record> records;  // the latest at the end

    QString kind() const { return description["dp_type"].toString(); }  // "obj", "raw" or "file"
};

struct EndPoint {
    QString id;
    int type = 0;
    QString alias;
    int battery = 100;
    int signal = 80;
    bool online = true;
    bool isDeaf = false;
    QString version = "1.0.0";
    std::map<int, DataPoint> points;
};

struct Hub {
    QString id;
    QString accessId;  // by which the cloud knows it; its topic at the broker too
    QString serial;
    QString alias;
    QString password;
    QString version;
    int ability = 0;
    int battery = 100;
    int signal = 80;
    bool online = true;
    QString address;
    quint16 configurationPort = 12714;  // TCP, the hub's own protocol
    quint16 controlPort = 5683;         // data-point commands, by CoAP and by HTTP
    int timeZone = 0;                   // hours from UTC plus 12
    std::vector<EndPoint> endPoints;

    EndPoint* endPoint(const QString& endPointId);  // in any letter case
};

// A new value of a data point.
struct Change {
    Hub& hub;
    EndPoint& endPoint;
    int point;
    QByteArray value;
    int type = 0;
    QString message;
};

// The hubs of the simulated home with all that hangs on them. The cloud, the hubs themselves and the tests
// all work on this one state.
class Household : public platform::Owner {
public:
    explicit Household(Simulator& home);

    std::vector<std::unique_ptr<Hub>>& hubs() { return hubs_; }
    Hub* hubWithId(const QString& id);
    Hub* hubWithAccessId(const QString& accessId);

    // A command that a hub or the cloud has taken: the device does it, unless it is deaf. Answers whether
    // there is such a data point.
    bool command(const QString& accessId, const QString& endPointId, int point, const QByteArray& value);
    // A report of the device: the value changes, is recorded, and all who watch hear of it, the users' phones
    // by the broker. The same answer.
    bool change(const QString& accessId, const QString& endPointId, int point, const QByteArray& value,
                int type = 0, const QString& message = {});
    void watch(std::function<void(const Change&)> watcher) { watchers_.push_back(std::move(watcher)); }
    // Sees each change before it is made; true keeps it from being made, as the device sees to it.
    void intercept(std::function<bool(const Change&)> device) { interceptors_.push_back(std::move(device)); }

    // So many more hubs, each with so many end points of all kinds, which the cloud alone knows.
    std::vector<Hub*> addHubs(int count, int endPointsEach);
    EndPoint& addEndPoint(Hub& hub, const QJsonObject& entry)  // as in the file of the household
    {
        return hub.endPoints.emplace_back(makeEndPoint(entry, false));
    }

private:
    EndPoint makeEndPoint(const QJsonObject& entry, bool withHistory) const;
    void addControls(Simulator& home);
    void report(const Change& change, const DataPoint& point);

    QJsonObject devices_;
    std::vector<std::unique_ptr<Hub>> hubs_;
    std::vector<std::function<void(const Change&)>> watchers_;
    std::vector<std::function<bool(const Change&)>> interceptors_;
};

}  // namespace simulator
