#include "gateway/protocol/localctr.h"

#include "gateway/protocol/constructors.h"
#include "gateway/protocol/os.h"

#include <algorithm>

// The life of a connection: opening, reading frame by frame, heartbeats, closing.
namespace {

constexpr int heartbeat_period = 5;
constexpr int heartbeat_count = 12;
constexpr size_t longest_ip = 63;

void localctr_heartbeat_cb(void* user, int code)
{
    auto* ctr = static_cast<localctr*>(user);
    if (code == heartbeat_due) {
        message request = IHeartbeatRequest_New();
        request.seq = uint32_t(std::rand());
        request.mark = "L";
        bytes frame;
        if (ParserPacket(request, frame) == 0)
            socket_send(ctr->socket, frame.data(), int(frame.size()));
    } else if (code == heartbeat_exhausted) {
        log_error("localctr:[%s] heart beat death", localctr_get_id(ctr));
        localctr_disconnect(ctr);
    }
}

void localctr_status_cb(socket_object* socket, void* user, int status)
{
    auto* ctr = static_cast<localctr*>(user);
    const localctr_hold hold(ctr);
    const char* id = localctr_get_id(ctr);
    const bool was_connecting = std::exchange(ctr->connecting, false);
    const bool was_connected = std::exchange(ctr->connected, status == socket_connected);
    switch (status) {
        case socket_connected:
            log_info("localctr: %s connect success", id);
            ctr->expecting_header = true;
            socket_set_read_len(socket, packet_header_size);
            heartbeat_timer_start(ctr->heartbeat, heartbeat_period, heartbeat_count, localctr_heartbeat_cb,
                                  ctr);
            localctr_notify(ctr, local_connect, 0);
            break;
        case socket_connect_failed:
            log_info("localctr: %s connect failed", id);
            localctr_notify(ctr, local_connect, 1);
            break;
        case socket_was_closed:
            if (was_connected) {
                log_info("localctr: %s disconnect", id);
                localctr_notify(ctr, local_closed, 9);
            } else if (was_connecting) {
                localctr_notify(ctr, local_connect, 1);
            }
            break;
        default:
            log_info("localctr: %s default status:%d", id, status);
    }
}

void read_header(localctr* ctr, byte_view data)
{
    packet_header header;
    if (ParserPacketHeader(data, header) != 0) {
        log_error("localctr: %s bad tcp header", localctr_get_id(ctr));
        localctr_disconnect(ctr);
    } else if (header.length == 0) {
        log_error("localctr: %s received bad response", localctr_get_id(ctr));
        localctr_disconnect(ctr);
    } else {
        socket_set_read_len(ctr->socket, header.length);
        ctr->expecting_header = false;
    }
}

void read_body(localctr* ctr, byte_view data)
{
    socket_set_read_len(ctr->socket, packet_header_size);
    ctr->expecting_header = true;
    if (const auto reply = ParserMessage(data)) {
        localctr_handle(ctr, *reply);
    } else {
        log_error("localctr: %s received bad response", localctr_get_id(ctr));
        localctr_disconnect(ctr);
    }
}

void localctr_read_cb(socket_object*, void* user, int result, const unsigned char* data, int length)
{
    auto* ctr = static_cast<localctr*>(user);
    const localctr_hold hold(ctr);
    if (result != 0) {
        log_error("localctr: %s result is %d", localctr_get_id(ctr), result);
        localctr_disconnect(ctr);
    } else if (ctr->expecting_header) {
        read_header(ctr, {data, size_t(length)});
    } else {
        read_body(ctr, {data, size_t(length)});
    }
}

void localctr_write_cb(socket_object*, void* user, int result)
{
    if (result != 0)
        localctr_disconnect(static_cast<localctr*>(user));
}

}  // namespace

localctr* localctr_new()
{
    auto* ctr = new localctr;
    ctr->heartbeat = heartbeat_timer_new();
    return ctr;
}

int localctr_retain(localctr* ctr)
{
    return ++ctr->references;
}

int localctr_release(localctr* ctr)
{
    const int left = --ctr->references;
    if (left == 0) {
        if (ctr->socket) {
            socket_set_status_cb(ctr->socket, nullptr, nullptr);
            socket_set_read_cb(ctr->socket, nullptr, nullptr);
            socket_set_write_cb(ctr->socket, nullptr, nullptr);
            socket_release(ctr->socket);
        }
        heartbeat_timer_release(ctr->heartbeat);
        delete ctr;
    }
    return left;
}

int localctr_set_ip(localctr* ctr, const char* ip)
{
    if (!ip)
        return 4;
    ctr->ip = std::string(ip).substr(0, longest_ip);
    return 0;
}

void localctr_set_port(localctr* ctr, unsigned port)
{
    ctr->port = port;
}

int localctr_set_id(localctr* ctr, const char* gateway_id)
{
    if (!gateway_id)
        return 4;
    ctr->info.gwId = gateway_id;
    return 0;
}

const char* localctr_get_id(const localctr* ctr)
{
    return ctr->info.gwId.c_str();
}

int localctr_connect(localctr* ctr)
{
    if (ctr->ip.empty() || ctr->port == 0) {
        log_error("localctr: %s connect ip is null", localctr_get_id(ctr));
        return 1;
    }
    if (ctr->connected) {
        log_info("localctr: is connecting");
        localctr_notify(ctr, local_connect, 0);
        return 0;
    }
    if (!ctr->socket) {
        ctr->socket = socket_new(ctr->ip.c_str(), ctr->port, socket_tcp);
        if (!ctr->socket) {
            log_error("localctr: %s no memory for socket", localctr_get_id(ctr));
            return 3;
        }
        socket_set_status_cb(ctr->socket, localctr_status_cb, ctr);
        socket_set_read_cb(ctr->socket, localctr_read_cb, ctr);
        socket_set_write_cb(ctr->socket, localctr_write_cb, ctr);
    }
    const int result = socket_start_tcp(ctr->socket);
    ctr->connecting = result == 0;
    return result;
}

int localctr_disconnect(localctr* ctr)
{
    const localctr_hold hold(ctr);
    heartbeat_timer_stop(ctr->heartbeat);
    if (!ctr->socket)
        return 1;
    socket_close(ctr->socket);
    return 0;
}

const gateway_info* localctr_gateway_info(const localctr* ctr)
{
    return &ctr->info;
}

int localctr_endpoint_count(const localctr* ctr)
{
    return int(ctr->endpoints.size());
}

const endpointitem* localctr_endpoint_at(const localctr* ctr, int position)
{
    return position >= 0 && position < localctr_endpoint_count(ctr) ? &ctr->endpoints[size_t(position)]
                                                                    : nullptr;
}

const endpointitem* localctr_endpoint_by_eui(const localctr* ctr, const char* eui)
{
    const auto& all = ctr->endpoints;
    const auto found = std::find_if(all.begin(), all.end(),
                                    [eui](const auto& each) { return eui && same_id(each.eui, eui); });
    return found != all.end() ? &*found : nullptr;
}

void localctr_set_event_callback(localctr* ctr, localctr_fn callback, void* user)
{
    ctr->callback = callback;
    ctr->user = user;
}

void localctr_notify(localctr* ctr, int event, int status, const std::string& data)
{
    const localctr_hold hold(ctr);
    if (ctr->callback)
        ctr->callback(ctr, ctr->user, event, status, data.empty() ? nullptr : data.c_str(), int(data.size()));
}
