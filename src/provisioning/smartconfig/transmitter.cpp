#include "provisioning/smartconfig/transmitter.h"

#include "model/text.h"
#include "platform/log.h"
#include "provisioning/smartconfig/multicastsender.h"
#include "provisioning/smartconfig/sisosender.h"

namespace provisioning {
namespace {

constexpr int stationMode = 9;
constexpr char authMode = 2;

// None when they don't fit.
std::unique_ptr<MulticastSender> senderFor(Transmitter::Way way, const QString& ssid, const QString& password)
{
    const bool toCamera = way == Transmitter::Camera;
    const auto encoded = [&](const QString& text) {
        return (toCamera ? model::urlEncode(text) : text).toUtf8();
    };
    auto sender = std::make_unique<MulticastSender>(toCamera ? MulticastSender::mcastConfig
                                                             : MulticastSender::wificast);
    const bool filled = sender->put(MulticastSender::AuthMode, QByteArray(1, authMode)) &&
                        sender->put(MulticastSender::Ssid, encoded(ssid)) &&
                        sender->put(MulticastSender::Password, encoded(password));
    return filled ? std::move(sender) : nullptr;
}

}  // namespace

Transmitter::Transmitter(Way way)
    : way_(way), lengths_(way == PacketLengths ? std::make_unique<SmartConfigApply>() : nullptr)
{
}

Transmitter::~Transmitter() = default;

bool Transmitter::fits(Way way, const QString& ssid, const QString& password)
{
    if (way == PacketLengths)
        return SISOSender::Content{ssid, password}.fits();
    return way == Cable || senderFor(way, ssid, password) != nullptr;
}

bool Transmitter::start(const QString& ssid, const QString& password)
{
    if (way_ == Cable)
        return true;
    if (lengths_) {
        lengths_->setSSID(ssid, password, stationMode);
        return lengths_->apply();
    }
    LOG(QStringLiteral("OnSend: ssid = %1, authmode = %2, password = %3")
            .arg(ssid, QString::number(authMode), platform::masked(password)));
    groups_ = senderFor(way_, ssid, password);
    if (groups_ && groups_->start())
        return true;
    LOG("OnSend wificastNew fail");
    return false;
}

void Transmitter::stop()
{
    if (lengths_)
        lengths_->stop();
    if (groups_)
        groups_->stop();
}

}  // namespace provisioning
