#pragma once

#include "linkage/descriptions.h"
#include "platform/mainloop.h"
#include "screens/autolive.h"

#include <QVariantMap>

namespace app {

using screens::AutoLive;

// What comes of push notifications. One that was tapped opens the page of the camera that it names, if that
// is the present user's; one that comes while the application is in front only shows its text.
class PushHandler : public platform::Owner {
public:
    // Among the launch options: the notification that the user tapped to start the application.
    static constexpr auto launchOption = "remoteNotification";

    static PushHandler& sharedHandler();

    void launched(const QVariantMap& options);
    void received(const QVariantMap& payload);
    void setActive(bool active) { active_ = active; }  // the application is in front

    // A tapped notification, the last one only, waits until the user's devices are known. It is dropped when
    // the session ends, unless the same user returns. A list that isn't current may lack its camera, so it
    // waits on.
    void devicesLoaded(bool areCurrent);
    void sessionEnded(bool sameUserReturns = false);

private:
    void open(const QVariantMap& payload);
    bool openWaiting();  // if it is the user's

    QStringList texts_;  // in the toast that is shown
    std::optional<linkage::EpInfo> waiting_;
    bool active_ = false;
    bool loaded_ = false;
};

}  // namespace app
