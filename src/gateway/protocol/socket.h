#pragma once

#include "gateway/protocol/hold.h"
#include "gateway/protocol/iothread.h"

#include <memory>
#include <string>

// A TCP connection or a UDP port of the input/output thread. It is touched, and calls back, there only.

enum { socket_tcp = 1, socket_udp = 2 };                                          // kinds
enum { socket_connected = 0, socket_connect_failed = 1, socket_was_closed = 4 };  // statuses

struct socket_object;
using socket_status_fn = void (*)(socket_object* socket, void* user, int status);
// The result is not 0, and there is no data, when receiving or binding failed. The data is valid during the
// call.
using socket_read_fn = void (*)(socket_object* socket, void* user, int result, const unsigned char* data,
                                int length);
// The result is 0 when every byte went out.
using socket_write_fn = void (*)(socket_object* socket, void* user, int result);

template <typename Function>
struct socket_callback {
    Function function = nullptr;
    void* user = nullptr;
};

struct socket_object {
    static constexpr int capacity = 32768;  // the longest frame, header not counted, has 32767 bytes

    int references = 1;
    std::string name;  // of the peer; none or 255.255.255.255 broadcasts
    unsigned port = 0;
    int kind = 0;
    int descriptor = -1;
    int result = 0;  // of the last connect or bind
    bool receiving = false;
    bool connected = false;

    socket_callback<socket_status_fn> status_cb;
    socket_callback<socket_read_fn> read_cb;
    socket_callback<socket_write_fn> write_cb;

    int read_length = 1;  // how many bytes TCP hands over at a time
    std::unique_ptr<unsigned char[]> buffer;
    int held = 0;
    std::string outgoing;  // what the line didn't take yet

    io_id reading = 0, writing = 0, connecting = 0;
    std::shared_ptr<socket_object*> life;
};

// Nothing when the system has no socket left.
socket_object* socket_new(const char* name, unsigned port, int kind);
int socket_retain(socket_object* socket);
int socket_release(socket_object* socket);
void socket_set_status_cb(socket_object* socket, socket_status_fn function, void* user);
socket_status_fn socket_get_status_cb(const socket_object* socket, void** user);
void socket_set_read_cb(socket_object* socket, socket_read_fn function, void* user);
socket_read_fn socket_get_read_cb(const socket_object* socket, void** user);
void socket_set_write_cb(socket_object* socket, socket_write_fn function, void* user);
socket_write_fn socket_get_write_cb(const socket_object* socket, void** user);
// Connects within 20 seconds, which the status tells, then receives. 1 when the socket is closed or of the
// other kind.
int socket_start_tcp(socket_object* socket);
// Binds the port and receives; 1 also when the port is taken.
int socket_start_udp(socket_object* socket);
// For good: a closed socket isn't opened again.
void socket_close(socket_object* socket);
// May be changed at any time, also while data is handed over.
void socket_set_read_len(socket_object* socket, int length);
// 1 when it didn't go out.
int socket_send(socket_object* socket, const void* data, int length);
const char* socket_get_name(const socket_object* socket);
unsigned socket_get_port(const socket_object* socket);
int socket_get_kind(const socket_object* socket);
int socket_get_result(const socket_object* socket);

using socket_hold = hold<socket_object, socket_retain, socket_release>;
