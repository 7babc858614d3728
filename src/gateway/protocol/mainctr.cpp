#include "gateway/protocol/mainctr.h"

#include "gateway/protocol/mainctrevents.h"
#include "gateway/protocol/operations.h"
#include "gateway/protocol/os.h"

#include <utility>

namespace {

mainctr* the_mainctr = nullptr;

bool match_hub(const void* data, const void* key)
{
    return same_id(localctr_get_id(static_cast<const localctr*>(data)), static_cast<const char*>(key));
}

void free_hub(void* data)
{
    auto* hub = static_cast<localctr*>(data);
    localctr_set_event_callback(hub, nullptr, nullptr);
    localctr_release(hub);
}

localctr* find_hub(const mainctr* ctr, const char* gateway_id)
{
    return gateway_id ? static_cast<localctr*>(list_find(ctr->hubs, gateway_id)) : nullptr;
}

localctr* find_connected(const mainctr* ctr, const char* gateway_id)
{
    auto* hub = find_hub(ctr, gateway_id);
    return hub && hub->connected ? hub : nullptr;
}

// Hands a request to the connection with a hub. 4 when there is none; some requests then log their name.
template <typename Request, typename... Arguments>
int forward(mainctr* ctr, const char* gateway_id, const char* name, Request request, Arguments... arguments)
{
    return io_call([=] {
        if (auto* hub = find_connected(ctr, gateway_id))
            return request(hub, arguments...);
        if (name)
            log_error("%s: localctr not exist", name);
        return 4;
    });
}

template <typename Value>
std::optional<Value> copy_of(const Value* value)
{
    return value ? std::optional(*value) : std::nullopt;
}

// A hub that was heard at another address has left its connection behind.
bool has_moved(const mainctr* ctr, const localctr* hub)
{
    const auto* found = finder_by_id(ctr->finder, localctr_get_id(hub));
    return found && !found->gwIp.empty() &&
           (found->gwIp != hub->ip || unsigned(found->gwCfgPort) != hub->port);
}

int connect_found(mainctr* ctr, const char* gateway_id)
{
    const auto* found = finder_by_id(ctr->finder, gateway_id);
    if (!found)
        return 1;
    auto* hub = localctr_new();
    localctr_set_event_callback(hub, mainctr_local_event_cb, ctr);
    localctr_set_ip(hub, found->gwIp.c_str());
    localctr_set_port(hub, unsigned(found->gwCfgPort));
    localctr_set_id(hub, found->gwId.c_str());
    if (localctr_connect(hub) != 0) {
        free_hub(hub);
        return 1;
    }
    list_append(ctr->hubs, hub);
    return 0;
}

}  // namespace

mainctr* mainctr_new(unsigned port)
{
    return io_call([port] {
        if (the_mainctr) {
            ++the_mainctr->references;
            return the_mainctr;
        }
        auto* ctr = the_mainctr = new mainctr;
        ctr->hubs = list_new();
        list_set_match(ctr->hubs, match_hub);
        list_set_free(ctr->hubs, free_hub);
        ctr->finder = finder_new(port);
        finder_set_event_callback(ctr->finder, mainctr_finder_event_cb, ctr);
        ctr->wifi = wificonfig_new();
        wificonfig_set_event_callback(ctr->wifi, mainctr_wifi_event_cb, ctr);
        return ctr;
    });
}

int mainctr_retain(mainctr* ctr)
{
    return io_call([ctr] { return ++ctr->references; });
}

int mainctr_release(mainctr* ctr)
{
    return io_call([ctr] {
        const int left = --ctr->references;
        if (left == 0) {
            log_info("mainctr: release");
            list_release(ctr->hubs);
            finder_set_event_callback(ctr->finder, nullptr, nullptr);
            finder_release(ctr->finder);
            wificonfig_set_event_callback(ctr->wifi, nullptr, nullptr);
            wificonfig_release(ctr->wifi);
            delete std::exchange(the_mainctr, nullptr);
        }
        return left;
    });
}

void mainctr_search_clear(mainctr* ctr)
{
    io_run([ctr] { finder_clear(ctr->finder); });
}

int mainctr_search(mainctr* ctr)
{
    return io_call([ctr] { return finder_search(ctr->finder); });
}

void mainctr_terminate(mainctr* ctr)
{
    io_run([ctr] {
        log_error("mainctr: terminate---------");
        list_rewind(ctr->hubs);
        while (auto* hub = static_cast<localctr*>(list_next(ctr->hubs)))
            localctr_disconnect(hub);
    });
}

void mainctr_set_event_callback(mainctr* ctr, mainctr_fn callback, void* user)
{
    io_run([=] {
        ctr->callback = callback;
        ctr->user = user;
    });
}

int mainctr_gateway_connect(mainctr* ctr, const char* gateway_id)
{
    if (!gateway_id)
        return 4;
    return io_call([=] {
        auto* hub = find_hub(ctr, gateway_id);
        if (!hub)
            return connect_found(ctr, gateway_id);
        if (!hub->connected)
            return 1;
        if (!has_moved(ctr, hub))
            return localctr_connect(hub);
        localctr_disconnect(hub);
        return connect_found(ctr, gateway_id);
    });
}

int mainctr_gateway_disconnect(mainctr* ctr, const char* gateway_id)
{
    if (!gateway_id)
        return 4;
    return io_call([=] {
        auto* hub = find_hub(ctr, gateway_id);
        return hub ? localctr_disconnect(hub) : 1;
    });
}

int mainctr_gateway_hello(mainctr* ctr, const char* gateway_id, const char* key)
{
    return forward(ctr, gateway_id, nullptr, localctr_hello, key);
}

int mainctr_gateway_bye(mainctr* ctr, const char* gateway_id)
{
    return forward(ctr, gateway_id, nullptr, localctr_bye);
}

int mainctr_gateway_update(mainctr* ctr, const char* gateway_id, const char* alias, const char* key)
{
    return forward(ctr, gateway_id, __func__, localctr_gateway_update, alias, key);
}

std::optional<gateway_info> mainctr_gateway_info(mainctr* ctr, const char* gateway_id)
{
    return io_read([=] {
        const auto* hub = find_connected(ctr, gateway_id);
        return copy_of(hub ? localctr_gateway_info(hub) : nullptr);
    });
}

int mainctr_gateway_upgrade_check(mainctr* ctr, const char* gateway_id)
{
    return forward(ctr, gateway_id, __func__, localctr_gateway_upgrade_check);
}

int mainctr_gateway_upgrade(mainctr* ctr, const char* gateway_id, int type, int code, const char* eui)
{
    return forward(ctr, gateway_id, __func__, localctr_gateway_upgrade, type, code, eui);
}

void mainctr_set_own_hubs(mainctr* ctr, const std::vector<std::string>& gateway_ids)
{
    io_run([&] { ctr->finder->own = gateway_ids; });
}

std::vector<found_hub> mainctr_broadcasts(mainctr* ctr)
{
    return io_read([ctr] {
        std::vector<found_hub> all;
        for (const void* entry : ctr->finder->found->nodes)
            all.push_back(*static_cast<const found_hub*>(entry));
        return all;
    });
}

int mainctr_broadcast_count(mainctr* ctr)
{
    return io_read([ctr] { return finder_count(ctr->finder); });
}

std::optional<found_hub> mainctr_broadcast_by_id(mainctr* ctr, const char* gateway_id)
{
    return io_read([=] { return copy_of(finder_by_id(ctr->finder, gateway_id)); });
}

std::optional<found_hub> mainctr_broadcast_at(mainctr* ctr, int position)
{
    return io_read([=] { return copy_of(finder_at(ctr->finder, position)); });
}

int mainctr_endpoint_list(mainctr* ctr, const char* gateway_id)
{
    return forward(ctr, gateway_id, __func__, localctr_endpoint_list);
}

int mainctr_endpoint_query(mainctr* ctr, const char* gateway_id, const char* eui)
{
    return forward(ctr, gateway_id, nullptr, localctr_endpoint_query, eui);
}

int mainctr_endpoint_add(mainctr* ctr, const char* gateway_id, const char* eui, const char* name)
{
    return forward(ctr, gateway_id, nullptr, localctr_endpoint_add, eui, name);
}

int mainctr_endpoint_modify(mainctr* ctr, const char* gateway_id, const char* eui, const char* name)
{
    return forward(ctr, gateway_id, nullptr, localctr_endpoint_modify, eui, name);
}

int mainctr_endpoint_remove(mainctr* ctr, const char* gateway_id, const char* eui)
{
    return forward(ctr, gateway_id, nullptr, localctr_endpoint_remove, eui);
}

int mainctr_endpoint_count(mainctr* ctr, const char* gateway_id)
{
    return io_read([=] {
        const auto* hub = find_connected(ctr, gateway_id);
        return hub ? localctr_endpoint_count(hub) : -1;
    });
}

std::optional<endpointitem> mainctr_endpoint_at(mainctr* ctr, const char* gateway_id, int position)
{
    return io_read([=] {
        const auto* hub = find_connected(ctr, gateway_id);
        return copy_of(hub ? localctr_endpoint_at(hub, position) : nullptr);
    });
}

std::optional<endpointitem> mainctr_endpoint_by_eui(mainctr* ctr, const char* gateway_id, const char* eui)
{
    return io_read([=] {
        const auto* hub = find_connected(ctr, gateway_id);
        return copy_of(hub ? localctr_endpoint_by_eui(hub, eui) : nullptr);
    });
}

int mainctr_wifi_config(mainctr* ctr, const char* ssid, const char* password, int auth)
{
    return io_call([=] { return wificonfig_config(ctr->wifi, ssid, password, auth); });
}

int mainctr_wifi_config_stop(mainctr* ctr)
{
    return io_call([ctr] { return wificonfig_stop(ctr->wifi); });
}

int mainctr_gateway_wifi_set(mainctr* ctr, const char* gateway_id, const char* ssid, const char* password,
                             int auth)
{
    return forward(ctr, gateway_id, nullptr, localctr_gateway_wifi_set, ssid, password, auth);
}

int mainctr_endpoint_addall_start(mainctr* ctr, const char* gateway_id)
{
    return forward(ctr, gateway_id, nullptr, localctr_endpoint_addall_start);
}

int mainctr_endpoint_addall_stop(mainctr* ctr, const char* gateway_id)
{
    return forward(ctr, gateway_id, nullptr, localctr_endpoint_addall_stop);
}

int mainctr_config_timezone(mainctr* ctr, const char* gateway_id, int time_zone)
{
    return forward(ctr, gateway_id, nullptr, localctr_config_timezone, time_zone & 0xff);
}
