#pragma once

#include "gateway/protocol/hold.h"
#include "gateway/protocol/iothread.h"
#include "gateway/protocol/socket.h"

#include <string>

// Hands the home Wi-Fi to a new hub while the phone is joined to the hub's own access point: ten broadcasts,
// one every three seconds. It belongs to the input/output thread.

constexpr int wificonfig_stopped = -1;
struct wificonfig;
// The code is the status of an answer, of which there may be several, or wificonfig_stopped.
using wificonfig_fn = void (*)(wificonfig* config, void* user, int code);

struct wificonfig {
    int references = 1;
    wificonfig_fn callback = nullptr;
    void* user = nullptr;
    socket_object* socket = nullptr;  // while a hand-over runs
    io_id timer = 0;
    int index = 0;
    std::string ssid, password;
    int auth = 0;
};

// The one hand-over, with one more reference.
wificonfig* wificonfig_new();
int wificonfig_retain(wificonfig* config);
int wificonfig_release(wificonfig* config);
// Begins, or goes on with these values for ten more broadcasts. 4 without a name, 3 without a socket.
int wificonfig_config(wificonfig* config, const char* ssid, const char* password, int auth);
int wificonfig_stop(wificonfig* config);
void wificonfig_set_event_callback(wificonfig* config, wificonfig_fn callback, void* user);

using wificonfig_hold = hold<wificonfig, wificonfig_retain, wificonfig_release>;
