#include "gateway/protocol/wificonfig.h"

#include "gateway/protocol/constructors.h"
#include "gateway/protocol/os.h"

#include <utility>

namespace {

using namespace std::chrono_literals;

constexpr unsigned port = 19980;
constexpr size_t longest = 128;
constexpr int sends = 10;

wificonfig* the_config = nullptr;

void wificonfig_notify(wificonfig* config, int code)
{
    const wificonfig_hold hold(config);
    if (config->callback)
        config->callback(config, config->user, code);
}

void wificonfig_send(wificonfig* config)
{
    message request = IWifiConfigSetRequest_New();
    request.wifi_name = config->ssid;
    request.wifi_password = config->password;
    request.wifi_auth = config->auth;
    bytes frame;
    if (ParserPacketVersion(request, frame, packet_version_wifi) != 0) {
        log_error("_wificonfig_send: ParserPacket failed");
        return;
    }
    socket_send(config->socket, frame.data(), int(frame.size()));
    log_error("_wificonfig_send: index = %d", config->index);
}

void wificonfig_write_cb(socket_object*, void* user, int result)
{
    log_info("wificonfig_write_cb result=%d, index=%d", result, static_cast<wificonfig*>(user)->index);
}

// The phone hears its own broadcasts too.
void wificonfig_read_cb(socket_object*, void* user, int result, const unsigned char* data, int length)
{
    packet_header header;
    const auto answer = result == 0 ? ParserDatagram({data, size_t(length)}, header) : std::nullopt;
    if (!answer || header.version != packet_version_wifi || answer->type != wificonfigsetresponse)
        return;
    log_info("_wificonfig_read_cb response!");
    const bool looks_stopped = answer->status == wificonfig_stopped;  // but it is a refusal like any other
    wificonfig_notify(static_cast<wificonfig*>(user), looks_stopped ? 1 : answer->status);
}

void wificonfig_timer_cb(wificonfig* config)
{
    if (config->index++ >= sends) {
        wificonfig_stop(config);
        return;
    }
    wificonfig_send(config);
    config->timer = io_after(3s, [config] { wificonfig_timer_cb(config); });
}

}  // namespace

wificonfig* wificonfig_new()
{
    if (the_config)
        wificonfig_retain(the_config);
    else
        the_config = new wificonfig;
    return the_config;
}

int wificonfig_retain(wificonfig* config)
{
    return ++config->references;
}

int wificonfig_release(wificonfig* config)
{
    const int left = --config->references;
    if (left == 0) {
        io_cancel(config->timer);
        if (config->socket)
            socket_release(config->socket);
        delete std::exchange(the_config, nullptr);
    }
    return left;
}

int wificonfig_config(wificonfig* config, const char* ssid, const char* password, int auth)
{
    if (!ssid) {
        log_error("wificonfig_config ssid is null");
        return 4;
    }
    log_info("wificonfig_config ssid=%s", ssid);
    log_info("wificonfig_config pass=%s", log_masked(password));
    log_info("wificonfig_config auth=%d", auth);
    config->ssid = std::string(ssid).substr(0, longest);
    config->password = std::string(password ? password : "").substr(0, longest);
    config->auth = auth;
    config->index = 0;
    if (config->socket)
        return 0;
    config->socket = socket_new(nullptr, port, socket_udp);
    if (!config->socket) {
        log_error("wificonfig_config create socket failed");
        return 3;
    }
    socket_set_read_cb(config->socket, wificonfig_read_cb, config);
    socket_set_write_cb(config->socket, wificonfig_write_cb, config);
    socket_start_udp(config->socket);  // with the port taken, only the answers are missed
    config->timer = io_after(3s, [config] { wificonfig_timer_cb(config); });
    return 0;
}

int wificonfig_stop(wificonfig* config)
{
    if (config->socket) {
        io_cancel(std::exchange(config->timer, 0));
        socket_release(std::exchange(config->socket, nullptr));
        wificonfig_notify(config, wificonfig_stopped);
    }
    return 0;
}

void wificonfig_set_event_callback(wificonfig* config, wificonfig_fn callback, void* user)
{
    config->callback = callback;
    config->user = user;
}
