/*
 * Answers the CGI-like requests that a viewer sends to a camera. answer records the request,
 * checks the login and looks the name up in a table of operations, each with its reply code and
 * the function to run. These read or change the camera's settings, card, mount and streams, and
 * return the text or picture to send. An operation that returns nothing is refused, and answer
 * alone turns that into a reply.
 */
#include "platform/json.h"
#include "platform/timeofday.h"
#include "simulator/cameras/camera.h"
#include "simulator/cameras/cameras.h"
#include "simulator/peers/homenetwork.h"
#include "simulator/simulator.h"

namespace simulator {

using namespace std::chrono_literals;

namespace {

constexpr int plainReply = 0x6000;  // says no more than the result
constexpr int snapshotReply = 0x6015;
constexpr qsizetype requestsKept = 1000;
constexpr int largestPage = 500;
const QByteArray done = "result=0;\r\n";
const QByteArray refused = "result=-1;\r\n";

// "a=1&b=2&", in which nothing is escaped.
QMap<QString, QString> parametersOf(const QByteArray& text)
{
    QMap<QString, QString> parameters;
    // Splits at the first "=" only, so "a=b=c" gives "b=c" for "a". A part without "=" gets an
    // empty value, and of two equal names the last counts.
    for (const auto& pair : QString::fromUtf8(text).split('&', Qt::SkipEmptyParts))
        parameters[pair.section('=', 0, 0)] = pair.section('=', 1);
    return parameters;
}

QByteArray line(const QString& key, const QJsonValue& value)
{
    const auto text = platform::textOf(value);
    // The port 80 becomes "var port=80;", while a text stands in quotes, with nothing in it
    // escaped.
    return ("var " + key + '=' + (value.isString() ? '"' + text + '"' : text) + ";\r\n").toUtf8();
}

std::optional<QByteArray> doneIf(bool accepted)
{
    return accepted ? std::optional(done) : std::nullopt;
}

}  // namespace

struct Camera::Request {
    Viewer& viewer;
    QMap<QString, QString> parameters;

    // A missing or unreadable number is 0, which operations can't tell from a real 0:
    // camera_control without "param" means the resolution.
    int number(const QString& key) const { return parameters[key].toInt(); }
};

struct Camera::Operation {
    QByteArray name;
    int replyCode;
    std::function<Reply(Camera&, const Request&)> run;
};

const Camera::Operation* Camera::operationNamed(const QByteArray& name)
{
    const auto lists = [](const char* group) {
        return [group](Camera& camera, const Request&) { return camera.list(group); };
    };
    // Names get the prefix unless otherKeys gives their full key. For set_ftp "port" is stored as
    // "ftp_port", but "interval" as "ftp_upload_interval". "record_timer" is mapped to itself to
    // keep the prefix off.
    const auto stores = [](const char* prefix, const QMap<QString, QString>& otherKeys = {}) {
        return
            [=](Camera& camera, const Request& request) { return camera.store(request, prefix, otherKeys); };
    };
    const auto does = [](void (*action)(Camera&)) {
        return [action](Camera& camera, const Request&) { return action(camera), done; };
    };
    // Made once and shared by all cameras, so an operation must work on the camera it is given and
    // capture none.
    static const Operation operations[] = {
        {"check_user", 0x60A0, does([](Camera&) {})},
        {"get_status", 0x6001, lists("status")},
        {"get_params", 0x6002, lists("params")},
        {"get_camera_params", 0x6003, lists("picture")},
        {"get_misc", 0x6005, lists("misc")},
        {"get_record", 0x6006, lists("record")},
        {"get_alarmlog", plainReply, does([](Camera&) {})},
        {"get_record_file", 0x6007, &Camera::listFiles},
        {"wifi_scan", 0x602A, [](Camera& camera, const Request&) { return camera.scanWifi(); }},
        {"set_users", 0x600E,
         stores("", {{"user1", "user1_name"},
                     {"pwd1", "user1_pwd"},
                     {"user2", "user2_name"},
                     {"pwd2", "user2_pwd"},
                     {"user3", "user3_name"},
                     {"pwd3", "user3_pwd"}})},
        {"set_wifi", 0x6011, stores("wifi_")},
        {"set_datetime", plainReply, stores("")},
        {"set_mail", plainReply, stores("mail_", {{"ssl", "mailssl"}})},
        {"set_ftp", plainReply, stores("ftp_", {{"interval", "ftp_upload_interval"}})},
        {"set_alarm", plainReply, stores("alarm_", {{"preset", "alarm_presetsit"}})},
        {"set_recordsch", plainReply,
         stores("record_", {{"record_cover", "record_cover_enable"},
                            {"record_timer", "record_timer"},
                            {"time_schedule_enable", "record_time_enable"}})},
        {"set_formatsd", 0x6028, does([](Camera& camera) { camera.formatCard(); })},
        {"snapshot", snapshotReply,
         [](Camera& camera, const Request&) {
             return asJpeg(drawScene({640, 360}, camera.gaze(), platform::timeOfDay()));
         }},
        {"decoder_control", plainReply,
         [](Camera& camera, const Request& request) {
             return doneIf(camera.mount_.command(request.number("command"), request.number("onestep")));
         }},
        {"camera_control", plainReply, &Camera::control},
        {"livestream", plainReply, &Camera::stream},
        {"audiostream", plainReply,
         [](Camera&, const Request& request) {
             // Any other number, or none, turns the sound off.
             request.viewer.sendSound(request.number("streamid") == 1);
             return done;
         }},
        {"auto_download_file", plainReply, &Camera::download},
        {"reboot", plainReply, does([](Camera& camera) { camera.restart(200ms); })},
        {"restore_factory", plainReply, does([](Camera& camera) {
             // Groups that aren't named here, such as "status", keep their values. The new mount
             // also forgets its presets and stops moving.
             for (const auto* group : {"params", "picture", "misc", "record"})
                 camera.settings_[group] = camera.factorySettings_[group];
             camera.showCard();
             camera.mount_ = {};
             camera.restart(200ms);
         })},
    };
    const auto* found = std::ranges::find(operations, name, &Operation::name);
    return found == std::end(operations) ? nullptr : found;
}

// "GET /name.cgi?a=1&loginuse=…&loginpas=…&user=…&pwd=…&"
void Camera::answer(Viewer& viewer, const QByteArray& request)
{
    // Everything from the last "loginuse=" on is the login; what comes before, without "GET /", is
    // the request as it is recorded and carried out. So "GET /get_misc.cgi?loginuse=…" leaves
    // "get_misc.cgi?".
    const auto loginAt = request.lastIndexOf("loginuse=");
    const auto asked =
        request.left(loginAt < 0 ? request.size() : loginAt).mid(request.startsWith("GET /") * 5);
    // Recorded before anything is checked, so refused requests and those to a deaf camera are in
    // the list too.
    requests_.append(QString::fromUtf8(asked));
    if (requests_.size() > requestsKept)
        requests_.removeFirst();
    if (deaf_)
        return;

    const auto login = parametersOf(loginAt < 0 ? QByteArray() : request.mid(loginAt));
    // Judged anew for each request, so one with a wrong login logs the viewer out. Name and
    // password must each be given twice and agree. The name is looked up first, as an unknown one
    // would otherwise yield an empty password that an empty entry matches.
    viewer.loggedIn = logins_.contains(login["loginuse"]) &&
                      logins_[login["loginuse"]] == login["loginpas"] && login["user"] == login["loginuse"] &&
                      login["pwd"] == login["loginpas"];
    const auto nameEnd = asked.indexOf(".cgi?");
    const auto* operation =
        request.startsWith("GET /") && nameEnd > 0 ? operationNamed(asked.left(nameEnd)) : nullptr;
    const auto reply = operation && viewer.loggedIn
                           ? operation->run(*this, {viewer, parametersOf(asked.mid(nameEnd + 5))})
                           : std::nullopt;
    // A refused operation still answers under its own code, except a snapshot: its code would
    // promise a picture, so the refusal goes out as a plain reply.
    const bool hasCode = operation && (reply || operation->replyCode != snapshotReply);
    viewer.tell(Viewer::Commands, hasCode ? operation->replyCode : plainReply, reply.value_or(refused));
}

// A setting keeps its type. Answers whether there is one of that name.
bool Camera::set(const QString& key, const QJsonValue& value)
{
    bool known = false;
    for (auto& group : settings_)
        if (group.contains(key)) {
            known = true;
            group[key] = group[key].isString() ? QJsonValue(platform::textOf(value))
                                               : QJsonValue(qint64(platform::integerOf(value)));
        }
    return known;
}

// Short keys first: phones look for "port=" without minding that it may be the end of "ftp_port=".
QByteArray Camera::list(const QString& group) const
{
    const auto settings = settings_[group];
    auto keys = settings.keys();
    // The keys come in alphabetical order, and the stable sort keeps that among those of equal
    // length.
    std::ranges::stable_sort(keys, {}, &QString::size);
    auto text = done;
    for (const auto& key : keys)
        text += line(key, settings[key]);
    return text;
}

Camera::Reply Camera::store(const Request& request, const QString& prefix,
                            const QMap<QString, QString>& otherKeys)
{
    // All or nothing: one unknown name puts back even the settings that were already changed.
    const auto before = settings_;
    for (const auto& [name, value] : request.parameters.asKeyValueRange())
        if (!set(otherKeys.value(name, prefix + name), value)) {
            settings_ = before;
            return std::nullopt;
        }
    return done;
}

Camera::Reply Camera::control(const Request& request)
{
    constexpr int qualityParameter = 16;
    static const QMap<int, QString> keys{{0, "resolution"}, {1, "vbright"},   {2, "vcontrast"},
                                         {3, "mode"},       {5, "flip"},      {8, "vsaturation"},
                                         {9, "vhue"},       {10, "OSDEnable"}};
    // The quality isn't among the settings, so it doesn't show in their lists. Starting a live
    // stream sets it as well.
    if (request.number("param") != qualityParameter)
        return doneIf(set(keys[request.number("param")], request.number("value")));
    quality_ = request.number("value");
    return done;
}

Camera::Reply Camera::stream(const Request& request)
{
    enum { Play = 4, Live = 10, StopLive = 16, StopPlaying = 17 };
    auto& viewer = request.viewer;
    switch (request.number("streamid")) {
        case Live:
            quality_ = request.number("substream");
            viewer.showLive(true);
            return done;
        case StopLive:
            viewer.showLive(false);
            return done;
        case StopPlaying:
            viewer.stopPlaying();
            return done;
        case Play: {
            const auto file = std::ranges::find(card_, request.parameters["filename"], &CardFile::name);
            const int offset = request.number("offset");
            // The offset must lie within the file: one of 1000 bytes takes 0 to 999. Without an
            // offset it plays from the start.
            if (file == card_.end() || offset < 0 || offset >= file->size())
                return std::nullopt;
            viewer.play(*file, offset);
            return done;
        }
        default:
            return std::nullopt;
    }
}

Camera::Reply Camera::listFiles(const Request& request) const
{
    const int page = request.number("PageIndex"), count = int(card_.size());
    // The reply tells the size after this limit, so a phone that asked for more can still count
    // the pages. Without a size the request is refused.
    const int pageSize = std::min(request.number("PageSize"), largestPage);
    if (page < 0 || pageSize <= 0)
        return std::nullopt;
    // Pages count from 0, and the product is taken in 64 bits because a large page number would
    // overflow an int. With 7 files and a page size of 3 there are 3 pages: page 2 starts at 6 and
    // lists one file, page 3 lists none.
    const auto first = int(std::min<qint64>(qint64(page) * pageSize, count));
    const int listed = std::min(pageSize, count - first);
    auto text = done + line("record_num0", listed) + line("PageIndex", page) + line("PageSize", pageSize) +
                line("PageCount", (count + pageSize - 1) / pageSize) + line("RecordCount", count);
    for (int i = 0; i < listed; ++i)
        text += line(QStringLiteral("record_name0[%1]").arg(i), card_[first + i].name()) +
                line(QStringLiteral("record_size0[%1]").arg(i), card_[first + i].size());
    return text;
}

// The home's own Wi-Fi, then the neighbours'.
Camera::Reply Camera::scanWifi() const
{
    auto networks = all_.data()["networks"].toArray();
    // The first entry stands for the home's network: its other values are kept and only the name
    // is replaced by the present one.
    auto own = networks.takeAt(0).toObject();
    own["ssid"] = home_.shared<HomeNetwork>().wifi.name;
    networks.prepend(own);
    auto text = done + line("ap_number", int(networks.size()));
    for (int i = 0; i < networks.size(); ++i) {
        const auto network = networks[i].toObject();
        for (const auto& key : network.keys())  // only the name has a blank before its "="
            text += line(QStringLiteral("ap_%1[%2]%3").arg(key).arg(i).arg(key == "ssid" ? " " : ""),
                         network[key]);
    }
    return text;
}

Camera::Reply Camera::download(const Request& request)
{
    const auto offer = all_.firmware();
    // Both must match what the service offers at this moment, so a file that has since been
    // superseded fails.
    if (offer["download_server"] != request.parameters["server"] ||
        offer["download_file"] != request.parameters["file"]) {
        showUpgrade("failed");
        return std::nullopt;
    }
    // The version is captured now, so a newer one that is offered within the two seconds doesn't
    // change what gets installed.
    platform::after(this, 2s, [this, version = offer["name"]] { set("sys_ver", version); });
    restart(2s);  // until then the old version runs
    showUpgrade("complete");
    return done;
}

}  // namespace simulator
