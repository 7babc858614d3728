#include "devices/air/locationservice.h"

#include "cloud/data/jsonrequest.h"
#include "platform/files.h"
#include "platform/geocoder.h"
#include "platform/json.h"
#include "platform/reset.h"
#include "platform/settings.h"

namespace devices::air {

using namespace platform;
using cloud::KRJsonRequest;

namespace {

constexpr double indexPerMicrogram = 2.174;

std::optional<QJsonObject> weatherOf(const QJsonValue& info)
{
    if (!info.isObject())
        return {};
    const QJsonObject today{{"tempCurrent", ""},  // the service doesn't tell it
                            {"tempHigh", textOf(info["temp1"])},
                            {"tempLow", textOf(info["temp2"])},
                            {"weather", textOf(info["weather"])}};
    return QJsonObject{{"weatherInfo", QJsonObject{{"city", textOf(info["city"])},
                                                   {"today", today},
                                                   {"today1", QJsonObject()},
                                                   {"today2", QJsonObject()}}}};
}

std::optional<LocationService::OutdoorPm> pmOf(const QJsonValue& reply)
{
    if (!reply.isArray())
        return {};
    constexpr qint64 beyondAnyReading = 1'000'000;
    const auto stations = reply.toArray();
    qint64 sum = 0;
    for (const QJsonValue station : stations)
        sum += std::clamp(integerOf(station["pm2_5_24h"]), -beyondAnyReading, beyondAnyReading);
    const int average = int(sum / std::max<qint64>(1, stations.size()));
    return LocationService::OutdoorPm{average, int(average * indexPerMicrogram)};
}

}  // namespace

LocationService& LocationService::sharedClient()
{
    static LocationService service;
    return service;
}

LocationService::LocationService()
{
    atReset([this] {
        cityDic_ = {};
        locality_.clear();
        currentCityCode_.clear();
    });
}

void LocationService::initCityData()
{
    cityDic_ = parseJson(readFile(resource("citydata")).value_or(QByteArray())).toObject();
}

void LocationService::locationBlock(LocationBlock done)
{
    const auto location = phone().location();
    if (!location)
        return post([done] { done({}, {}); });
    reverseGeocodeLocation(*location, [=, this](const QString& city) {
        if (!city.isEmpty()) {
            locality_ = city;
            currentCityCode_ = cityDic_.value(city).toString();
        }
        done(location, city);
    });
}

void LocationService::reverseGeocodeLocation(const Location& location,
                                             std::function<void(const QString& city)> done)
{
    if (!(std::abs(location.latitude) <= 90 && std::abs(location.longitude) <= 180))
        return post([done] { done({}); });
    geocoder()(location, [done](const QStringList& cities) {
        if (cities.isEmpty())
            done({});
        for (const auto& city : cities)
            done(city.endsWith(u'市') ? city.chopped(1) : city);
    });
}

void LocationService::weatherWithLocality(const QString& city, WeatherBlock weatherBlock)
{
    initCityData();
    const auto code = cityDic_.value(city).toString();
    if (code.isEmpty())
        return post([weatherBlock] { weatherBlock({}); });
    KRJsonRequest::jsonFromPath(
        settingText("outdoors.weather") + "/data/cityinfo/" + code + ".html",
        [weatherBlock](bool, const QJsonValue& reply) { weatherBlock(weatherOf(reply["weatherinfo"])); });
}

void LocationService::pmInfoWithLocality(const QString& city, PmBlock pmBlock)
{
    const QString query = formEncoded({{"city", city}, {"token", settingText("outdoors.token")}});
    KRJsonRequest::jsonFromPath(settingText("outdoors.pm25") + "/api/querys/pm2_5.json?" + query,
                                [pmBlock](bool, const QJsonValue& reply) { pmBlock(pmOf(reply)); });
}

}  // namespace devices::air
