#pragma once

#include "home/device.h"
#include "screens/autolive.h"

#include <QVariantMap>

namespace app {

using screens::AutoLive;

// What comes of push notifications. One that was tapped opens the page of the camera that it names; one that
// comes while the application is in front only shows its text.
class PushHandler {
public:
    // Among the launch options: the notification that the user tapped to start the application.
    static constexpr auto launchOption = "remoteNotification";

    static PushHandler& sharedHandler();

    void launched(const QVariantMap& options);
    void received(const QVariantMap& payload);
    void setActive(bool active) { active_ = active; }  // the application is in front

    // What is opened before the home page has loaded waits for it, the last one only, unless the login page
    // comes first: another user may log in there.
    void homeLoaded();
    void sessionEnded();

    // The camera of a timed notification: {"appId", "epId", "epType"} as text. Opens nothing for others.
    static void parseTimeInfo(const QString& timeInfo);

private:
    void open(const QVariantMap& payload);

    std::optional<QVariantMap> waiting_;
    bool active_ = false;
    bool loaded_ = false;
};

}  // namespace app
