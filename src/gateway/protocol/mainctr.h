#pragma once

#include "gateway/protocol/finder.h"
#include "gateway/protocol/localctr.h"
#include "gateway/protocol/wificonfig.h"

#include <optional>

// The library's entry: finds hubs, keeps a connection to each hub the application works with, hands the home
// Wi-Fi to new ones, and tells every outcome as a numbered event. Called from the main loop; what it answers
// are copies. Events are raised on the input/output thread, in order, and must not wait for the main loop.

enum MainControlEvent {
    event_closed = 1,  // of a hub that was connected
    event_connected,
    event_connect_failed,
    event_hello_accepted,  // the end-point list has been asked for
    event_hello_refused,
    event_bye_accepted,
    event_bye_refused,
    event_gateway_updated,
    event_gateway_update_refused,
    event_search_ended,
    event_search_started,
    event_hub_found,
    event_status_2,  // a reply with status 2, in place of its own event
    event_endpoint_added,
    event_endpoint_add_refused,
    event_endpoint_modified,
    event_endpoint_modify_refused,
    event_endpoint_removed,
    event_endpoint_remove_refused,
    event_endpoint_queried,
    event_endpoint_query_refused,
    event_endpoint_list,
    event_versions,
    event_upgrade_accepted,
    event_upgrade_refused,
    event_wifi_accepted,  // of the hand-over to a new hub
    event_wifi_refused,
    event_wifi_stopped,
    event_gateway_wifi_set,
    event_gateway_wifi_refused,
    event_addall_started,
    event_addall_start_refused,
    event_addall_stopped,
    event_addall_stop_refused,
    event_addall_ended,  // by the hub
    event_endpoint_new,
    event_timezone_set,
    event_timezone_refused,
};

struct mainctr;
// The texts, nothing where an event has none, and the found hub are valid during the call.
using mainctr_fn = void (*)(mainctr* ctr, void* user, int event, const char* gateway_id, const char* data,
                            const found_hub* hub);

// The one main controller, with one more reference; the finder's port counts only when it is made.
mainctr* mainctr_new(unsigned port);
int mainctr_retain(mainctr* ctr);
int mainctr_release(mainctr* ctr);
void mainctr_search_clear(mainctr* ctr);
int mainctr_search(mainctr* ctr);
// Ends all connections.
void mainctr_terminate(mainctr* ctr);
void mainctr_set_event_callback(mainctr* ctr, mainctr_fn callback, void* user);

// Requests answer 0 when they are under way: the outcome follows as an event. 1: no connection, not found, or
// a connect is under way already. 4: a missing argument, or no connection with that hub.
int mainctr_gateway_connect(mainctr* ctr, const char* gateway_id);
int mainctr_gateway_disconnect(mainctr* ctr, const char* gateway_id);
int mainctr_gateway_hello(mainctr* ctr, const char* gateway_id, const char* key);
int mainctr_gateway_bye(mainctr* ctr, const char* gateway_id);
int mainctr_gateway_update(mainctr* ctr, const char* gateway_id, const char* alias, const char* key);
std::optional<gateway_info> mainctr_gateway_info(mainctr* ctr, const char* gateway_id);
int mainctr_gateway_upgrade_check(mainctr* ctr, const char* gateway_id);
int mainctr_gateway_upgrade(mainctr* ctr, const char* gateway_id, int type, int code, const char* eui);

// These hubs are listed even when the list of found hubs is full.
void mainctr_set_own_hubs(mainctr* ctr, const std::vector<std::string>& gateway_ids);
std::vector<found_hub> mainctr_broadcasts(mainctr* ctr);
int mainctr_broadcast_count(mainctr* ctr);
std::optional<found_hub> mainctr_broadcast_by_id(mainctr* ctr, const char* gateway_id);
std::optional<found_hub> mainctr_broadcast_at(mainctr* ctr, int position);

int mainctr_endpoint_list(mainctr* ctr, const char* gateway_id);
int mainctr_endpoint_query(mainctr* ctr, const char* gateway_id, const char* eui);
int mainctr_endpoint_add(mainctr* ctr, const char* gateway_id, const char* eui, const char* name);
int mainctr_endpoint_modify(mainctr* ctr, const char* gateway_id, const char* eui, const char* name);
int mainctr_endpoint_remove(mainctr* ctr, const char* gateway_id, const char* eui);
// -1 without a connection.
int mainctr_endpoint_count(mainctr* ctr, const char* gateway_id);
std::optional<endpointitem> mainctr_endpoint_at(mainctr* ctr, const char* gateway_id, int position);
std::optional<endpointitem> mainctr_endpoint_by_eui(mainctr* ctr, const char* gateway_id, const char* eui);

int mainctr_wifi_config(mainctr* ctr, const char* ssid, const char* password, int auth);
int mainctr_wifi_config_stop(mainctr* ctr);
int mainctr_gateway_wifi_set(mainctr* ctr, const char* gateway_id, const char* ssid, const char* password,
                             int auth);
int mainctr_endpoint_addall_start(mainctr* ctr, const char* gateway_id);
int mainctr_endpoint_addall_stop(mainctr* ctr, const char* gateway_id);
int mainctr_config_timezone(mainctr* ctr, const char* gateway_id, int time_zone);
