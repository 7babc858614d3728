#include "platform/mdns.h"

#include "platform/latelibrary.h"
#include "platform/log.h"

#include <QSocketNotifier>

#include <avahi-common/error.h>
#include <avahi-common/timeval.h>
#include <avahi-core/core.h>
#include <avahi-core/log.h>
#include <sys/socket.h>

// The library leaves these two to whoever gives it a main loop. It ends them from within their own calls, so
// they are Qt objects that go in a later turn.
struct AvahiWatch : QSocketNotifier {
    explicit AvahiWatch(int socket) : QSocketNotifier(socket, Read) {}
};

struct AvahiTimeout : QTimer {};

namespace platform {
namespace {

// The records of a datagram, read far enough to tell their types.
class Records {
public:
    explicit Records(const QByteArray& datagram) : datagram_(datagram) {}

    bool holdAlias()
    {
        enum { Alias = 5, Header = 12 };
        const int questions = number(4), records = number(6) + number(8) + number(10);
        at_ = Header;
        for (int i = 0; i < questions && skipName(); ++i)
            at_ += 4;  // type and class
        for (int i = 0; i < records && skipName(); ++i) {
            if (number(at_) == Alias)
                return true;
            at_ += 10 + number(at_ + 8);  // type, class, how long it holds, its length
        }
        return false;
    }

private:
    int byte(qsizetype at) const { return at < datagram_.size() ? quint8(datagram_[at]) : 0; }
    int number(qsizetype at) const { return byte(at) << 8 | byte(at + 1); }
    bool skipName()
    {
        while (const int length = byte(at_)) {
            if (length >= 0xC0) {  // the rest stands elsewhere
                ++at_;
                break;
            }
            at_ += 1 + length;
        }
        return ++at_ < datagram_.size();
    }

    const QByteArray& datagram_;
    qsizetype at_ = 0;
};

// The library follows an alias (CNAME) wherever it leads, and one that leads back to itself without end.
// Nobody needs them here, so it gets no datagram that holds one.
bool dropAlias(int socket)
{
    constexpr int largestDatagram = 65536;
    QByteArray datagram(largestDatagram, Qt::Uninitialized);
    const auto size = ::recv(socket, datagram.data(), size_t(datagram.size()), MSG_PEEK | MSG_DONTWAIT);
    datagram.resize(std::max<qsizetype>(0, size));
    return Records(datagram).holdAlias() && ::recv(socket, datagram.data(), 0, MSG_DONTWAIT) >= 0;
}

// The station only ever waits to read.
void updateWatch(AvahiWatch* watch, AvahiWatchEvent event)
{
    watch->setEnabled(event & AVAHI_WATCH_IN);
}

AvahiWatch* newWatch(const AvahiPoll*, int socket, AvahiWatchEvent event, AvahiWatchCallback call, void* data)
{
    auto watch = std::make_unique<AvahiWatch>(socket);
    QObject::connect(watch.get(), &QSocketNotifier::activated, watch.get(), [=, watch = watch.get()] {
        if (!dropAlias(socket))
            call(watch, socket, AVAHI_WATCH_IN, data);
    });
    updateWatch(watch.get(), event);
    return watch.release();
}

void freeWatch(AvahiWatch* watch)
{
    watch->setEnabled(false);
    watch->deleteLater();
}

// The protocol's pauses are those of the network, not of the application's clock.
void updateTimeout(AvahiTimeout* timeout, const timeval* when)
{
    if (!when)
        return timeout->stop();
    const AvahiUsec wait = when->tv_sec == 0 ? 0 : std::max<AvahiUsec>(0, -LIBAVAHI(avahi_age)(when));
    timeout->start(int(std::min<AvahiUsec>((wait + 999) / 1000, std::numeric_limits<int>::max())));
}

AvahiTimeout* newTimeout(const AvahiPoll*, const timeval* when, AvahiTimeoutCallback call, void* data)
{
    auto timeout = std::make_unique<AvahiTimeout>();
    timeout->setSingleShot(true);
    timeout->setTimerType(Qt::PreciseTimer);
    QObject::connect(timeout.get(), &QTimer::timeout, timeout.get(),
                     [=, timeout = timeout.get()] { call(timeout, data); });
    updateTimeout(timeout.get(), when);
    return timeout.release();
}

void freeTimeout(AvahiTimeout* timeout)
{
    timeout->stop();
    timeout->deleteLater();
}

constexpr AvahiPoll mainLoop{.userdata = nullptr,
                             .watch_new = newWatch,
                             .watch_update = updateWatch,
                             .watch_get_events = [](AvahiWatch*) { return AVAHI_WATCH_IN; },
                             .watch_free = freeWatch,
                             .timeout_new = newTimeout,
                             .timeout_update = updateTimeout,
                             .timeout_free = freeTimeout};

}  // namespace

std::shared_ptr<AvahiServer> startMdns()
{
    LIBAVAHI(avahi_set_log_function)
    ([](AvahiLogLevel level, const char* text) {
        if (level == AVAHI_LOG_ERROR)
            LOG(QString::fromUtf8(text));
    });
    AvahiServerConfig config;
    LIBAVAHI(avahi_server_config_init)(&config);
    config.use_ipv6 = 0;
    config.publish_hinfo = config.publish_addresses = config.publish_workstation = config.publish_domain = 0;
    int error = 0;
    auto* server = LIBAVAHI(avahi_server_new)(&mainLoop, &config, nullptr, nullptr, &error);
    LIBAVAHI(avahi_server_config_free)(&config);
    if (!server) {
        LOG(QString::fromUtf8(LIBAVAHI(avahi_strerror)(error)));
        return {};
    }
    return {server, LIBAVAHI(avahi_server_free)};
}

}  // namespace platform
