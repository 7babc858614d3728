#include "provisioning/module/netserviceinfo.h"

#include "platform/json.h"
#include "platform/log.h"
#include "platform/notifications.h"
#include "provisioning/trace.h"

#include <QRandomGenerator>

namespace provisioning {

using namespace std::chrono_literals;

constexpr int mostPings = 5;

std::shared_ptr<NetServiceInfo> NetServiceInfo::createRandomOne()
{
    auto& random = *QRandomGenerator::global();
    const auto digits = QString::asprintf("%012llX", random.generate64() >> 16);
    auto made = std::make_shared<NetServiceInfo>();
    made->name = "ZEDAVAR@" + digits;
    made->macAddress = convertStringToMACAddress(digits);
    made->address = QStringLiteral("192.168.0.1");
    made->lanIP = random.bounded(2) ? made->address : QString();
    made->vid = made->pid = random.bounded(2) ? "0001" : "ffff";
    made->typeName = typeNameOf(made->vid, made->pid);
    return made;
}

NetServiceInfo::~NetServiceInfo()
{
    LOG("dealloc");
}

void NetServiceInfo::startPing()
{
    counter_ = 0;
    bGetPong_ = isNewAdd = false;
    ping_ = std::make_unique<platform::Ping>(QHostAddress(address), [this] { takePong(); });
    trace("start pinging " + address, Tag::Bonjour);
    platform::cancel(timerToPing_);
    timerToPing_ = platform::every(this, 1s, [this] { sendPing(); });
}

void NetServiceInfo::sendPing()
{
    if (counter_++ < mostPings) {
        ping_->send();
        return;
    }
    platform::cancel(timerToPing_);
    tell(pingDeviceFailed);
}

void NetServiceInfo::takePong()
{
    trace("didReceivePingResponsePacket " + address, Tag::Bonjour);
    if (std::exchange(bGetPong_, true))
        return;
    platform::cancel(timerToPing_);
    tell(pingDeviceOK);
}

void NetServiceInfo::checkIfRestoredPreviousMode()
{
    request_ = PingFirstHttpRequest::forStatusPage(address);
    request_->resultDelegate.onSuccess = [this](const QByteArray& body, qint64) {
        request_.reset();
        const auto restored = platform::parseJson(body)["omi_restore_apply"];
        if (!restored.isUndefined())
            trace("ret " + platform::textOf(restored), Tag::Bonjour);
        isNewAdd = platform::integerOf(restored) == 0;
        tell(bonjourScannedWifiSettingDevice);
    };
    request_->startRequest();
}

void NetServiceInfo::tell(const char* notice)
{
    platform::notify(notice, shared_from_this());
}

QString NetServiceInfo::description() const
{
    return QString::fromUtf8(platform::writeJson(QJsonObject{{"name", name},
                                                             {"mac", macAddress},
                                                             {"ip", address},
                                                             {"LanIP", lanIP},
                                                             {"vid", vid},
                                                             {"pid", pid},
                                                             {"typeName", typeName},
                                                             {"version", sVersion},
                                                             {"omniResult", omniResult}}));
}

QString convertStringToMACAddress(const QString& digits)
{
    QStringList pairs;
    for (int i = 0; i < digits.size(); i += 2)
        pairs << digits.mid(i, 2);
    return pairs.join(':');
}

QString typeNameOf(const QString& vid, const QString& pid)
{
    const auto both = vid == pid ? vid : QString();
    return both == "0001" ? "Television" : both == "ffff" ? "IP Camera" : "AudioBox";
}

}  // namespace provisioning
