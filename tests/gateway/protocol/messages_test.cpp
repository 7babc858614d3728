#include "gateway/protocol/messages.h"

#include <gtest/gtest.h>

namespace {

std::string hex(const bytes& data)
{
    std::string text;
    for (const std::uint8_t each : data) {
        constexpr char digits[] = "0123456789ABCDEF";
        text += digits[each >> 4];
        text += digits[each & 15];
    }
    return text;
}

// Frames put together by hand, byte for byte.
TEST(Messages, FramesOfRecord)
{
    message heartbeat(heartbeatrequest);
    heartbeat.seq = 0x01020304;
    heartbeat.mark = "L";
    bytes frame;
    ASSERT_EQ(ParserPacket(heartbeat, frame), 0);
    EXPECT_EQ(hex(frame),
              "DCC4C76D0A00001B00000000"
              "008100020001"
              "0082000401020304"
              "0083000400010000"
              "008500014C");
}

}  // namespace
