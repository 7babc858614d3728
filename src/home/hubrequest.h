#pragma once

#include "gateway/kovraconfigsdk.h"
#include "model/text.h"
#include "platform/mainloop.h"

#include <optional>

namespace home {

using namespace std::chrono_literals;

// An open connection to a hub. Other visits to that hub wait until it is closed or destroyed.
class HubConnection {
public:
    HubConnection(const QString& gwId, platform::Task closed) : gwId_(gwId), closed_(std::move(closed)) {}
    HubConnection(const HubConnection&) = delete;
    HubConnection& operator=(const HubConnection&) = delete;
    ~HubConnection() { close(); }

    void close();  // says bye first; only the first time counts

private:
    QString gwId_;
    platform::Task closed_;
};

// How a piece of work with a hub on the home network ended.
struct HubAnswer {
    bool ok = false;
    int event = 0;                                // the library's event that ended it; 0: the hub was silent
    std::shared_ptr<Gateway> gateway{};           // what the hub had said of itself by then, if it went well
    std::shared_ptr<HubConnection> connection{};  // of openHub(), if it went well
    QString formerAccessId{};                     // of visitHub(): the hub's before the request
};

// Called exactly once, in a later turn of the main loop.
using HubDone = std::function<void(const HubAnswer&)>;

// One request to a hub and the events that end it. A hub may also refuse any request with event_status_2.
struct HubWork {
    int accepted;
    int refused = 0;
    platform::Ms timeout = 15s;
    int silent = 0;            // told in place of an event when none came
    bool opens = false;        // part of opening the connection; all others close it when they have ended
    bool isReopening = false;  // ignores event_closed, which is then about an earlier connection
};

namespace hubwork {
inline constexpr HubWork connect{
    event_connected, event_connect_failed, 15s, event_connect_failed, true, true};
inline constexpr HubWork hello{event_hello_accepted, event_hello_refused, 15s, event_connect_failed, true};
inline constexpr HubWork versions{event_versions};
inline constexpr HubWork upgrade{event_upgrade_accepted, event_upgrade_refused, 20s};
// These may take long: the cloud has to answer, or a device.
inline constexpr HubWork update{event_gateway_updated, event_gateway_update_refused, 30s};
inline constexpr HubWork rename{event_endpoint_modified, event_endpoint_modify_refused, 30s};
inline constexpr HubWork remove{event_endpoint_removed, event_endpoint_remove_refused, 30s};
}  // namespace hubwork

// Sends a request, which answers 0 when it is on its way, and waits for its outcome.
void requestHub(const HubWork& work, const QString& gwId, const std::function<int(KovraConfigSDK&)>& send,
                HubDone done);

// Opens the connection to a hub and says hello, with the stored password unless another is given. Since a hub
// has one connection, this waits until the visits before it have ended.
void openHub(const QString& gwId, HubDone done, const std::optional<QString>& password = {});
// A visit that only says hello. A password that the hub accepts is the stored one from then on.
void tryHubPassword(const QString& gwId, const QString& password, HubDone done);
// A visit for one request that changes something; a failure is told as changeUnclear.
void visitHub(const QString& gwId, const HubWork& work, std::function<int(KovraConfigSDK&)> send,
              HubDone done);

using model::isSameId;

}  // namespace home
