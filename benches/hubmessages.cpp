#include "benches/report.h"
#include "gateway/protocol/messages.h"

// End-point messages built and read on one core, beside the million a second that a hub's busiest home needs.
int main()
{
    constexpr int messages = 100000;
    bytes frame;
    std::size_t check = 0;
    const auto time = bench::medianTime(21, [&] {
        for (int i = 0; i < messages; ++i) {
            message notice(endpointnewnotify);
            notice.seq = std::uint32_t(i);
            notice.gateway_id = "A0B1C2D30001";
            notice.eui = "00124B0000000001";
            notice.signal = 60;
            notice.battery = 80;
            ParserPacket(notice, frame);
            packet_header header;
            ParserPacketHeader(frame, header);
            check += ParserMessage(byte_view(frame).subspan(packet_header_size))->eui.size();
        }
    });
    if (check == 0)
        return 1;
    bench::report("end-point messages built and read", {messages / time.number / 1000, "M/s"}, "wanted",
                  {1, "M/s"}, bench::Limit{.least = 1});
}
