#include "platform/bonjour.h"

#include "platform/latelibrary.h"
#include "platform/log.h"
#include "platform/mainloop.h"
#include "platform/mdns.h"

#include <QtEndian>

#include <avahi-common/error.h>
#include <avahi-core/core.h>
#include <avahi-core/lookup.h>

namespace platform {
namespace {

QMap<QString, QString> textOf(const AvahiStringList* record)
{
    QMap<QString, QString> text;
    for (; record; record = record->next) {
        const auto entry =
            QString::fromUtf8(reinterpret_cast<const char*>(record->text), qsizetype(record->size));
        text[entry.section('=', 0, 0)] = entry.section('=', 1);
    }
    return text;
}

QString lastError(AvahiServer* server)
{
    return QString::fromUtf8(LIBAVAHI(avahi_strerror)(LIBAVAHI(avahi_server_errno)(server)));
}

}  // namespace

// The library can't be ended from within its calls, so each is passed on in a later turn.
struct BonjourBrowser::Calls {
    static void browsed(AvahiSServiceBrowser*, AvahiIfIndex, AvahiProtocol, AvahiBrowserEvent event,
                        const char* service, const char*, const char*, AvahiLookupResultFlags, void* data)
    {
        auto* self = static_cast<BonjourBrowser*>(data);
        const auto name = QString::fromUtf8(service);
        if (event == AVAHI_BROWSER_NEW) {
            post(self, std::bind(self->listener_.found, name));
        } else if (event == AVAHI_BROWSER_REMOVE) {
            post(self, [self, name] { self->resolvers_.erase(name); });
            post(self, std::bind(self->listener_.removed, name));
        } else if (event == AVAHI_BROWSER_FAILURE) {
            LOG(lastError(self->server_.get()));
        }
    }

    static void resolved(AvahiSServiceResolver*, AvahiIfIndex, AvahiProtocol, AvahiResolverEvent event,
                         const char* service, const char* type, const char* domain, const char* host,
                         const AvahiAddress* address, quint16 port, AvahiStringList* text,
                         AvahiLookupResultFlags, void* data)
    {
        auto* self = static_cast<BonjourBrowser*>(data);
        const auto name = QString::fromUtf8(service);
        if (event != AVAHI_RESOLVER_FOUND || !address)
            return post(self,
                        std::bind(&BonjourBrowser::takeSilence, self, name, lastError(self->server_.get())));
        const auto whole = [](const char* part) { return QString::fromUtf8(part) + '.'; };
        post(self, std::bind(self->listener_.resolved,
                             BonjourService{name, whole(type), whole(domain), whole(host), port,
                                            QHostAddress(qFromBigEndian(address->data.ipv4.address)),
                                            textOf(text)}));
    }
};

BonjourBrowser::BonjourBrowser(const QString& type, const QString& domain, Listener listener)
    : type_(type.toUtf8()),
      domain_(domain.toUtf8()),
      listener_(std::move(listener)),
      server_(
          startMdns([this](const QString& service) { post(this, std::bind(listener_.announced, service)); }))
{
    if (!server_)
        return;
    if (auto* browser =
            LIBAVAHI(avahi_s_service_browser_new)(server_.get(), AVAHI_IF_UNSPEC, AVAHI_PROTO_INET, type_,
                                                  domain_, AVAHI_LOOKUP_USE_MULTICAST, Calls::browsed, this))
        browser_ = {browser, LIBAVAHI(avahi_s_service_browser_free)};
    else
        LOG(lastError(server_.get()));
}

void BonjourBrowser::resolve(const QString& name)
{
    constexpr int times = 4;  // the library gives each 5 seconds
    ask(name, times);
}

void BonjourBrowser::ask(const QString& name, int timesLeft)
{
    if (!server_)
        return;
    if (auto* resolver = LIBAVAHI(avahi_s_service_resolver_new)(
            server_.get(), AVAHI_IF_UNSPEC, AVAHI_PROTO_INET, name.toUtf8(), type_, domain_, AVAHI_PROTO_INET,
            AVAHI_LOOKUP_USE_MULTICAST, Calls::resolved, this))
        resolvers_[name] = {{resolver, LIBAVAHI(avahi_s_service_resolver_free)}, timesLeft - 1};
    else  // not at once: who tries again would do so without a pause
        after(this, 5s, std::bind(listener_.notResolved, name, lastError(server_.get())));
}

void BonjourBrowser::takeSilence(const QString& name, const QString& error)
{
    const auto silent = resolvers_.find(name);
    if (silent == resolvers_.end())
        return;
    if (silent->second.timesLeft > 0)
        ask(name, silent->second.timesLeft);
    else
        listener_.notResolved(name, error);
}

}  // namespace platform
