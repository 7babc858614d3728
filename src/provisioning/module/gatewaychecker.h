// No page of the application uses this: devices are told the Wi-Fi by provisioning/smartconfig.
#pragma once

#include "provisioning/module/pingfirsthttprequest.h"

namespace provisioning {

class GatewayCheckDelegate {
public:
    virtual ~GatewayCheckDelegate() = default;
    virtual void onDirectMode(qint64 /*remainTime*/) {}  // -1: the module sets no limit
    virtual void onDirectModeButNotSettable() {}
    virtual void onSmartConfigMode() {}  // the router is no module, or didn't say
};

// Finds out whether the phone has joined a Wi-Fi module's own access point: then the module is its router.
class GatewayChecker {
public:
    void setDelegate(std::weak_ptr<GatewayCheckDelegate> delegate) { delegate_ = std::move(delegate); }

    void lookupGatewayIP();
    // The last default router whose address begins with the same two numbers; nothing when there is none.
    static QString getGatewayIPFromInAddr(const QHostAddress& address);
    QString getGatewayIP() const { return ip_; }
    void setIp(const QString& ip) { ip_ = ip; }

    // Tells nothing without a router, or while that answers no ping.
    void checkGatewayMode();
    void stopCheck() { request_.reset(); }

    // By the module's last answer.
    bool isSupportTimeout() const { return isSupportedTimeout_; }
    bool isPreviousStation() const { return previousWorkMode_ == 9; }

private:
    void takeStatus(const QByteArray& body);

    bool isSupportedTimeout_ = false;
    qint64 previousWorkMode_ = 0;
    std::weak_ptr<GatewayCheckDelegate> delegate_;
    QString ip_;
    std::unique_ptr<PingFirstHttpRequest> request_;
};

}  // namespace provisioning
