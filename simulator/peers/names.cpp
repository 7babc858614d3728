#include "platform/json.h"
#include "simulator/peers/accounts.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

bool isAmong(const QString& name, const QStringList& names)
{
    return !name.isEmpty() && names.contains(name, Qt::CaseInsensitive);
}

// Lets every call name hubs, devices and data points as the user sees them, and lists these names.
class Names : public Peer {
public:
    explicit Names(Simulator& home) : household_(home.shared<Household>()), accounts_(home.shared<Accounts>())
    {
        home.control().prepare([this](QJsonObject& call) { return putIds(call); });
        home.control().onLater("devices", [this](const QJsonObject& call, const Control::Answer& answer) {
            const auto lines = list(call);
            const bool isMistyped = call.contains("device") && (lines.isEmpty() || !call.contains("hub"));
            isMistyped ? answer.fault("There is no such device") : answer(lines);
        });
    }

private:
    // The user's own name for a hub is kept by the cloud.
    QString nameOf(const Hub& hub) const
    {
        if (const auto* owner = accounts_.ownerOf(hub.accessId))
            for (const auto& binding : owner->hubs)
                if (binding.accessId == hub.accessId)
                    return platform::parseJson(binding.metaDatas)["gw_alias"].toString(hub.alias);
        return hub.alias;
    }

    Hub* hubNamed(const QJsonValue& name) const
    {
        for (const auto& hub : household_.hubs())
            if (isAmong(name.toString(), {hub->id, hub->accessId, hub->alias, nameOf(*hub)}))
                return hub.get();
        return nullptr;
    }

    // What is not a name of the home stays as it is: the call itself knows whether that is wrong.
    QString putIds(QJsonObject& call) const
    {
        const auto put = [&call](const QString& key, const QString& id, bool named) {
            if (named || !call.contains(key))
                call[key] = id;
        };
        if (const auto* hub = hubNamed(call.value("gate")))
            call["gate"] = hub->id;

        Hub* hub = nullptr;
        for (const auto* key : {"accessId", "hub", "device"})
            hub = hub ? hub : hubNamed(call.value(key));
        const auto name = call.value(call.contains("endPoint") ? "endPoint" : "device").toString();
        std::vector<std::pair<Hub*, const EndPoint*>> found;
        for (const auto& one : household_.hubs())
            for (const auto& endPoint : one->endPoints)
                if ((!hub || hub == one.get()) && isAmong(name, {endPoint.id, endPoint.alias}))
                    found.emplace_back(one.get(), &endPoint);
        if (found.size() > 1)
            return "Several devices are called \"" + name + "\": name the hub too, or give the id";

        if (!found.empty()) {
            const auto& endPoint = *found[0].second;
            hub = found[0].first;
            put("endPoint", endPoint.id, !isAmong(name, {endPoint.id}));
            for (const auto& [number, point] : endPoint.points)
                if (isAmong(call.value("point").toString(), {point.description["dp_desc"].toString()}))
                    call["point"] = number;
        } else if (hub && !name.isEmpty() && !hubNamed(name)) {
            put("endPoint", name, false);  // else a mistyped device would mean its whole hub
        }
        if (hub) {
            put("accessId", hub->accessId, hubNamed(call.value("accessId")) == hub);
            put("hub", hub->id, hubNamed(call.value("hub")) == hub);
        }
        return {};
    }

    QJsonArray list(const QJsonObject& call) const
    {
        QJsonArray lines;
        for (const auto& hub : household_.hubs()) {
            if (call.contains("hub") && call["hub"] != hub->id)
                continue;
            lines.append(nameOf(*hub) + "  " + hub->id);
            for (const auto& endPoint : hub->endPoints) {
                const bool asked = isAmong(call["endPoint"].toString(), {endPoint.id});
                if (asked || !call.contains("endPoint"))
                    lines.append("  " + endPoint.alias + "  " + endPoint.id);
                for (const auto& [number, point] : endPoint.points)
                    if (asked)
                        lines.append(QStringLiteral("    %1  %2  %3")
                                         .arg(QString::number(number),
                                              point.description["dp_desc"].toString(),
                                              QString::fromUtf8(point.value)));
            }
        }
        return lines;
    }

    Household& household_;
    Accounts& accounts_;
};

const AddPeer<Names> names;

}  // namespace

}  // namespace simulator
