#include "provisioning/module/devicecommander.h"

#include "platform/log.h"
#include "platform/notifications.h"
#include "platform/preferences.h"
#include "provisioning/trace.h"

namespace provisioning {
namespace {

using namespace std::chrono_literals;

constexpr qint64 refused = -1;
enum Result { NotBegun = 0, Joining = 1, Joined = 2 };

}  // namespace

DeviceCommander::DeviceCommander(const QString& ip, std::weak_ptr<DeviceCommanderDelegate> delegate)
    : ip_(ip), delegate_(std::move(delegate))
{
    commitResult_ = platform::observe(bonjourGetOmniResult, [this](const platform::Notice& notice) {
        onGetCommitResult(*std::any_cast<BonjourScanner::Record>(notice.object));
    });
}

void DeviceCommander::onGetCommitResult(const NetServiceInfo& announced)
{
    if (bonjourScanner_ && announced.address == ip_)
        finish(ResultQuery);
}

void DeviceCommander::doAuthWithUser(const QString& user, const QString& password)
{
    stopAction();
    user_ = user;
    password_ = password;
    trace(QStringLiteral("Auth device u[%1]:pw[%2]").arg(platform::masked(user), platform::masked(password)),
          Tag::Http);
    send(Auth, {});
}

void DeviceCommander::doWiFiSettingToSSID(const QString& ssid, const QString& wifiPassword)
{
    stopAction();
    targetSSID_ = ssid;
    if (ssid.contains('\n') || wifiPassword.contains('\n')) {  // the module would read a further setting
        platform::after(this, 0s, [this] { finish(WiFiSetting, refused); });
        return;
    }
    const auto phase = platform::preferences().value("VendorPhase").toString("(null)");
    const auto settings = QStringLiteral("ssid=%1\npass=%2\nphase=%3").arg(ssid, wifiPassword, phase);
    const QString command = "cmd=zedavar_apply base64 09 " + settings.toUtf8().toBase64();
    trace(maskedCommand(command), Tag::Http);
    send(WiFiSetting, command);
}

void DeviceCommander::queryResultForSettingWiFi()
{
    stopAction();
    lastQueryTime_.reset();
    bonjourScanner_ = std::make_unique<BonjourScanner>();
    bonjourScanner_->scanForQueryOmniResult();
    trace("Start Query omi_result", Tag::Http);
    doSendQuery();
}

void DeviceCommander::restartRazedev()
{
    stopAction();
    const auto command = QStringLiteral("cmd=zedavar zero_counter");
    trace(command, Tag::Http);
    send(CounterReset, command);
}

void DeviceCommander::stopAction()
{
    bonjourScanner_.reset();
    requestor_.reset();
    platform::cancelAll(this);
}

void DeviceCommander::send(CommandType type, const std::optional<QString>& command)
{
    requestor_ =
        std::make_unique<PingFirstHttpRequest>(ip_, command ? "cli.cgi" : "", user_, password_, type);
    requestor_->strPostData = command;
    if (type != CounterReset) {
        requestor_->bRetry = true;
        requestor_->resultDelegate = {.onSuccess = std::bind_front(&DeviceCommander::takeReply, this),
                                      .onFailed = std::bind_front(&DeviceCommander::takeFailure, this)};
    }
    requestor_->startRequest();
}

void DeviceCommander::doSendQuery()
{
    if (lastQueryTime_ && platform::now() - *lastQueryTime_ < 1s) {
        platform::after(this, 1s, [this] { doSendQuery(); });
        return;
    }
    send(ResultQuery, "cmd=$omi_result");
    lastQueryTime_ = platform::now();
}

void DeviceCommander::takeReply(const QByteArray& body, qint64 type)
{
    if (!body.isValidUtf8() || body.contains("ERR"))
        takeFailure(refused, type);
    else if (type == ResultQuery)
        dealWithQueryResult(QString::fromUtf8(body));
    else
        finish(type);
}

void DeviceCommander::takeFailure(qint64 code, qint64 type)
{
    if (type == ResultQuery)
        doSendQuery();
    else
        finish(type, code);
}

void DeviceCommander::dealWithQueryResult(const QString& text)
{
    const auto result = platform::integerOf(text);
    if (result == NotBegun || result == Joining)
        doSendQuery();
    else
        finish(ResultQuery, result == Joined ? std::nullopt : std::optional(result));
}

// The delegate comes last: it may give the next command.
void DeviceCommander::finish(qint64 type, std::optional<qint64> error)
{
    stopAction();
    if (const auto delegate = delegate_.lock(); delegate && error)
        delegate->onFailedWithErrCode(*error, type);
    else if (delegate)
        delegate->onSuccessWithCommandType(type);
}

}  // namespace provisioning
