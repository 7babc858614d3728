#pragma once

#include "simulator/peers/cloudapi.h"

#include <vector>

namespace simulator {

struct Binding {
    QString accessId;
    QString metaDatas;  // JSON text with the hub's id and the user's name for it
};

struct User {
    QString phone;
    QString password;
    QString token;  // of the present login
    QDateTime tokenEnds;
    QStringList endedTokens;  // by a later login
    QJsonObject information;
    QByteArray avatar;
    QByteArray configuration;
    std::vector<Binding> hubs;

    bool hasHub(const QString& accessId) const;
};

// The users of the cloud, with their logins and the hubs that are bound to them.
class Accounts {
public:
    explicit Accounts(Simulator& home);

    User* find(const QString& phone);
    // The one who is logged in with the token; refuses others.
    User& ofToken(const QString& token);
    User& ofRequest(const CloudRequest& request) { return ofToken(request["user_token"]); }
    User* ownerOf(const QString& accessId);

    void sendCheckCode(const QString& phone);
    User& add(const QString& phone, const QString& password);
    User& logIn(const QString& phone, const QString& password);
    void logOut(User& user);
    // Refuses a code that wasn't sent to the phone. Each code is good for one use.
    void useCheckCode(const QString& phone, const QString& code);

private:
    void keepLogins() const;

    CloudApi& api_;
    QString loginsFile_;
    std::list<User> users_;
    QMap<QString, QString> checkCodes_;
};

constexpr qint64 tokenLastsSeconds = 7 * 24 * 3600;

}  // namespace simulator
