#include "simulator/peers/household.h"

#include "platform/files.h"
#include "platform/json.h"
#include "platform/settings.h"
#include "platform/timeofday.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

constexpr size_t recordsKept = 2000;

// What the cloud says of a field, from a value that it may have and the bounds or levels beside it.
QJsonObject fieldOf(const QJsonValue& value, const QJsonObject& entry)
{
    if (entry["trigger"].toBool())
        return {{"type", "trigger"}};
    if (value.isBool())
        return {{"type", "boolean"}};
    if (entry.contains("levels"))
        return {{"type", "factor"}, {"level", entry["levels"]}};
    if (value.isString())
        return {{"type", "string"}};
    const auto range = entry["range"].toArray();
    return {{"type", "value"}, {"step", 1}, {"min", range[0]}, {"max", range[1]}, {"unit", range[2]}};
}

QJsonObject descriptionOf(const QJsonObject& entry)
{
    QJsonObject fields;
    const auto value = entry["value"].toObject();
    for (auto field = value.begin(); field != value.end(); ++field)
        fields[field.key()] = fieldOf(field.value(), entry);
    return {{"dp_type", entry["type"].toString("obj")},
            {"dp_mode", entry["mode"].toString("rw")},
            {"dp_desc", entry["desc"]},
            {"dp_schema", QJsonObject{{"fields", fields}, {"methods", QJsonObject()}}}};
}

// Earlier values, a few minutes apart; a counter has grown by a step from each to the next.
std::vector<Record> historyOf(const QJsonObject& entry)
{
    const auto history = entry["history"].toObject();
    const auto values = history["values"].toArray();
    const auto field = entry["value"].toObject().keys().value(0);
    const auto now = platform::timeOfDay();
    std::vector<Record> records;
    for (int back = history.isEmpty() ? 0 : 60; back > 0; --back) {
        auto value = values[back % values.size()];
        if (history.contains("step"))
            value = value.toInt() - back * history["step"].toInt();
        records.push_back({now.addSecs(-60 * back * history["minutes"].toInt()),
                           platform::writeJson(QJsonObject{{field, value}}),
                           {}});
    }
    const auto files = entry["files"].toArray();
    for (auto back = files.size(); back > 0; --back) {
        const auto time = now.addSecs(-3600 * back);
        records.push_back({time, {}, time.toString("yyyyMMddHHmmss-") + files[back - 1].toString()});
    }
    return records;
}

}  // namespace

QByteArray dataFile(const QString& name)
{
    const auto content = platform::readFile(QStringLiteral(DATA_FOLDER "/") + name);
    if (!content)
        qFatal("%s is missing", qPrintable(name));
    return *content;
}

QJsonObject dataObject(const QString& name)
{
    platform::JsonFault fault;
    const auto object = platform::parseJson(dataFile(name), &fault).toObject();
    if (fault.line > 0)
        qFatal("%s:%d: %s", qPrintable(name), fault.line, qPrintable(fault.text));
    return object;
}

EndPoint* Hub::endPoint(const QString& endPointId)
{
    for (auto& endPoint : endPoints)
        if (sameId(endPoint.id, endPointId))
            return &endPoint;
    return nullptr;
}

Household::Household(Simulator& home) : devices_(dataObject("devices.json"))
{
    for (const auto& value : dataObject("home.json")["hubs"].toArray()) {
        const auto entry = value.toObject();
        auto hub = std::make_unique<Hub>();
        hub->id = entry["id"].toString();
        hub->accessId = entry["accessId"].toString();
        hub->serial = entry["serial"].toString();
        hub->alias = entry["alias"].toString();
        hub->password = platform::settingText("hub.password");
        hub->version = entry["version"].toString();
        hub->ability = entry["ability"].toInt();
        hub->battery = entry["battery"].toInt();
        hub->signal = entry["signal"].toInt();
        hub->address = entry["address"].toString();
        for (const auto& endPoint : entry["endPoints"].toArray())
            hub->endPoints.push_back(makeEndPoint(endPoint.toObject(), true));
        hubs_.push_back(std::move(hub));
    }
    watch([&home](const Change& change) {
        if (!change.hub.online || !change.endPoint.online)
            return;
        const QJsonObject notice{{"type", change.type},
                                 {"path", change.endPoint.id + '/' + QString::number(change.point)},
                                 {"command", QString::fromLatin1(change.value.toBase64())},
                                 {"message", change.message}};
        home.broker().publish(change.hub.accessId, platform::writeJson(notice));
    });
    addControls(home);
}

EndPoint Household::makeEndPoint(const QJsonObject& entry, bool withHistory) const
{
    EndPoint made;
    made.id = entry["id"].toString();
    made.type = entry["type"].toInt();
    made.alias = entry["alias"].toString();
    made.battery = entry["battery"].toInt(100);
    made.online = entry["online"].toBool(true);

    auto points = devices_[QString::number(made.type)].toObject();
    if (points.contains("like"))
        points = devices_[points["like"].toString()].toObject();
    const auto only = entry["points"].toArray();
    for (auto point = points.begin(); point != points.end(); ++point) {
        const int id = point.key().toInt();
        if (!only.isEmpty() && !only.contains(id))
            continue;
        const auto description = point.value().toObject();
        DataPoint added{descriptionOf(description), description["reports"].toArray(), {}, {}};
        const auto value = entry["values"].toObject().value(point.key());
        if (const auto usual = description["value"]; !usual.isUndefined())
            added.value = platform::writeJson(value.isUndefined() ? usual : value);
        if (withHistory)
            added.records = historyOf(description);
        made.points.emplace(id, std::move(added));
    }
    return made;
}

Hub* Household::hubWithId(const QString& id)
{
    for (const auto& hub : hubs_)
        if (sameId(hub->id, id))
            return hub.get();
    return nullptr;
}

Hub* Household::hubWithAccessId(const QString& accessId)
{
    for (const auto& hub : hubs_)
        if (hub->accessId == accessId)
            return hub.get();
    return nullptr;
}

bool Household::command(const QString& accessId, const QString& endPointId, int point,
                        const QByteArray& value)
{
    auto* hub = hubWithAccessId(accessId);
    const auto* endPoint = hub ? hub->endPoint(endPointId) : nullptr;
    if (endPoint && endPoint->isDeaf)
        return endPoint->points.contains(point);
    return change(accessId, endPointId, point, value);
}

bool Household::change(const QString& accessId, const QString& endPointId, int point, const QByteArray& value,
                       int type, const QString& message)
{
    auto* hub = hubWithAccessId(accessId);
    auto* endPoint = hub ? hub->endPoint(endPointId) : nullptr;
    if (!endPoint || !endPoint->points.contains(point))
        return false;
    const Change news{*hub, *endPoint, point, value, type, message};
    if (std::ranges::any_of(interceptors_, [&](const auto& takes) { return takes(news); }))
        return true;
    auto& changed = endPoint->points.at(point);

    // An object sets the fields that it names.
    auto text = value;
    const auto fields = platform::parseJson(value).toObject();
    if (changed.kind() == "obj" && !fields.isEmpty()) {
        auto all = platform::parseJson(changed.value).toObject();
        for (auto field = fields.begin(); field != fields.end(); ++field)
            all[field.key()] = field.value();
        text = platform::writeJson(all);
    }
    changed.value = text;
    changed.records.push_back({platform::timeOfDay(), text, changed.kind() == "file" ? value : QString()});
    if (changed.records.size() > recordsKept)
        changed.records.erase(changed.records.begin());

    for (const auto& watcher : watchers_)
        watcher(news);
    report(news, changed);
    return true;
}

// What the device does by itself on a command: a motor says that it is unbound, a camera stores a picture.
void Household::report(const Change& change, const DataPoint& point)
{
    const auto command = platform::parseJson(change.value);
    for (const auto& value : point.reports) {
        const auto report = value.toObject();
        if (report["on"] != command)
            continue;
        auto told = platform::writeJson(report["value"]);
        if (report.contains("file"))
            told = platform::timeOfDay().toString("yyyyMMddHHmmss-").toUtf8() +
                   report["file"].toString().toUtf8();
        platform::post(this, [=, this, accessId = change.hub.accessId, endPointId = change.endPoint.id] {
            this->change(accessId, endPointId, report["point"].toInt(), told);
        });
    }
}

std::vector<Hub*> Household::addHubs(int count, int endPointsEach)
{
    const auto types = devices_.keys();
    std::vector<Hub*> added;
    for (int i = 0; i < count; ++i) {
        const auto number = hubs_.size() + 1;
        auto hub = std::make_unique<Hub>();
        hub->id = QStringLiteral("A0B1C2D4%1").arg(number, 4, 16, QChar('0')).toUpper();
        hub->accessId = QStringLiteral("5d1f0a6c7b2f%1").arg(number, 4, 16, QChar('0'));
        hub->alias = QStringLiteral("主机%1").arg(number);
        hub->ability = 1;
        for (int j = 0; j < endPointsEach; ++j) {
            const auto id =
                QStringLiteral("00124c%1%2").arg(number, 4, 16, QChar('0')).arg(j, 6, 16, QChar('0'));
            hub->endPoints.push_back(makeEndPoint({{"id", id},
                                                   {"type", types[j % types.size()].toInt()},
                                                   {"alias", QStringLiteral("设备%1").arg(j + 1)}},
                                                  false));
        }
        added.push_back(hub.get());
        hubs_.push_back(std::move(hub));
    }
    return added;
}

void Household::addControls(Simulator& home)
{
    // As if somebody had switched the device by hand or on another phone.
    home.control().onLater("change", [this](const QJsonObject& call, const Control::Answer& answer) {
        const auto value =
            call["value"].isString() ? call["value"].toString().toUtf8() : platform::writeJson(call["value"]);
        if (change(call["accessId"].toString(), call["endPoint"].toString(), call["point"].toInt(), value,
                   call["type"].toInt(), call["message"].toString()))
            answer(true);
        else
            answer.fault("There is no such data point");
    });
    // Takes a hub, or with "endPoint" one of its devices, off line and back.
    home.control().onLater("setOnline", [this](const QJsonObject& call, const Control::Answer& answer) {
        auto* hub = hubWithAccessId(call["accessId"].toString());
        auto* endPoint = hub ? hub->endPoint(call["endPoint"].toString()) : nullptr;
        if (!hub || (!endPoint && call.contains("endPoint")))
            return answer.fault("There is no such device");
        (endPoint ? endPoint->online : hub->online) = call["online"].toBool();
        answer(true);
    });
    // Its hub and the cloud take commands for the device, but it does none.
    home.control().onLater("setDeaf", [this](const QJsonObject& call, const Control::Answer& answer) {
        auto* hub = hubWithAccessId(call["accessId"].toString());
        auto* endPoint = hub ? hub->endPoint(call["endPoint"].toString()) : nullptr;
        if (!endPoint)
            return answer.fault("There is no such device");
        endPoint->isDeaf = call["deaf"].toBool(true);
        answer(true);
    });
    home.control().onLater("value", [this](const QJsonObject& call, const Control::Answer& answer) {
        auto* hub = hubWithAccessId(call["accessId"].toString());
        auto* endPoint = hub ? hub->endPoint(call["endPoint"].toString()) : nullptr;
        const int point = call["point"].toInt();
        if (!endPoint || !endPoint->points.contains(point))
            return answer.fault("There is no such data point");
        answer(platform::parseJson(endPoint->points.at(point).value));
    });
}

}  // namespace simulator
