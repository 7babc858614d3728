#pragma once

#include "platform/curl.h"
#include "platform/mainloop.h"

#include <QSocketNotifier>
#include <QTimer>

#include <functional>
#include <map>
#include <memory>
#include <set>

namespace platform {

// libcurl's transfers on the main loop, and the connections that they leave for the next ones.
class Connections {
public:
    // Called outside of libcurl: both may add and remove transfers.
    struct Listener {
        std::function<void()> moved;                          // after any traffic
        std::function<void(CURL* transfer, CURLcode)> ended;  // has to remove it
    };

    explicit Connections(Listener listener);
    ~Connections();  // after its transfers

    void add(CURL* transfer);
    void remove(CURL* transfer) { curl().multi_remove_handle(multi_, transfer); }
    void setServer(curl_socket_t socket, const QString& server) { open_[socket].server = server; }
    void endKept(const QString& server);          // those that wait for their next request
    void keepFor(CURL* transfer, Ms wait);        // so long the server will wait for the next request on it
    bool isUnheard(const QString& server) const;  // it confirms nothing of a request

private:
    struct Later {
        void operator()(QObject* object) const { object->deleteLater(); }
    };
    struct Open {
        quint64 identity = 0;
        QString server;
        Ms end = Ms::max();  // from then on the server may close it
    };
    struct Socket {
        std::unique_ptr<QSocketNotifier, Later> in, out;
    };

    static curl_socket_t open(void* self, curlsocktype, curl_sockaddr* address);
    static int close(void* self, curl_socket_t socket);
    static int watch(CURL*, curl_socket_t socket, int events, void* self, void*);
    static int wake(CURLM*, long wait, void* self);
    void act(curl_socket_t socket, int events);
    void endClosed();

    Listener listener_;
    QTimer alarm_;
    std::map<curl_socket_t, Open> open_;
    std::map<curl_socket_t, Socket> watched_;
    CURLM* multi_ = curl().multi_init();
    CURLSH* sessions_ = curl().share_init();
};

}  // namespace platform
