#include "camera/p2p/p2p.h"
#include "platform/http.h"
#include "platform/json.h"
#include "platform/settings.h"
#include "support/home.h"
#include "support/loop.h"

#include <QtEndian>

#include <gmock/gmock.h>

namespace {

using namespace p2p;
using testing::HasSubstr;

constexpr auto doorCamera = "HOMECAM-000101-DOORS";
constexpr int patience = 10000;

// A phone that speaks to the simulated cameras over the bare link.
class SimulatedCameras : public testing::Test {
protected:
    struct Reply {
        int code;
        QByteArray body;
    };
    struct Frame {
        int type;
        qint64 time;
        QByteArray body;
    };

    SimulatedCameras() { prepare(); }
    ~SimulatedCameras() override { P2P_ForceClose(handle); }

    int connect(const char* did = doorCamera, int flags = LanSearch)
    {
        P2P_ForceClose(handle);
        return handle = P2P_ConnectByDID(did, flags, 0);
    }

    st_P2P_SessionInfo session()
    {
        st_P2P_SessionInfo info;
        EXPECT_EQ(P2P_Check(handle, &info), Success);
        return info;
    }

    QByteArray read(int channel, int length)
    {
        QByteArray bytes(length, '\0');
        EXPECT_EQ(P2P_Read(handle, channel, bytes.data(), &length, patience), Success);
        return bytes;
    }

    void write(int channel, const QByteArray& bytes)
    {
        P2P_Send(handle, channel, bytes.data(), int(bytes.size()));
    }

    Reply nextReply(int channel = 0)
    {
        const auto head = read(channel, 8);
        EXPECT_EQ(head.left(2), "\x01\x0A");
        return {qFromLittleEndian<quint16>(head.data() + 2),
                read(channel, qFromLittleEndian<quint16>(head.data() + 4))};
    }

    Reply ask(const QByteArray& request, const QByteArray& password = "888888")
    {
        const QByteArray text =
            "GET /" + request + "loginuse=admin&loginpas=" + password + "&user=admin&pwd=" + password + '&';
        auto head = QByteArray::fromHex("010a000000000000");
        qToLittleEndian(quint16(text.size()), head.data() + 4);
        write(0, head + text);
        return nextReply();
    }

    std::string textOf(const QByteArray& request) { return ask(request).body.toStdString(); }

    Frame nextFrame(int channel)
    {
        const auto head = read(channel, 32);
        return {head[4],
                qFromLittleEndian<quint32>(head.data() + 8) * 1000LL +
                    qFromLittleEndian<quint16>(head.data() + 6),
                read(channel, qFromLittleEndian<qint32>(head.data() + 16))};
    }

    QImage snapshot() { return QImage::fromData(ask("snapshot.cgi?").body); }
    QJsonObject camera(const QJsonObject& change = {}) { return home.call("camera", change).toObject(); }

    SimulatedHome home;
    int handle = -1;
};

// The pictures that FFmpeg's tool makes of a stream.
QList<QImage> decode(const QByteArray& stream, QSize size)
{
    QProcess tool;
    tool.start("ffmpeg", {"-v", "error", "-f", "h264", "-i", "-", "-f", "rawvideo", "-pix_fmt", "rgba", "-"});
    tool.write(stream);
    tool.closeWriteChannel();
    tool.waitForFinished();
    EXPECT_EQ(tool.readAllStandardError(), "");
    QList<QImage> pictures;
    QImage picture(size, QImage::Format_RGBA8888);
    while (tool.read(reinterpret_cast<char*>(picture.bits()), picture.sizeInBytes()) == picture.sizeInBytes())
        pictures << picture.copy();
    return pictures;
}

// Whether the blue window is to be seen at a place, given in parts of the picture.
bool isWindow(const QImage& picture, double x, double y)
{
    const auto color = picture.pixelColor(int(x * picture.width()), int(y * picture.height()));
    return color.blue() > 220 && color.red() < 150;
}

TEST_F(SimulatedCameras, AreReachedAtHomeThroughAHoleAndThroughTheRelay)
{
    const auto works = [this] { return ask("check_user.cgi?").body == "result=0;\r\n"; };
    ASSERT_GE(connect(), 0);
    EXPECT_EQ(session().RemoteAddr.hostText(), "10.77.0.12");
    EXPECT_TRUE(works());

    home.call("goAway", {{"away", true}});
    EXPECT_EQ(connect(doorCamera, LanSearch | NoDirectPhase | NoRelay), TimeOut);
    ASSERT_GE(connect(doorCamera, NoRelay), 0);
    EXPECT_EQ(session().ConnectionMode, 0);
    EXPECT_EQ(session().MyWanAddr.hostText(), "10.77.0.1");
    EXPECT_TRUE(works());

    home.call("forceRelay");
    ASSERT_GE(connect(doorCamera, 1 << 1), 0);
    EXPECT_EQ(session().ConnectionMode, 1);
    EXPECT_EQ(session().RemoteAddr.hostText(), "10.77.0.6");
    EXPECT_TRUE(works());
}

TEST_F(SimulatedCameras, TheServersKnowWhoIsThere)
{
    home.call("setOnline", {{"hub", "车库相机"}, {"online", false}});
    EXPECT_EQ(connect("HOMECAM-000101-WRONG", OnlineDetectOnly), InvalidId);
    EXPECT_EQ(connect("OTHER-000101-DOORS", OnlineDetectOnly), InvalidPrefix);
    EXPECT_EQ(connect("HOMECAM-000102-GARAG", OnlineDetectOnly), NotOnline);
    EXPECT_EQ(P2P_ConnectByDID(doorCamera, OnlineDetectOnly, 0), Success);
    EXPECT_EQ(home.call("value", {{"device", "车库摄像头"}, {"point", 1}})["sign"],
              "HOMECAM-000102-GARAG/admin/garage66");

    const auto added = home.call("unbox", {{"kind", "wiredCamera"}})["id"];
    const auto did = camera({{"hub", added}})["did"].toString();
    EXPECT_EQ(
        home.call("value", {{"device", "有线摄像头"}, {"endPoint", "有线摄像头"}, {"point", 1}})["sign"],
        did + "/admin/888888");
    EXPECT_GE(connect(qPrintable(did)), 0);
}

TEST_F(SimulatedCameras, CheckTheLoginAndRememberSettings)
{
    ASSERT_GE(connect(), 0);
    EXPECT_EQ(ask("check_user.cgi?", "wrong").code, 0x60A0);
    EXPECT_EQ(ask("set_alarm.cgi?motion_armed=1&", "wrong").body, "result=-1;\r\n");
    EXPECT_THAT(textOf("get_params.cgi?"), HasSubstr(" alarm_motion_armed=0;"));

    const std::pair<const char*, const char*> changes[] = {
        {"set_alarm.cgi?motion_armed=1&preset=3&schedule_sat_2=-1&", " alarm_schedule_sat_2=-1;"},
        {"set_wifi.cgi?enable=1&ssid=楼下&channel=3&wpa_psk=a=b&", " wifi_wpa_psk=\"a=b\";"},
        {"set_mail.cgi?user=me&pwd=secret&ssl=1&", " mail_user=\"me\";"},
        {"set_ftp.cgi?interval=7&", " ftp_upload_interval=7;"},
        {"set_datetime.cgi?tz=3600&ntp_svr=time&", " tz=3600;"},
    };
    for (const auto& [request, setting] : changes) {
        EXPECT_THAT(textOf(request), HasSubstr("result=0;")) << request;
        EXPECT_THAT(textOf("get_params.cgi?"), HasSubstr(setting));
    }
    ask("set_recordsch.cgi?record_cover=0&record_timer=5&time_schedule_enable=1&schedule_sun_0=9&");
    EXPECT_THAT(textOf("get_record.cgi?"), HasSubstr(" record_schedule_sun_0=9;"));

    EXPECT_EQ(ask("set_users.cgi?user3=admin&pwd3=new&").code, 0x600E);
    ask("reboot.cgi?");
    ASSERT_TRUE(until([&] { return camera()["restarts"] == 1; }));
    ASSERT_GE(connect(), 0);
    EXPECT_EQ(ask("check_user.cgi?").body, "result=-1;\r\n");
    EXPECT_EQ(ask("restore_factory.cgi?", "new").body, "result=0;\r\n");
    ASSERT_TRUE(until([&] { return camera()["restarts"] == 2; }));
    EXPECT_EQ(home.call("value", {{"device", "门口摄像头"}, {"point", 1}})["sign"],
              "HOMECAM-000101-DOORS/admin/888888");
}

TEST_F(SimulatedCameras, PanTiltAndMirror)
{
    ASSERT_GE(connect(), 0);
    EXPECT_TRUE(isWindow(snapshot(), 0.78, 0.3));
    ask("camera_control.cgi?param=5&value=3&");
    EXPECT_TRUE(isWindow(snapshot(), 0.22, 0.7));
    ask("camera_control.cgi?param=5&value=0&");

    ask("decoder_control.cgi?command=32&onestep=0&");
    for (const auto* command : {"6", "6", "0", "0", "0", "0"})
        ask(QByteArray("decoder_control.cgi?onestep=1&command=") + command + '&');
    EXPECT_TRUE(isWindow(snapshot(), 0.53, 0.6));
    ask("decoder_control.cgi?command=33&onestep=0&");
    EXPECT_EQ(camera()["pan"], 0);
    ask("decoder_control.cgi?command=28&onestep=0&");
    EXPECT_TRUE(until([&] { return camera()["pan"].toDouble() > 0; }));
}

TEST_F(SimulatedCameras, SendAPictureThatFFmpegDecodesAlsoOnABadLine)
{
    ASSERT_GE(connect(), 0);
    home.call("cameraLine", {{"delay", 10}, {"loss", 10}, {"doubling", 10}, {"reordering", 10}});
    ask("livestream.cgi?streamid=10&substream=1&");
    QByteArray stream;
    for (int i = 0; i < 10; ++i) {
        const auto frame = nextFrame(1);
        EXPECT_EQ(frame.type, i == 0 ? 0 : 1);
        stream += frame.body;
    }
    const auto pictures = decode(stream, {1280, 720});
    ASSERT_EQ(pictures.size(), 10);
    EXPECT_TRUE(isWindow(pictures.last(), 0.78, 0.3));
    EXPECT_NE(pictures.first(), pictures.last());

    home.call("cameraLine");
    camera({{"jpeg", true}});
    ASSERT_GE(connect(), 0);
    ask("livestream.cgi?streamid=10&substream=5&");
    const auto frame = nextFrame(1);
    EXPECT_EQ(frame.type, 3);
    EXPECT_EQ(QImage::fromData(frame.body).size(), QSize(320, 180));
}

TEST_F(SimulatedCameras, ListPlayAndFormatTheirCard)
{
    const auto files = camera({{"files", 12}, {"seconds", 2}})["files"].toArray();
    ASSERT_GE(connect(), 0);
    const auto name = files[11].toString().toStdString();
    EXPECT_THAT(textOf("get_record_file.cgi?PageIndex=1&PageSize=10&"),
                AllOf(HasSubstr("record_num0=2;"), HasSubstr("RecordCount=12;"),
                      HasSubstr("record_name0[1]=\"" + name)));

    EXPECT_EQ(textOf("livestream.cgi?streamid=4&filename=none&offset=0&"), "result=-1;\r\n");
    ask("livestream.cgi?streamid=4&filename=" + QByteArray::fromStdString(name) + "&offset=0&");
    auto first = nextFrame(4);
    EXPECT_EQ(QDateTime::fromMSecsSinceEpoch(first.time).toString("yyyyMMddHHmmss").toStdString(),
              name.substr(0, 14));
    for (int i = 1; i < 30; ++i) {
        const auto frame = nextFrame(4);
        EXPECT_EQ(frame.time - first.time, 1000 * i / 15);
        first.body += frame.body;
    }
    EXPECT_EQ(decode(first.body, {640, 360}).size(), 30);
    EXPECT_EQ(camera()["streams"], QJsonValue(QJsonArray()));

    EXPECT_EQ(ask("set_formatsd.cgi?").code, 0x6028);
    EXPECT_THAT(textOf("get_record_file.cgi?PageIndex=0&PageSize=10&"), HasSubstr("record_num0=0;"));
    EXPECT_TRUE(until([&] {
        return home.call("value", {{"device", "门口摄像头"}, {"point", 7}})["tf_status"] == "0/15360";
    }));
}

TEST_F(SimulatedCameras, HearTheirOwnToneAndRaiseAlarms)
{
    ASSERT_GE(connect(), 0);
    ask("audiostream.cgi?streamid=1&");
    const auto sound = nextFrame(2);
    write(3, QByteArray::fromHex("00000000 0801 0000 00000000 00000000 00020000").leftJustified(32, '\0') +
                 sound.body);
    ASSERT_TRUE(until([&] { return camera()["talk"][u"blocks"] == 1; }));
    EXPECT_NEAR(camera()["talk"][u"pitch"].toInt(), 500, 10);
    EXPECT_NEAR(camera()["talk"][u"level"].toInt(), 3000, 400);

    home.call("cameraAlarm", {{"value", 7}});
    home.call("cameraAlarm", {{"sensor", "门磁"}});
    EXPECT_EQ(nextReply(5).body.toHex(), "07000000");
    EXPECT_EQ(nextReply(5).body.mid(20), QByteArray("门磁").leftJustified(76, '\0'));
}

TEST_F(SimulatedCameras, TakeTheFirmwareThatTheServiceOffers)
{
    std::optional<QJsonValue> offer;
    platform::HttpRequest request;
    request.url = platform::settingText("camera.firmware") + "/firmware/2.4.9/cn";
    platform::trustCertificates(platform::trustedCertificates());
    platform::send(request,
                   [&](const platform::HttpReply& reply) { offer = platform::parseJson(reply.body); });
    ASSERT_TRUE(until([&] { return offer.has_value(); }));
    EXPECT_EQ(home.call("cameraFirmware"), QJsonArray{"2.4.9"});

    ASSERT_GE(connect(), 0);
    EXPECT_EQ(textOf("auto_download_file.cgi?server=other&file=other&type=0&"), "result=-1;\r\n");
    EXPECT_THAT(textOf("get_status.cgi?"), HasSubstr("sys_ver=\"2.4.9\""));
    const auto& offered = *offer;
    ask(("auto_download_file.cgi?server=" + offered["download_server"].toString() +
         "&file=" + offered["download_file"].toString() + "&type=0&")
            .toUtf8());
    ASSERT_TRUE(until([&] { return camera()["restarts"] == 1; }));
    EXPECT_EQ(camera()["settings"][u"sys_ver"], "2.4.10");
}

}  // namespace
