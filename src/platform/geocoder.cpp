#include "platform/geocoder.h"

#include "platform/settings.h"

#include <cmath>

namespace platform {

namespace {

constexpr double cityRadius = 0.25;  // degrees

void desktopGeocoder(const Location& location, std::function<void(const QStringList&)> done)
{
    const auto here = phone().location();
    const auto city = settingText("phone.city");
    const bool isNear = here && std::hypot(here->latitude - location.latitude,
                                           here->longitude - location.longitude) <= cityRadius;
    post([=] { done(isNear && !city.isEmpty() ? QStringList{city} : QStringList()); });
}

}  // namespace

Geocoder& geocoder()
{
    static Geocoder present = desktopGeocoder;
    return present;
}

}  // namespace platform
