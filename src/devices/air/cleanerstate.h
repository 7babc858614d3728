#pragma once

#include <QJsonObject>
#include <QSet>

#include <optional>

namespace devices::air {

// The air cleaner's data points.
enum CleanerPoint { Power = 1, Mode, FanSpeed, Anion, UvLamp, Pm25, Countdown, FilterAge };

// As the cleaner calls them, in the order in which they are offered.
inline const QStringList cleanerModes{"auto", "manual", "sleep"};

// All that is known of an air cleaner. It keeps what is reported, whether the cleaner is on or not.
struct CleanerState {
    std::optional<bool> online{};
    std::optional<bool> power{};
    QString level = cleanerModes[0];
    int fanspeed = 0;
    bool uv = false, anion = false;
    QString pmStr{};
    QString timeOff{};            // until it switches itself off; empty when it won't
    std::optional<int> agePer{};  // what is left of the filter's life, in whole per cent
    QSet<int> underWay{};         // data points whose button rests until its command is answered

    void take(const QJsonObject& report, int dpId);
    bool isOn() const { return online == true && power.value_or(false); }
};

}  // namespace devices::air
