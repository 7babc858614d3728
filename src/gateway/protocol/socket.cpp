#include "gateway/protocol/socket.h"

#include "gateway/protocol/os.h"
#include "platform/line.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>
#include <algorithm>
#include <cerrno>
#include <cstring>
#include <thread>
#include <utility>

namespace {

using namespace std::chrono_literals;

constexpr int largest_datagram = 5120;
constexpr const char* everyone = "255.255.255.255";

// Has the socket send into the home network only; false when there is none. A broadcast holds the home's
// Wi-Fi password, so it mustn't leave by another line, such as a VPN.
bool lead_home(int descriptor)
{
    const auto line = platform::bestLine();
    const std::uint32_t index = line && line->leadsHome() ? htonl(std::uint32_t(line->interface)) : 0;
    return index != 0 && setsockopt(descriptor, IPPROTO_IP, IP_UNICAST_IF, &index, sizeof index) == 0;
}

void end_watch(io_id& watch)
{
    io_unwatch(std::exchange(watch, 0));
}

void stop_receiving(socket_object* socket)
{
    end_watch(socket->reading);
    end_watch(socket->writing);
    io_cancel(std::exchange(socket->connecting, 0));
    socket->connected = false;
    if (!std::exchange(socket->receiving, false))
        return;
    if (socket->kind == socket_tcp)
        log_info("__tcp_rec_data exit! ip = %s", socket->name.c_str());
    else
        log_info("__udp_rec_data exit!");
}

void shut(socket_object* socket)
{
    if (socket->descriptor < 0)
        return;
    stop_receiving(socket);
    shutdown(socket->descriptor, SHUT_RDWR);
    close(std::exchange(socket->descriptor, -1));
    socket->outgoing.clear();
}

void report(socket_object* socket, int status)
{
    const socket_hold hold(socket);
    if (const auto [function, user] = socket->status_cb; function)
        function(socket, user, status);
}

void hand_over(socket_object* socket, int result, const unsigned char* data, int length)
{
    const socket_hold hold(socket);
    if (const auto [function, user] = socket->read_cb; function)
        function(socket, user, result, data, length);
}

int report_written(socket_object* socket, int result)
{
    const socket_hold hold(socket);
    if (const auto [function, user] = socket->write_cb; function)
        function(socket, user, result);
    return result;
}

bool would_wait()
{
    return errno == EAGAIN || errno == EWOULDBLOCK || errno == EINTR;
}

void receive_tcp(socket_object* socket)
{
    const socket_hold hold(socket);
    const auto got = recv(socket->descriptor, socket->buffer.get() + socket->held,
                          size_t(socket_object::capacity - socket->held), 0);
    if (got < 0 && would_wait())
        return;
    if (got <= 0) {
        log_error("__tcp_rec_data recv error!");
        stop_receiving(socket);
        hand_over(socket, 1, nullptr, 0);
        return;
    }
    socket->held += int(got);
    int taken = 0;
    // One reference left is our own: the owner is gone.
    while (socket->connected && socket->references > 1 && socket->held - taken >= socket->read_length) {
        const int length = socket->read_length;
        hand_over(socket, 0, socket->buffer.get() + taken, length);
        taken += length;
    }
    socket->held -= taken;
    std::memmove(socket->buffer.get(), socket->buffer.get() + taken, size_t(socket->held));
}

void fail_to_connect(socket_object* socket)
{
    stop_receiving(socket);
    socket->result = -1;
    report(socket, socket_connect_failed);
}

void finish_connecting(socket_object* socket)
{
    int error = 0;
    socklen_t size = sizeof error;
    getsockopt(socket->descriptor, SOL_SOCKET, SO_ERROR, &error, &size);
    if (error) {
        log_error("__tcp_rec_data connect time out!");
        fail_to_connect(socket);
        return;
    }
    end_watch(socket->writing);
    io_cancel(std::exchange(socket->connecting, 0));
    socket->connected = true;
    const int yes = 1;
    setsockopt(socket->descriptor, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);  // requests are small
    socket->buffer.reset(new unsigned char[socket_object::capacity]);
    socket->reading = io_watch(socket->descriptor, io_wait::read, [socket] { receive_tcp(socket); });
    report(socket, socket_connected);
}

void connect_to(socket_object* socket, in_addr address)
{
    sockaddr_in peer{};
    peer.sin_family = AF_INET;
    peer.sin_port = htons(uint16_t(socket->port));
    peer.sin_addr = address;
    if (connect(socket->descriptor, reinterpret_cast<sockaddr*>(&peer), sizeof peer) != 0 &&
        errno != EINPROGRESS) {
        log_error("__tcp_rec_data connect time out!");
        fail_to_connect(socket);
        return;
    }
    socket->writing = io_watch(socket->descriptor, io_wait::write, [socket] { finish_connecting(socket); });
    socket->connecting = io_after(20s, [socket] {
        log_error("__tcp_rec_data select error!");
        fail_to_connect(socket);
    });
}

using Life = std::weak_ptr<socket_object*>;

// Runs in a later turn, if the socket is still there and open by then.
template <typename Next>
void go_on(const Life& life, Next next)
{
    io_post([life, next] {
        const auto socket = life.lock();
        if (socket && (*socket)->receiving)
            next(*socket);
    });
}

// A look-up may take long and can't be ended: it has a thread to itself.
void look_up(const Life& life, std::string name)
{
    std::thread([life, name = std::move(name)] {
        addrinfo hints{}, *found = nullptr;
        hints.ai_family = AF_INET;
        if (getaddrinfo(name.c_str(), nullptr, &hints, &found) == 0 && found) {
            const auto address = reinterpret_cast<sockaddr_in*>(found->ai_addr)->sin_addr;
            freeaddrinfo(found);
            go_on(life, [address](socket_object* socket) { connect_to(socket, address); });
        } else {
            go_on(life, fail_to_connect);
        }
    }).detach();
}

void receive_udp(socket_object* socket)
{
    const socket_hold hold(socket);
    for (int i = 0; i < 64 && socket->receiving && socket->references > 1; ++i) {
        const auto got = recv(socket->descriptor, socket->buffer.get(), largest_datagram, 0);
        if (got > 0) {
            hand_over(socket, 0, socket->buffer.get(), int(got));
        } else if (got < 0) {
            if (!would_wait()) {
                log_error("__udp_rec_data %d", errno);
                stop_receiving(socket);
            }
            return;
        }
    }
}

// Sends what is left; what the line doesn't take now follows when it can.
int flush(socket_object* socket)
{
    auto& left = socket->outgoing;
    while (!left.empty()) {
        const auto sent = send(socket->descriptor, left.data(), left.size(), MSG_NOSIGNAL);
        if (sent < 0 && errno == EINTR)
            continue;
        if (sent < 0 && would_wait()) {
            if (!socket->writing)
                socket->writing = io_watch(socket->descriptor, io_wait::write, [socket] { flush(socket); });
            return 0;
        }
        if (sent < 0) {
            left.clear();
            end_watch(socket->writing);
            return report_written(socket, 1);
        }
        left.erase(0, size_t(sent));
    }
    end_watch(socket->writing);
    return report_written(socket, 0);
}

int send_datagram(socket_object* socket, const void* data, int length)
{
    sockaddr_in peer{};
    peer.sin_family = AF_INET;
    peer.sin_port = htons(uint16_t(socket->port));
    const char* name = socket->name.empty() ? everyone : socket->name.c_str();
    const bool sent = inet_pton(AF_INET, name, &peer.sin_addr) == 1 &&
                      (name != std::string_view(everyone) || lead_home(socket->descriptor)) &&
                      sendto(socket->descriptor, data, size_t(length), 0, reinterpret_cast<sockaddr*>(&peer),
                             sizeof peer) == length;
    return report_written(socket, sent ? 0 : 1);
}

template <typename Function>
Function get(const socket_callback<Function>& callback, void** user)
{
    if (user)
        *user = callback.user;
    return callback.function;
}

}  // namespace

socket_object* socket_new(const char* name, unsigned port, int kind)
{
    const int descriptor = socket(AF_INET, kind == socket_tcp ? SOCK_STREAM : SOCK_DGRAM, 0);
    if (descriptor < 0) {
        log_error("socket_new create socket fd failed");
        return nullptr;
    }
    fcntl(descriptor, F_SETFL, O_NONBLOCK);
    fcntl(descriptor, F_SETFD, FD_CLOEXEC);
    auto* socket = new socket_object;
    socket->name = name ? name : "";
    socket->port = port;
    socket->kind = kind;
    socket->descriptor = descriptor;
    socket->life = std::make_shared<socket_object*>(socket);
    if (kind == socket_udp && (socket->name.empty() || socket->name == everyone)) {
        const int yes = 1;
        setsockopt(descriptor, SOL_SOCKET, SO_BROADCAST, &yes, sizeof yes);
    }
    return socket;
}

int socket_retain(socket_object* socket)
{
    return ++socket->references;
}

int socket_release(socket_object* socket)
{
    const int left = --socket->references;
    if (left == 0) {
        shut(socket);
        delete socket;
    }
    return left;
}

void socket_set_status_cb(socket_object* socket, socket_status_fn function, void* user)
{
    socket->status_cb = {function, user};
}

socket_status_fn socket_get_status_cb(const socket_object* socket, void** user)
{
    return get(socket->status_cb, user);
}

void socket_set_read_cb(socket_object* socket, socket_read_fn function, void* user)
{
    socket->read_cb = {function, user};
}

socket_read_fn socket_get_read_cb(const socket_object* socket, void** user)
{
    return get(socket->read_cb, user);
}

void socket_set_write_cb(socket_object* socket, socket_write_fn function, void* user)
{
    socket->write_cb = {function, user};
}

socket_write_fn socket_get_write_cb(const socket_object* socket, void** user)
{
    return get(socket->write_cb, user);
}

int socket_start_tcp(socket_object* socket)
{
    if (socket->kind != socket_tcp || socket->descriptor < 0)
        return 1;
    if (std::exchange(socket->receiving, true))
        return 0;
    socket->result = 0;
    in_addr address{};
    if (inet_pton(AF_INET, socket->name.c_str(), &address) == 1)
        go_on(socket->life, [address](socket_object* socket) { connect_to(socket, address); });
    else
        look_up(socket->life, socket->name);
    return 0;
}

int socket_start_udp(socket_object* socket)
{
    if (socket->kind != socket_udp || socket->descriptor < 0)
        return 1;
    if (socket->receiving)
        return 0;
    sockaddr_in own{};
    own.sin_family = AF_INET;
    own.sin_port = htons(uint16_t(socket->port));
    socket->result = bind(socket->descriptor, reinterpret_cast<sockaddr*>(&own), sizeof own);
    if (socket->result != 0) {
        log_error("__udp_rec_data bind socket error!");
        hand_over(socket, -1, nullptr, 0);
        return 1;
    }
    socket->receiving = true;
    socket->buffer.reset(new unsigned char[largest_datagram]);
    socket->reading = io_watch(socket->descriptor, io_wait::read, [socket] { receive_udp(socket); });
    return 0;
}

void socket_close(socket_object* socket)
{
    if (socket->descriptor >= 0) {
        socket->read_cb = {};
        socket->write_cb = {};
        shut(socket);
    }
    report(socket, socket_was_closed);
}

void socket_set_read_len(socket_object* socket, int length)
{
    socket->read_length = std::clamp(length, 1, socket_object::capacity);
}

int socket_send(socket_object* socket, const void* data, int length)
{
    const socket_hold hold(socket);
    if (socket->descriptor < 0 || (socket->kind == socket_tcp && !socket->connected))
        return report_written(socket, 1);
    if (socket->kind == socket_udp)
        return send_datagram(socket, data, length);
    const bool waiting = !socket->outgoing.empty();
    socket->outgoing.append(static_cast<const char*>(data), size_t(length));
    return waiting ? 0 : flush(socket);
}

const char* socket_get_name(const socket_object* socket)
{
    return socket->name.c_str();
}

unsigned socket_get_port(const socket_object* socket)
{
    return socket->port;
}

int socket_get_kind(const socket_object* socket)
{
    return socket->kind;
}

int socket_get_result(const socket_object* socket)
{
    return socket->result;
}
