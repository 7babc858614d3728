#include "platform/desktopnotices.h"

#include <QGuiApplication>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusPendingCallWatcher>

namespace platform {
namespace {

const QString service = QStringLiteral("org.freedesktop.Notifications"),
              path = QStringLiteral("/org/freedesktop/Notifications");

// Nothing is waited for, and a failure has no answer.
void call(QObject* owner, const QString& method, const QVariantList& arguments,
          std::function<void(const QDBusMessage&)> answer)
{
    auto message = QDBusMessage::createMethodCall(service, path, service, method);
    message.setArguments(arguments);
    auto* reply = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(message), owner);
    QObject::connect(reply, &QDBusPendingCallWatcher::finished, owner, [reply, answer] {
        reply->deleteLater();
        if (!reply->isError())
            answer(reply->reply());
    });
}

}  // namespace

DesktopNotices::DesktopNotices(QObject* parent) : QObject(parent)
{
    // Signals of any sender are taken: connecting to those of the service alone would wait for the bus.
    auto bus = QDBusConnection::sessionBus();
    bus.connect({}, path, service, "ActivationToken", this, SLOT(tokenCame(uint, QString)));
    bus.connect({}, path, service, "ActionInvoked", this, SLOT(actionChosen(uint)));
    bus.connect({}, {}, "org.freedesktop.DBus", "NameOwnerChanged", {service}, {}, this,
                SLOT(serviceChanged()));
}

void DesktopNotices::show(const QString& application, const QString& title, const QString& text,
                          std::function<void()> clicked)
{
    if (title.isEmpty() && text.isEmpty())
        return;
    constexpr size_t mostKept = 100;
    if (shown_.size() >= mostKept)
        shown_.erase(shown_.begin());
    call(this, "GetCapabilities", {}, [=, this](const QDBusMessage& reply) {
        const auto abilities = reply.arguments().value(0).toStringList();
        const auto body = abilities.contains("body-markup") ? text.toHtmlEscaped() : text;
        const auto actions = abilities.contains("actions") ? QStringList{"default", "打开"} : QStringList();
        const QVariantMap hints{{"suppress-sound", true}};  // the push has its own
        const QVariantList notice{application, 0U,      "",    title.isEmpty() ? application : title,
                                  body,        actions, hints, -1};
        call(this, "Notify", notice,
             [=, this](const QDBusMessage& reply) { shown_[reply.arguments().value(0).toUInt()] = clicked; });
    });
}

void DesktopNotices::tokenCame(uint id, const QString& token)
{
    if (shown_.contains(id))
        qputenv("XDG_ACTIVATION_TOKEN", token.toUtf8());  // lets the window come to the front
}

void DesktopNotices::actionChosen(uint id)
{
    const auto notice = shown_.extract(id);
    if (!notice)
        return;
    notice.mapped()();
    qunsetenv("XDG_ACTIVATION_TOKEN");
    call(this, "CloseNotification", {id}, [](const QDBusMessage&) {});  // some desktops keep it on the screen
}

}  // namespace platform
