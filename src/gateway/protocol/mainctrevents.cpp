#include "gateway/protocol/mainctrevents.h"

#include "gateway/protocol/os.h"

#include <iterator>

// Turns the events of connections, finder and hand-over into the one stream of numbered events.
namespace {

using mainctr_hold = hold<mainctr, [](mainctr* ctr) { return ++ctr->references; }, mainctr_release>;

void mainctr_notify(mainctr* ctr, int event, const char* gateway_id = nullptr, const char* data = nullptr,
                    const found_hub* hub = nullptr)
{
    const mainctr_hold hold(ctr);
    if (ctr->callback)
        ctr->callback(ctr, ctr->user, event, gateway_id, data, hub);
}

struct meaning {
    const char* log;
    int accepted;
    int refused;
    bool with_data = false;
    bool list_first = false;  // when accepted, the end-point list is asked for before the event
};

// Indexed by local_event.
constexpr meaning meanings[] = {
    {"", 0, 0},
    {"connect event", event_connected, event_connect_failed},
    {"disconnect", event_closed, event_closed},
    {"gateway hello resp event", event_hello_accepted, event_hello_refused, false, true},
    {"gateway bybe resp event", event_bye_accepted, event_bye_refused},
    {"gateway modify resp event", event_gateway_updated, event_gateway_update_refused},
    {"endpoint list resp event", event_endpoint_list, event_endpoint_list},
    {"endpoint query resp event", event_endpoint_queried, event_endpoint_query_refused, true},
    {"endpoint add resp event", event_endpoint_added, event_endpoint_add_refused, true, true},
    {"endpoint remove resp event", event_endpoint_removed, event_endpoint_remove_refused, true, true},
    {"endpoint modify resp event", event_endpoint_modified, event_endpoint_modify_refused, true, true},
    {"gateway version resp event", event_versions, event_versions, true},
    {"gateway upgrade resp event", event_upgrade_accepted, event_upgrade_refused, true},
    {"gateway wifi set resp event", event_gateway_wifi_set, event_gateway_wifi_refused, true},
    {"endpoint add all start resp event", event_addall_started, event_addall_start_refused},
    {"endpoint add all stop resp event", event_addall_stopped, event_addall_stop_refused},
    {"endpoint add all stop notify event", event_addall_ended, event_addall_ended},
    {"endpoint new notify event", event_endpoint_new, event_endpoint_new, true},
    {"gateway config time zone resp event", event_timezone_set, event_timezone_refused},
};

// Removes this connection itself, not another one with the same id.
void forget(mainctr* ctr, const localctr* hub)
{
    for (int i = 0; i < list_count(ctr->hubs); ++i) {
        if (list_get(ctr->hubs, i) == hub) {
            list_remove_at(ctr->hubs, i);
            return;
        }
    }
}

}  // namespace

void mainctr_local_event_cb(localctr* hub, void* user, int event, int status, const char* data, int)
{
    auto* ctr = static_cast<mainctr*>(user);
    const mainctr_hold hold(ctr);
    const char* id = localctr_get_id(hub);
    if (status == 2) {
        mainctr_notify(ctr, event_status_2, id);
        return;
    }
    if (event < 1 || event >= int(std::size(meanings))) {
        log_error("mainctr: %s local default event:%d", id, event);
        return;
    }
    const auto& meaning = meanings[event];
    log_info("mainctr: %s local %s", id, meaning.log);
    if (event == local_closed || (event == local_connect && status != 0))
        forget(ctr, hub);
    if (status == 0 && meaning.list_first)
        localctr_endpoint_list(hub);
    mainctr_notify(ctr, status == 0 ? meaning.accepted : meaning.refused, id,
                   meaning.with_data ? data : nullptr);
}

void mainctr_finder_event_cb(finder*, void* user, int code, const found_hub* entry)
{
    auto* ctr = static_cast<mainctr*>(user);
    if (code == finder_started) {
        log_info("mainctr: searching");
        mainctr_notify(ctr, event_search_started);
    } else if (code == finder_found) {
        log_info("mainctr: search one");
        mainctr_notify(ctr, event_hub_found, nullptr, nullptr, entry);
    } else if (code == finder_ended) {
        log_info("mainctr: search success");
        mainctr_notify(ctr, event_search_ended);
    }
}

void mainctr_wifi_event_cb(wificonfig*, void* user, int code)
{
    auto* ctr = static_cast<mainctr*>(user);
    if (code == 0) {
        log_info("mainctr: wifi config success");
        mainctr_notify(ctr, event_wifi_accepted);
    } else if (code == wificonfig_stopped) {
        log_error("mainctr: wifi config stop");
        mainctr_notify(ctr, event_wifi_stopped);
    } else {
        log_error("mainctr: wifi config failed");
        mainctr_notify(ctr, event_wifi_refused);
    }
}
