#include "platform/deskline.h"

#include "platform/json.h"
#include "platform/notifications.h"
#include "platform/settings.h"
#include "platform/timeofday.h"

#include <QLocalSocket>

namespace platform {
namespace {

QHash<QString, QJsonObject> states;

// The home's time of day is some milliseconds "ahead" of the system's, or "stands" at so many since 1970.
void followHomeClock(const QJsonObject& clock)
{
    if (clock.contains("stands"))
        return setTimeOfDay(QDateTime::fromMSecsSinceEpoch(integerOf(clock["stands"])), Hands::Stand);
    setTimeOfDay(QDateTime::currentDateTime().addMSecs(integerOf(clock["ahead"])), Hands::Run);
}

void tell(const QString& name, const QJsonObject& content)
{
    if (name == "clock")
        followHomeClock(content);
    notify("desk." + name, {}, content.toVariantMap());
}

// A line is {"name": …, "content": {…}, "state": true or false}.
void read(QLocalSocket& line)
{
    while (line.canReadLine()) {
        const auto message = parseJson(line.readLine());
        const auto name = message["name"].toString();
        const auto content = message["content"].toObject();
        if (message["state"].toBool())
            states[name] = content;
        tell(name, content);
    }
}

void forgetStates()
{
    for (const auto& name : std::exchange(states, {}).keys())
        tell(name, {});
}

}  // namespace

void openDeskLine()
{
    static QPointer<QLocalSocket> line;
    const auto path = settingPath(QStringLiteral("desk"));
    if (line && line->state() == QLocalSocket::ConnectedState && line->fullServerName() == path)
        return;
    if (!line) {
        line = new QLocalSocket(QCoreApplication::instance());
        QObject::connect(line, &QLocalSocket::readyRead, line, [] { read(*line); });
        QObject::connect(line, &QLocalSocket::disconnected, line, forgetStates, Qt::QueuedConnection);
    }
    {
        const QSignalBlocker quiet(line);
        line->abort();
    }
    forgetStates();
    if (!path.isEmpty())
        line->connectToServer(path, QIODevice::ReadOnly);
}

QJsonObject deskState(const QString& name)
{
    return states.value(name);
}

}  // namespace platform
