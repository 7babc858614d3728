#include "camera/p2p/transfer.h"

#include <QtEndian>

#include <gtest/gtest.h>

#include <numeric>
#include <random>

namespace {

using namespace p2p;
using Indexes = std::vector<int>;

Indexes range(int first, int count)
{
    Indexes indexes(count);
    std::iota(indexes.begin(), indexes.end(), first);
    return indexes;
}

// One end, with the test at the other. Everything happens on channel 2.
class CameraTransfer : public testing::Test {
protected:
    bool take(const QByteArray& hex) { return transfer.take(readMessage(QByteArray::fromHex(hex)).value()); }

    static QByteArray word(int value) { return QByteArray::number(value, 16).rightJustified(4, '0'); }

    void receive(int index, const QByteArray& payload)
    {
        EXPECT_TRUE(take("f1d0" + word(4 + int(payload.size())) + "d102" + word(index) + payload.toHex()));
    }

    void acknowledge(const Indexes& indexes)
    {
        auto hex = "f1d1" + word(4 + 2 * int(indexes.size())) + "d102" + word(int(indexes.size()));
        for (const int index : indexes)
            hex += word(index);
        EXPECT_TRUE(take(hex));
    }

    void writeBlocks(int count) { transfer.write(2, QByteArray(count * Transfer::blockSize, 'x')); }

    // The indexes that a cycle sends, as data or as acknowledgements.
    Indexes cycle(MessageType type = MSG_DRW)
    {
        transfer.cycle();
        Indexes indexes;
        for (const auto& message : std::exchange(sent, {}))
            for (int at = type == MSG_DRW ? 2 : 4;
                 message.type == type && at < (type == MSG_DRW ? 4 : message.rest.size()); at += 2)
                indexes.push_back(qFromBigEndian<quint16>(message.rest.data() + at));
        return indexes;
    }

    QByteArray read()
    {
        QByteArray bytes(1 << 20, '\0');
        return bytes.left(transfer.read(2, bytes.data(), int(bytes.size())));
    }

    std::vector<Message> sent;
    Transfer transfer{[this](const Message& message) { sent.push_back(message); }};
};

TEST_F(CameraTransfer, SendsDataAndAcknowledgementsAsWorkedOutByHand)
{
    transfer.write(2, "ab");
    transfer.write(2, "c");
    take("f1d0 0005 d1 02 0102 78");
    take("f1d0 0005 d1 02 0000 79");
    transfer.cycle();
    ASSERT_EQ(sent.size(), 2u);
    EXPECT_EQ(writeMessage(sent[0]), QByteArray::fromHex("f1d0 0007 d1 02 0000 616263"));
    EXPECT_EQ(writeMessage(sent[1]), QByteArray::fromHex("f1d1 0008 d1 02 0002 0102 0000"));
    EXPECT_EQ(read(), "y");
    EXPECT_FALSE(transfer.hasWork() || transfer.isDrained());
    take("f1d1 0006 d1 02 0001 0000");
    EXPECT_TRUE(transfer.isDrained());
}

TEST_F(CameraTransfer, CutsWhatIsWrittenIntoBlocks)
{
    transfer.write(2, QByteArray(2500, 'x'));
    EXPECT_EQ(transfer.unsent(2), 2048);
    transfer.cycle();
    EXPECT_EQ(transfer.unsent(2), 2500);
    ASSERT_EQ(sent.size(), 3u);
    EXPECT_EQ(sent[2].rest.size(), 4 + 452);
}

TEST_F(CameraTransfer, KeepsToItsWindow)
{
    writeBlocks(300);
    EXPECT_EQ(cycle(), range(0, 11));
    for (int index = 11; index < 256; ++index)
        ASSERT_EQ(cycle(), Indexes{index});
    EXPECT_EQ(cycle(), Indexes());

    acknowledge(range(0, 7));
    EXPECT_EQ(transfer.window(2), 10);
    for (const int window :
         {11, 12, 13, 14, 15, 17, 19, 21, 24, 27, 31, 36, 42, 49, 57, 67, 79, 93, 110, 110}) {
        acknowledge(Indexes(transfer.window(2) * 7 / 10 + 1, 0));
        EXPECT_EQ(transfer.window(2), window);
    }

    // A packet to send again, and a gap far ahead of it.
    take("f1e0 0000");
    acknowledge({7});
    EXPECT_EQ(cycle(), Indexes{8});
    acknowledge(range(9, 75));
    acknowledge(range(84, 75));
    EXPECT_EQ(cycle(), Indexes{8});
    EXPECT_EQ(transfer.window(2), 90);
}

TEST_F(CameraTransfer, SendsAgainWhatWasPassedOverOrIsOld)
{
    writeBlocks(10);
    cycle();
    acknowledge({0, 1, 2, 3, 4, 7});
    EXPECT_EQ(cycle(), Indexes({5, 6}));
    acknowledge({6, 5});
    acknowledge({});
    EXPECT_EQ(cycle(), Indexes());
    writeBlocks(1);
    cycle();
    take("f1e0 0000");
    EXPECT_EQ(sent.at(0).type, MSG_ALIVE_ACK);
    EXPECT_EQ(cycle(), Indexes({8, 9}));
}

TEST_F(CameraTransfer, DeliversInOrderAndOnce)
{
    receive(1, "b");
    receive(1, "b");
    EXPECT_EQ(read(), "");
    receive(0, QByteArray(1432, 'a'));  // the largest datagram
    EXPECT_EQ(transfer.unread(2), 1433);
    EXPECT_EQ(read(), QByteArray(1432, 'a') + 'b');
    receive(0, "again");
    receive(30000, "too far ahead");
    EXPECT_EQ(transfer.unread(2), 0);
    EXPECT_EQ(cycle(MSG_DRW_ACK), Indexes({1, 1, 0, 0}));

    for (int index = 2; index < 2 + 79; ++index) {
        EXPECT_TRUE(sent.empty());
        receive(index, "x");
    }
    EXPECT_EQ(sent.size(), 1u) << "a full list doesn't wait for the cycle";
}

TEST_F(CameraTransfer, FallsSilentWhileNobodyReads)
{
    for (int index = 1; index < 140; ++index)
        receive(index, QByteArray(1024, 'x'));
    EXPECT_EQ(cycle(MSG_DRW_ACK), range(1, 129));
    receive(0, "x");  // the one that the reader waits for is always taken
    EXPECT_EQ(read().size(), 129 * 1024 + 1);
    receive(131, "x");
    EXPECT_EQ(cycle(MSG_DRW_ACK), Indexes({0, 131}));
}

TEST_F(CameraTransfer, EndsOnlyForWhatNoSoundPeerSends)
{
    writeBlocks(2);
    cycle();
    const std::pair<const char*, bool> cases[] = {
        {"f1d0 0005 d0 02 0000 78", true},  {"f1d0 0004 d1 02 0000", true},
        {"f1d0 0002 d1 09", true},          {"f1d1 0006 00 02 0001 0000", true},
        {"f1d1 0005 d1 02 0051 00", true},  {"f1e1 0000", true},
        {"f1d0 0005 d1 08 0000 78", false}, {"f1d1 0004 d1 ff 0000", false},
        {"f1d1 0004 d1 02 0052", false},    {"f1f0 0000", false},
    };
    for (const auto& [hex, goesOn] : cases)
        EXPECT_EQ(take(hex), goesOn) << hex;
    EXPECT_FALSE(transfer.hasWork());
    EXPECT_EQ(transfer.unread(2), 0);
    EXPECT_EQ(transfer.unsent(2), 2048);
    EXPECT_EQ(transfer.window(2), 10) << "a count without its indexes";
}

TEST_F(CameraTransfer, StaysSmallUnderRandomPackets)
{
    std::mt19937 random;
    writeBlocks(500);
    for (int round = 0; round < 50000; ++round) {
        QByteArray body(random() % (round % 2 ? 1437 : 12), '\0');
        std::ranges::generate(body, std::ref(random));
        body.replace(0, 2, "\xD1\x02");
        if (body.size() > 2 && round % 3 == 0)
            body[2] = 0;
        transfer.take({.type = round % 5 < 3 ? MSG_DRW : MSG_DRW_ACK, .rest = body});
        if (round % 100 == 0)
            cycle();
        ASSERT_LE(transfer.unread(2), 131072 + 2 * 1432);
    }
}

TEST_F(CameraTransfer, EndsARunWhereTheIndexWraps)
{
    for (int index = 0; index < 65534; ++index) {
        transfer.write(2, "x");
        acknowledge(cycle());
    }
    writeBlocks(4);
    EXPECT_EQ(cycle(), Indexes({65534, 65535}));
    EXPECT_EQ(cycle(), Indexes({0, 1}));
    acknowledge({0});
    EXPECT_EQ(cycle(), Indexes({65534, 65535}));
}

// All of it is written at once: far more blocks than indexes can tell apart.
TEST(CameraTransfers, CarryAStreamPastTheWrapOverABadLine)
{
    std::mt19937 random;
    std::multimap<int, std::pair<Transfer*, Message>> line;  // by the cycle of arrival
    int now = 0;
    const auto towards = [&](std::optional<Transfer>& end) {
        return [&](const Message& message) {
            const auto luck = random() % 100;
            for (int copies = luck < 3 ? 0 : luck < 6 ? 2 : 1; copies > 0; --copies)
                line.emplace(now + (random() % 30 == 0 ? 3 : 1), std::pair(&*end, message));
        };
    };
    std::optional<Transfer> camera, phone;
    camera.emplace(towards(phone));
    phone.emplace(towards(camera));

    constexpr int blocks = 67000;
    const auto block = [](int number) {
        return QByteArray::number(number).leftJustified(Transfer::blockSize);
    };
    for (int number = 0; number < blocks; ++number)
        camera->write(7, block(number));
    int arrived = 0;
    for (QByteArray got(Transfer::blockSize, '\0'); !camera->isDrained() && now < 200000; ++now) {
        for (; !line.empty() && line.begin()->first <= now; line.erase(line.begin()))
            ASSERT_TRUE(line.begin()->second.first->take(line.begin()->second.second));
        while (phone->read(7, got.data(), int(got.size())) > 0)
            ASSERT_EQ(got, block(arrived++));
        if (now % 100 == 0)
            towards(camera)({MSG_ALIVE});
        camera->cycle();
        phone->cycle();
    }
    EXPECT_EQ(arrived, blocks);
    EXPECT_TRUE(camera->isDrained());
}

}  // namespace
