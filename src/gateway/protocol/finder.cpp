#include "gateway/protocol/finder.h"

#include "gateway/protocol/messages.h"
#include "gateway/protocol/os.h"

#include <sys/socket.h>
#include <algorithm>
#include <utility>

namespace {

using namespace std::chrono_literals;

constexpr int full_age = 4;

finder* the_finder = nullptr;

void notify(finder* finder, int code, const found_hub* entry = nullptr)
{
    const finder_hold hold(finder);
    if (finder->callback)
        finder->callback(finder, finder->user, code, entry);
}

void finder_read_cb(socket_object*, void* user, int result, const unsigned char* data, int length)
{
    auto* self = static_cast<finder*>(user);
    packet_header header;
    const auto heard = result == 0 ? ParserDatagram({data, size_t(length)}, header) : std::nullopt;
    if (!heard || heard->type != gatewaybroadcast || heard->gateway_id.empty())
        return;

    auto* entry = static_cast<found_hub*>(list_find(self->found, heard->gateway_id.c_str()));
    const bool known = entry != nullptr;
    if (!known) {
        const auto is_heard = [&](const std::string& id) { return same_id(id, heard->gateway_id.c_str()); };
        if (list_count(self->found) >= finder_capacity && std::ranges::none_of(self->own, is_heard))
            return;
        entry = new found_hub;
        list_append(self->found, entry);
    }
    *entry = {heard->gateway_id,   heard->gateway_sn,   heard->alias,   heard->ip, heard->config_port,
              heard->control_port, heard->version_flag, heard->ability, full_age};
    if (!known)
        notify(self, finder_found, entry);
}

}  // namespace

finder* finder_new(unsigned port)
{
    if (the_finder) {
        finder_retain(the_finder);
        return the_finder;
    }
    the_finder = new finder;
    the_finder->port = port;
    the_finder->found = list_new();
    list_set_match(the_finder->found, [](const void* data, const void* key) {
        return same_id(static_cast<const found_hub*>(data)->gwId, static_cast<const char*>(key));
    });
    list_set_free(the_finder->found, [](void* data) { delete static_cast<found_hub*>(data); });
    return the_finder;
}

int finder_retain(finder* finder)
{
    return ++finder->references;
}

int finder_release(finder* finder)
{
    const int left = --finder->references;
    if (left == 0) {
        io_cancel(finder->window);
        if (finder->socket)
            socket_release(finder->socket);
        list_release(finder->found);
        delete std::exchange(the_finder, nullptr);
    }
    return left;
}

int finder_search(finder* finder)
{
    if (finder->socket)
        return 0;
    socket_object* socket = socket_new(nullptr, finder->port, socket_udp);
    if (!socket)
        return 3;
    // Another user of this desktop may be logged in, too, and hear the same announcements.
    const int yes = 1;
    setsockopt(socket->descriptor, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    socket_set_read_cb(socket, finder_read_cb, finder);
    if (socket_start_udp(socket) != 0) {
        log_error("finder_search: port %u is taken", finder->port);
        socket_release(socket);
        return 1;
    }
    finder->socket = socket;
    finder->window = io_after(10s, [finder] { finder_stop(finder); });
    notify(finder, finder_started);
    return 0;
}

void finder_stop(finder* finder)
{
    if (!finder->socket)
        return;
    io_cancel(std::exchange(finder->window, 0));
    list_rewind(finder->found);
    for (int position = 0; auto* entry = static_cast<found_hub*>(list_next(finder->found));) {
        --entry->age;
        log_info("finder_stop: %s %d", entry->gwId.c_str(), entry->age);
        if (entry->age <= 0)
            list_remove_at(finder->found, position);
        else
            ++position;
    }
    socket_release(std::exchange(finder->socket, nullptr));
    notify(finder, finder_ended);
}

int finder_count(const finder* finder)
{
    return list_count(finder->found);
}

const found_hub* finder_at(const finder* finder, int position)
{
    return static_cast<const found_hub*>(list_get(finder->found, position));
}

const found_hub* finder_by_id(const finder* finder, const char* gateway_id)
{
    return gateway_id ? static_cast<const found_hub*>(list_find(finder->found, gateway_id)) : nullptr;
}

void finder_set_event_callback(finder* finder, finder_fn callback, void* user)
{
    finder->callback = callback;
    finder->user = user;
}

void finder_clear(finder* finder)
{
    list_clear(finder->found);
}
