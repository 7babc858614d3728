#include "camera/p2p/transfer.h"

#include <QtEndian>

namespace p2p {

namespace {

constexpr char marker = char(0xD1);
constexpr int dataHeadSize = 4;  // the marker, the channel, and an index or a count
constexpr size_t mostUnderWay = 256;
constexpr int widestSpan = 65536 / 3;  // of the indexes in a queue
constexpr qsizetype mostUnread = 131072;
constexpr size_t P2P_DRW_MUST_ACK_SIZE = 79;
constexpr int mostAcks = 81;
constexpr int resentOnAlive = 2;

void appendWord(QByteArray& bytes, std::uint16_t word)
{
    bytes.append(char(word >> 8)).append(char(word));
}

QByteArray dataHead(int channel, std::uint16_t word)
{
    QByteArray head;
    appendWord(head.append(marker).append(char(channel)), word);
    return head;
}

}  // namespace

void Transfer::Channel::P2P_Write_Block()
{
    unsentBytes += staging.size();
    LL_Write.push_back(std::exchange(staging, {}));
}

void Transfer::Channel::admit()
{
    Number oldest = nextWrite;
    for (const auto* packets : {&LL_ToSend, &LL_Sent})
        if (!packets->empty())
            oldest = std::min(oldest, packets->begin()->first);
    while (!LL_Write.empty() && LL_ToSend.size() + LL_Sent.size() < mostUnderWay &&
           nextWrite - oldest <= widestSpan) {
        LL_ToSend.emplace(nextWrite++, std::move(LL_Write.front()));
        LL_Write.pop_front();
    }
}

void Transfer::Channel::acknowledge(std::uint16_t index)
{
    const Number number = nextWrite + indexDistance(index, std::uint16_t(nextWrite));
    for (auto* packets : {&LL_Sent, &LL_ToSend})
        if (const auto packet = packets->extract(number))
            unsentBytes -= packet.mapped().size();
    while (!LL_Sent.empty() && LL_Sent.begin()->first <= number)
        sendAgain();
}

void Transfer::write(int number, QByteArrayView bytes)
{
    auto& channel = channels_[number];
    const bool overflows = channel.staging.size() + bytes.size() > blockSize;
    do {
        const auto part = std::min(bytes.size(), blockSize - channel.staging.size());
        channel.staging.append(bytes.first(part));
        bytes = bytes.sliced(part);
        if (overflows && channel.staging.size() == blockSize)
            channel.P2P_Write_Block();
    } while (!bytes.isEmpty());
}

bool Transfer::canRead(int number) const
{
    const auto& channel = channels_[number];
    return channel.readPosition < channel.reading.size() ||
           (!channel.LL_Recv.empty() && channel.LL_Recv.begin()->first == channel.nextRead);
}

int Transfer::read(int number, char* into, int most)
{
    auto& channel = channels_[number];
    int delivered = 0;
    while (delivered < most && canRead(number)) {
        if (channel.readPosition == channel.reading.size()) {
            channel.reading = std::move(channel.LL_Recv.extract(channel.nextRead++).mapped());
            channel.receivedBytes -= channel.reading.size();
            channel.readPosition = 0;
        }
        const auto part =
            std::min<qsizetype>(most - delivered, channel.reading.size() - channel.readPosition);
        std::copy_n(channel.reading.constData() + channel.readPosition, part, into + delivered);
        channel.readPosition += part;
        delivered += int(part);
    }
    return delivered;
}

qsizetype Transfer::unsent(int number) const
{
    return channels_[number].unsentBytes;
}

qsizetype Transfer::unread(int number) const
{
    const auto& channel = channels_[number];
    return channel.receivedBytes + channel.reading.size() - channel.readPosition;
}

bool Transfer::isDrained() const
{
    return std::ranges::all_of(channels_, [](const Channel& channel) {
        return channel.staging.isEmpty() && channel.unsentBytes == 0;
    });
}

bool Transfer::hasWork() const
{
    return std::ranges::any_of(channels_, [](const Channel& channel) {
        return !channel.staging.isEmpty() || !channel.LL_Write.empty() || !channel.LL_ToSend.empty() ||
               !channel.pendingAcks.empty();
    });
}

void Transfer::cycle()
{
    for (int number = 0; number < channelCount; ++number) {
        auto& channel = channels_[number];
        if (!channel.staging.isEmpty())
            channel.P2P_Write_Block();
        channel.admit();
        sendRun(number);
    }
    sendPendingAcks();
}

void Transfer::sendPendingAcks()
{
    for (int number = 0; number < channelCount; ++number)
        if (!channels_[number].pendingAcks.empty())
            sendAcks(number);
}

// Packets with consecutive indexes, as far as the window goes; the first one in any case.
void Transfer::sendRun(int number)
{
    auto& channel = channels_[number];
    std::optional<std::uint16_t> last;
    while (!channel.LL_ToSend.empty()) {
        const Number next = channel.LL_ToSend.begin()->first;
        const auto index = std::uint16_t(next);
        if (last && index != *last + 1) {
            if (next - channel.LL_Sent.begin()->first > window(number))
                channel.SlidWindowSize = channel.SlidWindowSize * 8 / 10;
            return;
        }
        const auto sent = channel.LL_Sent.insert(channel.LL_ToSend.extract(next)).position;
        send_({.type = MSG_DRW, .rest = dataHead(number, index) + sent->second});
        last = index;
        if (std::ssize(channel.LL_Sent) > window(number))
            return;
    }
}

void Transfer::sendAcks(int number)
{
    auto& pending = channels_[number].pendingAcks;
    auto body = dataHead(number, std::uint16_t(pending.size()));
    for (const auto index : pending)
        appendWord(body, index);
    pending.clear();
    send_({.type = MSG_DRW_ACK, .rest = body});
}

bool Transfer::take(const Message& message)
{
    if (message.type == MSG_ALIVE) {
        send_({MSG_ALIVE_ACK});
        for (auto& channel : channels_)
            for (int i = 0; i < resentOnAlive && !channel.LL_Sent.empty(); ++i)
                channel.sendAgain();
    }
    const QByteArrayView body = message.rest;
    if ((message.type != MSG_DRW && message.type != MSG_DRW_ACK) || body.size() < dataHeadSize ||
        body[0] != marker)
        return message.type != MSG_CLOSE;

    const int number = std::uint8_t(body[1]);
    const auto word = qFromBigEndian<std::uint16_t>(body.data() + 2);
    if (number >= channelCount)
        return false;
    if (message.type == MSG_DRW_ACK)
        return takeAcks(number, word, body.sliced(dataHeadSize));
    takeData(number, word, body.sliced(dataHeadSize));
    return true;
}

// What isn't kept isn't acknowledged either, so that it comes again.
void Transfer::takeData(int number, std::uint16_t index, QByteArrayView payload)
{
    auto& channel = channels_[number];
    const int ahead = indexDistance(index, std::uint16_t(channel.nextRead));
    if (payload.isEmpty() || ahead > (channel.receivedBytes > mostUnread ? 0 : widestSpan))
        return;
    if (ahead >= 0 && channel.LL_Recv.try_emplace(channel.nextRead + ahead, payload.toByteArray()).second)
        channel.receivedBytes += payload.size();
    channel.pendingAcks.push_back(index);
    if (channel.pendingAcks.size() >= P2P_DRW_MUST_ACK_SIZE)
        sendAcks(number);
}

bool Transfer::takeAcks(int number, int numberOfIndex, QByteArrayView indexes)
{
    if (numberOfIndex > mostAcks)
        return false;
    const int count = std::min(numberOfIndex, int(indexes.size() / 2));
    auto& channel = channels_[number];
    if (count * 10 > window(number) * 7)
        channel.SlidWindowSize = std::min(channel.SlidWindowSize * 12 / 10 + 1, 100);
    for (int i = 0; i < count; ++i)
        channel.acknowledge(qFromBigEndian<std::uint16_t>(indexes.data() + 2 * i));
    return true;
}

}  // namespace p2p
