#include "cloud/data/notifychannel.h"

#include "model/codes.h"
#include "platform/json.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/settings.h"

namespace cloud {
namespace {

using namespace std::chrono_literals;

constexpr auto retryAfter = 10s, steadyAfter = 20s;

void tell(const NotifyChannel::HandleEvent& handleEvent, int event)
{
    if (handleEvent)
        handleEvent(NotifyChannel::NotifyEvent(event));
}

}  // namespace

NotifyChannel::NotifyChannel()
{
    // A connection from another network, or from before the phone slept, may seem alive for minutes.
    for (const auto* change :
         {platform::phonenotice::reachabilityChanged, platform::phonenotice::wayOutChanged,
          platform::phonenotice::willEnterForeground}) {
        notices_.push_back(platform::observe(change, [this](const platform::Notice&) {
            soonLost_ = 0;  // the network may have lost the lines
            if (session_)
                connectToHost();
        }));
    }
}

void NotifyChannel::subscribeNotifyTopics(const QStringList& topics, bool force, HandleEvent handleEvent)
{
    const auto before = std::exchange(topics_, topics);
    topics_.removeAll(QString());
    topics_.removeDuplicates();
    if (force || !session_ || session_->state() == KR_NotifySession::State::Ended)
        return openSession(std::move(handleEvent));
    if (session_->state() == KR_NotifySession::State::Connecting)
        return tell(handleEvent, StillConnecting);
    for (const auto& topic : before) {
        if (!topics_.contains(topic))
            session_->unsubscribe(topic);
    }
    for (const auto& topic : std::as_const(topics_)) {
        if (!before.contains(topic))
            session_->subscribe(topic);
    }
    tell(handleEvent, Subscribed);
}

void NotifyChannel::subscribeNotifyTopic(const QString& topic, HandleEvent handleEvent)
{
    subscribeNotifyTopics(topics_ + QStringList(topic), false, std::move(handleEvent));
}

void NotifyChannel::unsubscribeNotifyTopic(const QString& topic, HandleEvent handleEvent)
{
    auto topics = topics_;
    topics.removeAll(topic);
    subscribeNotifyTopics(topics, false, std::move(handleEvent));
}

void NotifyChannel::closeNotify()
{
    topics_.clear();
    session_.reset();
    isSubscribed_ = false;
    soonLost_ = 0;
    stopReconnect();
}

void NotifyChannel::openSession(HandleEvent handleEvent)
{
    stopReconnect();
    startedAt_ = platform::now();
    session_ = std::make_unique<KR_NotifySession>(
        platform::settingText("mqtt.host"), platform::settingInteger("mqtt.port"),
        [=, this](KR_NotifySession::Event event) { sessionDid(event, handleEvent); },
        [this](const QString& topic, const QByteArray& payload) { receive(topic, payload); },
        [this] {
            platform::after(session_.get(), steadyAfter, [this] {  // unless the session ends before
                if (std::exchange(soonLost_, 0) > 1)
                    setIsSubscribed(true);
            });
            setIsSubscribed(true);
        });
    tell(handleEvent, Started);
    setIsSubscribed(false);
}

void NotifyChannel::setIsSubscribed(bool subscribed)
{
    const bool wasSubscribed = std::exchange(isSubscribed_, subscribed);
    if (subscribed && !isUnsteady())  // also for one more topic
        tellListeners([](auto& listener) { listener.didSubscribeNotify(); });
    else if (wasSubscribed && !subscribed)
        tellListeners([](auto& listener) { listener.didLoseNotify(); });
}

void NotifyChannel::connectToHost()
{
    const auto& network = *platform::phone().network;
    if (network.reachability() == platform::Reachability::None || isHubAccessPoint(network.wifiName()))
        startReconnectTimer(retryAfter);
    else
        openSession({});
}

void NotifyChannel::startReconnectTimer(platform::Ms delay)
{
    stopReconnect();
    retry_ = platform::after(this, delay, [this] { connectToHost(); });
}

void NotifyChannel::stopReconnect()
{
    platform::cancel(retry_);
}

void NotifyChannel::sessionDid(KR_NotifySession::Event event, const HandleEvent& handleEvent)
{
    if (event == KR_NotifySession::Connected) {
        for (const auto& topic : std::as_const(topics_))
            session_->subscribe(topic);
        tell(handleEvent, Connected);
        return tell(handleEvent, Subscribed);
    }
    // Listeners who hear of a subscription read all that they may have missed. So that a broker which soon
    // drops its phones again and again doesn't have them do that each time, after two such lines the next has
    // to last first. (One that dies on a bad network is noticed only later than that, so it doesn't count.)
    if (isSubscribed_)
        soonLost_ = platform::now() - startedAt_ < steadyAfter ? soonLost_ + 1 : 0;
    // Attempts begin at least this far apart: after a session that lasted longer, the next begins at once.
    startReconnectTimer(startedAt_ + retryAfter - platform::now());
    setIsSubscribed(false);
    tell(handleEvent, event);
    if (event == KR_NotifySession::Error)
        tell(handleEvent, ConnectionClosed);
}

void NotifyChannel::receive(const QString& topic, const QByteArray& payload)
{
    const auto json = platform::parseJson(payload);
    if (!json.isObject())
        return;
    const auto path = json["path"], type = json["type"];
    const auto pointPath = path.isString() ? topic + '/' + path.toString() : QString();
    const auto number = type.isDouble() ? std::optional(int(platform::integerOf(type))) : std::nullopt;
    const auto command = model::KRBase64::decodeBase64String(json["command"].toString());
    tellListeners([&](auto& listener) {
        listener.didReceiveNotifyMessageAtPointPath(pointPath, number, command, json["message"].toString());
    });
}

void NotifyChannel::tellListeners(const std::function<void(KRNotifyCallbackDelegate& listener)>& tell) const
{
    for (const auto& listener : std::vector(listeners_)) {
        if (listener)
            tell(*listener.get());
    }
}

void NotifyChannel::setNotifyDelegate(platform::Delegate<KRNotifyCallbackDelegate> listener)
{
    const auto isKnown = [&](const auto& other) { return other.get() == listener.get(); };
    std::erase_if(listeners_, [](const auto& other) { return !other; });
    if (listener && std::ranges::none_of(listeners_, isKnown))
        listeners_.push_back(listener);
}

void NotifyChannel::unsetNotifyDelegate(platform::Delegate<KRNotifyCallbackDelegate> listener)
{
    std::erase_if(listeners_, [&](const auto& other) { return !other || other.get() == listener.get(); });
}

bool isHubAccessPoint(const QString& wifiName)
{
    return wifiName.contains(QLatin1String("rurured"), Qt::CaseInsensitive);
}

}  // namespace cloud
