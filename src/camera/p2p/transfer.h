#pragma once

#include "camera/p2p/wire.h"

#include <array>
#include <chrono>
#include <deque>
#include <functional>
#include <map>

namespace p2p {

// The rules by which one end of a session carries its eight reliable streams. It has no thread, socket or
// clock: its owner hands in what arrives, and calls cycle() every 10 ms while there is work.
class Transfer {
public:
    static constexpr std::chrono::milliseconds cycleTime{10};
    static constexpr int blockSize = 1024;

    explicit Transfer(std::function<void(const Message&)> send) : send_(std::move(send)) {}

    void write(int channel, QByteArrayView bytes);
    // Takes the bytes that have come in order, `most` at most, and answers how many.
    int read(int channel, char* into, int most);
    bool canRead(int channel) const;
    qsizetype unsent(int channel) const;  // not acknowledged yet, without those that wait to fill a block
    qsizetype unread(int channel) const;
    int window(int channel) const { return channels_[channel].SlidWindowSize + 10; }  // in packets
    bool isDrained() const;  // the other end has all that was written

    bool hasWork() const;
    void cycle();
    void sendPendingAcks();  // ahead of the cycle
    // Answers false when the message ends the session: MSG_CLOSE, or one that no sound peer sends.
    bool take(const Message& message);

private:
    // Packets are counted without end; the wire carries the lowest 16 bits.
    using Number = std::int64_t;
    using Packets = std::map<Number, QByteArray>;

    struct Channel {
        QByteArray staging;
        std::deque<QByteArray> LL_Write;
        Packets LL_ToSend;
        Packets LL_Sent;
        Number nextWrite = 0;
        qsizetype unsentBytes = 0;
        int SlidWindowSize = 0;

        Packets LL_Recv;
        Number nextRead = 0;
        qsizetype receivedBytes = 0;
        QByteArray reading;
        qsizetype readPosition = 0;
        std::vector<std::uint16_t> pendingAcks;

        void P2P_Write_Block();  // of what is staged
        void admit();
        void sendAgain() { LL_ToSend.insert(LL_Sent.extract(LL_Sent.begin())); }
        void acknowledge(std::uint16_t index);
    };

    void sendRun(int number);
    void sendAcks(int number);
    void takeData(int number, std::uint16_t index, QByteArrayView payload);
    bool takeAcks(int number, int numberOfIndex, QByteArrayView indexes);

    std::function<void(const Message&)> send_;
    std::array<Channel, channelCount> channels_;
};

}  // namespace p2p
