#include "camera/channel/cgi.h"

#include "replies.h"

#include <gtest/gtest.h>

using namespace camera;
using replies::lines;

namespace {

// Reads a reply that needs each of its lines.
template <class Record>
Record whole(bool (*parse)(const QByteArray&, Record&), const QByteArray& body)
{
    for (const auto& line : body.trimmed().split('\n')) {
        Record record;
        EXPECT_FALSE(parse(QByteArray(body).replace(line, ""), record)) << line.constData();
    }
    Record record;
    EXPECT_TRUE(parse(body, record)) << body.constData();
    return record;
}

template <class... Values>
std::string text(const Values&... values)
{
    return QStringList{QVariant(values).toString()...}.join(' ').toStdString();
}

TEST(CameraReplies, EachKeyFillsItsFieldAndIsNeeded)
{
    const auto n = whole(CCgiPacket::ParseNetwork,
                         lines("", R"(port=81 ip="" mask="m" gateway="g" dns1="1" dns2="2" dhcpen=3)"));
    EXPECT_EQ(text(n.ip, n.mask, n.gateway, n.dns1, n.dns2, n.dhcpen, n.port), " m g 1 2 3 81");
    const auto a = whole(CCgiPacket::ParseAlarm, replies::alarm);
    EXPECT_EQ(
        text(a.motion_armed, a.motion_sensitivity, a.input_armed, a.ioin_level, a.iolinkage, a.ioout_level,
             a.presetsit, a.mail, a.snapshot, a.record, a.upload_interval, a.schedule_enable, a.schedule[4]),
        "1 2 3 4 5 6 7 8 9 10 11 12 104");
    const auto w = whole(CCgiPacket::ParseWifi, replies::wifi);
    EXPECT_EQ(text(w.enable, w.ssid, w.mode, w.authtype, w.encrypt, w.keyformat, w.defkey, w.key1, w.key2,
                   w.key3, w.key4, w.key1_bits, w.key2_bits, w.key3_bits, w.key4_bits, w.wpa_psk),
              "1 家 2 3 4 5 6 a b c d 7 8 9 10 Sesame");
    const auto u = whole(CCgiPacket::ParseUsers,
                         lines("user", R"(1_name="a" 1_pwd="b" 2_name="c" 2_pwd="d" 3_name="e" 3_pwd="f")"));
    EXPECT_EQ(text(u.user1, u.pwd1, u.user2, u.pwd2, u.user3, u.pwd3), "a b c d e f");
    const auto d =
        whole(CCgiPacket::ParseDdns, lines("ddns_", R"(service=1 user="u" pwd="p" host="h" )"
                                                    R"(proxy_svr="s" mode=2 proxy_port=3 status=4)"));
    EXPECT_EQ(text(d.service, d.user, d.pwd, d.host, d.proxy_svr, d.mode, d.proxy_port, d.status),
              "1 u p h s 2 3 4");
    const auto f =
        whole(CCgiPacket::ParseFtp,
              lines("ftp_", R"(svr="s" user="u" pwd="p" dir="d" port=1 mode=2 upload_interval=3)"));
    EXPECT_EQ(text(f.svr, f.user, f.pwd, f.dir, f.port, f.mode, f.upload_interval), "s u p d 1 2 3");
    const auto m =
        whole(CCgiPacket::ParseMail,
              lines("mail", R"(_svr="s" _user="u" _pwd="p" _sender="x" _receiver1="a" _receiver2="b" )"
                            R"(_receiver3="c" _receiver4="d" _port=1 ssl=2)"));
    EXPECT_EQ(text(m.svr, m.user, m.pwd, m.sender, m.receiver1, m.receiver4, m.port, m.ssl),
              "s u p x a d 1 2");
    const auto r = whole(CCgiPacket::ParseRecordSchedule,
                         lines("record_", "cover_enable=1 timer=2 size=3 time_enable=4 sd_status=5") +
                             replies::schedule("record_") + lines("sd", "total=6 free=7"));
    EXPECT_EQ(text(r.record_cover_enable, r.record_timer, r.record_size, r.record_time_enable, r.schedule[20],
                   r.record_sd_status, r.sdtotal, r.sdfree),
              "1 2 3 4 120 5 6 7");
    const auto p =
        whole(CCgiPacket::ParsePtz,
              lines("", "led_mode=1 ptz_center_onstart=2 ptruntimes=3 ptz_disppreset=9 preset_onstart=10") +
                  lines("ptz_patrol_", "rate=4 up_rate=5 down_rate=6 left_rate=7 right_rate=8"));
    EXPECT_EQ(text(p.led_mode, p.ptz_center_onstart, p.ptruntimes, p.ptz_patrol_rate, p.ptz_patrol_up_rate,
                   p.ptz_patrol_down_rate, p.ptz_patrol_left_rate, p.ptz_patrol_right_rate, p.ptz_disppreset,
                   p.preset_onstart),
              "1 2 3 4 5 6 7 8 9 10");
}

TEST(CameraReplies, AStatusTakesEitherPairOfTheCardAndKeysInsideLongerOnes)
{
    StatusParams s;
    ASSERT_TRUE(CCgiPacket::ParseStatus(replies::status(), s));
    EXPECT_EQ(text(s.sys_ver, s.app_version, s.oem_id, s.mac, s.wifimac, s.sdstatus, s.sdlevel),
              "1.2.3 non non W W 5 6");
    ASSERT_TRUE(
        CCgiPacket::ParseStatus(replies::status() + lines("", R"(oem_id="o" sdstatus=7 sdlevel=8)"), s));
    EXPECT_EQ(text(s.app_version, s.oem_id, s.sdstatus, s.sdlevel), "non o 7 8");
    EXPECT_FALSE(CCgiPacket::ParseStatus(replies::status().replace("sdfree", "sdlevel"), s));
    EXPECT_FALSE(CCgiPacket::ParseStatus(replies::status().replace("alias", "name"), s));
}

TEST(CameraReplies, ValuesAreReadWithinTheirBounds)
{
    const std::pair<QByteArray, std::string> cases[]{
        {"now= -12x;tz=+3;ntp_svr=\"a;b\"", "-12 3 a;b"},
        {"now=;tz=4294967295;ntp_svr=\"open", "0 -1 "},
        {"tz=1;ntp_svr=\"" + QByteArray(128, 'x') + '"', "0 1 " + std::string(63, 'x')},
        {"tz=1;ntp_svr=\"" + QByteArray(129, 'x') + '"', "0 1 "},
        {QByteArray("tz=1;\0now=2;", 12), "0 1 "},
        {"tz=", "0 0 "},
    };
    for (const auto& [body, expected] : cases) {
        DateTimeParams time;
        EXPECT_TRUE(CCgiPacket::ParseDateTime(body, time));
        EXPECT_EQ(text(time.now, time.tz, time.ntp_svr), expected);
    }
}

TEST(CameraReplies, ListsAreBounded)
{
    for (const auto& [body, count] : {std::pair("ap_number=60;", 50u), {"ap_number=-1;", 0}, {"", 0}}) {
        std::vector<AccessPoint> found;
        EXPECT_EQ(CCgiPacket::ParseWifiScan(body, found), count > 0);
        EXPECT_EQ(found.size(), count);
    }
    const std::pair<const char*, std::string> pages[]{
        {"record_num0=3 PageSize=10 RecordCount=23 PageIndex=2 PageCount=3", "3 23 10 2 3"},
        {"record_num0=3 PageSize=2 RecordCount=23", "2 23 2 0 0"},
        {"record_num0=3 RecordCount=23", "3 3 3 0 0"},
        {"record_num0=3 PageSize=-1", "3 0 -1 0 0"},
        {"record_num0=999999 PageSize=999999", "500 0 500 0 0"},
    };
    for (const auto& [body, expected] : pages) {
        CardFileList page;
        EXPECT_TRUE(CCgiPacket::ParseRecordFileList(lines("", body), page));
        EXPECT_EQ(
            text(int(page.files.size()), page.recordCount, page.pageSize, page.pageIndex, page.pageCount),
            expected);
    }
    CardFileList none;
    EXPECT_FALSE(CCgiPacket::ParseRecordFileList("record_num0=0;", none));
}

}  // namespace
