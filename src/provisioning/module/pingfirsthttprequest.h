// No page of the application uses this: devices are told the Wi-Fi by provisioning/smartconfig.
#pragma once

#include "platform/http.h"
#include "platform/ping.h"

#include <optional>

namespace provisioning {

// One exchange with a Wi-Fi module's pages. It pings the module once a second, however long that takes, and
// asks when it has answered. Stopped or destroyed, it tells nothing more, but a request that was sent runs to
// its end.
class PingFirstHttpRequest : public platform::Owner {
public:
    // Either callback may destroy the request.
    struct HttpResultDelegate {
        std::function<void(const QByteArray& body, qint64 tag)> onSuccess = {};
        // The code is the status of an answer other than 200, or 0 when none came.
        std::function<void(qint64 code, qint64 tag)> onFailed = {};
    };

    PingFirstHttpRequest(const QString& ip, const QString& relativePath, const QString& user,
                         const QString& password, qint64 tag);
    ~PingFirstHttpRequest() { stopRequest(); }

    // For the module's status page, with the login of the settings.
    static std::unique_ptr<PingFirstHttpRequest> forStatusPage(const QString& ip);

    void startRequest();
    void stopRequest();

    std::optional<QString> strPostData;  // without it, a GET
    bool bRetry = false;                 // without an answer it starts over instead of failing
    platform::Ms timeout = std::chrono::seconds(5);
    HttpResultDelegate resultDelegate;

private:
    struct Exchange {};

    void pingEverySecond();
    void sendPing();
    void sendRequest();
    void take(const platform::HttpReply& reply);
    void fail(qint64 code);

    QHostAddress ipAddress_;
    platform::HttpRequest request_;
    qint64 tag_;
    std::unique_ptr<platform::Ping> ping_;
    platform::TimerId timerToPing_ = 0;
    std::shared_ptr<Exchange> exchange_;  // while somebody waits for its answer
};

// A command as the log may show it: without the settings that it carries.
QString maskedCommand(const QString& command);

}  // namespace provisioning
