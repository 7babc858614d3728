#include "platform/phone.h"

#include "platform/deskline.h"
#include "platform/files.h"
#include "platform/line.h"
#include "platform/mediadevices.h"
#include "platform/notifications.h"
#include "platform/settings.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QFile>
#include <QFileOpenEvent>
#include <QGuiApplication>
#include <QSocketNotifier>
#include <QSysInfo>

#include <linux/rtnetlink.h>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {
namespace {

// In another network, or with another address, earlier connections lead nowhere.
auto place()
{
    const auto& network = *phone().network;
    return std::pair(network.reachability(), network.address());
}

// The kernel tells at once when an interface or an address comes or goes.
void watchNetwork(QObject* owner)
{
    const int socket = ::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_ROUTE);
    sockaddr_nl address{};
    address.nl_family = AF_NETLINK;
    address.nl_groups = RTMGRP_LINK | RTMGRP_IPV4_IFADDR;
    if (socket < 0)
        return;
    if (::bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) {
        ::close(socket);
        return;
    }
    auto* notifier = new QSocketNotifier(socket, QSocketNotifier::Read, owner);
    QObject::connect(notifier, &QObject::destroyed, [socket] { ::close(socket); });
    QObject::connect(notifier, &QSocketNotifier::activated, notifier, [socket, last = place()]() mutable {
        char news[8192];
        while (::recv(socket, news, sizeof news, 0) > 0) {
        }
        if (const auto current = place(); current != last) {
            last = current;
            notify(phonenotice::reachabilityChanged);
        }
    });
}

// Turns the application's states into the steps between them; none is left out.
void follow(Qt::ApplicationState state)
{
    enum Rung { Background, Inactive, Active };
    static int rung = Inactive;
    const int next = state == Qt::ApplicationActive     ? Active
                     : state == Qt::ApplicationInactive ? Inactive
                                                        : Background;
    while (rung > next)
        notify(rung-- == Active ? phonenotice::willResignActive : phonenotice::didEnterBackground);
    while (rung < next)
        notify(rung++ == Background ? phonenotice::willEnterForeground : phonenotice::didBecomeActive);
}

// A desktop's window is seen also while another one has the keyboard, so a push finds the application in
// front. One that the user taps brings it there.
void deliverPush(const Notice& push)
{
    if (push.info["alias"].toString() != phone().push->alias())
        return;
    const auto payload = push.info["payload"].toMap();
    const bool tapped = push.info["tapped"].toBool();
    if (const auto sound = payload["aps"].toMap()["sound"].toString(); !tapped && !sound.isEmpty())
        phone().system->playSound(resource("sounds/" + sound).isEmpty() ? "default" : sound);
    follow(tapped ? Qt::ApplicationInactive : Qt::ApplicationActive);
    notify(phonenotice::remoteNotification, {}, payload);
    follow(Qt::ApplicationActive);
}

void followDesk()
{
    static const auto pushes = observe(desknotice::push, deliverPush);
    static const auto wifi =
        observe(desknotice::wifi, [](const Notice&) { notify(phonenotice::reachabilityChanged); });
    openDeskLine();
}

class UrlFilter : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() != QEvent::FileOpen)
            return false;
        notify(phonenotice::openedUrl, static_cast<QFileOpenEvent*>(event)->url());
        return true;
    }
};

QString textOr(const QString& key, const QString& otherwise)
{
    const auto text = settingText(key);
    return text.isEmpty() ? otherwise : text;
}

PhoneInfo desktopInfo()
{
    return {textOr("phone.model", QSysInfo::currentCpuArchitecture()),
            textOr("phone.name", QSysInfo::machineHostName()),
            textOr("phone.systemName", QSysInfo::productType()),
            textOr("phone.systemVersion", QSysInfo::productVersion()),
            QGuiApplication::applicationDisplayName(),
            textOr("phone.applicationId", QCoreApplication::applicationName()),
            QCoreApplication::applicationVersion()};
}

std::optional<Location> desktopLocation()
{
    const auto latitude = setting("phone.latitude"), longitude = setting("phone.longitude");
    if (!latitude.isDouble() || !longitude.isDouble())
        return {};
    return Location{latitude.toDouble(), longitude.toDouble()};
}

}  // namespace

Reachability PhoneNetwork::reachability() const
{
    const auto line = bestLine();
    if (!line)
        return Reachability::None;
    return line->kind == LineKind::Mobile ? Reachability::Mobile : Reachability::WiFi;
}

QString PhoneNetwork::wifiName() const
{
    if (reachability() != Reachability::WiFi)
        return {};
    const auto joined = deskState("wifi")["name"].toString();
    return joined.isEmpty() ? settingText("phone.wifiName") : joined;
}

QHostAddress PhoneNetwork::address() const
{
    const auto line = bestLine();
    return line && line->kind != LineKind::Mobile ? line->address.ip() : QHostAddress();
}

QHostAddress PhoneNetwork::broadcastAddress() const
{
    const auto line = bestLine();
    return line && line->kind != LineKind::Mobile ? line->address.broadcast() : QHostAddress();
}

bool PhoneLinks::canOpen(const QUrl& url) const
{
    static const QStringList usual{"http", "https", "mailto"};
    return url.isValid() && usual.contains(url.scheme());
}

bool PhoneLinks::open(const QUrl& url)
{
    return canOpen(url) && QDesktopServices::openUrl(url);
}

bool PhoneLinks::canDial() const
{
    return false;
}

bool PhoneLinks::dial(const QString&)
{
    return false;
}

void PhonePush::registerDevice()
{
    post([] { notify(phonenotice::pushToken, settingText("phone.pushToken")); });
}

void PhoneSystem::playSound(const QString& name)
{
    const auto path = resource("sounds/" + name);
    if (auto* devices = path.isEmpty() ? nullptr : mediaDevices())
        devices->playFile(path);
}

void PhoneSystem::schedule(Ms delay, const QVariantMap& notification)
{
    after(this, delay, [notification] { notify(phonenotice::localNotification, {}, notification); });
}

Phone::Phone() : info(desktopInfo), location(desktopLocation)
{
    // Before the first sound or video. The usual player lacks its parts on many desktops.
    if (!qEnvironmentVariableIsSet("QT_MEDIA_BACKEND"))
        qputenv("QT_MEDIA_BACKEND", "ffmpeg");
}

void Phone::launch(const QVariantMap& options)
{
    notify(phonenotice::didLaunch, {}, options);
    QObject::connect(qGuiApp, &QGuiApplication::applicationStateChanged, qGuiApp, follow);
    QObject::connect(qGuiApp, &QCoreApplication::aboutToQuit, qGuiApp,
                     [] { notify(phonenotice::willTerminate); });
    qGuiApp->installEventFilter(new UrlFilter(qGuiApp));
    watchNetwork(qGuiApp);
    followDesk();
    follow(QGuiApplication::applicationState());
}

Phone& phone()
{
    static auto* phone = new Phone;  // outlives what may still ask it at the end
    return *phone;
}

}  // namespace platform
