#pragma once

#include "platform/mainloop.h"

#include <QHostAddress>
#include <QString>
#include <QStringList>
#include <QUrl>
#include <QVariantMap>

#include <memory>
#include <optional>

// What a phone gives its applications, in parts that can be replaced. The parts here are those of a desktop;
// the settings fill in what it hasn't got, under "phone".
namespace platform {

// Told by the notification centre.
namespace phonenotice {
inline constexpr auto didLaunch = "phone.didLaunch";  // info: what the application was started with
inline constexpr auto willResignActive = "phone.willResignActive";
inline constexpr auto didEnterBackground = "phone.didEnterBackground";
inline constexpr auto willEnterForeground = "phone.willEnterForeground";
inline constexpr auto didBecomeActive = "phone.didBecomeActive";
inline constexpr auto willTerminate = "phone.willTerminate";
inline constexpr auto openedUrl = "phone.openedUrl";  // object: the QUrl another application hands over
inline constexpr auto reachabilityChanged = "phone.reachabilityChanged";
inline constexpr auto wayOutChanged = "phone.wayOutChanged";  // while the home network is the same
inline constexpr auto pushToken = "phone.pushToken";          // object: the QString, empty when refused
inline constexpr auto remoteNotification = "phone.remoteNotification";  // info: its payload
inline constexpr auto localNotification = "phone.localNotification";    // info: what it was scheduled with
}  // namespace phonenotice

enum class Reachability { None, WiFi, Mobile };

class PhoneNetwork {
public:
    virtual ~PhoneNetwork() = default;
    virtual Reachability reachability() const;  // a cable counts as Wi-Fi
    virtual QString wifiName() const;
    virtual QHostAddress address() const;  // IPv4, in the home network
};

class PhoneLinks {
public:
    virtual ~PhoneLinks() = default;
    virtual bool canOpen(const QUrl& url) const;
    virtual bool open(const QUrl& url);
    virtual bool canDial() const;
    virtual bool dial(const QString& number);
};

// A desktop has no push service: it keeps what it is told, and its token comes from the settings.
class PhonePush {
public:
    virtual ~PhonePush() = default;
    virtual void registerDevice();  // the answer is the notice pushToken
    virtual void setAlias(const QString& alias) { alias_ = alias; }
    QString alias() const { return alias_; }

private:
    QString alias_;
};

// The icon, the speaker, and notifications that the application sends to itself.
class PhoneSystem : public Owner {
public:
    virtual ~PhoneSystem() = default;
    virtual void setBadge(int number) { badge_ = number; }
    virtual void playSound(const QString& name);  // a file of the resources' sounds
    virtual void schedule(Ms delay, const QVariantMap& notification);
    virtual void cancelScheduled() { cancelAll(this); }
    int badge() const { return badge_; }

private:
    int badge_ = 0;
};

struct PhoneInfo {
    QString model, name, systemName, systemVersion;
    QString applicationName, applicationId, applicationVersion;
    bool tablet = false;
};

struct Location {
    double latitude = 0;
    double longitude = 0;
};

struct Phone {
    std::unique_ptr<PhoneNetwork> network = std::make_unique<PhoneNetwork>();
    std::unique_ptr<PhoneLinks> links = std::make_unique<PhoneLinks>();
    std::unique_ptr<PhonePush> push = std::make_unique<PhonePush>();
    std::unique_ptr<PhoneSystem> system = std::make_unique<PhoneSystem>();
    std::function<PhoneInfo()> info;
    std::function<std::optional<Location>()> location;  // nothing: unknown or refused

    Phone();
    // For main, once the application object exists: tells didLaunch, then all that follows.
    void launch(const QVariantMap& options = {});
    bool isInBackground() const;
};

Phone& phone();

}  // namespace platform
