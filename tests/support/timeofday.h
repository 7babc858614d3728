#pragma once

#include "platform/timeofday.h"
#include "support/home.h"
#include "support/loop.h"

#include <gtest/gtest.h>

// The time of day of the phone and the simulated home together. A login lasts seven days from the real
// present, so tests take dates of the past.
namespace testing_support {

inline void changeTime(SimulatedHome& home, const QJsonObject& how)
{
    const auto now = QDateTime::fromString(home.call("timeOfDay", how).toString(), Qt::ISODate);
    EXPECT_TRUE(until([&] { return std::abs(platform::timeOfDay().secsTo(now)) < 30; }));
}

// It is "2016-05-03T07:59" (a Tuesday), and stays so.
inline void setTime(SimulatedHome& home, const QString& time)
{
    changeTime(home, {{"time", time}, {"stands", true}});
}

// The cloud runs the rules that fall due meanwhile.
inline void passTime(SimulatedHome& home, std::chrono::minutes time)
{
    changeTime(home, {{"seconds", int(time.count() * 60)}});
}

}  // namespace testing_support

using testing_support::passTime;
using testing_support::setTime;
