#pragma once

#include <QJsonObject>

// What both cloud SDKs keep: the last good replies to reads, in memory, and a table of addresses.
namespace cloud {

class ZuvoSdkCache {
public:
    // Replies, by the request that they answered. Undefined when there is none.
    static QJsonValue kovraSdkCacheKey(const QString& key);
    static void setKovraSdkCacheKey(const QString& key, const QJsonValue& reply, qsizetype size);
    static void removeReply(const QString& key);
    // To be called at log-out and log-in. Replies to requests under way then won't be stored either.
    static void clearReplies();
    static int clearings();

    // Replies belong to the user with this phone number. Each log-in sets it before the request is sent;
    // before the first, it is that of the user who logged in last.
    static void setPhoneNumber(const QString& number);
    static QString phoneNumber();

    // Addresses that outlive the program: "http_address", "mqtt_address", "mqtt_port", "zmall_address",
    // "main_ad_address", "zuvo_help_address". Missing keys and texts change nothing. No request goes by them:
    // the servers are those of the settings.
    static void setKovraSdkConstantKey(const QString& key, const QString& value);
    static QString kovraSdkConstantKey(const QString& key);
    static QJsonObject kovraSdkConstant();
};

}  // namespace cloud
