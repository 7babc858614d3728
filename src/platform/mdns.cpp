#include "platform/mdns.h"

#include "platform/latelibrary.h"
#include "platform/log.h"

#include <QSocketNotifier>

#include <avahi-common/error.h>
#include <avahi-common/timeval.h>
#include <avahi-core/core.h>
#include <avahi-core/log.h>

// The library leaves these two to whoever gives it a main loop. It ends them from within their own calls, so
// they are Qt objects that go in a later turn.
struct AvahiWatch : QSocketNotifier {
    explicit AvahiWatch(int socket) : QSocketNotifier(socket, Read) {}
};

struct AvahiTimeout : QTimer {};

namespace platform {
namespace {

// The station only ever waits to read.
void updateWatch(AvahiWatch* watch, AvahiWatchEvent event)
{
    watch->setEnabled(event & AVAHI_WATCH_IN);
}

AvahiWatch* newWatch(const AvahiPoll*, int socket, AvahiWatchEvent event, AvahiWatchCallback call, void* data)
{
    auto watch = std::make_unique<AvahiWatch>(socket);
    QObject::connect(watch.get(), &QSocketNotifier::activated, watch.get(),
                     [=, watch = watch.get()] { call(watch, socket, AVAHI_WATCH_IN, data); });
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
