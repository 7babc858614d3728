// No page of the application uses this: the air pages show what their devices report.
#pragma once

#include "platform/phone.h"

#include <QJsonObject>

namespace devices::air {

// The phone's city, and the weather and the PM2.5 outdoors there, from the two public services that the
// settings name under "outdoors". Every question is answered in a later turn; after a failure with nothing.
class LocationService {
public:
    struct OutdoorPm {
        int average;  // of the city's stations over a day
        int index;    // the air quality index that belongs to this average
    };
    using LocationBlock =
        std::function<void(const std::optional<platform::Location>& location, const QString& city)>;
    using WeatherBlock = std::function<void(const std::optional<QJsonObject>& weather)>;
    using PmBlock = std::function<void(const std::optional<OutdoorPm>& pm)>;

    static LocationService& sharedClient();

    // These two answer once for each place that is found, with a name like "深圳" for 深圳市.
    void locationBlock(LocationBlock done);
    void reverseGeocodeLocation(const platform::Location& location,
                                std::function<void(const QString& city)> done);

    // {"weatherInfo": {"city", "today": {"tempCurrent", "tempHigh", "tempLow", "weather"}, "today1",
    // "today2"}}
    void weatherWithLocality(const QString& city, WeatherBlock weatherBlock);
    void pmInfoWithLocality(const QString& city, PmBlock pmBlock);

    const QString& locality() const { return locality_; }  // where the phone was last found
    // The weather service's code for that place; empty if found before the first weatherWithLocality().
    const QString& currentCityCode() const { return currentCityCode_; }

private:
    LocationService();
    void initCityData();

    QJsonObject cityDic_;  // the weather service's code for each city
    QString locality_, currentCityCode_;
};

}  // namespace devices::air
