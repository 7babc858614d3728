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
    QStringList replaced;  // a list that tells any other name is newer
    platform::Ms since;
};

QHash<QString, NewName>& newNames()
{
    static platform::Remembered<QHash<QString, NewName>> names;
    return *names;
}

}  // namespace

void keepNewName(const QString& epId, const QString& before, const QString& name)
{
    auto& own = newNames()[epId];
    own = {name, own.replaced + QStringList{before}, platform::now()};
}

std::shared_ptr<KRDeviceInfo> listedEndPoint(const QString& appId, const QJsonValue& entry)
{
    const auto device = std::make_shared<KRDeviceInfo>();
    device->appId = appId;
    device->setEpId(entry["ep_id"].toString());
    device->epType = platform::textOf(entry["ep_type"]);
    const auto status = entry["ep_status"];
    device->setAlias(status["alias"].toString());
    if (const auto own = newNames().constFind(device->epId()); own != newNames().cend()) {
        if (platform::now() - own->since < cloudKnowsAfter && own->replaced.contains(device->alias()))
            device->setAlias(own->name);
        else
            newNames().erase(own);
    }
    device->battery = int(platform::integerOf(status["battery"]));
    device->signal = int(platform::integerOf(status["signal"]));
    device->online = platform::boolOf(status["online"]);
    return device;
}

}  // namespace home
