// No page of the application uses this: only bonjour.h does, and the simulated home.
#pragma once

#include <QString>

#include <functional>
#include <memory>

struct AvahiServer;

namespace platform {

// A multicast DNS station of the program's own (IPv4), which needs no daemon and runs on the main loop. It
// announces nothing about the machine. None when it can't be started, and the log says why. It calls
// `announced` whenever a service announces itself; the station must not be ended from there.
std::shared_ptr<AvahiServer> startMdns(std::function<void(const QString& service)> announced = {});

}  // namespace platform
