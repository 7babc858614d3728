#include "provisioning/smartconfig/multicastsender.h"

#include "platform/settings.h"

#include <QRandomGenerator>

#include <numeric>

namespace provisioning {
namespace {

using namespace std::chrono_literals;

constexpr quint16 port = 8888;
constexpr int longestPassword = 63;
constexpr char cameraPayload[] = "MUTICAST TEST DATA";  // its closing zero too

QByteArray randomPayload(int size)
{
    QByteArray payload(size, 0);
    for (auto& byte : payload)
        byte = char(QRandomGenerator::global()->bounded(128));
    return payload;
}

}  // namespace

const MulticastSender::Options MulticastSender::wificast{.keySetting = "deviceKeys.wificast",
                                                         .longestSsid = 32,
                                                         .preambles = 1,
                                                         .pause = 20us,  // only to let others run
                                                         .payload = {},
                                                         .finishesPass = false};

const MulticastSender::Options MulticastSender::mcastConfig{
    .keySetting = "deviceKeys.camera",
    .longestSsid = 31,
    .preambles = 3,
    .pause = 2ms,
    .payload = QByteArrayView(cameraPayload, sizeof cameraPayload),
    .finishesPass = true};

MulticastSender::MulticastSender(const Options& options, const QByteArray& key, const QByteArray& target,
                                 int versions)
    : options_(options),
      versions_(versions),
      content_{.key = key.isEmpty()
                          ? QByteArray::fromHex(platform::settingText(options.keySetting).toLatin1())
                          : key,
               .target = target.size() == anyDevice.size() ? target : anyDevice}
{
}

bool MulticastSender::put(int field, const QByteArray& value)
{
    if (field == AuthMode && value.size() == 1)
        content_.authMode = value[0];
    else if (field == Ssid && value.size() <= options_.longestSsid)
        content_.ssid = value;
    else if (field == Password && value.size() <= longestPassword)
        content_.password = value;
    else if (field == Custom)
        content_.custom = value;
    else
        return false;
    return true;
}

// The versions take turns, each going round its own groups. The receiver tells them apart by their length.
std::vector<Datagram> MulticastSender::pass() const
{
    std::vector<std::pair<Version, std::vector<quint32>>> lists;
    size_t turns = 1;
    for (const auto version : {V1, V4}) {
        if (!(versions_ & version))
            continue;
        const auto frame = version == V1 ? frameV1(content_) : frameV4(content_);
        if (frame.isEmpty())
            return {};
        lists.emplace_back(version, groupsOf(frame, options_.preambles));
        turns = std::lcm(turns, lists.back().second.size());
    }
    std::vector<Datagram> pass;
    for (size_t turn = 0; turn < turns; ++turn) {
        for (const auto& [version, groups] : lists) {
            const auto position = turn % groups.size();
            const auto payload = options_.payload ? options_.payload->toByteArray()
                                                  : randomPayload(version == V4 && position > 0 ? 19 : 18);
            pass.push_back({groups[position], payload, options_.pause});
        }
    }
    return pass;
}

bool MulticastSender::start()
{
    loop_.reset();
    auto datagrams = pass();
    if (!datagrams.empty())
        loop_ = std::make_unique<DatagramLoop>(std::move(datagrams), port, DatagramLoop::Listener{});
    return loop_ != nullptr;
}

void MulticastSender::stop()
{
    if (loop_ && options_.finishesPass)
        loop_->finish();
    else
        loop_.reset();
}

QByteArray targetOf(const QString& text)
{
    static const QRegularExpression address(
        QRegularExpression::anchoredPattern("[[:xdigit:]]{2}(:[[:xdigit:]]{2}){5}"));
    return address.match(text).hasMatch() ? QByteArray::fromHex(text.toLatin1()) : anyDevice;
}

}  // namespace provisioning
