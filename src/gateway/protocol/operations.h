#pragma once

#include "gateway/protocol/mainctr.h"

#include <tuple>

// The operations of each object by number, from 0 on, as they are known beyond this code. Nothing here uses
// these tables, and the compiler takes long over them: one source includes them, so that they stay right.

inline constexpr auto list_operations = std::make_tuple(
    list_retain, list_release, list_rewind, list_next, list_prev, list_append, list_get, list_remove_at,
    list_remove, list_clear, list_count, list_find, list_set_match, list_set_free, list_replace);

inline constexpr auto timer_operations =
    std::make_tuple(timer_retain, timer_release, set_a_timer, my_timer_cancel);

inline constexpr auto heartbeat_timer_operations =
    std::make_tuple(heartbeat_timer_retain, heartbeat_timer_release, heartbeat_timer_start,
                    heartbeat_timer_reload, heartbeat_timer_stop, heartbeat_timer_is_running);

inline constexpr auto socket_operations =
    std::make_tuple(socket_retain, socket_release, socket_set_status_cb, socket_get_status_cb,
                    socket_set_read_cb, socket_get_read_cb, socket_set_write_cb, socket_get_write_cb,
                    socket_start_tcp, socket_start_udp, socket_close, socket_set_read_len, socket_send,
                    socket_get_name, socket_get_port, socket_get_kind, socket_get_result);

inline constexpr auto finder_operations =
    std::make_tuple(finder_retain, finder_release, finder_search, finder_stop, finder_count, finder_at,
                    finder_by_id, finder_set_event_callback, finder_clear);

inline constexpr auto wificonfig_operations = std::make_tuple(
    wificonfig_retain, wificonfig_release, wificonfig_config, wificonfig_stop, wificonfig_set_event_callback);

inline constexpr auto localctr_operations = std::make_tuple(
    localctr_retain, localctr_release, localctr_set_ip, localctr_set_port, localctr_set_id, localctr_get_id,
    localctr_connect, localctr_disconnect, localctr_hello, localctr_bye, localctr_gateway_update,
    localctr_gateway_info, localctr_gateway_upgrade_check, localctr_gateway_upgrade,
    localctr_gateway_wifi_set, localctr_endpoint_addall_start, localctr_endpoint_addall_stop,
    localctr_endpoint_list, localctr_endpoint_query, localctr_endpoint_add, localctr_endpoint_modify,
    localctr_endpoint_remove, localctr_endpoint_count, localctr_config_timezone, localctr_endpoint_at,
    localctr_endpoint_by_eui, localctr_set_event_callback);

inline constexpr auto mainctr_operations = std::make_tuple(
    mainctr_retain, mainctr_release, mainctr_search_clear, mainctr_search, mainctr_terminate,
    mainctr_set_event_callback, mainctr_gateway_connect, mainctr_gateway_disconnect, mainctr_gateway_hello,
    mainctr_gateway_bye, mainctr_gateway_update, mainctr_gateway_info, mainctr_gateway_upgrade_check,
    mainctr_gateway_upgrade, mainctr_broadcast_count, mainctr_broadcast_by_id, mainctr_broadcast_at,
    mainctr_endpoint_list, mainctr_endpoint_query, mainctr_endpoint_add, mainctr_endpoint_modify,
    mainctr_endpoint_remove, mainctr_endpoint_count, mainctr_endpoint_at, mainctr_endpoint_by_eui,
    mainctr_wifi_config, mainctr_wifi_config_stop, mainctr_gateway_wifi_set, mainctr_endpoint_addall_start,
    mainctr_endpoint_addall_stop, mainctr_config_timezone);
