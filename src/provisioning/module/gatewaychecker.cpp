#include "provisioning/module/gatewaychecker.h"

#include "platform/json.h"
#include "platform/phone.h"
#include "platform/router.h"
#include "provisioning/trace.h"

namespace provisioning {

void GatewayChecker::lookupGatewayIP()
{
    ip_ = getGatewayIPFromInAddr(platform::phone().network->address());
}

QString GatewayChecker::getGatewayIPFromInAddr(const QHostAddress& address)
{
    QString found;
    for (const auto& router : platform::defaultRouters()) {
        if (router.isInSubnet(address, 16)) {
            found = router.toString();
            trace("gateway ip is " + found, Tag::Other);
        }
    }
    return found;
}

void GatewayChecker::checkGatewayMode()
{
    if (ip_.isEmpty())
        return;
    request_ = PingFirstHttpRequest::forStatusPage(ip_);
    request_->timeout = std::chrono::seconds(3);
    request_->resultDelegate = {.onSuccess = [this](const QByteArray& body, qint64) { takeStatus(body); },
                                .onFailed = [this](qint64, qint64) { takeStatus({}); }};
    request_->startRequest();
}

void GatewayChecker::takeStatus(const QByteArray& body)
{
    const auto status = platform::parseJson(body);
    if (status.isObject()) {
        previousWorkMode_ = platform::integerOf(status["omi_work_mode"]);
        isSupportedTimeout_ = status["SupportTimeout"].toString() == "enable";
    }
    const auto remain = isSupportedTimeout_ ? platform::integerOf(status["RemainTime"]) : -1;
    const auto delegate = delegate_.lock();
    if (!delegate)
        return;
    if (!status.isObject())
        delegate->onSmartConfigMode();
    else if (platform::integerOf(status["op_work_mode"]) != 1 || remain == 0)
        delegate->onDirectModeButNotSettable();
    else
        delegate->onDirectMode(remain);
}

}  // namespace provisioning
