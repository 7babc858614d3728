#pragma once

#include "gateway/protocol/hold.h"
#include "gateway/protocol/iothread.h"
#include "gateway/protocol/list.h"
#include "gateway/protocol/socket.h"

#include <QByteArray>

#include <cstdint>
#include <string>
#include <vector>

// Hears the hubs that announce themselves on the home network, in search windows of ten seconds, and forgets
// those that stay silent for three windows in a row. It belongs to the input/output thread.

struct found_hub {
    std::string gwId, gwSn, gwAlias, gwIp;
    int32_t gwCfgPort = 0;  // TCP, for the connection
    int32_t gwCtlPort = 0;
    int32_t gwVerFlag = 0;
    int32_t gwAbility = 0;
    int age = 0;  // windows left until it is forgotten
};

// Anybody can announce hubs by the thousand. Beyond this number, only the own ones are taken.
inline constexpr int finder_capacity = 256;

inline bool same_id(const std::string& one, const char* other)
{
    return qstricmp(one.c_str(), other) == 0;  // strcasecmp() knows other letters in some languages
}

enum { finder_started = 1, finder_found = 2, finder_ended = 3 };
struct finder;
// The entry comes with finder_found and is valid during the call.
using finder_fn = void (*)(finder* finder, void* user, int code, const found_hub* entry);

struct finder {
    int references = 1;
    finder_fn callback = nullptr;
    void* user = nullptr;
    unsigned port = 0;
    socket_object* socket = nullptr;  // while a window is open
    io_id window = 0;
    list* found = nullptr;
    std::vector<std::string> own;  // ids for which there is always room
};

// The one finder, with one more reference; the port counts only when it is made.
finder* finder_new(unsigned port);
int finder_retain(finder* finder);
int finder_release(finder* finder);
// Opens a window unless one is open. 3 without a socket, 1 when the port is taken.
int finder_search(finder* finder);
void finder_stop(finder* finder);
int finder_count(const finder* finder);
const found_hub* finder_at(const finder* finder, int position);
const found_hub* finder_by_id(const finder* finder, const char* gateway_id);
void finder_set_event_callback(finder* finder, finder_fn callback, void* user);
void finder_clear(finder* finder);

using finder_hold = hold<finder, finder_retain, finder_release>;
