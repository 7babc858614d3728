#pragma once

#include "gateway/protocol/finder.h"
#include "gateway/protocol/messages.h"
#include "gateway/protocol/socket.h"
#include "gateway/protocol/timers.h"

// The connection to one hub: requests out, replies in, heartbeats, and what the hub reported of itself. It
// belongs to the input/output thread.

struct gateway_info {
    std::string gwId, gwSn, gwAlias, gwVendor, gwModel, gwAppId, gwVersion, gwKey;
    int32_t gwProtocol = 0;
    int32_t gwStatus = 1;  // of the last hello; 0: accepted
    int32_t gwAbility = 0;
    std::vector<version_entry> versions;
};

// What a connection tells its owner. From local_hello on, an event comes with the status of the hub's reply,
// or 0 where that isn't told, and the id of the hub or the end point.
enum local_event {
    local_connect = 1,  // status 0: connected, 1: failed
    local_closed,
    local_hello,
    local_bye,
    local_gateway_modify,
    local_endpoint_list,
    local_endpoint_query,
    local_endpoint_add,
    local_endpoint_remove,
    local_endpoint_modify,
    local_versions,
    local_upgrade,
    local_wifi_set,
    local_addall_start,
    local_addall_stop,
    local_addall_stopped,  // by the hub
    local_endpoint_new,
    local_timezone,
};

struct localctr;
// The data is valid during the call, and nothing when there is none.
using localctr_fn = void (*)(localctr* ctr, void* user, int event, int status, const char* data, int length);

struct localctr {
    int references = 1;
    bool connecting = false;
    bool connected = false;
    gateway_info info;
    localctr_fn callback = nullptr;
    void* user = nullptr;
    socket_object* socket = nullptr;
    heartbeat_timer* heartbeat = nullptr;
    std::vector<endpointitem> endpoints;
    bool expecting_header = true;
    unsigned port = 0;
    std::string ip;
    std::string session_key;    // from the hello's reply; every later request carries it
    std::string pending_alias;  // until the hub has accepted it
};

localctr* localctr_new();
int localctr_retain(localctr* ctr);
int localctr_release(localctr* ctr);
int localctr_set_ip(localctr* ctr, const char* ip);
void localctr_set_port(localctr* ctr, unsigned port);
int localctr_set_id(localctr* ctr, const char* gateway_id);
const char* localctr_get_id(const localctr* ctr);
// The outcome follows as an event, also when there is a connection already. A closed one isn't opened again.
int localctr_connect(localctr* ctr);
int localctr_disconnect(localctr* ctr);

inline constexpr int longest_new_key = 63;  // bytes that the hub has room for

// Requests answer 0 when they were sent, 1 without a connection, 4 when an argument is missing or too long.
int localctr_hello(localctr* ctr, const char* key);
int localctr_bye(localctr* ctr);
int localctr_gateway_update(localctr* ctr, const char* alias, const char* key);
const gateway_info* localctr_gateway_info(const localctr* ctr);
int localctr_gateway_upgrade_check(localctr* ctr);
int localctr_gateway_upgrade(localctr* ctr, int type, int code, const char* eui);
int localctr_gateway_wifi_set(localctr* ctr, const char* ssid, const char* password, int auth);
int localctr_endpoint_addall_start(localctr* ctr);
int localctr_endpoint_addall_stop(localctr* ctr);
int localctr_endpoint_list(localctr* ctr);
int localctr_endpoint_query(localctr* ctr, const char* eui);
int localctr_endpoint_add(localctr* ctr, const char* eui, const char* name);
int localctr_endpoint_modify(localctr* ctr, const char* eui, const char* name);
int localctr_endpoint_remove(localctr* ctr, const char* eui);
int localctr_endpoint_count(const localctr* ctr);
int localctr_config_timezone(localctr* ctr, int time_zone);
const endpointitem* localctr_endpoint_at(const localctr* ctr, int position);
const endpointitem* localctr_endpoint_by_eui(const localctr* ctr, const char* eui);
void localctr_set_event_callback(localctr* ctr, localctr_fn callback, void* user);

using localctr_hold = hold<localctr, localctr_retain, localctr_release>;

// For the connection's own files: raises an event for the owner, and handles a message from the hub.
void localctr_notify(localctr* ctr, int event, int status, const std::string& data = {});
void localctr_handle(localctr* ctr, const message& reply);
