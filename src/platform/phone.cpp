#include "platform/phone.h"

#include "platform/deskline.h"
#include "platform/desktopnotices.h"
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
#include <QWindow>

#include <linux/rtnetlink.h>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {
namespace {

// The kind of network that the phone is in, and its address there. When either changes, earlier connections
// lead nowhere.
auto place()
{
    const auto line = bestLine();
    return std::pair(phone().network->reachability(), line ? line->address.ip() : QHostAddress());
}

// The kernel tells at once when an interface, an address or a route comes or goes.
void watchNetwork(QObject* owner)
{
    const int socket = ::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_ROUTE);
    sockaddr_nl address{};
    address.nl_family = AF_NETLINK;
    address.nl_groups = RTMGRP_LINK | RTMGRP_IPV4_IFADDR | RTMGRP_IPV4_ROUTE | RTMGRP_IPV4_RULE;
    if (socket < 0)
        return;
    if (::bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) {
        ::close(socket);
        return;
    }
    auto* notifier = new QSocketNotifier(socket, QSocketNotifier::Read, owner);
    QObject::connect(notifier, &QObject::destroyed, [socket] { ::close(socket); });
    QObject::connect(notifier, &QSocketNotifier::activated, notifier,
                     [socket, last = place(), way = wayOut()]() mutable {
                         char news[8192];
                         while (::recv(socket, news, sizeof news, 0) > 0) {
                         }
                         const auto wayBefore = std::exchange(way, wayOut());
                         if (const auto current = place(); current != last) {
                             last = current;
                             notify(phonenotice::reachabilityChanged);
                         } else if (way != wayBefore) {  // as by a VPN, or a cable beside the Wi-Fi
                             notify(phonenotice::wayOutChanged);
                         }
                     });
}

// The application's states as a phone has them.
enum Rung { Background, Inactive, Active };
int rung = Inactive;

// Tells each step between the present state and that one; none is left out.
void climb(Rung next)
{
    while (rung > next)
        notify(rung-- == Active ? phonenotice::willResignActive : phonenotice::didEnterBackground);
    while (rung < next)
        notify(rung++ == Background ? phonenotice::willEnterForeground : phonenotice::didBecomeActive);
}

// A window that was closed while minimised keeps that state, but is not to come back.
QWindow* minimisedWindow()
{
    const auto windows = QGuiApplication::topLevelWindows();
    const auto found = std::ranges::find_if(windows, [](const QWindow* window) {
        return window->isVisible() && window->windowStates() & Qt::WindowMinimized;
    });
    return found == windows.end() ? nullptr : *found;
}

// A desktop's window is seen also while another one has the keyboard: only a minimised one is away.
void follow(Qt::ApplicationState state)
{
    climb(state < Qt::ApplicationInactive || minimisedWindow() ? Background : Active);
}

// The window of the pages. The web engine has windows, too, which are never visible.
QWindow* shownWindow()
{
    const auto windows = QGuiApplication::topLevelWindows();
    const auto found = std::ranges::find_if(windows, &QWindow::isVisible);
    return found == windows.end() ? nullptr : *found;
}

void bringToFront(QWindow& window)
{
    window.setWindowStates(window.windowStates() & ~Qt::WindowMinimized);
    // Without a token for the click, as on GNOME, Wayland leaves the window minimised. Opened anew, it is
    // shown.
    if (!window.isActive() && QGuiApplication::platformName().startsWith("wayland") &&
        !qEnvironmentVariableIsSet("XDG_ACTIVATION_TOKEN")) {
        window.hide();
        window.show();
    }
    window.requestActivate();
}

void showOnDesktop(QVariantMap push)
{
    static auto* notices = new DesktopNotices(qGuiApp);
    const auto* window = shownWindow();
    const auto alert = push["payload"].toMap()["aps"].toMap()["alert"];
    const auto parts = alert.toMap();  // empty when the alert is only a text
    push["tapped"] = true;
    notices->show(window ? window->title() : QString(), parts["title"].toString(),
                  parts.isEmpty() ? alert.toString() : parts["body"].toString(), [push] {
                      if (auto* window = shownWindow())
                          bringToFront(*window);
                      notify(desknotice::push, {}, push);
                  });
}

// The desktop shows each push, since perhaps nobody looks at the window: another one or the lock screen may
// cover it. The push comes here again when the user taps it there.
void deliverPush(const Notice& push)
{
    if (push.info["alias"].toString() != phone().push->alias())
        return;
    const auto payload = push.info["payload"].toMap();
    const bool tapped = push.info["tapped"].toBool();
    if (!tapped) {
        if (const auto sound = payload["aps"].toMap()["sound"].toString(); !sound.isEmpty())
            phone().system->playSound(resource("sounds/" + sound).isEmpty() ? "default" : sound);
        showOnDesktop(push.info);
        if (phone().isInBackground())
            return;
    }
    if (auto* window = tapped ? minimisedWindow() : nullptr)
        window->showNormal();
    climb(tapped ? Inactive : Active);
    notify(phonenotice::remoteNotification, {}, payload);
    climb(Active);
}

void followDesk()
{
    static const auto pushes = observe(desknotice::push, deliverPush);
    static const auto wifi =
        observe(desknotice::wifi, [](const Notice&) { notify(phonenotice::reachabilityChanged); });
    openDeskLine();
}

class SystemEvents : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        if (event->type() == QEvent::WindowStateChange && receiver->isWindowType())
            follow(QGuiApplication::applicationState());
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

// A cable counts as Wi-Fi. The simulated home can say that the phone has left.
std::optional<Line> homeLine()
{
    const auto line = bestLine();
    const bool isAway = deskState("wifi")["mobile"].toBool();
    return line && line->kind != LineKind::Mobile && !isAway ? line : std::nullopt;
}

}  // namespace

Reachability PhoneNetwork::reachability() const
{
    if (!bestLine())
        return Reachability::None;
    return homeLine() ? Reachability::WiFi : Reachability::Mobile;
}

QString PhoneNetwork::wifiName() const
{
    if (reachability() != Reachability::WiFi)
        return {};
    auto joined = deskState("wifi")["name"].toString();
    if (const auto line = homeLine(); line && joined.isEmpty())
        joined = line->wifiName();
    return joined.isEmpty() ? settingText("phone.wifiName") : joined;
}

QHostAddress PhoneNetwork::address() const
{
    const auto line = homeLine();
    return line ? line->address.ip() : QHostAddress();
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

// The sounds are WAVE and CAF files of 16-bit samples. Qt's player isn't used: it looks at all cameras first,
// and some webcams stop it for good.
void PhoneSystem::playSound(const QString& name)
{
    constexpr int samplesPerSecond = 16000;
    QFile file(resource("sounds/" + name));
    auto* devices = file.fileName().isEmpty() ? nullptr : mediaDevices();
    if (!devices || !file.open(QIODevice::ReadOnly))
        return;
    const auto bytes = file.readAll();
    const auto samples = bytes.mid(bytes.indexOf("data") + (bytes.startsWith("caff") ? 16 : 8));
    const auto untilHeard = Ms(1000 * samples.size() / 2 / samplesPerSecond) + 2s;
    if (const std::shared_ptr stream = devices->play(samplesPerSecond, samples))
        after(nullptr, untilHeard, [stream] {});
}

void PhoneSystem::schedule(Ms delay, const QVariantMap& notification)
{
    after(this, delay, [notification] { notify(phonenotice::localNotification, {}, notification); });
}

Phone::Phone() : info(desktopInfo), location(desktopLocation)
{
    // To be set before the first sound or video. The other backend, GStreamer, lacks its plug-ins on many
    // desktops.
    if (!qEnvironmentVariableIsSet("QT_MEDIA_BACKEND"))
        qputenv("QT_MEDIA_BACKEND", "ffmpeg");
}

void Phone::launch(const QVariantMap& options)
{
    notify(phonenotice::didLaunch, {}, options);
    QObject::connect(qGuiApp, &QGuiApplication::applicationStateChanged, qGuiApp, follow);
    QObject::connect(qGuiApp, &QCoreApplication::aboutToQuit, qGuiApp,
                     [] { notify(phonenotice::willTerminate); });
    qGuiApp->installEventFilter(new SystemEvents(qGuiApp));
    watchNetwork(qGuiApp);
    followDesk();
    follow(QGuiApplication::applicationState());
}

bool Phone::isInBackground() const
{
    return rung == Background;
}

Phone& phone()
{
    static auto* phone = new Phone;  // outlives what may still ask it at the end
    return *phone;
}

}  // namespace platform
