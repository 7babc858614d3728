// No page of the application uses this: only devices/air/locationservice.h does.
#pragma once

#include "platform/phone.h"

namespace platform {

// Answers, in a later turn, the city of each place that lies at a location: "深圳市". None when it can't
// tell.
using Geocoder =
    std::function<void(const Location& location, std::function<void(const QStringList& cities)> done)>;

// A phone puts its own here. A desktop knows one city, "phone.city" of the settings, around its own location.
Geocoder& geocoder();

}  // namespace platform
