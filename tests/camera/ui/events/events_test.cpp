#include "camera/ui/camerapages.h"
#include "camera/ui/videolist/krvideolistvc.h"
#include "camera/ui/videolist/players.h"
#include "screens/openpage.h"
#include "support/timeofday.h"
#include "ui/widgets/waitsheets.h"

using namespace camera;
using testing::ElementsAre;

namespace {

class Events : public CameraPages {
protected:
    const CMRecords& records() { return page<CMEventListVC>().dataSource(); }
    void refresh()
    {
        wait(2s);
        tap(*mainView().refreshBtn);
        settle();
        wait(500ms);
    }
    // The newest of its kind.
    void tapRecord(const QString& type)
    {
        const auto row = std::ranges::find(records(), type, &CMRecord::type) - records().begin() + 1;
        tap(*mainView().tableView->cellForRow({0, int(row)}));
    }
    void download(const QString& type)
    {
        const auto stored = CMRecord::recordsWithEp(epId)->size();
        const int threads = camera::threadsApart();  // its line has some
        tapRecord(type);
        ASSERT_TRUE(sees([&] { return CMRecord::recordsWithEp(epId)->size() > stored; }));
        EXPECT_TRUE(sees(
            [&] { return QFile::exists(inDocuments(CMRecord::recordsWithEp(epId)->back().sampleUrl)); }));
        // The list is drawn anew once that work has ended; a tap just then would be lost.
        EXPECT_TRUE(sees([=] { return camera::threadsApart() <= threads; }));
        wait(1s);
    }
    ui::Image shownPicture() { return pageView<PlayView>().playWindow()->image(); }
};

TEST_F(Events, AreShownWholeAndInTheirOwnShapeInATallWindow)
{
    screen.window().setFrame(0, 0, 320, 700);
    openCamera();
    for (const char* type : {"image", "video"}) {
        SCOPED_TRACE(type);
        download(type);
        refresh();
        tapRecord(type);
        ASSERT_TRUE(sees([&] { return !shownPicture().isNull(); }));
        wait(1s);
        // At 16:9 the picture is 569 points long, and leaves 65 at either end.
        const auto seen = screen.picture(1);
        for (const int y : {60, 70, 630, 640})
            EXPECT_EQ(seen.pixelColor(160, y) == Qt::black, y < 65 || y > 635) << y;
        tap(pageView<PlayView>().closer());
    }
}

TEST_F(Events, AreListedDownloadedAndShown)
{
    model::ZDUserDefault::sharedDefault().guidStr.set(false, "camera_show");
    const QString begun = "HOMECAM000101DO_IPCAM_2016-05-01_08:30:00.rec";  // when the power went
    platform::writeFile(inDocuments(did + '/' + begun), {});
    RecPathManagement().InsertPath(did, "2016-05-01", begun);
    openCamera();
    picture("camera guide");
    tap("知道了");
    EXPECT_TRUE(sees(
        [&] { return mainView().rightBtn().image(ui::State::Normal) == ui::Image::named("更多按钮_red"); }));
    ASSERT_EQ(records().size(), 5);
    EXPECT_TRUE(std::ranges::is_sorted(records(), std::greater(), &CMRecord::time));

    download("image");
    const auto stored = CMRecord::recordsWithEp(epId)->at(0);
    EXPECT_EQ(stored.localUrl, accessId + '/' + epId + "/photo/" + stored.source);
    EXPECT_EQ(QImage(inDocuments(stored.sampleUrl)).size(), QSize(116, 88));
    refresh();  // a clip has the same time
    EXPECT_EQ(std::ranges::count(records(), QString(), &CMRecord::localUrl), 4);
    download("video");
    refresh();
    picture("camera events");

    tapRecord("image");
    EXPECT_TRUE(sees([&] { return !shownPicture().isNull(); }) && pageView<PlayView>().player().isHidden());
    picture("camera picture");
    tap(pageView<PlayView>().closer());

    tapRecord("video");
    EXPECT_TRUE(sees([&] { return !shownPicture().isNull(); }));
    picture("camera clip");
    auto shown = shownPicture();
    toBackground();
    toForeground();
    wait(1s);
    EXPECT_EQ(shownPicture(), shown);
    tap(pageView<PlayView>().player());
    EXPECT_NE(shownPicture(), shown);
    toBackground();
    shown = shownPicture();
    wait(10s);
    EXPECT_EQ(shownPicture(), shown);
    toForeground();
    wait(23 * 80ms);  // six of its thirty pictures followed the first
    EXPECT_EQ(pageName(), "CMDisPlayVC");
    wait(1s);
    EXPECT_EQ(pageName(), "CMEventListVC");

    screen.press({160, 380});
    for (const double y : {360, 310, 260})
        screen.moveTo({160, y});
    EXPECT_TRUE(shows(halfDayText(records()[0].date())));
    picture("camera events scrolled");
    screen.release();
    wait(3s);
    EXPECT_TRUE(mainView().timeTipView->isHidden());
}

TEST_F(Events, StayOnThePhoneWhenTheCloudListsThemNoMore)
{
    openCamera();
    download("video");
    tapBack();
    passTime(home, 13h);
    home.call("fault", {{"path", "/list_data"}, {"hold", true}});
    openCamera();
    EXPECT_TRUE(sees([&] { return records().size() == 1; })) << "before the cloud answers";
    home.call("fault", {{"path", "/list_data"}});
    home.dropConnections("https");
    refresh();
    ASSERT_EQ(records().size(), 1);
    tapRecord("video");
    EXPECT_TRUE(sees([&] { return !shownPicture().isNull(); }));
    tap(pageView<PlayView>().closer());
    platform::removePath(inDocuments(records()[0].localUrl));
    refresh();
    EXPECT_TRUE(records().empty() && shows("最近12小时"));
    picture("camera events none");
}

TEST_F(Events, SayWhenWhatIsOnThePhoneCannotBeRead)
{
    const QStringList databases{WsdkDb::dataFilePath(), model::STDBUtil::dataFilePath()};
    for (const auto& file : databases)
        ASSERT_TRUE(QDir().mkpath(file));  // in its place
    openCamera();
    EXPECT_FALSE(CMRecord::removeWithEp(epId));
    for (const auto& file : databases) {
        EXPECT_TRUE(reads("加载失败"));
        platform::removePath(file);
        refresh();
    }
    EXPECT_FALSE(shows("加载失败"));
}

TEST_F(Events, AreTakenIntoTheCloudWhileTheCardIsReady)
{
    openCamera();
    tap(*mainView().pictureBtn);
    EXPECT_TRUE(toasted("正在拍照"));
    screen.tap(*mainView().videoBtn);
    EXPECT_TRUE(shows("30s") && toasted("正在录制"));
    settle();  // or both commands would run out with the count-down
    wait(1s);
    picture("camera events counting");
    screen.tap(*mainView().videoBtn);
    wait(27s);
    EXPECT_TRUE(shows("2s"));
    wait(2s);
    EXPECT_TRUE(mainView().videoBtn->title().isEmpty());
    settle();
    screen.drag({160, 150}, {160, 400});
    EXPECT_TRUE(sees([&] { return records().size() == 7; }));

    for (const auto& [status, text, takesPictures] : {std::tuple{"recording", "录制中", true},
                                                      {"null", "TF卡未插入", false},
                                                      {"formating", "TF卡正在格式化", false}}) {
        tapBack();
        change(door, 7, {{"tf_status", status}});
        openCamera();
        toasts();
        tap(*mainView().videoBtn);
        tap(*mainView().pictureBtn);
        EXPECT_THAT(toasts(), ElementsAre(text, takesPictures ? "正在拍照" : text));
    }
}

TEST_F(Events, SayWhatTheCloudDoesNotGive)
{
    startAtHome();
    refuse("/list_data");
    openDevice(door);
    EXPECT_TRUE(toasted("记录获取失败"));
    EXPECT_THAT(records().size(), testing::AnyOf(2, 3));
    refresh();
    refuse("/list_data", 2);
    refresh();
    EXPECT_TRUE(toasted("云端记录获取失败"));
    EXPECT_EQ(records().size(), 5);
    EXPECT_TRUE(shows("加载失败，点击重试"));
    picture("camera events old");
    tap("加载失败，点击重试");
    settle();
    EXPECT_FALSE(shows("加载失败"));

    refuse("/get_data", 1, R"({"error_code": 7, "description": "文件已过期"})");
    tapRecord("image");
    EXPECT_TRUE(toasted("文件已过期"));
    wait(1s);
    EXPECT_TRUE(all<ui::ZuvoCountUpView>().isEmpty());

    refuse("/list_data", 2, R"([{"timestamp": "2016-05-01 12:30:00", "name": "../../../escaped.jpg"}])");
    refresh();
    timesAsked("/get_data");
    for (const auto* type : {"image", "video"}) {
        tapRecord(type);
        EXPECT_TRUE(toasted("文件名无效"));
        wait(1s);
    }
    EXPECT_EQ(timesAsked("/get_data"), 0);
    EXPECT_TRUE(CMRecord::recordsWithEp(epId)->empty());

    goAway();
    refuse("/datapoint/publish");
    screen.tap(*mainView().videoBtn);
    EXPECT_TRUE(shows("30s"));
    settle();
    EXPECT_TRUE(mainView().videoBtn->title().isEmpty());
}

TEST_F(Events, AskAgainForACardThatIsNotKnown)
{
    startAtHome();
    change(door, 7, {{"tf_status", "odd"}});
    openCamera();
    settle();                 // the page is covered while it reads the records
    home.call("killBroker");  // nobody tells the page
    change(door, 7, {{"tf_status", "1/2"}});
    tap(*mainView().pictureBtn);
    EXPECT_TRUE(toasted("尚未获取到TF卡状态"));
    settle();
    tap(*mainView().pictureBtn);
    EXPECT_TRUE(toasted("正在拍照"));
}

TEST_F(Events, FollowTheCardWhileThePageIsShown)
{
    openCamera();
    const auto says = [&](const QString& text) {
        return sees([&] { return tap(*mainView().pictureBtn), toasts().contains(text); });
    };
    change(door, 7, {{"tf_status", "formating"}});
    EXPECT_TRUE(says("TF卡正在格式化"));
    change(door, 7, {{"tf_status", "1/2"}});
    EXPECT_TRUE(says("正在拍照"));

    home.call("killBroker");
    change(door, 7, {{"tf_status", "null"}});
    home.call("startBroker");
    EXPECT_TRUE(says("TF卡未插入"));
}

TEST_F(Events, KeepTheMarkOfNewFirmwareWhileTheCameraIsSilent)
{
    openCamera();
    const auto isMarked = [&] {
        return mainView().rightBtn().image(ui::State::Normal) == ui::Image::named("更多按钮_red");
    };
    wait(4s);
    ASSERT_TRUE(sees(isMarked));
    toBackground();
    platform::notify(cameraVersionNew);
    wait(11s);
    EXPECT_TRUE(isMarked());
}

TEST_F(Events, OfferNoLiveViewOfACameraThatIsNotReached)
{
    startAtHome();
    setTime(home, "2016-05-01T08:30");
    const auto staysOffline = [&](const char* why, bool isTurnedDown = false) {
        auto& main = openDevice<CMEventListVC>(door);
        if (isTurnedDown)  // the page is online, and asks, until the camera has checked the login
            EXPECT_TRUE(cameraGets("check_user") && cameraGets("get_status"));
        QElapsedTimer real;
        real.start();
        until([&] { return real.elapsed() > 300; });
        EXPECT_TRUE(sees([&] { return !main.online(); })) << why;
        tap(*mainView().liveBtn);
        EXPECT_TRUE(toasted("摄像头未连接") && pageName() == "CMEventListVC") << why;
        picture("camera events offline");
        tapRight();  // the cloud's pushes go on, and are stopped there
        const bool hasId = valueOf(door, 1)["sign"].toString().count('/') == 2;
        EXPECT_EQ(pageName(), hasId ? "KRCAMSettingVC" : "CMEventListVC") << why;
        stack().popToMain(false);
    };
    setReachability(platform::Reachability::None);
    staysOffline("no network");
    setReachability(platform::Reachability::WiFi);
    change(door, 1, {{"sign", did + "/admin"}});
    staysOffline("no password");
    EXPECT_EQ(home.call("cameraRequests"), QJsonArray());
    change(door, 1, {{"sign", did + "/admin/wrong"}});
    staysOffline("a wrong password", true);
    EXPECT_TRUE(sees([&] { return steer()["sessions"] == 0; }));
}

TEST_F(Events, OfferTheLiveViewAgainHoweverLongTheCameraWasAway)
{
    auto& main = openCamera();
    for (const auto time : {10s, 40s, 150s}) {
        SCOPED_TRACE(time.count());
        loseCamera(time);
        EXPECT_TRUE(time < 13s || !main.online());
        EXPECT_TRUE(seesAfterATry([&] { return main.online(); }));
    }
    steer({{"silent", true}});  // and the servers don't know it
    worksWithin(150s);
    EXPECT_FALSE(main.online());
    steer({{"silent", false}});
    EXPECT_TRUE(seesAfterATry([&] { return main.online(); }));
    goLive();
}

TEST_F(Events, LookForALostCameraOnlyWhileItsPageIsOpenAndThePhoneAwake)
{
    openCamera();
    EXPECT_TRUE(cameraGets("get_status"));  // or it would read it when it is back, as if from the last page
    setCamera(false);
    worksWithin(20s);
    EXPECT_TRUE(worksWithin(20s));
    toBackground();
    EXPECT_TRUE(until([] { return threadsApart() == 0; }));
    EXPECT_FALSE(worksWithin(30s));
    toForeground();
    tap(*mainView().liveBtn);
    EXPECT_TRUE(toasted("正在连接摄像头"));
    worksWithin(15s);
    EXPECT_TRUE(worksWithin(20s));
    tapBack();
    EXPECT_TRUE(until([] { return threadsApart() == 0; }));
    EXPECT_FALSE(worksWithin(30s));

    setCamera(true);
    steer({{"password", "another"}});
    change(door, 1, {{"sign", did + "/admin/wrong"}});
    forgetRequests();
    auto& main = openDevice<CMEventListVC>(door);
    EXPECT_TRUE(cameraGets("check_user") && cameraGets("get_status") && sees([&] { return !main.online(); }));
    setCamera(false);
    worksWithin(20s);
    EXPECT_FALSE(worksWithin(30s)) << "after a wrong login";
    setCamera(true);
    change(door, 1, {{"sign", did + "/admin/another"}});
    EXPECT_TRUE(seesAfterATry([&] { return main.online(); }));
}

TEST_F(Events, ConnectTheCameraOnceItsLoginCanBeRead)
{
    startAtHome();
    const std::function<void()> ends[]{[&] {
                                           home.setGate("https");
                                           setReachability(platform::Reachability::WiFi);
                                       },
                                       [] {}};
    for (const auto& end : ends) {  // the phone has no network, or the cloud refuses the first reading
        if (&end == ends) {
            home.setGate("https", {.refuse = true});
            setReachability(platform::Reachability::None);
        } else {
            refuse("/get_last", 4);
        }
        auto& main = openDevice<CMEventListVC>(door);
        EXPECT_FALSE(main.online());
        end();
        toasts();
        EXPECT_TRUE(sees([&] { return main.online() && records().size() == 5; }));
        EXPECT_TRUE(toasts().isEmpty() && !shows("加载失败"));
        tapBack();
    }
}

TEST_F(Events, ConnectNothingForAPageThatWasLeft)
{
    startAtHome();
    stack().push(screens::pageOfDevice(device(door)), false);
    stack().popToMain(false);
    settle();
    wait(5s);
    EXPECT_EQ(threadsApart(), 0);
}

TEST(CardStatus, IsReadFromItsText)
{
    for (const auto& [status, state, text] : {std::tuple{"1024/30000", CardStatus::Ready, "1.0/29.3GB"},
                                              {"1023/30000", CardStatus::Ready, "1023.0/30000.0MB"},
                                              {"unformatted", CardStatus::Unformatted, "TF卡未格式化"},
                                              {"null", CardStatus::Missing, "TF卡未插入"},
                                              {"1/2/3", CardStatus::Recording, "正在录像"},
                                              {"odd", CardStatus::Recording, "正在录像"}}) {
        CardStatus card;
        card.take({{"tf_status", "recording"}}, CardStatus::Wording::Short);
        card.take({{"tf_status", status}});
        EXPECT_EQ(std::pair(card.tfCardStatus, card.tfCapacity), std::pair(state, QString(text))) << status;
        card.take({});
        EXPECT_EQ(card.tfCardStatus, CardStatus::Missing);
    }
}

// The camera that only has clips

class Clips : public CameraPages {
protected:
    static inline const QString garage = "车库摄像头";

    QStringList states()
    {
        QStringList found;
        for (const auto& cell : pageView<KRVideoListView>().tableView->visibleCells()) {
            const auto picture =
                static_cast<KRVideoListCell&>(*cell).stateButton->backgroundImage(ui::State::Normal);
            for (const QString state : {"下载", "删除", "播放"}) {
                if (picture == ui::Image::named("S【设备控制】$按钮" + state))
                    found += state;
            }
        }
        return found;
    }
    void chooseTab(int index) { tap(*pageView<KRVideoListView>().segment->subviews()[index]); }
    void tapRow(int row) { tap(*pageView<KRVideoListView>().tableView->cellForRow({0, row})); }
    QString downloadFirst()
    {
        openDevice(garage);
        tapRow(0);
        settle();
        wait(1s);
        return CMRecord::recordsWithEp(device(garage)->epId()).value().at(0).localUrl;
    }
};

TEST_F(Clips, AreDownloadedKeptAndPlayed)
{
    EXPECT_THAT(downloadFirst().toStdString(),
                testing::MatchesRegex("5d1f0a6c7b2e4f04/00124b000000010d/video/.*-video.mp4.mp4"));
    EXPECT_THAT(states(), ElementsAre("播放", "下载"));
    picture("camera clips");
    restart();
    openDevice(garage);
    EXPECT_THAT(states(), ElementsAre("播放", "下载"));
    chooseTab(1);
    EXPECT_THAT(states(), ElementsAre("播放"));

    tapRow(0);
    auto player = std::static_pointer_cast<H264VideoPlayer>(page().shared_from_this());
    EXPECT_TRUE(until([&] { return player->playWindow().image().size() == QSizeF(426, 239); }));
    picture("camera clips playing");
    EXPECT_TRUE(player->isPlaying());
    wait(2s);
    EXPECT_FALSE(player->isPlaying() || player->playWindow().image().isNull());
    screen.drag({60, 300}, {200, 300});
    wait(1s);
    tapRow(0);
    player = std::static_pointer_cast<H264VideoPlayer>(page().shared_from_this());
    screen.drag({60, 300}, {200, 300});
    EXPECT_FALSE(player->isPlaying());
    EXPECT_EQ(pageName(), "KRVideoListVC");
}

TEST_F(Clips, SayFailuresAndKeepTheChosenTab)
{
    startAtHome();
    refuse("/list_data");
    openDevice(garage);
    EXPECT_TRUE(toasted("历史记录获取失败") && pageView<KRVideoListView>().noDataView->isHidden());
    picture("camera clips failed");
    tap("加载失败，点击重试");
    settle();
    EXPECT_TRUE(!shows("加载失败") && !states().isEmpty());
    tapBack();

    stack().push(screens::pageOfDevice(device(garage)), false);
    chooseTab(1);
    settle();
    EXPECT_TRUE(states().isEmpty() && shows("最近12小时"));
    picture("camera clips none");
    chooseTab(0);
    refuse("/get_data");
    tapRow(1);
    EXPECT_TRUE(toasted("不行"));
    wait(1s);
    EXPECT_THAT(states(), ElementsAre("下载", "下载"));
    EXPECT_TRUE(all<ui::ZuvoCountUpView>().isEmpty());

    home.call("fault", {{"path", "/get_data"}, {"hold", true}});
    wait(2s);
    tapRow(0);
    EXPECT_THAT(states(), ElementsAre("删除", "下载"));
    picture("camera clips downloading");
    home.call("fault", {{"path", "/get_data"}});
    home.dropConnections("https");

    openPage(std::make_shared<H264VideoPlayer>(inDocuments("missing.mp4")));
    EXPECT_TRUE(toasted("视频无法播放"));
}

TEST_F(Clips, PlayAtTheirOwnPaceAsAMovie)
{
    const auto movie = std::make_shared<MoviePlayViewController>(inDocuments(downloadFirst()));
    page<KRVideoListVC>().showMovie(movie);
    ASSERT_TRUE(until([] { return threadsApart() == 0; }));
    wait(1s);
    tap("暂停");
    picture("camera movie");
    wait(5s);
    tap("播放");
    EXPECT_TRUE(movie->isPlaying());
    wait(600ms);
    EXPECT_EQ(movie->view()->superview(), nullptr);
}

}  // namespace
