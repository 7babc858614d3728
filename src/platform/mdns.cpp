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

enum { AliasRecord = 5, PointerRecord = 12, ServiceRecord = 33 };

// What a datagram says, read only as far as needed here.
class Datagram {
public:
    struct Record {
        int type;
        qsizetype name, data;  // where they stand
    };

    explicit Datagram(QByteArray bytes) : bytes_(std::move(bytes))
    {
        constexpr int header = 12;
        const int questions = number(4), count = number(6) + number(8) + number(10);
        auto at = qsizetype(header);
        for (int i = 0; i < questions && at < bytes_.size(); ++i)
            at = afterName(at) + 4;  // type and class
        for (int i = 0; i < count && at < bytes_.size(); ++i) {
            const auto type = afterName(at), data = type + 10;  // type, class, how long it holds, its length
            records_.push_back({number(type), at, data});
            at = data + number(data - 2);
        }
    }

    bool holdsAlias() const
    {
        return std::ranges::any_of(records_, [](const Record& record) { return record.type == AliasRecord; });
    }
    QSet<QString> announced() const
    {
        QSet<QString> services;
        if (byte(2) & 0x80) {  // no question
            for (const auto& record : records_) {
                if (record.type == PointerRecord || record.type == ServiceRecord)
                    services += firstPart(record.type == PointerRecord ? record.data : record.name);
            }
        }
        return services;
    }

private:
    static constexpr int elsewhere = 0xC0;  // marks the place of the rest of a name

    int byte(qsizetype at) const { return at < bytes_.size() ? quint8(bytes_[at]) : 0; }
    int number(qsizetype at) const { return byte(at) << 8 | byte(at + 1); }
    qsizetype afterName(qsizetype at) const
    {
        while (byte(at) != 0 && byte(at) < elsewhere)
            at += 1 + byte(at);
        return at + (byte(at) < elsewhere ? 1 : 2);
    }
    QString firstPart(qsizetype at) const
    {
        if (byte(at) >= elsewhere)
            at = number(at) & 0x3FFF;
        return byte(at) < elsewhere ? QString::fromUtf8(bytes_.mid(at + 1, byte(at))) : QString();
    }

    QByteArray bytes_;
    std::vector<Record> records_;
};

// Looks at the next datagram, which stays in the socket.
Datagram nextDatagram(int socket)
{
    constexpr int largest = 65536;
    QByteArray bytes(largest, Qt::Uninitialized);
    const auto size = ::recv(socket, bytes.data(), size_t(bytes.size()), MSG_PEEK | MSG_DONTWAIT);
    return Datagram(bytes.left(std::max<qsizetype>(0, size)));
}

struct Station {
    AvahiPoll mainLoop;
    std::function<void(const QString& service)> announced;

    // The library follows an alias (CNAME) wherever it leads, and one that leads back to itself without end.
    // Nobody needs them here, so it gets no datagram that holds one.
    void read(AvahiWatch* watch, int socket, AvahiWatchCallback call, void* data) const
    {
        const auto datagram = nextDatagram(socket);
        if (datagram.holdsAlias()) {
            ::recv(socket, nullptr, 0, MSG_DONTWAIT);
            return;
        }
        call(watch, socket, AVAHI_WATCH_IN, data);
        if (announced)
            std::ranges::for_each(datagram.announced(), announced);
    }
};

// The station only ever waits to read.
void updateWatch(AvahiWatch* watch, AvahiWatchEvent event)
{
    watch->setEnabled(event & AVAHI_WATCH_IN);
}

AvahiWatch* newWatch(const AvahiPoll* loop, int socket, AvahiWatchEvent event, AvahiWatchCallback call,
                     void* data)
{
    auto watch = std::make_unique<AvahiWatch>(socket);
    QObject::connect(watch.get(), &QSocketNotifier::activated, watch.get(),
                     [=, station = static_cast<const Station*>(loop->userdata), watch = watch.get()] {
                         station->read(watch, socket, call, data);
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

std::shared_ptr<AvahiServer> startMdns(std::function<void(const QString& service)> announced)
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
    auto station = std::make_shared<Station>(Station{mainLoop, std::move(announced)});
    station->mainLoop.userdata = station.get();
    auto* server = LIBAVAHI(avahi_server_new)(&station->mainLoop, &config, nullptr, nullptr, &error);
    LIBAVAHI(avahi_server_config_free)(&config);
    if (!server) {
        LOG(QString::fromUtf8(LIBAVAHI(avahi_strerror)(error)));
        return {};
    }
    return {server, [station](AvahiServer* ended) { LIBAVAHI(avahi_server_free)(ended); }};
}

}  // namespace platform
