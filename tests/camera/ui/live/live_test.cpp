#include "camera/channel/words.h"
#include "camera/ui/camerapages.h"
#include "home/notices.h"
#include "support/fulldisk.h"
#include "support/sound.h"
#include "support/timeofday.h"

using namespace camera;
using testing::ElementsAre;

static QMutex syncing;
static QStringList synced;

// In the place of the system's, so that a test can see what outlives a loss of power.
extern "C" int fsync(int file)
{
    const QMutexLocker locked(&syncing);
    synced += QFile::symLinkTarget("/proc/self/fd/" + QString::number(file));
    return fdatasync(file);
}

namespace {

class Live : public CameraPages {
protected:
    CMLiveView& open()
    {
        openCamera();
        return goLive();
    }
    bool getsCommand(int command)
    {
        return cameraGets(QStringLiteral("decoder_control.cgi?command=%1&").arg(command));
    }
    bool getsParameter(int parameter, int value)
    {
        return cameraGets(QStringLiteral("camera_control.cgi?param=%1&value=%2&").arg(parameter).arg(value));
    }
    void tapPicture() { screen.tap(QPointF(200, 250)); }
    void holdTalk(CMLiveView& view)
    {
        screen.press(view.sender_audio->toWindow().map(view.sender_audio->bounds().center()));
        wait(300ms);
    }
    // For what takes several time-outs, or begins with a key frame, of which the camera sends one every two
    // real seconds.
    bool seesAtLength(const std::function<bool()>& condition)
    {
        for (int round = 0; round < 12; ++round) {
            if (sees(condition))
                return true;
        }
        return false;
    }

    // A head after which the phone can't find the next frame; the link stays up.
    void spoilStream()
    {
        home.call("cameraSends", {{"channel", 1}, {"hex", QString(QByteArray(64, '\xEE').toHex())}});
    }
    // Through the silence of a camera, and no further.
    bool stopsBeingLive()
    {
        return sees([] { return !page<CMLiveVC>().isLive(); });
    }
    QStringList filesOfCamera() { return platform::filesIn(inDocuments(did)); }
    bool hasRecorded()
    {
        wait(2s);  // before that the button takes no second tap
        return seesAtLength([&] {
            const auto files = filesOfCamera().filter(".rec");
            return !files.isEmpty() && platform::sizeOf(inDocuments(did + '/' + files.last())) > 8000;
        });
    }

    OwnSound sound;
};

TEST_F(Live, IsExplainedTheFirstTime)
{
    model::ZDUserDefault::sharedDefault().guidStr.set(false, "camera_mirror_show");
    openCamera();
    auto& view = goLive();
    EXPECT_TRUE(shows("点击镜像按钮可翻转画面"));
    picture("camera live guide");
    const QRectF usual = screen.window().frame();
    screen.window().setFrame(0, 0, 320, 640);  // a wide window's page is longer once it is turned
    EXPECT_EQ(screen.window().subviews().back()->frame(), screen.window().bounds());
    screen.window().setFrame(usual);
    tap("知道了");
    tap(*view.sender_close);
    goLive();
    EXPECT_FALSE(shows("知道了"));
}

TEST_F(Live, ShowsThePictureSidewaysAndLeavesNothingRunning)
{
    openCamera();
    steer({{"deaf", true}});
    tap(*mainView().liveBtn);
    worksWithin(12s);  // some cameras need as long for their first picture
    EXPECT_TRUE(shows("正在加载画面"));
    picture("camera live loading");
    tap(*pageView<CMLiveView>().sender_close);
    steer({{"deaf", false}});

    auto& view = goLive();
    EXPECT_TRUE(cameraGets("livestream.cgi?streamid=10&substream=3&"));
    EXPECT_EQ(screen.window().statusBar(), ui::Window::StatusBar::Hidden);
    EXPECT_TRUE(screen.window().isSideways());
    picture("camera live");
    // The room's blue window lies at (0.78, 0.3) of the camera's picture.
    const auto& video = *all<ui::VideoView>().at(0);
    const auto place = video.toWindow().map(QPointF(video.width() * 0.75, video.height() * 0.28));
    const auto window = screen.picture(1).pixelColor(place.toPoint());
    EXPECT_GT(window.blue(), window.red() + 30);

    tap(*view.regulator_sound);
    tap(*view.rotater_lf);
    EXPECT_TRUE(streams({"live", "sound"}));
    screen.tap(*view.sender_close);
    screen.tap(*view.sender_close);
    wait(1s);
    EXPECT_EQ(pageName(), "CMEventListVC");
    EXPECT_TRUE(getsCommand(29) && getsCommand(27) && streams({}));
    EXPECT_FALSE(sound.isPlaying());
    EXPECT_EQ(screen.window().statusBar(), ui::Window::StatusBar::Dark);
    EXPECT_FALSE(screen.window().isSideways());

    home.call("cameraCloses");
    EXPECT_TRUE(sees([&] { return !page<CMEventListVC>().online(); }));
    wait(3s);
    EXPECT_TRUE(sees([&] { return page<CMEventListVC>().online(); }) && cameraGets("get_status"));
    EXPECT_EQ(steer()["streams"], QJsonArray());
}

TEST_F(Live, IsAloneInLyingSideways)
{
    open();
    const auto& window = screen.window();
    stack().push(std::make_shared<ui::Controller>());
    EXPECT_FALSE(window.isSideways());
    wait(1s);
    stack().pop();
    stack().push(std::make_shared<ui::Controller>());  // before it has come back
    wait(1s);
    EXPECT_FALSE(window.isSideways());
    stack().pop();
    wait(1s);
    EXPECT_TRUE(window.isSideways());

    home.call("endLogin");
    platform::notify(::home::deviceAdded);
    EXPECT_TRUE(sees([] { return pageName() == "KRLoginVC"; }));
    EXPECT_FALSE(window.isSideways());
}

TEST_F(Live, TurnsTheCameraWhereTheSidewaysUserPoints)
{
    auto& view = open();
    screen.tap(QPointF(200, 72));  // near the top bar
    screen.tap(QPointF(70, 250));  // where the settings stand
    screen.drag({200, 200}, {200, 225});
    EXPECT_TRUE(view.hideDirectControl() && !view.topBar->isHidden());

    tapPicture();
    EXPECT_TRUE(view.topBar->isHidden() && view.bottomBar->isHidden());
    picture("camera live directions");
    constexpr int up = 0, down = 2, left = 4, right = 6;
    const double high = view.height();
    for (const auto& [place, command] : {std::pair{QPointF(30, high / 2), down},
                                         {{290, high / 2}, up},
                                         {{160, 30}, left},
                                         {{160, high - 30}, right}}) {
        screen.tap(place);
        EXPECT_TRUE(getsCommand(command)) << command;
    }
    tapPicture();
    const QPointF from(160, 280);
    for (const auto& [way, command] :
         {std::pair{QPointF(-60, 0), up}, {{60, 0}, down}, {{0, -60}, right}, {{0, 60}, left}}) {
        screen.drag(from, from + way);
        EXPECT_TRUE(getsCommand(command)) << command;
    }
    EXPECT_FALSE(view.topBar->isHidden());

    for (const auto& [button, text, command] : {std::tuple{view.rotater_lf, "水平旋转开始", 28},
                                                {view.rotater_up, "垂直旋转开始", 26},
                                                {view.rotater_lf, "水平旋转结束", 29},
                                                {view.rotater_up, "垂直旋转结束", 27}}) {
        tap(*button);
        EXPECT_TRUE(toasted(text) && getsCommand(command)) << text;
    }
}

TEST_F(Live, LeavesNoCruiseBehindHoweverItIsLeft)
{
    enum Link { Stands, IsMadeAnew, HasSlept, IsGoneUnnoticed };
    for (const auto& [link, isLeftForGood] : {std::pair(Stands, true),
                                              {IsMadeAnew, false},
                                              {IsMadeAnew, true},
                                              {HasSlept, true},
                                              {IsGoneUnnoticed, true}}) {
        SCOPED_TRACE(link);
        tap(*open().rotater_lf);
        EXPECT_TRUE(getsCommand(28));
        if (link == IsMadeAnew) {
            home.call("cameraCloses");
            EXPECT_TRUE(until([&] { return shows("正在重新连接"); }));
        } else if (link == HasSlept) {  // until a push was tapped
            toBackground();
            toForeground();
        } else if (link == IsGoneUnnoticed) {
            home.call("cameraLine", {{"loss", 100}});
        }
        isLeftForGood ? stack().popToMain(false) : screen.tap(*pageView<CMLiveView>().sender_close);
        if (link == IsGoneUnnoticed) {
            EXPECT_TRUE(seesAtLength([&] { return steer()["sessions"] == 0; }));
            home.call("cameraLine");
        }
        EXPECT_TRUE(seesAtLength([&] { return getsCommand(29); }));
        EXPECT_TRUE(getsCommand(27));
        EXPECT_TRUE(seesAtLength([&] { return steer()["sessions"] == int(!isLeftForGood); }));
        stack().popToMain(false);
    }
}

TEST_F(Live, EndsACruiseWhenThePhoneIsPutAway)
{
    auto& view = open();
    tap(*view.rotater_lf);
    toBackground();
    EXPECT_TRUE(seesAtLength([&] { return getsCommand(29); }));
    EXPECT_TRUE(seesAtLength([&] { return steer()["sessions"] == 0; }));
    toForeground();
    EXPECT_FALSE(view.rotater_lf->isSelected());
}

TEST_F(Live, KeepsOneMirrorWhenTheOtherIsTappedEarly)
{
    steer({{"settings", QJsonObject{{"flip", 3}}}});
    auto& view = open();
    tap(*view.setter_pop);
    tap(*view.turner_lf);
    EXPECT_TRUE(getsParameter(5, 2));
}

TEST_F(Live, MirrorsThePictureOfACameraThatTellsItLateOrNever)
{
    openCamera();
    tap(*mainView().liveBtn);
    wait(500ms);
    ASSERT_TRUE(until([] { return page<CMLiveVC>().isLive(); }, 20s));  // it asks for them after two seconds
    auto& view = pageView<CMLiveView>();
    steer({{"deaf", true}});
    tap(*view.setter_pop);
    tap(*view.turner_lf);
    wait(3s);
    EXPECT_TRUE(getsParameter(5, 1));
    tap(*view.turner_up);
    EXPECT_TRUE(getsParameter(5, 3));
    const QByteArray late = "var flip=2;";
    const auto reply = words<quint16>({0x0A01, cameraParamsReply, quint16(late.size()), 0}) + late;
    home.call("cameraSends", {{"channel", 0}, {"hex", QString(reply.toHex())}});
    EXPECT_TRUE(getsParameter(5, 1));
    EXPECT_TRUE(view.turner_lf->isSelected() && !view.turner_up->isSelected());
    wait(3s);
    page<CMLiveVC>().ParamNotify(cameraParamsReply, CameraParams{.flip = 2});  // from before that turn
    tap(*view.turner_up);
    EXPECT_TRUE(getsParameter(5, 3));

    steer({{"deaf", false}});
    home.call("cameraCloses");
    EXPECT_TRUE(seesAtLength([&] { return !view.turner_lf->isSelected() && !view.turner_up->isSelected(); }));
}

TEST_F(Live, TurnsNothingLaterThatWasTappedWithoutALink)
{
    steer({{"settings", QJsonObject{{"flip", 3}}}});
    auto& view = open();
    home.call("cameraCloses");
    EXPECT_TRUE(sees([&] { return shows("正在重新连接"); }));
    tap(*view.setter_pop);
    tap(*view.turner_lf);
    EXPECT_TRUE(seesAtLength([&] { return view.turner_lf->isSelected() && view.turner_up->isSelected(); }));
}

TEST_F(Live, KeepsPresetsQualityAndMirror)
{
    steer({{"settings", QJsonObject{{"flip", 3}}}});
    auto* view = &open();
    wait(2s);
    EXPECT_TRUE(sees([&] { return view->turner_lf->isSelected() && view->turner_up->isSelected(); }));
    tap(*view->setter_pop);
    tap(*view->turner_lf);
    EXPECT_TRUE(getsParameter(5, 2));
    tap("标清");
    picture("camera live quality");
    tap(*view->sender_preset);
    EXPECT_FALSE(view->resorution->isOpen());
    tap(*view->turner_up);
    EXPECT_TRUE(getsParameter(5, 0));

    const auto slot = [&](int index) -> ui::Button& {
        return dynamic_cast<ui::Button&>(*view->viewWithTag(100 + index));
    };
    tap(slot(1));
    EXPECT_TRUE(getsCommand(32));
    tap(slot(1));
    EXPECT_TRUE(getsCommand(33));
    EXPECT_TRUE(
        platform::readFile(page<CMLiveVC>().presetPath() + "/preset1.png").value().startsWith("\xFF\xD8"));
    tap("保存");
    EXPECT_TRUE(shows("修改"));
    tap(slot(1));
    EXPECT_TRUE(getsCommand(32));
    picture("camera live presets");
    tap(slot(1));
    EXPECT_TRUE(getsCommand(33));
    tap("保存");
    tap(*view->sender_preset);
    tap(*view->sender_preset);
    tap(slot(1));
    EXPECT_TRUE(getsCommand(33));

    tap("标清");
    EXPECT_TRUE(view->presetPopView->isHidden());
    tap("高清");
    EXPECT_TRUE(getsParameter(16, 1));
    tap(*view->sender_close);
    view = &goLive();
    EXPECT_TRUE(cameraGets("livestream.cgi?streamid=10&substream=1&"));
    EXPECT_EQ(view->resorution->title(), "高清");
    EXPECT_FALSE(slot(1).backgroundImage(ui::State::Normal).isNull());
    EXPECT_TRUE(slot(0).backgroundImage(ui::State::Normal).isNull());
}

TEST_F(Live, TalksWhileHeldAndListensAfterwards)
{
    auto& view = open();
    tap(*view.sender_audio);
    EXPECT_TRUE(toasted("请按住说话"));
    for (const bool isCancelled : {false, true}) {
        holdTalk(view);
        EXPECT_TRUE(sound.isRecording() && !sound.isPlaying() && shows("摄像头通话中"));
        EXPECT_TRUE(view.sender_audio->isSelected() && !view.regulator_sound->isSelected());
        sound.say(QByteArray(4096, 9));
        EXPECT_TRUE(sees([&] { return steer()["talk"]["blocks"].toInt() > 0; }));
        picture("camera live talking");
        isCancelled ? screen.window().cancelTouches() : screen.release();
        EXPECT_TRUE(!sound.isRecording() && sound.isPlaying() && !shows("摄像头通话中"));
        EXPECT_TRUE(!view.sender_audio->isSelected() && view.regulator_sound->isSelected());
    }
    EXPECT_EQ(toasts(), QStringList());
    tap(*view.regulator_sound);
    EXPECT_TRUE(streams({"live"}));

    sound.unplug();
    tap(*view.regulator_sound);
    EXPECT_TRUE(toasted("无法开启声音"));
    holdTalk(view);
    EXPECT_TRUE(toasted("无法开启对讲"));
    EXPECT_FALSE(view.regulator_sound->isSelected() || view.sender_audio->isSelected() || shows("通话中"));
    screen.release();
}

TEST_F(Live, SaysWhenItIsNotLiveAndComesBack)
{
    auto& view = open();
    tap(*view.regulator_sound);
    const std::function<void()> gaps[]{[&] { home.call("cameraCloses"); }, [&] { toBackground(); }};
    for (const auto& gap : gaps) {
        gap();
        EXPECT_TRUE(until([&] { return shows("连接已断开"); }));
        EXPECT_FALSE(view.regulator_sound->isSelected() || sound.isPlaying());
        picture("camera live lost");
        tap(*view.sender_snapshot);
        EXPECT_TRUE(toasted("拍照失败"));
        &gap == gaps ? wait(2s) : toForeground();
        EXPECT_TRUE(isLiveSoon());
        EXPECT_FALSE(shows("连接已断开"));
        wait(2s);
        EXPECT_TRUE(streams({"live", "sound"}) && view.regulator_sound->isSelected());
    }
    setReachability(platform::Reachability::Mobile);
    EXPECT_TRUE(toasted("当前处于2G/3G/4G网络哦"));
    setReachability(platform::Reachability::None);
    EXPECT_TRUE(toasted("当前无网络连接哦"));
}

TEST_F(Live, ComesBackHoweverLongTheCameraWasAway)
{
    open();
    for (const auto time : {10s, 40s, 150s}) {
        SCOPED_TRACE(time.count());
        loseCamera(time);
        EXPECT_TRUE(time < 13s || shows("无法连接摄像头"));
        EXPECT_TRUE(seesAfterATry([] { return page<CMLiveVC>().isLive(); }));
        EXPECT_FALSE(shows("连接已断开"));
    }
}

TEST_F(Live, NoticesAFrozenPictureAndFetchesTheStreamAgain)
{
    auto& view = open();
    tap(*view.regulator_sound);
    EXPECT_TRUE(cameraGets("livestream.cgi?streamid=10&"));
    spoilStream();
    EXPECT_TRUE(stopsBeingLive() && shows("没有收到画面"));
    picture("camera live frozen");
    EXPECT_TRUE(cameraGets("livestream.cgi?streamid=10&") && sound.isPlaying());
    tap(*view.sender_snapshot);
    EXPECT_TRUE(toasted("拍照失败"));
    tap(*view.setter_pop);
    tap(*view.sender_preset);
    tap(*view.viewWithTag(100));
    EXPECT_TRUE(getsCommand(30));
    EXPECT_FALSE(QFile::exists(page<CMLiveVC>().presetPath() + "/preset0.png"));

    // Only a new link helps.
    EXPECT_TRUE(seesAtLength([] { return page<CMLiveVC>().isLive(); }));
    EXPECT_FALSE(shows("没有收到画面"));
    wait(2s);
    EXPECT_TRUE(streams({"live", "sound"}));
    EXPECT_TRUE(filesOfCamera().isEmpty());
}

TEST_F(Live, ReconnectsEverLessOftenWhileNoPictureComes)
{
    auto& main = openCamera();
    goLive();
    steer({{"deaf", true}});  // it takes the link, and no request
    home.call("cameraCloses");
    EXPECT_TRUE(stopsBeingLive());
    const auto timeUntil = [&](bool online) {
        const auto since = platform::now();
        const auto comes = [&] { return wait(25ms), main.online() == online; };
        EXPECT_TRUE(until(comes, 60s));
        return platform::now() - since;
    };
    for (const auto patience : {5s, 5s, 10s, 20s}) {
        timeUntil(true);
        EXPECT_GE(timeUntil(false) + 100ms, patience);
    }
    steer({{"deaf", false}});
    wait(60s);
    EXPECT_TRUE(seesAtLength([] { return page<CMLiveVC>().isLive(); }));
}

TEST_F(Live, SaysThatItCannotShowJpeg)
{
    openCamera();
    steer({{"jpeg", true}});
    tap(*mainView().liveBtn);
    EXPECT_TRUE(sees([&] { return shows("暂不支持该摄像头的画面格式"); }));
    picture("camera live jpeg");
    EXPECT_FALSE(shows("正在加载画面") || page<CMLiveVC>().isLive());
    wait(3s);
    EXPECT_TRUE(shows("暂不支持该摄像头的画面格式"));
}

TEST_F(Live, KeepsOnlyRecordingsWithAPictureAndSaysWhenFramesAreMissing)
{
    model::ZDUserDefault::sharedDefault().setCameraResorution(1, userPhone, did);
    auto& view = open();
    spoilStream();
    EXPECT_TRUE(stopsBeingLive());
    for (const bool ends : {false, true}) {
        tap(*view.sender_video);
        EXPECT_TRUE(toasted(ends ? "录像失败" : "开始录像"));
        wait(2s);
    }
    EXPECT_TRUE(filesOfCamera().isEmpty());

    EXPECT_TRUE(seesAtLength([] { return page<CMLiveVC>().isLive(); }));
    tap(*view.sender_video);
    EXPECT_TRUE(toasted("开始录像") && hasRecorded());
    page<CMLiveVC>().H264Data(QByteArray(1 << 20, 'x'), keyFrame, 0, did);  // more than its queue holds
    tap(*view.sender_video);
    EXPECT_TRUE(toasted("停止录像，部分画面丢失"));
    tap(*view.sender_close);
    EXPECT_TRUE(sees([] {
        const auto isHere = [](const CMRecord& record) { return !record.localUrl.isEmpty(); };
        return std::ranges::count_if(page<CMEventListVC>().dataSource(), isHere) == 1;
    }));
}

TEST_F(Live, KeepsARecordingThatCannotBeOpenedAtItsEnd)
{
    auto& view = open();
    tap(*view.sender_video);
    ASSERT_TRUE(toasted("开始录像") && hasRecorded());
    const auto file = inDocuments(did + '/' + filesOfCamera().filter(".rec").last());
    ASSERT_TRUE(QFile::rename(file, file + ".away") && QFile::link(file, file));
    tap(*view.sender_video);
    EXPECT_TRUE(toasted("录像失败"));
    EXPECT_EQ(RecPathManagement().GetTotalNumByID(did), 1);
}

TEST_F(Live, GoesOnThroughTheRelayAndSoDoTheOtherPages)
{
    auto& view = open();
    tap(*view.regulator_sound);
    home.call("forceRelay");
    EXPECT_TRUE(seesAtLength([&] { return shows("正在重新连接"); }));
    ASSERT_TRUE(seesAtLength([&] { return page<CMLiveVC>().isLive(); }));
    wait(2s);
    EXPECT_TRUE(sees([&] { return sound.isPlaying() && steer()["streams"].toArray().contains("sound"); }));
    tap(*view.rotater_lf);
    EXPECT_TRUE(getsCommand(28));
    holdTalk(view);
    sound.say(QByteArray(4096, 9));
    EXPECT_TRUE(sees([&] { return steer()["talk"]["blocks"].toInt() > 0; }));
    screen.release();
    tap(*view.sender_close);

    // A visit that begins away from home.
    tapBack();
    goAway();
    auto& main = openDevice<CMEventListVC>(door);
    ASSERT_TRUE(seesAtLength([&] { return main.online(); }));
    tapRight();
    settle();
    tap("TF卡记录");
    tap("视频文件");
    EXPECT_TRUE(until([&] { return wait(1ms), !pageView<PlayView>().player().isHidden(); }));
    EXPECT_TRUE(all<ui::VideoView>().at(0)->picture().isWhole());
}

TEST_F(Live, RecordsAndTakesSnapshotsThatTheListPlays)
{
    startAtHome();
    setTime(home, "2016-05-01T08:30");
    auto& view = open();
    screen.tap(*view.sender_snapshot);
    screen.tap(*view.sender_snapshot);
    EXPECT_TRUE(toasted("正在拍照"));

    tap(*view.sender_video);  // no quality was chosen yet
    EXPECT_TRUE(getsParameter(16, 3) && view.sender_video->isSelected());
    wait(2s);
    EXPECT_TRUE(toasted("开始录像") && shows("REC") && !view.resorution->isUserInteractionEnabled());
    const QString stem = "HOMECAM000101DO_IPCAM_2016-05-01_08:30:0";
    EXPECT_TRUE(
        seesAtLength([&] { return platform::sizeOf(inDocuments(did + '/' + stem + "0.rec")) > 8000; }));
    picture("camera live recording");
    toBackground();
    EXPECT_TRUE(toasted("停止录像") && !shows("REC") && !view.sender_video->isSelected());
    toForeground();
    EXPECT_TRUE(isLiveSoon());
    tap(*view.sender_close);

    EXPECT_TRUE(sees([&] { return page<CMEventListVC>().dataSource().size() == 3; }));
    EXPECT_TRUE(sees([&] { return platform::filesIn(inDocuments(did)).size() == 5; }));
    EXPECT_THAT(platform::filesIn(inDocuments(did)),
                ElementsAre(stem + "0.jpg", stem + "0.rec", stem + "0_sample.jpg", stem + "1.jpg",
                            stem + "1_sample.jpg"));
    EXPECT_TRUE(synced.contains(inDocuments(did + '/' + stem + "0.rec")));
    EXPECT_EQ(QImage(inDocuments(did + '/' + stem + "1.jpg")).size(), QSize(640, 360));
    EXPECT_EQ(QImage(inDocuments(did + '/' + stem + "1_sample.jpg")).size(), QSize(75, 75));
    EXPECT_EQ(page<CMEventListVC>().dataSource()[0].time, "2016-05-01 08:30:01");
    tap("视频记录");
    EXPECT_TRUE(sees([&] { return !pageView<PlayView>().playWindow()->image().isNull(); }));
}

TEST_F(Live, ListsWhatIsSavedWhileTheListIsCovered)
{
    auto& view = open();
    const auto didSave = page<CMLiveVC>().didSave;
    tap(*view.sender_close);
    const auto& records = page<CMEventListVC>().dataSource();
    const auto before = records.size();
    tapRight();
    const QString name = "HOMECAM000101DO_IPCAM_2016-05-01_08:30:00.jpg";
    platform::writeFile(inDocuments(did + '/' + name), "a snapshot");
    PicPathManagement().InsertPicPath(did, "2016-05-01", name);
    didSave();
    tapBack();
    EXPECT_EQ(records.size(), before + 1);
}

TEST_F(Live, SaysWhatItCouldNotSave)
{
    auto& view = open();
    model::ZDUserDefault::sharedDefault().setCameraResorution(1, userPhone, did);
    tap(*view.sender_close);
    auto& again = goLive();
    platform::writeFile(inDocuments(did), "a file in the place of the folder");
    tap(*again.sender_snapshot);
    EXPECT_TRUE(toasted("拍照失败"));
    tap(*again.sender_video);
    EXPECT_TRUE(toasted("录像失败") && !shows("REC") && !again.sender_video->isSelected());

    platform::removePath(inDocuments(did));
    wait(2s);
    tap(*again.sender_video);
    EXPECT_TRUE(toasted("开始录像"));
    const testing_support::FullDisk full(100);
    EXPECT_TRUE(seesAtLength([&] { return !shows("REC"); }));
    EXPECT_TRUE(toasted("录像失败") && !again.sender_video->isSelected());
}

TEST_F(Live, EndsARecordingWhenTheCameraHasANewPasswordAndComesBackWithThat)
{
    auto& view = open();
    tap(*view.sender_video);
    wait(2s);
    ASSERT_TRUE(toasted("开始录像") && hasRecorded());
    steer({{"password", "another"}});
    home.call("cameraCloses");
    EXPECT_TRUE(until([&] { return shows("正在重新连接"); }) && shows("REC"));
    wait(3s);
    EXPECT_TRUE(sees([&] { return shows("无法连接摄像头"); }));
    EXPECT_TRUE(toasted("停止录像") && !shows("REC") && !view.sender_video->isSelected());
    EXPECT_TRUE(seesAfterATry([] { return page<CMLiveVC>().isLive(); })) << "with the new password";
}

TEST(LiveNames, BeginWithFifteenCharactersOfTheId)
{
    for (const auto& [id, stem] : {std::pair{"ABCD-123456-EFGHI", "ABCD123456EFGHI"},
                                   {"AB-12345", "AB12345pppppppp"},
                                   {"AB-123456-EFGHI", "AB-123456-EFGHI"}})
        EXPECT_EQ(CMLiveVC::nameStem(id), stem);
}

TEST(VolumeSlider, FollowsThePhoneAndTheFinger)
{
    Screen screen;
    const OwnSound sound;
    // Its thumb has 100 points to go.
    const auto slider = screen.window().add<KRVolumView>(QRectF(50, 100, 170, 36));
    slider->setHidden(true);
    platform::sound()->setVolume(0.25);
    EXPECT_FALSE(slider->isHidden());
    EXPECT_NEAR(slider->getFactor(), 0.25, 0.001);
    screen.drag({120, 118}, {160, 118});
    EXPECT_NEAR(platform::sound()->volume(), 0.65, 0.001);
    screen.save("camera volume");
    screen.drag({120, 118}, {300, 118});
    EXPECT_EQ(slider->volum(), 1);
    slider->slience();
    EXPECT_EQ(platform::sound()->volume() + slider->getFactor(), 0);
}

}  // namespace
