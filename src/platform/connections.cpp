#include "platform/connections.h"

#include <linux/sockios.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

// A socket's number is given out again once it is closed; this isn't.
quint64 identityOf(curl_socket_t socket)
{
    struct stat status{};
    return ::fstat(socket, &status) == 0 && S_ISSOCK(status.st_mode) ? status.st_ino : 0;
}

// Whether something was sent on it that the other end hasn't confirmed.
bool hasUnheard(curl_socket_t socket)
{
    int bytes = 0;
    return ::ioctl(socket, SIOCOUTQ, &bytes) == 0 && bytes > 0;
}

// Whether the system had to send something again. That is the sign of a dead line; a late answer may come
// over a slow one. A connection that is still being made doesn't count: the system asks for it again after
// only a second, on a slow line, too.
bool isSentAgain(curl_socket_t socket)
{
    tcp_info line{};
    socklen_t size = sizeof line;
    return ::getsockopt(socket, IPPROTO_TCP, TCP_INFO, &line, &size) == 0 &&
           line.tcpi_state == TCP_ESTABLISHED && line.tcpi_retransmits + line.tcpi_probes > 0;
}

}  // namespace

// The alarm measures real time, also while a test moves the running clock by hand: libcurl needs it to go on
// by itself. No time-out of ours hangs on it.
Connections::Connections(Listener listener) : listener_(std::move(listener))
{
    alarm_.setSingleShot(true);
    alarm_.setTimerType(Qt::PreciseTimer);
    QObject::connect(&alarm_, &QTimer::timeout, &alarm_, [this] { act(CURL_SOCKET_TIMEOUT, 0); });
    curl().multi_setopt(multi_, CURLMOPT_SOCKETFUNCTION, &watch);
    curl().multi_setopt(multi_, CURLMOPT_SOCKETDATA, this);
    curl().multi_setopt(multi_, CURLMOPT_TIMERFUNCTION, &wake);
    curl().multi_setopt(multi_, CURLMOPT_TIMERDATA, this);
    curl().multi_setopt(multi_, CURLMOPT_MAX_HOST_CONNECTIONS, 6L);
    curl().multi_setopt(multi_, CURLMOPT_MAXCONNECTS, 24L);
    curl().share_setopt(sessions_, CURLSHOPT_SHARE, CURL_LOCK_DATA_SSL_SESSION);
}

Connections::~Connections()
{
    curl().multi_cleanup(multi_);
    curl().share_cleanup(sessions_);
}

void Connections::add(CURL* transfer)
{
    curl().easy_setopt(transfer, CURLOPT_OPENSOCKETFUNCTION, &open);
    curl().easy_setopt(transfer, CURLOPT_OPENSOCKETDATA, this);
    curl().easy_setopt(transfer, CURLOPT_CLOSESOCKETFUNCTION, &close);
    curl().easy_setopt(transfer, CURLOPT_CLOSESOCKETDATA, this);
    curl().easy_setopt(transfer, CURLOPT_SHARE, sessions_);  // a server knows us again on a new connection
    curl().multi_add_handle(multi_, transfer);
}

curl_socket_t Connections::open(void* self, curlsocktype, curl_sockaddr* address)
{
    const auto socket = ::socket(address->family, address->socktype | SOCK_CLOEXEC, address->protocol);
    if (socket != CURL_SOCKET_BAD)
        static_cast<Connections*>(self)->open_[socket].identity = identityOf(socket);
    return socket;
}

int Connections::close(void* self, curl_socket_t socket)
{
    static_cast<Connections*>(self)->open_.erase(socket);
    // The system would go on sending for minutes: a command that was told to have failed must not be carried
    // out when the network is back.
    if (hasUnheard(socket)) {
        constexpr linger drop{.l_onoff = 1, .l_linger = 0};
        ::setsockopt(socket, SOL_SOCKET, SO_LINGER, &drop, sizeof drop);
    }
    return ::close(socket);
}

// A server may say good-bye on a connection that waits for its next request. libcurl takes it for alive as
// long as there is something to read, and the next POST would be lost with it. So would one that crosses with
// the server's closing.
void Connections::endClosed()
{
    // libcurl closes a socket that is still connecting without telling; its number may be anybody's by now.
    std::erase_if(open_, [](const auto& one) { return identityOf(one.first) != one.second.identity; });
    char bytes[256];
    for (const auto& [socket, one] : open_) {
        if (watched_.contains(socket))
            continue;
        if (now() >= one.end || ::recv(socket, bytes, 1, MSG_PEEK | MSG_DONTWAIT) > 0) {
            ::shutdown(socket, SHUT_RDWR);
            while (::recv(socket, bytes, sizeof bytes, MSG_DONTWAIT) > 0) {
            }
        }
    }
}

void Connections::keepFor(CURL* transfer, Ms wait)
{
    constexpr Ms onItsWay{1000};
    curl_socket_t socket = CURL_SOCKET_BAD;
    curl().easy_getinfo(transfer, CURLINFO_ACTIVESOCKET, &socket);
    if (const auto one = open_.find(socket); one != open_.end())
        one->second.end = now() + wait - std::min(onItsWay, wait / 2);
}

void Connections::endKept(const QString& server)
{
    for (const auto& [socket, one] : open_) {
        if (one.server == server && !watched_.contains(socket) && identityOf(socket) == one.identity)
            ::shutdown(socket, SHUT_RDWR);  // so libcurl makes a new one
    }
}

bool Connections::isUnheard(const QString& server) const
{
    return std::ranges::any_of(open_, [&](const auto& one) {
        return one.second.server == server && watched_.contains(one.first) && isSentAgain(one.first);
    });
}

int Connections::watch(CURL*, curl_socket_t socket, int events, void* self, void*)
{
    auto& connections = *static_cast<Connections*>(self);
    auto& [in, out] = connections.watched_[socket];
    if (!in) {
        const auto notifier = [&](QSocketNotifier::Type type, int event) {
            auto* made = new QSocketNotifier(socket, type);
            QObject::connect(made, &QSocketNotifier::activated, made,
                             [&connections, socket, event] { connections.act(socket, event); });
            return made;
        };
        in.reset(notifier(QSocketNotifier::Read, CURL_CSELECT_IN));
        out.reset(notifier(QSocketNotifier::Write, CURL_CSELECT_OUT));
    }
    const bool isWatched = events != CURL_POLL_REMOVE;
    in->setEnabled(isWatched && (events & CURL_POLL_IN));
    out->setEnabled(isWatched && (events & CURL_POLL_OUT));
    if (!isWatched)
        connections.watched_.erase(socket);
    return 0;
}

int Connections::wake(CURLM*, long wait, void* self)
{
    auto& alarm = static_cast<Connections*>(self)->alarm_;
    if (wait < 0)
        alarm.stop();
    else
        alarm.start(int(wait));
    return 0;
}

void Connections::act(curl_socket_t socket, int events)
{
    if (socket == CURL_SOCKET_TIMEOUT)  // new transfers start
        endClosed();
    int count = 0;
    curl().multi_socket_action(multi_, socket, events, &count);
    listener_.moved();
    while (const auto* message = curl().multi_info_read(multi_, &count)) {
        if (message->msg == CURLMSG_DONE)
            listener_.ended(message->easy_handle, message->data.result);
    }
}

}  // namespace platform
