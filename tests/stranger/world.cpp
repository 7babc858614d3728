#include "stranger/world.h"

#include "home/datacache.h"
#include "platform/json.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "simulator/control.h"
#include "simulator/network.h"

#include <gtest/gtest.h>

namespace stranger {
namespace {

namespace notice = platform::phonenotice;

const QStringList hubs{"A0B1C2D30001", "A0B1C2D30002"};

const QJsonObject fewMishaps{{"percent", 1}};  // only with some does the cloud tell its replies

class OtherLine : public platform::PhoneNetwork {
public:
    explicit OtherLine(platform::Reachability kind) : kind_(kind) {}
    platform::Reachability reachability() const override { return kind_; }

private:
    platform::Reachability kind_;
};

class NoBrowser : public platform::PhoneLinks {
public:
    bool open(const QUrl& url) override { return canOpen(url); }
};

}  // namespace

World::World(Dice& dice) : dice_(dice)
{
    line_.connectToHost(QString(simulator::cloudAddress), simulator::controlPort);
    line_.waitForConnected();
    platform::phone().links = std::make_unique<NoBrowser>();
}

QJsonValue World::call(const QString& name, QJsonObject arguments)
{
    const bool onlyAsks = name == "value" || name == "requests";
    if (!onlyAsks)
        tell("home: " + name + ' ' + platform::textOf(arguments).left(400));
    arguments["call"] = name;
    line_.write(platform::writeJson(arguments) + '\n');
    while (!line_.canReadLine()) {
        if (!line_.waitForReadyRead())
            throw std::runtime_error("The simulator doesn't answer " + name.toStdString());
    }
    const auto reply = platform::parseJson(line_.readLine()).toObject();
    if (reply.contains("fault") && !onlyAsks)
        tell("home: refused, " + reply["fault"].toString());
    return reply["answer"];
}

void World::turn()
{
    if (!std::exchange(hasBegun_, true))
        call("mishaps", fewMishaps);
    if (!troubles_.empty() && dice_.chance(4)) {
        troubles_.front()();
        troubles_.erase(troubles_.begin());
    } else if (troubles_.size() < 3 && dice_.chance(2)) {
        troubles_.push_back(beginTrouble());
    } else if (dice_.chance(8)) {
        happen();
    }
}

void World::mend()
{
    for (const auto& end : std::exchange(troubles_, {}))
        end();
}

World::Ending World::during(const QString& name, QJsonObject both, const QJsonObject& bad,
                            const QJsonObject& good)
{
    call(name, platform::joined(both, bad));
    return [=, this] { call(name, platform::joined(both, good)); };
}

World::Ending World::beginTrouble()
{
    const auto one = [this](std::initializer_list<QJsonObject> faults) { return dice_.oneOf(faults); };
    const auto hub = dice_.oneOf(hubs);
    const QJsonObject off{{"online", false}}, on{{"online", true}};
    switch (dice_.below(18)) {
        case 0:
        case 1:
        case 2:
            return during("mishaps", {{"seed", dice_.below(9999)}}, {{"percent", dice_.oneOf({10, 30, 100})}},
                          fewMishaps);
        case 3:
        case 4:
            return during("gate", {{"gate", dice_.oneOf({"https", "https", "mqtt"})}},
                          one({{{"refuse", true}}, {{"hold", true}}, {{"garble", true}}, {{"delay", 10}}}));
        case 5:
            return during("goAway", {}, {{"away", true}}, {{"away", false}});
        case 6:
            return during("setOnline", {{"hub", hub}}, off, on);
        case 7:
            return during("setOnline", {{"device", anyDevice()}}, off, on);
        case 8:
            return during("spoilCommands", {{"hub", hub}},
                          one({{{"refuse", 403}}, {{"lose", 9}}, {{"hold", true}}}));
        case 9: {
            const auto request =
                dice_.oneOf({"hello", "update", "versions", "upgrade", "add", "rename", "remove"});
            return during("refuseRequests", {{"hub", hub}, {"request", request}},
                          one({{{"status", 1}}, {{"status", 2}}, {{"silent", true}}}), {{"status", 0}});
        }
        case 10: {
            const auto fault = dice_.oneOf({"silent", "deaf", "jpeg"});
            return during("camera", {}, {{fault, true}}, {{fault, false}});
        }
        case 11:
            return during("payments", {},
                          {{"outcome", dice_.oneOf({"cancelled", "refused", "unclear", "cut"})}},
                          {{"outcome", "paid"}});
        case 12:
            return changeLine();
        case 13:
            return goToBackground();
        default:
            return answerOddly();
    }
}

// The cloud says yes, but its replies lack members or have others than usual.
World::Ending World::answerOddly()
{
    for (const QJsonValue request : call("requests").toArray()) {
        if (const auto reply = request["reply"]; reply.isObject() && reply["error_code"].isUndefined())
            replies_[request["path"].toString()] = reply;
    }
    QStringList paths = replies_.keys();
    paths.removeIf([this](const QString& path) { return path.contains("login") || dice_.chance(60); });
    for (const auto& path : paths) {
        const auto body = platform::textOf(spoiled(replies_[path], dice_.oneOf({3, 10, 40})));
        call("fault", {{"path", path}, {"status", 200}, {"body", body}});
    }
    return [=, this] {
        for (const auto& path : paths)
            call("fault", {{"path", path}});
    };
}

QJsonValue World::spoiled(const QJsonValue& value, int percent)
{
    if (dice_.chance(percent)) {
        return dice_.oneOf<QJsonValue>({QJsonValue::Undefined, QJsonValue::Null, QJsonArray(), QJsonObject(),
                                        "", "x", "-1", true, 0, -1, 101, 0.5, 70000, 2147483647, -1e18,
                                        1e300});
    }
    if (value.isArray()) {
        QJsonArray items;
        for (const auto& item : value.toArray()) {
            for (int copies = dice_.chance(percent) ? 2 * dice_.below(2) : 1; copies > 0; --copies)
                items += spoiled(item, percent);
        }
        return items;
    }
    if (value.isObject()) {
        auto members = value.toObject();
        for (const auto& key : members.keys())
            members.insert(key, spoiled(members[key], percent));
        return members;
    }
    const bool holdsJson = value.toString().startsWith('{');
    return holdsJson ? platform::textOf(spoiled(platform::parseJson(value.toString().toUtf8()), percent))
                     : value;
}

World::Ending World::changeLine()
{
    const auto use = [this](std::unique_ptr<platform::PhoneNetwork> line) {
        tell(QString("phone: reachability %1").arg(int(line->reachability())));
        platform::phone().network = std::move(line);
        platform::notify(notice::reachabilityChanged);
    };
    use(std::make_unique<OtherLine>(
        dice_.oneOf({platform::Reachability::None, platform::Reachability::Mobile})));
    return [use] { use(std::make_unique<platform::PhoneNetwork>()); };
}

// The stranger goes on touching: on a desktop, a window takes clicks before it is told that it is in front.
World::Ending World::goToBackground()
{
    tell("phone: background");
    platform::notify(notice::willResignActive);
    platform::notify(notice::didEnterBackground);
    return [this] {
        tell("phone: foreground");
        platform::notify(notice::willEnterForeground);
        if (dice_.chance(20))  // by a camera's push
            platform::notify(notice::remoteNotification, {},
                             {{"epinfos", "5d1f0a6c7b2e4f03/00124b0000000011/10090003"}});
        platform::notify(notice::didBecomeActive);
    };
}

QString World::anyDevice()
{
    const auto& devices = home::KRDataCache::sharedInstance().endpoint_all();
    return devices.isEmpty() || dice_.chance(60) ? favourite : dice_.oneOf(devices)->epId();
}

void World::happen()
{
    switch (dice_.below(20)) {
        case 0:
            return void(call(dice_.oneOf({"openDoor", "closeDoor"})));
        case 1:
            return void(call("tap", {{"times", 2 + dice_.below(5)}}));
        case 2:
            return void(call("dropConnections", {{"gate", dice_.oneOf({"https", "mqtt"})}}));
        case 3:
            return void(call(dice_.oneOf({"cameraAlarm", "cameraCloses"})));
        case 4:
            return void(call("offerFirmware",
                             platform::joined(dice_.oneOf<QJsonObject>({{{"hub", dice_.oneOf(hubs)}},
                                                                        {{"device", anyDevice()}},
                                                                        {{"device", "敲敲"}}}),
                                              {{"version", QString("3.0.%1").arg(dice_.below(99))}})));
        case 5:
            return void(call(
                "order", {{"goods", QString::number(101 + dice_.below(13))}, {"paid", dice_.chance(70)}}));
        case 6:
            return void(call("announceHubs"));
        case 7:
            return void(call("timeOfDay", {{"seconds", dice_.oneOf({60, 3600})}}));
        case 8:
            if (dice_.chance(30))
                call("endLogin", {{"expired", dice_.chance(50)}});
            return;
        case 9:
            if (dice_.chance(10))
                call("leaveEndPoint", {{"device", anyDevice()}});
            return;
        default:
            return reportOddValue();
    }
}

void World::reportOddValue()
{
    QJsonObject point{{"device", anyDevice()}};
    QJsonObject value;
    for (int tries = 0; tries < 8 && value.isEmpty(); ++tries) {
        point["point"] = 1 + dice_.below(12 - tries);
        value = call("value", point).toObject();
    }
    for (auto field : value) {
        if (field.isBool())
            field = dice_.chance(50);
        else if (field.isDouble())
            field =
                dice_.oneOf<QJsonValue>({0, 1, 2, 7, 55, 100, 101, -1, 0.5, 70000, 2147483647, -1e18, "x"});
        else if (dice_.chance(30))
            field = spoiled(field, 100);
    }
    point["value"] = value;
    if (!value.isEmpty())
        call("change", point);
}

QStringList World::unpack()
{
    call("join");
    const auto kind = dice_.oneOf({"readyHub", "wiredCamera", "hub", "miniHub", "endPoint"});
    codes_ = {call("unbox", {{"kind", kind}})["code"].toString()};
    const int type = dice_.oneOf({10080000, 10180000, 10180002, 10070000});
    codes_ += call("unbox", {{"kind", "endPoint"}, {"type", type}})["code"].toString();
    return codes_;
}

void World::helpWith(const QString& page)
{
    static const QHash<QString, QString> boxes{{"ZuvoPrepareVC", "hub"},
                                               {"MTOnlineVC", "moduleHub"},
                                               {"SWPrepareVC", "robot"},
                                               {"ACPrepareVC", "airCleaner"},
                                               {"WSPrepareVC", "socket"},
                                               {"CamPrepareVC", "camera"},
                                               {"KRCamLanPrepareVC", "wiredCamera"},
                                               {"ZuvoMiniGWStep1VC", "miniHub"},
                                               {"PrepareGatewayVC", "readyHub"}};
    if (const auto kind = boxes.value(page); !kind.isEmpty()) {
        for (int count = dice_.below(3); count > 0; --count)
            call("unbox", {{"kind", kind}});
        if (kind == "hub" || kind == "miniHub")
            call("joinHub");
        call("announceHubs");
    } else if (page == "QRScannVC" && !codes_.isEmpty() && dice_.chance(60)) {
        call("showCode", {{"text", dice_.oneOf(codes_ + QStringList{"http://example.com"})}});
    } else if (page == "KROneKeyVC") {
        call("showCode");
    } else if (page == "KRLowEnergyUpdateVC") {
        call("syncEndPoint", {{"device", "敲敲"}});
    } else if (page.contains("Config") || page.contains("MiniGW")) {
        call("announceHubs");
    }
}

}  // namespace stranger
