// The channel against a camera that says what the test tells it to.
#include "camera/channel/firmware.h"
#include "camera/channel/threads.h"
#include "camera/film.h"
#include "camera/media/audio.h"
#include "camera/scriptedcamera.h"
#include "page.h"
#include "platform/settings.h"
#include "replies.h"
#include "support/home.h"
#include "support/httpserver.h"
#include "support/loop.h"
#include "support/sound.h"

#include <QBuffer>
#include <QRandomGenerator>

#include <gmock/gmock.h>

using namespace camera;
using namespace testing_support;
using namespace std::chrono_literals;
using replies::lines;

namespace {

using Heard = std::vector<std::string>;
using Cam = ScriptedCamera;
const QString did = Cam::did;
const QByteArray login = "loginuse=admin&loginpas=Se=me&user=admin&pwd=Se=me&";

QByteArray jpeg(int side)
{
    QImage image(side, side, QImage::Format_RGB32);
    image.fill(Qt::red);
    QBuffer bytes;
    image.save(&bytes, "jpeg");
    return bytes.data();
}

class Channel : public testing::Test {
protected:
    void SetUp() override
    {
        p2p::prepare();
        cameras.owner = &owner;
        ASSERT_TRUE(cameras.Start(did, "admin", "Se=me"));
        EXPECT_FALSE(cameras.PTZControl(did, 1) || cameras.StartLiveStream(did, 10, 1, nullptr) ||
                     cameras.StartAudio(did) || cameras.StartTalk(did) || cameras.StopPlayback(did));
        expectOnline();
    }
    void TearDown() override
    {
        cameras.StopAll();
        EXPECT_TRUE(until([] { return threadsApart() == 0; }));
    }

    void expectOnline()
    {
        ASSERT_EQ(news(owner, 3), (Heard{"status 0", "path 1", "status 2"}));
        ASSERT_EQ(camera.takeRequest(),
                  QByteArray::fromHex("010a 0000 4700 0000") + "GET /check_user.cgi?" + login);
        ASSERT_EQ(request(), "snapshot.cgi?");
    }
    static Heard news(Page& page, size_t count)
    {
        until([&] { return page.heard.size() >= count; });
        return std::exchange(page.heard, {});
    }
    std::string request()
    {
        const auto text = camera.takeRequest().mid(8);
        EXPECT_TRUE(text.startsWith("GET /") && text.endsWith(login)) << text.constData();
        return text.mid(5, text.size() - 5 - login.size()).toStdString();
    }
    // All that the camera has replied so far has been told.
    void settle()
    {
        camera.reply(snapshotReply, "x");
        EXPECT_TRUE(until([&] { return std::erase(owner.heard, "snapshot " + did.toStdString()) > 0; }));
    }
    void listenToAll()
    {
        cameras.SetWifiParamsDelegate(did, &page);
        cameras.SetAlarmDelegate(did, &page);
        cameras.SetSDCardSearchDelegate(did, &page);
        cameras.SetStatusDelegate(did, &page);
        cameras.StartLiveStream(did, 10, 3, &page);
        EXPECT_EQ(request(), "livestream.cgi?streamid=10&substream=3&");
    }

    SimulatedHome home;  // for its rendezvous servers
    platform::HandClock clock;
    OwnSound sound;
    Cam camera;
    Page owner, page;
    CP2PChannelManagement cameras;
};

TEST_F(Channel, SendsEveryRequestInItsWireForm)
{
    std::string allWeek, week;
    RecordScheduleParams schedule{.record_cover_enable = 1, .record_timer = 2, .record_time_enable = 3};
    int word = 0;
    for (const std::string day : {"sun", "mon", "tue", "wed", "thu", "fri", "sat"}) {
        for (const auto part : {"_0=", "_1=", "_2="}) {
            allWeek += "schedule_" + day + part + "-1&";
            week += "schedule_" + day + part + std::to_string(schedule.schedule[word] = word + 50) + "&";
            ++word;
        }
    }
    const std::tuple<int, SystemParams, std::string> system[]{
        {2, {}, "get_camera_params.cgi?"},
        {4, {}, "get_params.cgi?"},
        {5, {}, "snapshot.cgi?"},
        {8, {}, "reboot.cgi?"},
        {9, {}, "restore_factory.cgi?"},
        {13, {}, "get_status.cgi?"},
        {14, {}, "get_misc.cgi?"},
        {20, {}, "wifi_scan.cgi?"},
        {21, {}, "get_alarmlog.cgi?"},
        {22, {}, "get_record.cgi?"},
        {10, UserParams{"a", "b", "c", "d", "e", "f"},
         "set_users.cgi?user1=a&user2=c&user3=e&pwd1=b&pwd2=d&pwd3=f&"},
        {11, WifiSettings{1, "我 家", 2, 3, 4, 5, 6, 7, "a", "b", "c", "d", 8, 9, 10, 11, "p%1"},
         "set_wifi.cgi?enable=1&ssid=我 "
         "家&encrypt=5&defkey=7&key1=a&key2=b&key3=c&key4=d&authtype=4&keyformat=6&"
         "key1_bits=8&key2_bits=9&key3_bits=10&key4_bits=11&channel=2&mode=3&wpa_psk=p%1&"},
        {12, DateTimeParams{9, -1, 1, "n"}, "set_datetime.cgi?now=9&tz=-1&ntp_enable=1&ntp_svr=n&"},
        {12, DateTimeParams{0, -1, 1, "n"}, "set_datetime.cgi?tz=-1&ntp_enable=1&ntp_svr=n&"},
        {16, MailParams{"s", "u", "p", "x", "a", "b", "c", "d", 25, 1},
         "set_mail.cgi?svr=s&user=u&pwd=p&sender=x&receiver1=a&receiver2=b&receiver3=c&receiver4=d&port=25&"
         "ssl=1&"},
        {17, FtpParams{"s", "u", "p", "d", 21, 1, 5},
         "set_ftp.cgi?svr=s&port=21&user=u&pwd=p&mode=1&dir=d&interval=5&"},
        {18, AlarmParams{0, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11},
         "set_alarm.cgi?motion_armed=0&motion_sensitivity=2&input_armed=3&ioin_level=4&preset=7&iolinkage=5&"
         "ioout_level=6&mail=8&record=10&upload_interval=11&schedule_enable=1&" +
             allWeek},
        {28, schedule, "set_recordsch.cgi?record_cover=1&record_timer=2&time_schedule_enable=3&" + week},
    };
    for (const auto& [type, params, text] : system) {
        EXPECT_TRUE(cameras.SetSystemParams(did, type, params));
        EXPECT_EQ(request(), text);
    }
    const std::pair<bool, std::string> others[]{
        {cameras.GetCGI(did, 0x6001), "get_status.cgi?"},
        {cameras.GetCGI(did, 0x6003), "get_camera_params.cgi?"},
        {cameras.GetCGI(did, 0x6028), "set_formatsd.cgi?"},
        {cameras.PTZControl(did, 2), "decoder_control.cgi?command=2&onestep=1&"},
        {cameras.PTZControl(did, 1), "decoder_control.cgi?command=1&onestep=0&"},
        {cameras.CameraControl(did, 16, 3), "camera_control.cgi?param=16&value=3&"},
        {cameras.GetRecordFilePage(did, 2, 50), "get_record_file.cgi?PageIndex=2&PageSize=50&"},
        {cameras.AutoDownloadFile(did, "s", "/f", 0),
         "auto_download_file.cgi?server=s&file=/f&type=0&resevered1=&resevered2=&resevered3=&resevered4=&"},
        {cameras.StopLiveStream(did), "livestream.cgi?streamid=16&substream=1&"},
        {cameras.StartPlayback(did, "a.h264", 7), "livestream.cgi?streamid=4&filename=a.h264&offset=7&"},
        {cameras.StopPlayback(did), "livestream.cgi?streamid=17&"},
        {cameras.StartAudio(did) && cameras.StartAudio(did), "audiostream.cgi?streamid=1&"},
        {cameras.StopAudio(did) && cameras.StopAudio(did), "audiostream.cgi?streamid=16&"},
    };
    for (const auto& [queued, text] : others) {
        EXPECT_TRUE(queued);
        EXPECT_EQ(request(), text);
    }
}

TEST_F(Channel, RefusesWhatNoRequestCanCarry)
{
    const bool queued[]{
        cameras.SetWifi(did, {.ssid = "a&reboot=1"}),
        cameras.SetWifi(did, {.wpa_psk = "a\r\nGET /"}),
        cameras.SetWifi(did, {.ssid = QString(43, u'家')}),
        cameras.StartPlayback(did, QString("a") + QChar(0), 0),
        cameras.AutoDownloadFile(did, QString(1000, 's'), QString(1000, 'f'), 0),
        cameras.SetSystemParams(did, setMail, CardPage()),
        cameras.SetSystemParams(did, getCardFiles),
        cameras.SetSystemParams(did, 3),
        cameras.GetCGI(did, 0x6002),
        cameras.PTZControl(did.toLower(), 1),
        cameras.SetAlarmDelegate("other", &page),
    };
    EXPECT_THAT(queued, testing::Each(false));
    EXPECT_TRUE(cameras.SetWifi(did, {.ssid = QString(127, 's')}));
    EXPECT_TRUE(request().starts_with("set_wifi.cgi?enable=0&ssid=sss"));

    // Nor is more queued than a camera that reads nothing leaves room for.
    int count = 0;
    while (count < 2000 && cameras.AutoDownloadFile(did, QString(1800, 's'), "f", 0))
        ++count;
    EXPECT_NEAR(count, 585, 45);
}

TEST_F(Channel, TellsEachReplyToItsListenerAndLogsNoPassword)
{
    testing::internal::CaptureStderr();
    listenToAll();
    const std::tuple<int, QByteArray, Heard> cases[]{
        {0x6001, replies::status(), {"version 1.2.3 non"}},
        {0x6001, "var sys_ver=\"1\";", {}},
        {0x6002, replies::wifi + replies::alarm, {"wifi 1 家", "armed 1"}},
        {0x6002, replies::wifi.mid(20) + replies::alarm, {"armed 1"}},
        {0x6003, lines("", "result=0 resolution=1 vbright=2 mode=3 flip=4"), {"6003 1 2 0 3 4"}},
        {0x6003, lines("", "result=-1 resolution=1"), {}},
        {0x6007,
         lines("record_", R"(num0=2 name0[1]="b" size0[1]=9 name0[0]="a")"),
         {"file a 0 2 false", "file b 9 2 true"}},
        {0x602A,
         "ap_ssid[0] =\"net\";" + lines("ap_",
                                        R"(number=2 mac[0]="m" security[0]=3 dbm0[0]="80" dbm1[0]="7" )"
                                        "mode[0]=1 channel[0]=6"),
         {"found net m 3 80 100 1 6 false", "found   0 0 100 0 0 true"}},
        {0x6011, "var result=0;", {"wifi 0 "}},
        {0x6011, "var result=-1;", {}},
        {0x600E, "var result=0;", {}},
        {0x6011, "", {}},
        {0x7777, replies::status(), {}},
    };
    for (const auto& [code, body, expected] : cases) {
        camera.reply(code, body);
        settle();
        EXPECT_EQ(news(page, 0), expected) << body.constData();
    }
    EXPECT_EQ(request(), "reboot.cgi?");
    EXPECT_EQ(request(), "reboot.cgi?");

    for (const auto body : {"result=-1;\r\n", "result=0;\r\n", "fine"})
        camera.reply(checkUserReply, body);
    EXPECT_EQ(news(owner, 3), (Heard{"status 8", "status 2", "status 2"}));
    EXPECT_EQ(page.heard, Heard());
    const auto log = QByteArray::fromStdString(testing::internal::GetCapturedStderr());
    EXPECT_TRUE(log.contains("livestream.cgi") && log.contains("6002"));
    EXPECT_FALSE(log.contains("Sesame") || log.contains("Se=me"));
}

TEST_F(Channel, AlarmsOfAnyLengthKeepTheirStreamInStep)
{
    const auto numbers = words<quint32>({1, 2, 3, 4, 5});
    for (const auto& body : {words<quint32>({7}), QByteArray(), numbers + "door",
                             numbers + QByteArray(300, 'n'), words<quint32>({8})})
        camera.reply(alarmNotice, body, Cam::alarms);
    EXPECT_EQ(news(owner, 4), (Heard{"alarm 7 0 0 0 ", "alarm 1 2 4 5 door",
                                     "alarm 1 2 4 5 " + std::string(76, 'n'), "alarm 8 0 0 0 "}));
}

TEST_F(Channel, WhatTheCameraSaidBeforeItHungUpIsTold)
{
    // The first packet comes last, so that all of them become readable just before the end.
    constexpr int packets = 8, alarmsEach = 80;
    const auto alarm = words<quint16>({0x0A01, alarmNotice, 4, 0, 7, 0});
    for (int index = packets - 1; index >= 0; --index)
        camera.sendAtOnce(Cam::alarms, index, alarm.repeated(alarmsEach));
    camera.hangUp();
    ASSERT_TRUE(until([&] { return !owner.heard.empty() && owner.heard.back() == "status 4"; }));
    EXPECT_EQ(std::ranges::count(owner.heard, "alarm 7 0 0 0 "), packets * alarmsEach);
}

TEST_F(Channel, AListenerMayGoOrStopEverythingInTheMiddleOfAList)
{
    auto gone = std::make_unique<Page>();
    cameras.SetSDCardSearchDelegate(did, gone.get());
    gone.reset();
    camera.reply(cardFilesReply, "record_num0=3;");
    settle();

    cameras.SetSDCardSearchDelegate(did, &page);
    page.onNews = [&] { cameras.StopAll(); };
    camera.reply(cardFilesReply, "record_num0=3;");
    camera.reply(checkUserReply, "result=0;");
    EXPECT_TRUE(until([] { return threadsApart() == 0; }));
    EXPECT_EQ(page.heard.size(), 1u);
    EXPECT_EQ(owner.heard, Heard());
}

TEST_F(Channel, ConnectsAgainAfterAPauseOrAtOnceWhenAsked)
{
    listenToAll();
    ASSERT_TRUE(cameras.StartAudio(did) && cameras.StartTalk(did));
    camera.hangUp();
    EXPECT_EQ(news(owner, 1), Heard{"status 4"});
    EXPECT_FALSE(sound.isPlaying() || sound.isRecording() || cameras.isAudioOn(did) ||
                 cameras.PTZControl(did, 1));
    EXPECT_TRUE(until([] { return threadsApart() == 0; }));
    clock.move(2800ms);
    EXPECT_EQ(threadsApart(), 0);
    clock.move(200ms);
    expectOnline();
    EXPECT_EQ(news(page, 4), (Heard{"status 4", "status 0", "path 1", "status 2"}));

    // The break is noticed also when every receiver has given up on nonsense.
    for (const auto lane : {Cam::commands, Cam::live, Cam::sound, Cam::card, Cam::alarms})
        camera.send(lane, QByteArray(2048, '\xff'));
    ASSERT_TRUE(until([&] { return camera.unsent(Cam::alarms) == 0; }));
    camera.hangUp();
    EXPECT_EQ(news(owner, 1), Heard{"status 4"});
    EXPECT_FALSE(cameras.Start(did, "other", "other"));
    expectOnline();
}

TEST_F(Channel, LiveVideoBeginsAtAKeyFrameAndOnlyItsNewestPictureWaits)
{
    auto frames = film(20);
    for (size_t i = 0; i < frames.size(); ++i)
        frames[i].timestamp = quint32(1000 * i);
    listenToAll();
    camera.show({soundFrame, 0, "no video"});
    camera.show({keyFrame, 0, ""});
    for (size_t i = 3; i < frames.size(); ++i) {
        camera.show(frames[i]);
        camera.show({jpegFrame, 0, jpeg(8)});
    }
    // The main loop is busy meanwhile.
    while (camera.unsent(Cam::live) > 0)
        std::this_thread::yield();
    ASSERT_TRUE(
        until([&] { return !page.times.empty() && page.times.back() == 19 && page.frames.size() == 15; }));
    EXPECT_EQ(page.heard, Heard{"6040 1"});
    EXPECT_LT(page.times.size(), 15u);
    EXPECT_TRUE(page.image.isNull());
    EXPECT_TRUE(page.picture.isWhole() && picturesByTool(frames).endsWith(page.picture.bytes));
    EXPECT_TRUE(bodiesOf(page.frames) == bodiesOf({frames.begin() + 5, frames.end()}));

    // The next stream finds its own kind.
    cameras.StopLiveStream(did);
    Page next;
    cameras.StartLiveStream(did, 10, 1, &next);
    camera.show({jpegFrame, 30000, "no picture"});
    camera.show(frames[0]);
    camera.show({jpegFrame, 31000, jpeg(16)});
    ASSERT_TRUE(until([&] { return next.image.width() == 16; }));
    EXPECT_EQ(next.heard, Heard{"6040 0"});
    EXPECT_EQ(next.times, std::vector<quint32>{31});
    EXPECT_TRUE(next.frames.empty());
}

TEST_F(Channel, AFrameTooLargeIsReadPastAndTheNextKeyFrameAwaited)
{
    const auto frames = film(7);
    listenToAll();
    camera.show(frames[0]);
    camera.show({otherFrame, 0, QByteArray((1 << 20) + 5, 'x')});
    for (size_t i = 2; i < frames.size(); ++i)
        camera.show(frames[i]);
    ASSERT_TRUE(until([&] { return page.frames.size() == 3; }));
    EXPECT_TRUE(bodiesOf(page.frames) == frames[0].body + frames[5].body + frames[6].body);
}

TEST_F(Channel, APlaybackShowsEveryFrameAtItsPace)
{
    auto frames = film(12);
    frames[8].timestamp = frames[7].timestamp;
    frames[9].timestamp = frames[8].timestamp + 501;
    frames[10].timestamp = frames[9].timestamp + 500;
    Page live;
    cameras.StartLiveStream(did, 10, 1, &live);
    cameras.SetPlaybackDelegate(did, &page);
    ASSERT_TRUE(cameras.StartPlayback(did, "a", 0));
    for (size_t i = 3; i < 11; ++i)
        camera.show(frames[i], Cam::card);
    ASSERT_TRUE(until([&] { return page.times.size() == 1; }));
    for (const auto pause : {41ms, 41ms, 31ms, 31ms, 501ms}) {
        const auto shown = page.times.size();
        clock.move(pause - 1ms);
        settle();
        EXPECT_EQ(page.times.size(), shown);
        clock.move(1ms);
        ASSERT_TRUE(until([&] { return page.times.size() == shown + 1; }));
    }
    EXPECT_EQ(page.times, (std::vector<quint32>{1200, 1240, 1280, 1280, 1781, 2281}));
    EXPECT_EQ(live.times, page.times);
    EXPECT_TRUE(live.frames.empty() && live.heard.empty());

    // The next file is of another kind, and so large that the camera is held back.
    page.times.clear();
    ASSERT_TRUE(cameras.StopPlayback(did) && cameras.StartPlayback(did, "b", 0));
    for (int i = 1; i <= 20; ++i)
        camera.show({jpegFrame, quint32(i), jpeg(i).leftJustified(100000, 0)}, Cam::card);
    ASSERT_TRUE(until([&] { return page.image.width() == 1 && camera.unsent(Cam::card) < 1100000; }));
    for (int i = 2; i <= 20; ++i) {
        EXPECT_TRUE(i > 5 || camera.unsent(Cam::card) > 0);
        clock.move(2ms);
        ASSERT_TRUE(until([&] { return page.image.width() == i; }));
    }
    EXPECT_EQ(page.times, std::vector<quint32>(20, 0));
    EXPECT_TRUE(live.image.isNull());
}

TEST_F(Channel, PlaysItsSoundAndSendsTheTalk)
{
    ASSERT_TRUE(cameras.StartAudio(did));
    EXPECT_EQ(sound.hear(24000), QByteArray(24000, 0));
    const QByteArray loud(2048, '\x71'), soft(1000, '\x19');
    camera.show({soundFrame, 0, loud}, Cam::sound);
    camera.show({soundFrame, 0, soft}, Cam::sound);
    QByteArray heard;
    ASSERT_TRUE(until([&] { return (heard = sound.hear(12000)) != QByteArray(12000, 0); }));
    EXPECT_TRUE(heard == (CAdpcmCodec::Decode(loud) + CAdpcmCodec::Decode(soft)).left(12000));

    ASSERT_TRUE(cameras.StartTalk(did));
    const auto speech = CAdpcmCodec::Decode(QByteArray(256, '\x3C') + QByteArray(256, '\x5D'));
    sound.say(speech);
    const auto head = QByteArray::fromHex("00000000 08010000 00000000 00000000 00010000") + QByteArray(12, 0);
    EXPECT_EQ(camera.take(Cam::talk, 2 * 288),
              head + CAdpcmCodec::Encode(speech.left(1024)) + head + CAdpcmCodec::Encode(speech.mid(1024)));
    EXPECT_TRUE(cameras.StopTalk(did) && cameras.StopAudio(did));
    EXPECT_FALSE(sound.isPlaying() || sound.isRecording());

    sound.unplug();
    EXPECT_FALSE(cameras.StartAudio(did) || cameras.StartTalk(did) || cameras.isAudioOn(did));
    cameras.PTZControl(did, 1);
    request();
    request();
    EXPECT_TRUE(request().starts_with("decoder_control"));  // no sound was asked for
}

TEST_F(Channel, DamagedRepliesAndFramesDoNoHarm)
{
    listenToAll();
    cameras.SetPlaybackDelegate(did, &page);
    cameras.StartPlayback(did, "a", 0);
    cameras.StartAudio(did);
    QRandomGenerator random(1);
    const auto damaged = [&](QByteArray bytes) {
        for (int i = random.bounded(8); i > 0; --i)
            bytes[random.bounded(bytes.size())] = char(random.generate());
        return random.bounded(2) ? bytes : bytes.left(random.bounded(bytes.size()));
    };
    const auto frames = film(10);
    const auto all =
        replies::status() + replies::wifi + replies::alarm + "ap_number=7;record_num0=7;PageSize=5;";
    const int codes[]{0x6001, 0x6002, 0x6003, 0x6006, 0x6007, 0x602A, 0x6040, 0x60A0};
    for (int round = 0; round < 200; ++round) {
        camera.reply(codes[round % 8], damaged(all), round % 3 ? Cam::commands : Cam::alarms);
        for (const auto lane : {Cam::live, Cam::card})
            camera.show({round % 7 ? round % 2 : round - 100, 0, damaged(frames[round % 10].body)}, lane);
        camera.show({soundFrame, 0, damaged(all).left(2048)}, Cam::sound);
    }
    camera.show({keyFrame, 99000, frames[0].body});
    camera.show({keyFrame, 99000, frames[5].body});
    settle();
    EXPECT_TRUE(until([&] { return std::ranges::count(page.times, 99) > 0; }));

    // A head that is none silences its own stream only.
    camera.send(Cam::live, Cam::headOf(keyFrame, 0, (200 << 20) + 1));
    camera.send(Cam::sound, Cam::headOf(soundFrame, 0, 2049));
    camera.send(Cam::card, Cam::headOf(keyFrame, 0, 200 << 20) + "and no more");
    settle();
}

TEST_F(Channel, FirmwareIsNewerByItsNumbersAndTheCheckAlwaysAnswers)
{
    HttpServer service;
    platform::changeSetting("camera.firmware", service.url("/base/"));
    const auto check = [&](const QString& id, const std::function<void()>& meanwhile) {
        std::vector<bool> answers;
        auto checker = std::make_shared<KRCameraPublic>();
        checker->cameraID = id;
        checker->m_P2PChannelMgt = &cameras;
        std::exchange(checker, nullptr)->newVersion([&](bool isNewer) { answers.push_back(isNewer); });
        EXPECT_TRUE(answers.empty());
        meanwhile();
        EXPECT_TRUE(until([&] { return answers.size() == 1; }));
        return answers == std::vector{true};
    };
    const std::tuple<QByteArray, QByteArray, QByteArray, bool> cases[]{
        {"1.2.3", "200 OK", R"({"name": "1.2.10"})", true},
        {"1.2.3", "200 OK", R"({"name": "1.2.3"})", false},
        {"1.2.3", "200 OK", R"({"name": "1.02.2"})", false},
        {"1.2.3", "200 OK", "no JSON", false},
        {"1.2.3", "500 No", R"({"name": "2"})", false},
        {"../a b?", "200 OK", "{}", false},
    };
    for (const auto& one : cases) {
        service.answer = [&](QTcpSocket& line) { HttpServer::reply(line, get<1>(one), get<2>(one)); };
        const auto tell = [&] {
            EXPECT_EQ(request(), "get_status.cgi?");
            camera.reply(statusReply, replies::status(get<0>(one)));
        };
        EXPECT_EQ(check(did, tell), get<3>(one));
    }
    EXPECT_TRUE(service.requests.first().startsWith("GET /base/firmware/1.2.3/cn "));
    EXPECT_TRUE(service.requests.last().startsWith("GET /base/firmware/..%2Fa%20b%3F/cn "));
    EXPECT_FALSE(check("other", [] {}));
    EXPECT_FALSE(check(did, [&] { clock.move(10s); }));
    platform::loadSettings();
}

}  // namespace
