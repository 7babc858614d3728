#include "camera/channel/words.h"
#include "camera/ui/camerapages.h"
#include "camera/ui/settings/krcamsettingvc.h"
#include "camera/ui/tfcard/sdcardfilelistvc.h"
#include "home/datacache.h"
#include "linkage/bookings.h"
#include "linkage/rules.h"
#include "support/answers.h"
#include "support/joining.h"
#include "support/timeofday.h"
#include "ui/kit/switch.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/cells.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/prompts.h"
#include "ui/widgets/timepickers.h"

#include <fcntl.h>
#include <unistd.h>

using namespace camera;
using testing::ElementsAre;

static std::atomic<bool> diskIsStuck = false;

// In the place of the system's, so that a test can hold up the deletion of one file.
extern "C" int unlink(const char* path) noexcept
{
    if (std::string_view(path).ends_with("/stuck.jpg"))
        diskIsStuck.wait(true);
    return unlinkat(AT_FDCWD, path, 0);
}

namespace {

class Settings : public CameraPages {
protected:
    void open()
    {
        openCamera();
        tapRight();
        EXPECT_TRUE(cameraGets("get_params"));
        scroll(true);
        EXPECT_TRUE(reads("2.4."));
        settle();
        scroll(false);
    }
    void scroll(bool toEnd)
    {
        auto& table = page<KRCAMSettingVC>().settingView().tabelView();
        table.setContentOffset(toEnd ? table.maximumOffset() : table.minimumOffset());
    }
    void tapRow(const QString& title)
    {
        scroll(false);
        scroll(!texts().contains(title));
        tap(title);
    }
    void startUpgrade(const QJsonObject& how = {})
    {
        scroll(true);
        EXPECT_TRUE(sees([&] { return screen.find("1") != nullptr; }));
        steer(how);
        tapRow("固件更新");
        tap("确定");
    }
    ui::Switch& switchOf(const QString& title)
    {
        const auto y = [](const ui::View* view) { return view->toWindow().map(view->bounds().center()).y(); };
        const auto switches = all<ui::Switch>();
        return **std::ranges::min_element(
            switches, {}, [&](auto* one) { return std::abs(y(one) - y(screen.find(title))); });
    }
    void giveWifi(const QString& password)
    {
        tapRow("配置wifi信息");
        fill(all<ui::KRPwdAlertView>().at(0)->textField(), password);
        picture("camera wifi password");
        tap("确定");
    }
    // Those of this camera, with what they push.
    QList<linkage::StoredLinkage> linkages()
    {
        settle();
        return testing_support::foundBy<QList<linkage::StoredLinkage>>([](auto done) {
                   linkage::findLinkages(linkage::beginningWith("anonymity_linkage:" + epId), done);
               })
            .value();
    }
};

TEST_F(Settings, SwitchNoticesAndTheMotionAlarm)
{
    steer({{"settings", QJsonObject{{"alarm_motion_armed", 2}, {"wifi_ssid", ""}}}});
    open();
    EXPECT_TRUE(sees([&] { return switchOf("移动侦测开关").isOn(); }));
    EXPECT_TRUE(toasts().isEmpty());  // a camera with a cable announces no restart
    picture("camera settings");

    tap(switchOf("内容推送"));
    const auto rules = linkages();
    ASSERT_EQ(rules.size(), 2);
    EXPECT_EQ(rules[0].rule.desc, "anonymity_linkage:" + epId + ":5");
    EXPECT_EQ(rules[0].modes.first().alerts.at(0).message, "门口摄像头有新的图片");
    EXPECT_EQ(rules[1].modes.first().alerts.at(0).extras["epinfos"], accessId + '/' + epId + "/10090003");
    tap(switchOf("内容推送"));
    EXPECT_TRUE(linkages().isEmpty());

    tap(switchOf("移动侦测开关"));
    EXPECT_TRUE(
        cameraGets("set_alarm.cgi?motion_armed=0&motion_sensitivity=6&input_armed=6&ioin_level=6&preset=0&"));
    EXPECT_TRUE(cameraGets("get_params") && !switchOf("移动侦测开关").isOn());
    EXPECT_TRUE(sees([&] { return switchOf("移动侦测开关").isEnabled(); }));

    // It still hears the camera when it is shown again, where the switch rests until the camera answers, and
    // after the background.
    steer({{"deaf", true}});
    tapBack();
    tapRight();
    EXPECT_FALSE(switchOf("移动侦测开关").isEnabled());
    steer({{"deaf", false}});
    toBackground();
    EXPECT_TRUE(sees([&] { return steer()["sessions"] == 0; }));
    tap(switchOf("移动侦测开关"));
    EXPECT_TRUE(toasted("摄像头未连接") && !switchOf("移动侦测开关").isOn());
    EXPECT_TRUE(shows("状态未知"));
    picture("camera settings without the camera");
    steer({{"settings", QJsonObject{{"alarm_motion_armed", 1}}}});
    toForeground();
    EXPECT_TRUE(sees([&] { return switchOf("移动侦测开关").isOn(); }));
    EXPECT_FALSE(shows("状态未知"));
}

TEST_F(Settings, NoticesTellOfEachNewPictureAndClipAndLeadToTheLiveView)
{
    open();
    tap(switchOf("内容推送"));
    ASSERT_EQ(linkages().size(), 2);
    tapBack();
    for (const auto& [button, text] : {std::pair{mainView().pictureBtn, "门口摄像头有新的图片"},
                                       {mainView().videoBtn, "门口摄像头有新的视频"},
                                       {mainView().pictureBtn, "门口摄像头有新的图片"}}) {
        tap(*button);
        EXPECT_TRUE(toasted(text));
    }
    EXPECT_EQ(home.call("alerts").toArray().size(), 3);

    tapBack();
    platform::notify(platform::phonenotice::willResignActive);
    home.call("tapPush");
    EXPECT_TRUE(isLiveSoon());
}

TEST_F(Settings, HandTheCameraOverToThePhonesWifi)
{
    home.call("join", {{"name", "别处"}});
    open();
    giveWifi("secret99");
    EXPECT_TRUE(toasted("没有找到该Wi-Fi网络"));

    home.call("join", {{"name", "邻居"}});
    ASSERT_TRUE(sees([] { return platform::phone().network->wifiName() == "邻居"; }));
    for (const auto& password : {QString("a&b"), QString(128, 'x')}) {
        giveWifi(password);
        EXPECT_TRUE(toasted("不支持的字符"));
    }
    steer({{"deaf", true}});
    giveWifi("secret99");
    EXPECT_TRUE(cameraGets("wifi_scan"));
    wait(30s);
    EXPECT_TRUE(toasted("没有找到该Wi-Fi网络"));
    const auto answer = [&](int code, const QByteArray& body) {
        const auto reply = words<quint16>({0x0A01, quint16(code), quint16(body.size()), 0}) + body;
        home.call("cameraSends", {{"channel", 0}, {"hex", QString(reply.toHex())}});
    };
    for (const bool isRefused : {true, false}) {
        giveWifi("secret99");
        answer(wifiScanReply, "ap_number=1; ap_ssid[0] =\"邻居\";");
        EXPECT_TRUE(cameraGets("set_wifi"));
        isRefused ? answer(setWifiReply, "var result=-1;") : wait(30s);
        EXPECT_TRUE(toasted(isRefused ? "操作失败" : "操作超时"));
    }
    giveWifi("secret99");
    toBackground();
    EXPECT_TRUE(toasted("摄像头未连接"));
    steer({{"deaf", false}});
    toForeground();
    EXPECT_TRUE(cameraGets("get_params"));
    wait(1s);

    giveWifi("");
    ASSERT_TRUE(screen.find("该Wi-Fi没有密码吗？"));
    tap("取消");

    giveWifi("secret99");
    EXPECT_TRUE(toasted("wifi配置中,摄像头正在重启") && cameraGets("reboot"));
    const auto taken = steer()["settings"];
    EXPECT_EQ(QJsonArray(
                  {taken["wifi_ssid"], taken["wifi_wpa_psk"], taken["wifi_authtype"], taken["wifi_channel"]}),
              QJsonArray({"邻居", "secret99", 2, 11}));
}

TEST_F(Settings, UpgradeTheFirmware)
{
    open();
    scroll(true);
    EXPECT_TRUE(sees([&] { return screen.find("1") != nullptr; }));
    picture("camera settings lower");
    tapRow("固件更新");
    EXPECT_TRUE(shows("升级到最新固件版本2.4.10?") && shows("(当前版本2.4.9)"));
    picture("camera settings upgrade");
    steer({{"busy", true}});
    tap("确定");
    EXPECT_TRUE(toasted("正在升级中") && toasted("固件正在更新"));
    tapBack();  // its end is told there, too
    steer({{"busy", false}});
    EXPECT_TRUE(toasted("固件更新完成") && sees([&] { return steer()["restarts"] == 1; }));
    wait(3s);
    EXPECT_TRUE(sees([&] { return page<CMEventListVC>().online(); }));
    EXPECT_TRUE(
        sees([&] { return mainView().rightBtn().image(ui::State::Normal) == ui::Image::named("更多按钮"); }));
    tapRight();
    EXPECT_TRUE(cameraGets("auto_download_file") && cameraGets("get_status") && cameraGets("get_params"));
    EXPECT_TRUE(sees([&] { return tapRow("固件更新"), toasts().contains("已经是最新版本！"); }));
    EXPECT_TRUE(shows("2.4.10"));
}

TEST_F(Settings, FindTheCameraAgainAfterAnUpgradeAndAChangeOfWifi)
{
    const auto isAwayFor = [&](int restart, platform::Ms time) {
        EXPECT_TRUE(sees([&] { return steer()["restarts"] == restart; }));
        loseCamera(time);
        EXPECT_TRUE(seesAfterATry([&] { return cameraGets("get_params"); }));
    };
    home.call("join", {{"name", "邻居"}});
    open();
    startUpgrade({{"busy", true}});
    isAwayFor(1, 150s);
    steer({{"busy", false}});
    EXPECT_TRUE(toasted("固件更新完成"));
    giveWifi("secret99");
    isAwayFor(2, 40s);
}

TEST_F(Settings, AreLockedUntilAnUpgradeEnds)
{
    home.call("cameraFirmware", {{"version", ""}});
    open();
    home.call("cameraFirmware", {{"version", "3.0"}});
    tapRow("固件更新");
    EXPECT_TRUE(toasted("未能获取最新固件版本"));
    EXPECT_TRUE(sees([&] { return screen.find("1") != nullptr; }));

    steer({{"deaf", true}});
    for (const int fails : {1, 0}) {  // or is never heard of again
        tapRow("固件更新");
        tap("确定");
        wait(1min);
        change(door, 7, {{"tf_status", QStringLiteral("%1/2").arg(fails)}});
        EXPECT_TRUE(reads(QStringLiteral("%1.0/2.0MB").arg(fails)));
        toasts();
        for (const auto* row : {"TF卡记录", "配置wifi信息", "固件更新", "TF卡格式化"}) {
            tapRow(row);
            EXPECT_TRUE(pageName() == "KRCAMSettingVC" && all<ui::Sheet>().isEmpty() && toasts().isEmpty())
                << row;
        }
        scroll(false);
        tap(switchOf("移动侦测开关"));
        EXPECT_FALSE(switchOf("移动侦测开关").isOn());
        fails ? change(door, 9, {{"upgrade", "failed"}}) : wait(9min);
        EXPECT_TRUE(toasted(fails ? "固件更新失败" : "固件更新超时"));
        tapRow("TF卡格式化");
        tap("取消");
    }
}

TEST_F(Settings, FollowAnUpgradeAfterTheCameraWasLeft)
{
    open();
    startUpgrade({{"deaf", true}});
    EXPECT_TRUE(cameraGets("auto_download_file"));
    stack().popToMain(false);
    wait(1s);
    steer({{"deaf", false}});

    openCamera();
    tapRight();
    tapRow("TF卡格式化");
    EXPECT_TRUE(pageName() == "KRCAMSettingVC" && all<ui::Sheet>().isEmpty()) << "is still locked";
    const auto settings = page().life();
    stack().popToMain(false);
    settle();
    change(door, 9, {{"upgrade", "complete"}});
    EXPECT_TRUE(toasted("固件更新完成"));
    EXPECT_TRUE(sees([&] { return settings.expired(); }));
}

TEST_F(Settings, BelieveTheCameraWhenTheReportsOfAnUpgradeWereMissed)
{
    for (const bool isLeft : {false, true}) {
        steer({{"version", "2.4.9"}});
        open();
        home.call("killBroker");
        startUpgrade();
        EXPECT_TRUE(toasted("正在升级中") && cameraGets("auto_download_file"));
        if (isLeft) {
            stack().popToMain(false);
            EXPECT_TRUE(sees([&] { return steer()["restarts"] == 2; }));
            wait(9min);
        }
        EXPECT_TRUE(toasted("固件更新完成"));
        stack().popToMain(false);
        home.call("startBroker");
        EXPECT_TRUE(sees([&] { return steer()["sessions"] == 0; }));
    }
}

TEST_F(Settings, TakeNoEarlierUpgradesEndForThisOnes)
{
    change(door, 9, {{"upgrade", "complete"}});
    open();
    startUpgrade({{"deaf", true}});
    EXPECT_TRUE(toasted("正在升级中"));
    home.call("killBroker");
    home.call("startBroker");
    EXPECT_TRUE(sees([&] { return timesAsked("/get_last") > 0; }));
    settle();
    tapRow("TF卡格式化");
    EXPECT_TRUE(all<ui::Sheet>().isEmpty() && toasts().isEmpty()) << "is still locked";

    // Whoever logs in next has nothing to do with it.
    const auto settings = page().life();
    stack().popToMain(false);
    settle();
    EXPECT_FALSE(settings.expired());
    model::ZDUserDefault::sharedDefault().logOut();
    EXPECT_TRUE(sees([&] { return settings.expired(); }));
    wait(10min);
    EXPECT_TRUE(toasts().isEmpty());
}

TEST_F(Settings, FormatTheCard)
{
    open();
    steer({{"deaf", true}});
    tapRow("TF卡格式化");
    EXPECT_TRUE(shows("格式化后数据会丢失哦"));
    tap("确定");
    EXPECT_TRUE(toasted("正在格式化") && cameraGets("set_formatsd"));
    for (const auto* row : {"TF卡记录", "TF卡格式化"}) {
        tapRow(row);
        EXPECT_TRUE(pageName() == "KRCAMSettingVC" && all<ui::Sheet>().isEmpty()) << row << " isn't locked";
    }
    wait(30s);

    steer({{"deaf", false}, {"busy", true}});
    tapRow("TF卡格式化");
    tap("确定");
    EXPECT_TRUE(toasted("正在格式化") && reads("TF卡正在格式化"));
    steer({{"busy", false}});
    EXPECT_TRUE(toasted("格式化成功！") && reads("0.0/15360.0MB"));

    tapRow("TF卡记录");
    wait(30s);
    EXPECT_TRUE(toasted("没有读取到文件"));
    picture("camera card empty");
    tapBack();
    scroll(true);
    change(door, 7, {{"tf_status", "null"}});
    EXPECT_TRUE(reads("TF卡未插入"));
    tapRow("TF卡格式化");
    tap("确定");
    tapRow("TF卡记录");
    EXPECT_THAT(toasts(), ElementsAre("tf卡未插入", "TF卡未插入"));
}

TEST_F(Settings, DoNotTakeAnUnknownCardForAMissingOne)
{
    startAtHome();
    change(door, 7, {{"tf_status", "odd"}});
    open();
    tapRow("TF卡格式化");
    tap("确定");
    tapRow("TF卡记录");
    EXPECT_THAT(toasts(), ElementsAre(CardStatus().whyNot(), CardStatus().whyNot()));
}

TEST_F(Settings, ListAndPlayTheCardsFiles)
{
    open();
    tapRow("TF卡记录");
    auto& list = page<SDCardFilelistVC>();
    auto& table = *pageView<SDCardFilelistView>().tableview;
    for (const size_t count : {10, 20, 23}) {
        ASSERT_TRUE(sees([&] { return list.fileArray().size() == count; }));
        wait(500ms);
        table.setContentOffset(table.maximumOffset());
        tap("加载下一页");
    }
    EXPECT_TRUE(toasted("没有读取到更多文件"));
    EXPECT_FALSE(shows("重试")) << "the list is whole";
    picture("camera card");
    table.setContentOffset({});

    const auto showsStill = [&] {
        return until([&] { return wait(1ms), !pageView<PlayView>().player().isHidden(); });
    };
    screen.tap(*table.cellForRow({0, 0}));
    EXPECT_TRUE(showsStill() && streams({}));
    EXPECT_TRUE(
        cameraGets("livestream.cgi?streamid=4&filename=" + list.fileArray()[0].fileName + "&offset=0&"));
    wait(10s);
    picture("camera card still");
    screen.tap(pageView<PlayView>().player());
    const auto& video = *all<ui::VideoView>().at(0);
    const auto still = video.picture().bytes;
    EXPECT_TRUE(sees([&] { return video.picture().bytes != still; }) &&
                pageView<PlayView>().player().isHidden());
    steer({{"silent", true}});
    EXPECT_TRUE(sees([&] { return wait(200ms), pageName() == "SDCardFilelistVC"; }));
    steer({{"silent", false}});

    toBackground();
    toForeground();
    EXPECT_TRUE(cameraGets("check_user") && cameraGets("get_status"));
    wait(1s);
    screen.tap(*table.cellForRow({0, 1}));
    EXPECT_TRUE(showsStill());
    wait(1s);
    auto& closer = pageView<PlayView>().closer();
    closer.send(ui::Event::UpInside);
    closer.send(ui::Event::UpInside);
    wait(1s);
    EXPECT_EQ(pageName(), "SDCardFilelistVC");

    screen.tap(*table.cellForRow({0, 1}));
    EXPECT_TRUE(showsStill());
    wait(1s);
    screen.tap(pageView<PlayView>().player());
    toBackground();
    toForeground();
    wait(5s);
    EXPECT_TRUE(toasted("连接已断开，播放中止") && pageName() == "SDCardFilelistVC");

    toBackground();
    tap(*table.cellForRow({0, 0}));
    wait(1s);
    EXPECT_TRUE(toasted("摄像头未连接") && pageName() == "SDCardFilelistVC");
}

TEST_F(Settings, PlayTheCardsFilesAgainAfterASpoiltFrame)
{
    open();
    tapRow("TF卡记录");
    ASSERT_TRUE(sees([] { return page<SDCardFilelistVC>().fileArray().size() == 10; }));
    wait(1s);
    home.call("cameraSends", {{"channel", 4}, {"hex", QString(QByteArray(64, '\xEE').toHex())}});
    const auto& file = *pageView<SDCardFilelistView>().tableview->cellForRow({0, 0});
    screen.tap(file);
    EXPECT_TRUE(toasted("无法播放该文件"));
    wait(500ms);
    screen.tap(file);  // the link is being made anew
    EXPECT_TRUE(sees([&] { return !pageView<PlayView>().player().isHidden(); }));
    EXPECT_TRUE(toasts().isEmpty());
}

TEST_F(Settings, ListTheCardsFilesWhenTheCameraIsBack)
{
    startAtHome();
    setTime(home, "2016-05-01T08:00");
    open();
    steer({{"deaf", true}});
    tapRow("TF卡记录");
    EXPECT_TRUE(cameraGets("get_record_file"));
    const auto& list = page<SDCardFilelistVC>();
    const auto files = [&] {
        QJsonArray names;
        for (const auto& file : list.fileArray())
            names += file.fileName;
        return names;
    };
    const auto showsFirst = [&](int count) {
        auto all = steer()["files"].toArray();
        while (all.size() > count)
            all.removeLast();
        return sees([&] { return files() == all; });
    };
    const auto begin = platform::now();
    home.call("cameraCloses");
    steer({{"deaf", false}});
    EXPECT_TRUE(showsFirst(10));
    EXPECT_LT(platform::now() - begin, 20s);
    wait(500ms);
    auto& table = *pageView<SDCardFilelistView>().tableview;
    table.setContentOffset(table.maximumOffset());
    tap("加载下一页");
    EXPECT_TRUE(showsFirst(20));

    wait(500ms);
    const auto place = table.contentOffset();
    toasts();
    toBackground();
    setTime(home, "2016-05-02T08:00");
    steer({{"files", 18}});
    toForeground();
    EXPECT_TRUE(showsFirst(20));
    EXPECT_EQ(files().size(), 18);
    EXPECT_TRUE(table.contentOffset() == place && toasts().isEmpty() && !shows("重试"));
}

TEST_F(Settings, SayWhenTheCardHasMoreFilesThanAreListed)
{
    startAtHome();
    setTime(home, "2016-05-01T08:00");
    steer({{"files", 1}});
    open();
    tapRow("TF卡记录");
    const auto lists = [this](size_t count) {
        return sees([&] { return page<SDCardFilelistVC>().fileArray().size() == count; });
    };
    ASSERT_TRUE(lists(1));
    setTime(home, "2016-05-06T08:00");
    steer({{"files", 49}});  // 48 before that one
    for (const size_t count : {11, 21, 31, 39, 39}) {
        wait(500ms);
        auto& table = *pageView<SDCardFilelistView>().tableview;
        table.setContentOffset(table.maximumOffset());
        tap("加载下一页");
        EXPECT_TRUE(lists(count));
    }
    wait(5s);
    tap("没有读取到更多文件，点击重试");
    EXPECT_TRUE(lists(49));
}

TEST(CardFiles, AreNamedByKindAndTime)
{
    for (const auto& [name, title, detail] :
         {std::tuple{"20150312143005_010.h264", "视频文件", "2015年03月12日02:30pm"},
          {"20150305120500_1.jpg", "图片文件", "2015年03月 5日00:05pm"},
          {"20150305000500_jpg.h264", "视频文件", "2015年03月 5日00:05am"},
          {"notes.txt", "未知格式", "notes.txt"}}) {
        EXPECT_EQ(SDCardFile{name}.title(), title);
        EXPECT_EQ(SDCardFile{name}.detail(), detail);
    }
    EXPECT_EQ(KRCAMSettingVC::sizeText(1023.5) + KRCAMSettingVC::sizeText(1024), "1023.50M1.00G");
}

TEST_F(Settings, ClearTheMediaOfThisCameraOnly)
{
    startAtHome();
    const QString snapshot = "HOMECAM000101DO_IPCAM_2016-05-01_08:30:00.jpg";
    const QStringList media{did + '/' + snapshot, accessId + '/' + epId + "/photo/a.jpg",
                            "FORMERACCESSID/" + epId + "/video/a.mp4", epId.toUpper() + "/old.jpg"};
    const QStringList others{"Documentation/" + did + "/Preset/preset0.png", accessId + "/other/photo/a.jpg"};
    for (const auto& file : media + others)
        platform::writeFile(inDocuments(file), QByteArray(1 << 19, 'x'));
    PicPathManagement().InsertPicPath(did, "2016-05-01", snapshot);
    for (const auto& id : {epId, QString("other")})
        CMRecord::of(id, true).insert();
    open();
    scroll(true);
    EXPECT_TRUE(reads("2.00M"));
    tapRow("清除本地媒体文件");
    EXPECT_TRUE(shows("清理本地缓存（2.00M）?") && shows("录像和照片也会删除"));
    tap("立即清理");
    EXPECT_TRUE(reads("0.00M"));
    for (const auto& file : media + others)
        EXPECT_EQ(QFile::exists(inDocuments(file)), others.contains(file)) << qPrintable(file);
    EXPECT_EQ(CMRecord::selectAll().value().size(), 1);
    settle();
    wait(1s);
    tapBack();
    EXPECT_EQ(page<CMEventListVC>().dataSource().size(), 5);  // those of the cloud
}

TEST_F(Settings, SayThatAClearingTakesTooLongAndFinishIt)
{
    platform::writeFile(inDocuments(did + "/stuck.jpg"), QByteArray(1 << 19, 'x'));
    open();
    scroll(true);
    ASSERT_TRUE(reads("0.50M"));
    diskIsStuck = true;
    tapRow("清除本地媒体文件");
    tap("立即清理");
    wait(58s);
    EXPECT_EQ(all<ui::ZuvoLoadingView>().size(), 1);
    wait(3s);
    EXPECT_TRUE(toasted("这个删除操作太耗时了，歇会吧") && all<ui::ZuvoLoadingView>().isEmpty());
    diskIsStuck = false;
    diskIsStuck.notify_all();
    EXPECT_TRUE(reads("0.00M"));
}

TEST_F(Settings, DeleteACameraThatIsItsOwnHub)
{
    open();
    goAway();
    tap("删除设备");
    EXPECT_TRUE(toasted("请将手机网络切换到与主机同一网络环境中"));
    goAway(false);
    hear("A0B1C2D30003");
    tap("删除设备");
    EXPECT_TRUE(shows("录像和照片将无法查看"));
    goAway();  // while the question stands
    timesAsked("/del_gw_list");
    tap("确定");
    EXPECT_TRUE(toasted("请将手机网络切换到与主机同一网络环境中"));
    EXPECT_EQ(timesAsked("/del_gw_list"), 0);
    goAway(false);
    hear("A0B1C2D30003");
    for (const QString path : {"/list_ep", "/del_gw_list"}) {  // others may hang on it, too
        refuse(path);
        tap("删除设备");
        tap("确定");
        EXPECT_TRUE(toasted("删除失败"));
        EXPECT_EQ(timesAsked("/del_gw_list"), path == "/del_gw_list");
    }
    wait(1s);
    home.call("fault", {{"path", "/del_gw_list"}, {"status", 500}, {"hold", true}, {"times", 1}});
    timesAsked("/del_gw_list");
    tap("删除设备");
    tap("确定");
    EXPECT_TRUE(until([&] { return timesAsked("/del_gw_list") == 1; }));
    wait(15s);  // a silent cloud is given up before the overlay is
    EXPECT_TRUE(toasted("删除失败"));
    wait(30s);
    EXPECT_TRUE(toasts().isEmpty() && all<ui::ZuvoLoadingView>().isEmpty());
    hear("A0B1C2D30003");
    tap("删除设备");
    tap("确定");
    EXPECT_TRUE(sees([&] { return pageName() == "KRMainVC" && steer()["sessions"] == 0; }));
    settle();
    EXPECT_EQ(::home::KRDataCache::sharedInstance().gateway_list().size(), 3);
}

TEST_F(Settings, LeaveTheHubOfACameraThatIsBehindOne)
{
    const auto behind = device("大门门磁");  // stands for one: the page looks at the hub only
    openPage(std::make_shared<KRCAMSettingVC>(behind, std::make_shared<CameraSession>()));
    timesAsked("/del_gw_list");
    tap("删除设备");
    tap("确定");
    EXPECT_TRUE(sees([&] { return pageName() == "KRMainVC"; }));
    settle();
    EXPECT_EQ(timesAsked("/del_gw_list"), 0);
    EXPECT_TRUE(
        sees([&] { return !::home::KRDataCache::sharedInstance().getDeviceWithEpId(behind->epId()); }));

    // Also where a camera that is a hub has got another device.
    hear("A0B1C2D30003");
    addToHub(home, *device("厨房开关"), "A0B1C2D30003");
    open();
    tap("删除设备");
    tap("确定");
    EXPECT_TRUE(sees([&] { return pageName() == "KRMainVC"; }));
    EXPECT_EQ(timesAsked("/del_gw_list"), 0);
}

// Timed pushes

class TimedPushes : public Settings {
protected:
    void openList()
    {
        startAtHome();
        setTime(home, "2016-05-03T08:00");
        open();
        tap("定时推送");
        settleAll();
    }
    void settleAll()
    {
        for (int round = 0; round < 2; ++round) {  // the list loads when the editor has left
            settle();
            wait(500ms);
        }
    }
    void add(const QString& name, const QStringList& choices = {})
    {
        tapRight();
        fill("请输入名字", name);
        for (const auto& choice : choices)
            tap(choice);
        tap("完成");
        settleAll();
    }
    int modeCount()
    {
        settle();
        return int(testing_support::foundBy<::home::Modes>([](auto done) {
                       ::home::KRDataCache::sharedInstance().modesAnonymity(done);
                   })->size());
    }
};

TEST_F(TimedPushes, AreMadeAndLeadToTheLiveView)
{
    openList();
    picture("camera pushes none");
    tapRight();
    tap("完成");
    EXPECT_TRUE(toasted("请设置名称"));
    fill("请输入名字", "a#b");
    tap("完成");
    EXPECT_TRUE(toasted("名称不能包含"));
    wait(1s);
    fill("请输入名字", "孩子放学回到家了");
    screen.key(Qt::Key_Return);
    EXPECT_TRUE(toasted("字符超出最大限制，已经截取"));
    const auto& wheels = *all<ui::ZuvoPickerView>().at(0);
    const auto minutes = wheels.toWindow().map(QPointF(wheels.width() * 0.6, wheels.height() / 2));
    screen.drag(minutes, minutes - QPointF(0, 45), 3s);  // to the next one
    wait(3s);
    picture("camera push new");
    tap("完成");
    settleAll();
    add("早晨", {"执行周期", "工作日"});
    add("周末", {"执行周期", "自定义", "周日", "周六", "确定"});
    add("明天");
    EXPECT_THAT(texts(), testing::IsSupersetOf({"08:01", "上午", "2016年5月3日(单次)", "孩子放学回到家",
                                                "工作日(重复)", "周六,周日(重复)", "2016年5月4日(单次)"}));
    add("第五");
    tapRight();
    EXPECT_TRUE(toasted("定时推送最多只能添加5条"));
    screen.tap(QPointF(282, 64 + 4 * 60 + 30));  // the last one's switch
    EXPECT_EQ(std::ranges::count(linkages(), false, &linkage::StoredLinkage::enabled), 1);
    wait(3s);
    picture("camera pushes");

    passTime(home, 1min);
    EXPECT_TRUE(toasted("门口摄像头孩子放学回到家定时推送"));
    platform::notify(platform::phonenotice::willResignActive);
    home.call("tapPush");
    EXPECT_TRUE(isLiveSoon());
    tap(*pageView<CMLiveView>().sender_close);
    EXPECT_TRUE(shows(door));
    toBackground();
    toForeground();
    EXPECT_TRUE(sees([&] { return page<CMEventListVC>().online(); }));
    EXPECT_EQ(page<CMEventListVC>().device()->gwId, "A0B1C2D30003");
}

TEST_F(TimedPushes, KeepAStoredPeriod)
{
    using linkage::CronTime;
    startAtHome();
    const CronTime period{.cronType = CronTime::WeeklyPeriod,
                          .hourStart = 7,
                          .minuteStart = 5,
                          .hourEnd = 9,
                          .minuteEnd = 30,
                          .week = linkage::workdays};
    linkage::saveBooking(*device(door),
                         {.tag = linkage::tags::push, .name = "上午班", .time = period, .alert = "x"},
                         [](const auto&) {});
    settle();
    open();
    tap("定时推送");
    settleAll();
    tap("上午班");
    settleAll();
    picture("camera push period");
    fill("请输入名字", "早班");
    tap("完成");
    settleAll();
    EXPECT_TRUE(pageName() == "KRCMTimeListVC" && shows("早班"));
    EXPECT_EQ(linkages().at(0).time(), period);
}

TEST_F(TimedPushes, AreChangedOnlyOnceReadAndDeletedWithTheirMode)
{
    openList();
    const int modes = modeCount();
    add("早晨", {"执行周期", "工作日"});
    add("其他");

    refuse("/rule_query");
    tap("早晨");
    EXPECT_TRUE(toasted("不行"));
    wait(1s);
    EXPECT_FALSE(shows("执行周期"));
    tap("完成");
    EXPECT_TRUE(toasted("尚未加载") && reads("工作日"));
    wait(3s);
    picture("camera push stored");
    fill("请输入名字", "");
    tap("执行周期");
    tap("只执行一次");
    tap("完成");
    settleAll();
    EXPECT_TRUE(shows("早晨") && !shows("工作日"));
    EXPECT_EQ(modeCount(), modes + 2);

    tap("早晨");
    settleAll();
    tapBack();
    EXPECT_TRUE(shows("是否放弃该预约的设置？"));
    tap("取消");
    refuse("/del_rule_list");
    tap("删除此推送");
    settleAll();
    EXPECT_TRUE(toasted("不行") && pageName() == "KRCMTimeVC");
    tap("删除此推送");
    settleAll();
    EXPECT_FALSE(shows("早晨"));

    for (const bool isRefused : {true, false}) {
        if (isRefused)
            refuse("/del_rule_list");
        screen.drag({230, 94}, {100, 94});
        wait(500ms);
        tap("删除");
        settleAll();
        EXPECT_EQ(shows("其他"), isRefused);
    }
    EXPECT_TRUE(toasted("不行"));
    EXPECT_EQ(modeCount(), modes);
}

}  // namespace
