#include "simulator/cameras/camera.h"

#include "platform/json.h"
#include "platform/timeofday.h"
#include "simulator/cameras/cameras.h"
#include "simulator/network.h"
#include "simulator/peers/homenetwork.h"
#include "simulator/simulator.h"

namespace simulator {

using namespace p2p;
using namespace std::chrono_literals;

namespace {

constexpr int signPoint = 1, cardPoint = 7, upgradePoint = 9;
constexpr int cardMegabytes = 15360;
constexpr int fileSeconds = 10;
const QString administrator = "user3";

st_P2P_DeviceId idOf(const QJsonObject& entry)
{
    const auto id = st_P2P_DeviceId::fromText(entry["did"].toString().toStdString());
    if (!id)
        qFatal("\"%s\" is no camera's id", qPrintable(entry["did"].toString()));
    return *id;
}

// Three words of quarter hours for each day.
void addSchedule(QJsonObject& group, const QString& prefix)
{
    for (const auto* day : {"sun", "mon", "tue", "wed", "thu", "fri", "sat"})
        for (int word = 0; word < 3; ++word)
            group[QStringLiteral("%1_schedule_%2_%3").arg(prefix, day).arg(word)] = 0;
}

}  // namespace

Camera::Camera(Simulator& home, Cameras& all, Hub& hub, const QJsonObject& entry)
    : home_(home),
      all_(all),
      hub_(hub),
      id_(idOf(entry)),
      hue_(entry["hue"].toInt(Gaze().hue)),
      port_(all.line(), {hostOf(hub.address.isEmpty() ? cloudAddress : hub.address)},
            std::bind_front(&Camera::take, this))
{
    const auto groups = all.data()["settings"].toObject();
    for (auto group = groups.begin(); group != groups.end(); ++group)
        settings_[group.key()] = group->toObject();
    addSchedule(settings_["params"], "alarm");
    addSchedule(settings_["record"], "record");
    set("deviceid", QString::fromStdString(id_.text()));
    set("alias", hub.alias);
    set("ip", hub.address);
    for (const auto* key : {"mac", "wifimac"})
        set(key, QString::fromLatin1(QByteArray::fromHex(hub.id.toLatin1()).toHex(':').toUpper()));
    factorySettings_ = settings_;
    set("wifi_ssid", home.shared<HomeNetwork>().wifi.name);
    set("wifi_wpa_psk", home.shared<HomeNetwork>().wifi.password);
    steer(entry);
    takeLogins();
    showCard();
    started_ = true;
}

void Camera::hearSearch(Address phone)
{
    if (!all_.phoneIsAway())
        punchTowards(phone);
}

void Camera::punchTowards(Address phone)
{
    if (!isAwake() || all_.relayIsForced())
        return;
    expected_.insert(phone);
    port_.send({.type = MSG_PUNCH_PKT, .id = id_}, phone);
}

void Camera::joinRelay(Address relay, std::uint32_t magicWord)
{
    if (!isAwake())
        return;
    expected_.insert(relay);
    port_.send({.type = MSG_RLY_PKT, .id = id_, .magicWord = magicWord, .role = 1}, relay);
}

void Camera::take(const Message& message, Address from)
{
    if (!isAwake() || !expected_.contains(from) || (isPhone(from) && all_.relayIsForced()))
        return;
    if (message.type == MSG_PUNCH_PKT && message.id == id_) {
        admit(from);
        port_.send({.type = MSG_P2P_RDY, .id = id_}, from);
    } else if (message.type == MSG_RLY_RDY && message.id == id_) {
        admit(from);
    } else if (const auto viewer = viewers_.find(from); viewer != viewers_.end()) {
        viewer->second.end().take(message);
    }
}

void Camera::admit(Address remote)
{
    // A phone may draw the port of a session that it has just closed.
    if (const auto old = viewers_.find(remote); old != viewers_.end() && !old->second.isOpen())
        viewers_.erase(old);
    viewers_.try_emplace(remote, *this, port_, remote);
    if (!platform::isWaiting(cycle_))
        cycle_ = platform::every(this, Transfer::cycleTime, [this] { cycle(); });
}

void Camera::cycle()
{
    mount_.advance(std::chrono::duration<double>(Transfer::cycleTime).count());
    for (auto& [remote, viewer] : viewers_)
        if (isAwake() && viewer.isOpen() && !(isPhone(remote) && all_.relayIsForced()))
            viewer.cycle();
    std::erase_if(viewers_, [](auto& viewer) { return !viewer.second.isOpen(); });
    if (viewers_.empty())
        platform::cancel(cycle_);
}

std::vector<Viewer*> Camera::viewers()
{
    std::vector<Viewer*> found;
    for (auto& [remote, viewer] : viewers_)
        if (viewer.isOpen() && viewer.loggedIn)
            found.push_back(&viewer);
    return found;
}

void Camera::closeSessions()
{
    for (auto& [remote, viewer] : viewers_)
        viewer.end().close();
}

void Camera::restart(platform::Ms delay)
{
    platform::after(this, delay, [this] {
        ++restarts_;
        closeSessions();
        takeLogins();
    });
}

// The cloud hands the administrator's login to the phones.
void Camera::takeLogins()
{
    const auto text = [this](const QString& key) { return settings_["params"].value(key).toString(); };
    logins_.clear();
    for (const QString user : {"user1", "user2", "user3"})
        if (!text(user + "_name").isEmpty())
            logins_[text(user + "_name")] = text(user + "_pwd");
    const QStringList sign{QString::fromStdString(id_.text()), text(administrator + "_name"),
                           text(administrator + "_pwd")};
    publish(signPoint, "sign", sign.join('/'));
}

// Mostly videos; every fifth is a picture.
void Camera::fillCard(int files, int seconds)
{
    const QDateTime newest(platform::timeOfDay().date().addDays(-1), QTime(20, 15));
    card_.clear();
    for (int i = 0; i < files; ++i)
        card_.push_back({newest.addSecs(-9000LL * i), i % 5 == 4 ? 0 : seconds});
    showCard();
}

// Work takes that long, or as long as the camera is kept busy.
void Camera::finishAfter(platform::Ms time, platform::Task end)
{
    platform::after(this, time, [this, end] { busy_ ? finishAfter(20ms, end) : end(); });
}

void Camera::formatCard()
{
    card_.clear();
    publish(cardPoint, "tf_status", "formating");
    finishAfter(1s, [this] { showCard(); });
}

// It ends when the camera has restarted.
void Camera::showUpgrade(const QString& end)
{
    publish(upgradePoint, "upgrade", "running");
    finishAfter(2100ms, [=, this] { publish(upgradePoint, "upgrade", end); });
}

void Camera::showCard()
{
    qint64 bytes = 0;
    for (const auto& file : card_)
        bytes += file.size();
    const auto used = int(bytes >> 20);
    set("sdtotal", cardMegabytes);
    for (const auto* key : {"sdlevel", "sdfree"})
        set(key, cardMegabytes - used);
    publish(cardPoint, "tf_status", QStringLiteral("%1/%2").arg(used).arg(cardMegabytes));
}

void Camera::publish(int point, const QString& field, const QString& value)
{
    const auto text = platform::writeJson(QJsonObject{{field, value}});
    for (auto& endPoint : hub_.endPoints) {
        const auto found = endPoint.points.find(point);
        if (found == endPoint.points.end() || found->second.value == text)
            continue;
        if (!started_)  // nothing has changed for anybody yet
            found->second.value = text;
        else
            home_.shared<Household>().change(hub_.accessId, endPoint.id, point, text);
    }
}

QSize Camera::pictureSize() const
{
    return quality_ <= 1 ? QSize(1280, 720) : quality_ <= 3 ? QSize(640, 360) : QSize(320, 180);
}

void Camera::steer(const QJsonObject& call)
{
    jpeg_ = call["jpeg"].toBool(jpeg_);
    silent_ = call["silent"].toBool(silent_);
    deaf_ = call["deaf"].toBool(deaf_);
    busy_ = call["busy"].toBool(busy_);
    if (call.contains("files"))
        fillCard(call["files"].toInt(), call["seconds"].toInt(fileSeconds));
    if (call.contains("version"))
        set("sys_ver", call["version"]);
    const auto settings = call["settings"].toObject();
    for (auto setting = settings.begin(); setting != settings.end(); ++setting)
        set(setting.key(), *setting);
    if (call.contains("password")) {
        set(administrator + "_pwd", call["password"]);
        takeLogins();
    }
}

QJsonObject Camera::state()
{
    QJsonObject settings;
    for (const auto& group : std::as_const(settings_))
        for (auto setting = group.begin(); setting != group.end(); ++setting)
            settings[setting.key()] = *setting;
    int sessions = 0;
    QStringList streams;
    for (auto& [remote, viewer] : viewers_) {
        sessions += viewer.end().isInUse();
        streams += viewer.end().isInUse() ? viewer.streams() : QStringList();
    }
    QJsonArray files;
    for (const auto& file : card_)
        files.append(file.name());
    return {{"did", settings["deviceid"]},
            {"user", settings[administrator + "_name"]},
            {"password", settings[administrator + "_pwd"]},
            {"sessions", sessions},
            {"streams", QJsonArray::fromStringList(streams)},
            {"pan", mount_.direction().x()},
            {"tilt", mount_.direction().y()},
            {"width", pictureSize().width()},
            {"talk", ear_.heard()},
            {"files", files},
            {"restarts", restarts_},
            {"settings", settings}};
}

}  // namespace simulator
