// No page of the application uses this: only provisioning/module does.
#pragma once

#include "platform/owner.h"

#include <QHostAddress>
#include <QMap>

#include <functional>
#include <map>
#include <memory>

struct AvahiServer;

namespace platform {

// What a device announces of itself on the local network.
struct BonjourService {
    QString name;
    QString type;    // "_http._tcp."
    QString domain;  // "local."
    QString hostName;
    quint16 port = 0;
    QHostAddress address;         // IPv4
    QMap<QString, QString> text;  // the TXT record
};

// Looks for the services of one type for as long as it lives. It tells on the main loop, and may be ended by
// whom it tells.
class BonjourBrowser : public Owner {
public:
    struct Listener {
        std::function<void(const QString& name)> found;
        std::function<void(const QString& name)> announced;  // of any type, whenever one announces itself
        std::function<void(const QString& name)> removed;
        std::function<void(const BonjourService&)> resolved;  // again whenever it changes
        std::function<void(const QString& name, const QString& error)> notResolved;
    };

    BonjourBrowser(const QString& type, const QString& domain, Listener listener);
    BonjourBrowser(const BonjourBrowser&) = delete;
    BonjourBrowser& operator=(const BonjourBrowser&) = delete;

    bool isStarted() const { return browser_ != nullptr; }
    // Asks a service for its address, port and text, until it is removed; one that is silent for 20 seconds
    // is not resolved.
    void resolve(const QString& name);

private:
    struct Calls;  // of the library
    struct Resolver {
        std::shared_ptr<void> question;
        int timesLeft;
    };

    void ask(const QString& name, int timesLeft);
    void takeSilence(const QString& name, const QString& error);

    QByteArray type_;
    QByteArray domain_;
    Listener listener_;
    std::shared_ptr<AvahiServer> server_;
    std::shared_ptr<void> browser_;
    std::map<QString, Resolver> resolvers_;
};

}  // namespace platform
