#include "provisioning/smartconfig/sisosender.h"

#include "platform/notifications.h"
#include "platform/phone.h"
#include "provisioning/trace.h"

namespace provisioning {
namespace {

using namespace std::chrono_literals;

constexpr quint16 port = 9;
constexpr int lengthOfZero = 900;
constexpr int markerValue = 200;
constexpr auto sleepForBaseLength = 10ms;
constexpr auto sleepForChars = 20ms;
constexpr auto sleepForResend = 20ms;

QByteArray payloadFor(int value)
{
    return QByteArray(lengthOfZero + value, 1);
}

std::vector<Datagram> markersOf(const SISOSender::Content& content)
{
    return {{groupOf(224, 99, 104, 110), payloadFor(content.baseLength), 0ms},
            {groupOf(224, 110, 101, 108), payloadFor(content.baseLength), sleepForBaseLength}};
}

std::vector<Datagram> valuesOf(const SISOSender::Content& content)
{
    const auto name = content.ssid.toUtf8(), phrase = content.password.toUtf8();
    QByteArray values = char(content.mode) + (char(name.size()) + name) + char(phrase.size()) + phrase;
    values.prepend(char(values.size()));
    std::vector<Datagram> pass;
    for (const quint8 value : values)
        pass.push_back({groupOf(224, 115, 105, quint8(pass.size())), payloadFor(value), sleepForChars});
    pass.back().pause += sleepForResend;
    return pass;
}

QString addressOf(const Datagram& datagram)
{
    return QString::asprintf("%08X", datagram.group);
}

}  // namespace

struct SISOSender::Transmission {
    std::list<PacketLengthSender> streams;
    size_t finished = 0;
};

bool SISOSender::Content::fits() const
{
    return ssid.toUtf8().size() + password.toUtf8().size() <= 252;
}

SISOSender::SISOSender()
    : resignation_(platform::observe(platform::phonenotice::willResignActive,
                                     [this](const auto&) { handleEnterbackground(); })),
      activation_(platform::observe(platform::phonenotice::didBecomeActive,
                                    [this](const auto&) { handleReactive(); }))
{
}

void SISOSender::handleEnterbackground()
{
    if (bContinue_)
        transmission_.reset();
}

void SISOSender::handleReactive()
{
    if (bContinue_ && !transmission_)
        transmit();
}

bool SISOSender::start(const Content& content)
{
    if (bContinue_ && content == content_)
        return true;
    transmission_.reset();
    content_ = content;
    bContinue_ = content.fits();
    if (bContinue_)
        transmit();
    return bContinue_;
}

void SISOSender::stop()
{
    if (!std::exchange(bContinue_, false))
        return;
    if (transmission_) {
        for (auto& stream : transmission_->streams)
            stream.finish();
        return;
    }
    // It was paused in the background. An empty transmission stands in, so that a start can still cancel the
    // notice.
    transmission_ = std::make_shared<Transmission>();
    platform::post([this, rest = std::weak_ptr(transmission_)] {
        if (!rest.expired())
            checkStopAll();
    });
}

void SISOSender::transmit()
{
    transmission_ = std::make_shared<Transmission>();
    // What a thread says counts only while its transmission is the present one.
    const auto onMainLoop = [transmission = std::weak_ptr(transmission_)](platform::Task task) {
        platform::post([transmission, task] {
            if (!transmission.expired())
                task();
        });
    };
    const DatagramLoop::Listener listener{
        .failed =
            [this, onMainLoop](const Datagram& datagram) {
                traceLater("failed to send -1 to " + addressOf(datagram), Tag::Http);
                onMainLoop([this] { platform::notify({SISOSenderFailed, {}, {}, this}); });
            },
        .finished =
            [this, onMainLoop] {
                onMainLoop([this] {
                    ++transmission_->finished;
                    checkStopAll();
                });
            }};
    const auto values = valuesOf(content_);
    trace(QStringLiteral("total count %1").arg(values.size()), Tag::SmartConfig);
    for (const auto& pass : {markersOf(content_), values}) {
        // Of the first one only: the lengths of the others spell the pass phrase.
        trace(addressOf(pass[0]) + " : " + QString::number(pass[0].payload.size()), Tag::Http);
        transmission_->streams.emplace_back(pass, port, listener);
    }
}

void SISOSender::checkStopAll()
{
    if (transmission_->finished < transmission_->streams.size())
        return;
    transmission_.reset();
    trace("checkStopAll", Tag::SmartConfig);
    platform::notify({SISOSenderStopped, {}, {}, this});
}

SmartConfigApply::SmartConfigApply()
    : sisoStopped_(platform::observe(
          SISOSenderStopped, [this](const auto&) { platform::notify({ConfigSenderStopped, {}, {}, this}); },
          &sisoSender_))
{
}

void SmartConfigApply::setSSID(const QString& ssid, const QString& password, int mode)
{
    content_ = {ssid, password, mode, markerValue};
}

}  // namespace provisioning
