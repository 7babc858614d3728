#include "home/listedendpoint.h"

#include "platform/json.h"
#include "platform/mainloop.h"
#include "platform/reset.h"

#include <QHash>

namespace home {
namespace {

constexpr auto cloudKnowsAfter = std::chrono::seconds(30);

struct NewName {
    QString name;
    platform::Ms since;
};

QHash<QString, NewName>& newNames()
{
    static QHash<QString, NewName> names = [] {
        platform::atReset([] { newNames().clear(); });
        return QHash<QString, NewName>();
    }();
    return names;
}

}  // namespace

void keepNewName(const QString& epId, const QString& name)
{
    newNames()[epId.toLower()] = {name, platform::now()};
}

std::shared_ptr<KRDeviceInfo> listedEndPoint(const QString& appId, const QJsonValue& entry)
{
    const auto device = std::make_shared<KRDeviceInfo>();
    device->appId = appId;
    device->setEpId(entry["ep_id"].toString());
    device->epType = platform::textOf(entry["ep_type"]);
    const auto status = entry["ep_status"];
    const auto own = newNames().constFind(device->epId());
    const bool isNewer = own != newNames().cend() && platform::now() - own->since < cloudKnowsAfter;
    device->setAlias(isNewer ? own->name : status["alias"].toString());
    device->battery = int(platform::integerOf(status["battery"]));
    device->signal = int(platform::integerOf(status["signal"]));
    device->online = platform::boolOf(status["online"]);
    return device;
}

}  // namespace home
