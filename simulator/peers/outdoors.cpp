#include "platform/settings.h"
#include "simulator/peers/cloudapi.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

QJsonArray stationsOf(const QString& name, const QJsonValue& city)
{
    QJsonArray stations;
    for (const QJsonValue reading : city["pm25"].toArray())
        stations.append(QJsonObject{{"area", name}, {"pm2_5_24h", reading}});
    return stations;
}

// The public services for the weather and for the PM2.5 outdoors.
class Outdoors : public Peer {
public:
    explicit Outdoors(Simulator& home)
    {
        const auto cities = dataObject("outdoors.json");
        for (const auto& name : cities.keys()) {
            const auto city = cities[name];
            const QJsonObject info{{"city", name},
                                   {"cityid", city["code"]},
                                   {"temp1", city["high"]},
                                   {"temp2", city["low"]},
                                   {"weather", city["weather"]}};
            home.https().on("/weather/data/cityinfo/" + city["code"].toString() + ".html",
                            [=](const WebRequest&, const WebCaller& caller) {
                                caller.answer(CloudReply(QJsonObject{{"weatherinfo", info}}));
                            });
        }
        home.https().on("/air/api/querys/pm2_5.json",
                        [=](const WebRequest& request, const WebCaller& caller) {
                            const auto query = fieldsOf(request.query);
                            const auto name = query["city"];
                            if (query["token"] != platform::settingText("outdoors.token"))
                                caller.answer(CloudReply(QJsonObject{{"error", "无效的token"}}));
                            else if (!cities.contains(name))
                                caller.answer(CloudReply(QJsonObject{{"error", "该城市还没有数据"}}));
                            else
                                caller.answer(CloudReply(stationsOf(name, cities[name])));
                        });
    }
};

const AddPeer<Outdoors> outdoors;

}  // namespace

}  // namespace simulator
