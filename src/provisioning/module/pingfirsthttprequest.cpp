#include "provisioning/module/pingfirsthttprequest.h"

#include "platform/log.h"
#include "platform/settings.h"
#include "provisioning/trace.h"

namespace provisioning {

using namespace std::chrono_literals;

PingFirstHttpRequest::PingFirstHttpRequest(const QString& ip, const QString& relativePath,
                                           const QString& user, const QString& password, qint64 tag)
    : ipAddress_(ip), tag_(tag)
{
    request_.url = QStringLiteral("http://%1/%2").arg(ipAddress_.toString(), relativePath);
    request_.user = user;
    request_.password = password;
    request_.largestBody = 1 << 20;
}

std::unique_ptr<PingFirstHttpRequest> PingFirstHttpRequest::forStatusPage(const QString& ip)
{
    return std::make_unique<PingFirstHttpRequest>(ip, "zedavar.cgi", platform::settingText("module.user"),
                                                  platform::settingText("module.password"), 0);
}

void PingFirstHttpRequest::startRequest()
{
    stopRequest();
    if (ipAddress_.protocol() != QAbstractSocket::IPv4Protocol) {
        timerToPing_ = platform::after(this, 0s, [this] { fail(0); });
        return;
    }
    ping_ = std::make_unique<platform::Ping>(ipAddress_, [this] {
        LOG("didReceivePingResponsePacket");
        sendRequest();
    });
    LOG("start pinging " + ipAddress_.toString());
    pingEverySecond();
}

void PingFirstHttpRequest::stopRequest()
{
    platform::cancel(std::exchange(timerToPing_, 0));
    ping_.reset();
    exchange_.reset();
}

void PingFirstHttpRequest::pingEverySecond()
{
    timerToPing_ = platform::every(this, 1s, [this] { sendPing(); });
}

void PingFirstHttpRequest::sendPing()
{
    if (!ping_->isStarted())  // the system allows no pings: the request itself must find out
        return sendRequest();
    trace(QStringLiteral("sendPing %1, %2").arg(request_.url, maskedCommand(strPostData.value_or("(null)"))),
          Tag::Http);
    ping_->send();
}

void PingFirstHttpRequest::sendRequest()
{
    if (timerToPing_ == 0)  // a further reply to the same round of pings
        return;
    platform::cancel(std::exchange(timerToPing_, 0));
    trace("sendRequest after ping", Tag::Http);
    auto request = request_;
    request.timeout = timeout;
    if (strPostData) {
        request.method = platform::HttpRequest::Post;
        request.contentType = QStringLiteral("application/x-www-form-urlencoded");
        // The module reads "+" as it is.
        request.body = QUrl::toPercentEncoding(*strPostData, "!$&'()*+,/:;=?@");
    }
    exchange_ = std::make_shared<Exchange>();
    platform::send(request, [this, exchange = std::weak_ptr(exchange_)](const auto& reply) {
        if (!exchange.expired())
            take(reply);
    });
}

void PingFirstHttpRequest::take(const platform::HttpReply& reply)
{
    exchange_.reset();
    const bool onlyChallenged = !reply.reached && reply.status == 401;
    const int status = onlyChallenged ? 0 : reply.status;
    if (status == 0 && bRetry)
        return pingEverySecond();
    if (status != 0)
        trace(QStringLiteral("recv response status code : %1").arg(status), Tag::Response);
    if (!reply.reached || status != 200)
        return fail(status);
    if (const auto onSuccess = resultDelegate.onSuccess)
        onSuccess(reply.body, tag_);
}

void PingFirstHttpRequest::fail(qint64 code)
{
    if (const auto onFailed = resultDelegate.onFailed)
        onFailed(code, tag_);
}

QString maskedCommand(const QString& command)
{
    static const QRegularExpression settings("( base64 \\S+ ).+");
    return QString(command).replace(settings, "\\1" + platform::masked(command));
}

}  // namespace provisioning
