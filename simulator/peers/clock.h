#pragma once

#include "platform/mainloop.h"

#include <QDateTime>
#include <QJsonObject>

namespace simulator {

class Simulator;

// The time of day in the home and its cloud, which is this process's platform::timeOfDay().
class Clock : public platform::Owner {
public:
    explicit Clock(Simulator& home);

    // Told of each minute that begins, also of those that the clock is moved over.
    void watch(std::function<void(const QDateTime& minute)> watcher)
    {
        watchers_.push_back(std::move(watcher));
    }
    // Told when it has been set to another time.
    void watchSetting(platform::Task watcher) { settingWatchers_.push_back(std::move(watcher)); }

private:
    bool change(const QJsonObject& call);
    void catchUp();

    std::vector<std::function<void(const QDateTime&)>> watchers_;
    std::vector<platform::Task> settingWatchers_;
    qint64 minute_;  // the last one told, since 1970
    bool stands_ = false;
};

}  // namespace simulator
