#pragma once

#include "cloud/data/mqttsession.h"
#include "platform/delegate.h"
#include "platform/registration.h"

#include <QStringList>

#include <optional>
#include <vector>

namespace cloud {

// Hears of changed data points.
class KRNotifyCallbackDelegate {
public:
    virtual ~KRNotifyCallbackDelegate() = default;
    // The path is "access id/end point/data point", the command the JSON text of the new value. What the
    // cloud left out is nothing.
    virtual void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                                    const QString& command, const QString& message) = 0;
    // From now on changes are told; earlier ones may have been missed.
    virtual void didSubscribeNotify() {}
    // The broker is gone: changes may be missed until the next didSubscribeNotify(). While it comes and goes,
    // some are told in between, and this is told each time.
    virtual void didLoseNotify() {}
};

// The cloud's notifications: a topic for each hub, named by its access id. Once topics are named the
// channel stays connected, whatever happens to the line, until it is closed.
class NotifyChannel : public platform::Owner {
public:
    enum NotifyEvent {
        Started,
        Connected,
        Refused,
        ConnectionClosed,
        ConnectionError,
        ProtocolError,
        StillConnecting,
        Subscribed
    };
    using HandleEvent = std::function<void(NotifyEvent event)>;

    NotifyChannel();

    // Wants exactly these topics from now on; with force, over a new connection.
    void subscribeNotifyTopics(const QStringList& topics, bool force, HandleEvent handleEvent = {});
    void subscribeNotifyTopic(const QString& topic, HandleEvent handleEvent = {});
    void unsubscribeNotifyTopic(const QString& topic, HandleEvent handleEvent = {});
    const QStringList& alreadySubscribeTopics() const { return topics_; }
    // Whether there are topics of which changes may be missed just now.
    bool missesNotifies() const { return !topics_.isEmpty() && (!isSubscribed_ || isUnsteady()); }
    // For the log-out: no topics, no connection.
    void closeNotify();

    // Listeners are told in the order they came in, until they leave or are gone.
    void setNotifyDelegate(platform::Delegate<KRNotifyCallbackDelegate> listener);
    void unsetNotifyDelegate(platform::Delegate<KRNotifyCallbackDelegate> listener);

private:
    void openSession(HandleEvent handleEvent);
    void connectToHost();  // again, as soon as the network allows it
    void startReconnectTimer(platform::Ms delay);
    void stopReconnect();
    void sessionDid(KR_NotifySession::Event event, const HandleEvent& handleEvent);
    void receive(const QString& topic, const QByteArray& payload);
    // The broker drops its phones again and again, and this line hasn't lasted yet.
    bool isUnsteady() const { return soonLost_ > 1; }
    void setIsSubscribed(bool subscribed);
    void tellListeners(const std::function<void(KRNotifyCallbackDelegate& listener)>& tell) const;

    QStringList topics_;
    std::unique_ptr<KR_NotifySession> session_;
    bool isSubscribed_ = false;  // the broker has confirmed it
    int soonLost_ = 0;           // so many lines in a row were lost soon
    platform::Ms startedAt_{};
    platform::TimerId retry_ = 0;
    std::vector<platform::Registration> notices_;
    std::vector<platform::Delegate<KRNotifyCallbackDelegate>> listeners_;
};

// Whether the phone has joined a hub's own Wi-Fi, which leads nowhere else.
bool isHubAccessPoint(const QString& wifiName);

}  // namespace cloud
