#pragma once

#include "simulator/cameras/mount.h"
#include "simulator/cameras/sound.h"
#include "simulator/cameras/viewer.h"
#include "simulator/peers/household.h"

#include <set>

namespace simulator {

class Cameras;

// A camera of the home, which is its own hub. How it answers requests stands in requests.cpp.
class Camera : public platform::Owner {
public:
    Camera(Simulator& home, Cameras& all, Hub& hub, const QJsonObject& entry);  // as in cameras.json

    const Hub& hub() const { return hub_; }
    const p2p::st_P2P_DeviceId& id() const { return id_; }
    p2p::Address address() const { return port_.address(); }

    // The three ways on which a phone comes to it.
    void hearSearch(p2p::Address phone);
    void punchTowards(p2p::Address phone);
    void joinRelay(p2p::Address relay, std::uint32_t magicWord);

    // For its viewers.
    void answer(Viewer& viewer, const QByteArray& request);
    Gaze gaze() const { return {mount_.direction(), settings_["picture"]["flip"].toInt(), hue_}; }
    QSize pictureSize() const;
    bool sendsJpeg() const { return jpeg_; }
    Ear& ear() { return ear_; }

    // For those who steer it; the README tells the arguments.
    void steer(const QJsonObject& call);
    QJsonObject state();
    QJsonArray takeRequests() { return std::exchange(requests_, {}); }
    std::vector<Viewer*> viewers();  // those that are logged in
    void closeSessions();

private:
    struct Request;
    struct Operation;
    using Reply = std::optional<QByteArray>;  // nothing: refused
    static const Operation* operationNamed(const QByteArray& name);

    bool isAwake() const { return hub_.online && !silent_; }
    void take(const p2p::Message& message, p2p::Address from);
    void admit(p2p::Address remote);
    void cycle();
    void restart(platform::Ms delay);
    void takeLogins();
    void fillCard(int files, int seconds);
    void finishAfter(platform::Ms time, platform::Task end);
    void formatCard();
    void showCard();
    void showUpgrade(const QString& end);
    void publish(int point, const QString& field, const QString& value);

    bool set(const QString& key, const QJsonValue& value);
    QByteArray list(const QString& group) const;
    Reply store(const Request& request, const QString& prefix, const QMap<QString, QString>& otherKeys = {});
    Reply control(const Request& request);
    Reply stream(const Request& request);
    Reply listFiles(const Request& request) const;
    Reply scanWifi() const;
    Reply download(const Request& request);

    Simulator& home_;
    Cameras& all_;
    Hub& hub_;
    const p2p::st_P2P_DeviceId id_;
    const int hue_;
    LinkPort port_;
    std::set<p2p::Address> expected_;  // phones towards which it has opened the way
    std::map<p2p::Address, Viewer> viewers_;
    platform::TimerId cycle_ = 0;

    QMap<QString, QJsonObject> settings_;  // by the reply that lists them
    QMap<QString, QJsonObject> factorySettings_;
    QMap<QString, QString> logins_;  // as they were at its last start
    std::vector<CardFile> card_;     // the newest first
    Mount mount_;
    Ear ear_;
    int quality_ = 3;
    QJsonArray requests_;
    int restarts_ = 0;
    bool started_ = false;
    bool jpeg_ = false;
    bool silent_ = false;
    bool deaf_ = false;
    bool busy_ = false;
};

}  // namespace simulator
