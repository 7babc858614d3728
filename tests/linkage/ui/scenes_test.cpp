#include "editors.h"

#include "home/notices.h"
#include "linkage/ui/modeeditor.h"
#include "linkage/ui/modelist.h"
#include "model/room.h"
#include "platform/http.h"
#include "support/joining.h"
#include "ui/kit/activity.h"

using namespace linkage;

namespace {

class Scenes : public Editors {
protected:
    void openList() { openPage("KRModeListVC"); }
    void edit(const QString& name)
    {
        tap(row<KRModeListCell>(name).settingBtn());
        settle();
    }
    QStringList current()
    {
        QStringList names;
        for (const auto* cell : all<KRModeListCell>())
            if (cell->isCurrent())
                names += cell->name();
        return names;
    }
    static QString called() { return model::ZDUserDefault::sharedDefault().modeCalledForUser(userPhone); }
};

TEST_F(Scenes, AreSwitchedAndRemembered)
{
    tap("我的");
    tap("情景模式");
    refuse("/mode_call");
    press("回家");
    EXPECT_TRUE(toasted("情景模式切换失败"));
    EXPECT_EQ(current(), QStringList());

    for (const QString name : {"回家", "离开", "旅游", "起床", "睡眠"}) {
        press(name);
        EXPECT_TRUE(toasted("已切换到" + name));
        picture("scene list " + name);
    }
    EXPECT_TRUE(becomes("餐厅调光灯", 2, {{"light", 10}}));
    hold("/mode_call");
    tap("看电影");
    EXPECT_EQ(current(), QStringList{"看电影"}) << "at once";
    wait(15s);
    EXPECT_TRUE(toasted("情景模式可能已切换"));
    EXPECT_EQ(current(), QStringList{"睡眠"});
    tapBack();
    EXPECT_EQ(called(), "4");
    tap("情景模式");
    settle();
    EXPECT_EQ(current(), QStringList{"睡眠"});
}

TEST_F(Scenes, AFailedReadingIsSaidUntilItIsRepeated)
{
    refuse("/mode_list", -1);
    openList();
    EXPECT_TRUE(toasted("不行") && shows("加载失败，点击重试"));
    mend("/mode_list");
    press("加载失败，点击重试");
    EXPECT_TRUE(shows("睡眠") && !shows("加载失败"));
    cut("/mode_list");
    tapRight();
    tapBack();
    settle();
    EXPECT_TRUE(shows("睡眠") && shows("加载失败，点击重试"));
}

TEST_F(Scenes, AreDeletedUnlessEverybodyHasThem)
{
    buildMode({.desc = "a_b"});
    openList();
    press("离开");
    tapBack();
    openList();
    swipe("睡眠");
    picture("scene list default");
    tapUncovered("睡眠");
    EXPECT_FALSE(shows("是否删除当前模式"));

    press("a_b");
    EXPECT_FALSE(toasts().contains("已切换到b")) << "it only closes the open row";
    press("a_b");
    EXPECT_TRUE(toasted("已切换到b"));
    for (const bool isRefused : {true, false}) {
        refuse("/del_mode_list", isRefused);
        if (!isRefused)
            mend("/del_mode_list");
        swipe("a_b");
        tapUncovered("a_b");
        tap("确定");
        EXPECT_EQ(modeIds("a_b").size(), isRefused);
        EXPECT_EQ(shows("a_b"), isRefused);
    }
    EXPECT_TRUE(toasted("不行"));
    EXPECT_EQ(current(), QStringList());
    EXPECT_EQ(home::KRDataCache::sharedInstance().modes_named().size(), 6);
    tapBack();
    EXPECT_EQ(called(), "") << "nor is the scene from before";

    hold("/mode_call");
    tap("回家");
    tap("我的");
    tap("情景模式");
    mend("/mode_call");
    settle();
    EXPECT_EQ(current(), QStringList{"回家"}) << "called on the home page";
    tapBack();
    EXPECT_EQ(called(), "1");
}

TEST_F(Scenes, MadeHereRunInTheHomeAndStayAsTheyAre)
{
    openList();
    tapRight();
    EXPECT_EQ(nameField().text(), "新增模式");
    EXPECT_TRUE(shows("设备状态"));
    EXPECT_TRUE(model::KRRoom::roomWithId("00001"));
    press("餐厅调光灯");
    openValue("亮度");
    slideToEnd();
    closePopup();
    press("确定");
    tap(row<KRDeviceCell>("客厅窗帘").selectBtn());
    setLevel("窗帘", "打开");
    press("确定");
    picture("scene editor");

    const std::pair<QString, QString> refused[] = {
        {"", "请输入情景模式名字"}, {"my default_", "不能使用该名字"}, {"anonymity_mode", "不能使用该名字"}};
    for (const auto& [name, toast] : refused) {
        fill(nameField(), name);
        press("确定");
        EXPECT_TRUE(toasted(toast));
    }
    fill(nameField(), "聚餐");
    refuse("/build_mode");
    press("确定");
    EXPECT_TRUE(toasted("不行"));

    hold("/build_mode");
    tap("确定");
    wait(3s);
    EXPECT_EQ(all<ui::ActivitySign>().size(), 1);
    picture("busy scene editor");
    tap("确定");
    mend("/build_mode");
    ASSERT_TRUE(sees([] { return pageName() == "KRModeListVC"; }));
    wait(500ms);
    ASSERT_EQ(modeIds("聚餐").size(), 1);

    const int id = modeIds("聚餐").first();
    const auto before = json(mode(id));
    edit("聚餐");
    press("餐厅调光灯");
    press("确定");
    press("确定");
    EXPECT_EQ(timesAsked("/mode_modify"), 1);
    EXPECT_EQ(json(mode(id)), before);
    press("聚餐");
    EXPECT_TRUE(becomes("餐厅调光灯", 2, {{"light", 100}}));
    EXPECT_TRUE(becomes("客厅窗帘", 1, {{"control", 1}}));
}

TEST_F(Scenes, AreStoredThoughTheLoginRunsOutMeanwhile)
{
    openList();
    tapRight();
    fill(nameField(), "聚餐");
    home.call("endLogin", {{"expired", true}});
    model::ZDUserDefault::sharedDefault().expiredTime.set("1");
    home.call("fault", {{"path", "/user/login"}, {"status", 502}, {"body", "<html>"}});
    press("确定");
    EXPECT_EQ(toasts(), QStringList("操作失败!"));
    mend("/user/login");
    press("确定");
    EXPECT_EQ(toasts(), QStringList()) << "it is renewed before anybody hears of it";
    EXPECT_EQ(pageName(), "KRModeListVC");
    EXPECT_EQ(modeIds("聚餐").size(), 1);
}

TEST_F(Scenes, AreStoredThoughTheyAreRefusedAfterTheNextLogin)
{
    openList();
    tapRight();
    fill(nameField(), "聚餐");
    home.call("endLogin", {{"expired", true}});
    auto& store = model::ZDUserDefault::sharedDefault();
    store.expiredTime.set("1");
    const auto ended = store.userToken();
    hold("/mode/build_mode");
    tap("确定");
    EXPECT_TRUE(sees([&] { return timesAsked("/build_mode") > 0; }));
    platform::notify(home::deviceAdded);
    EXPECT_TRUE(sees([&] { return store.userToken() != ended; }));
    mend("/mode/build_mode");
    EXPECT_TRUE(sees([] { return pageName() == "KRModeListVC"; }));
    EXPECT_EQ(toasts(), QStringList());
    EXPECT_EQ(modeIds("聚餐").size(), 1);
}

TEST_F(Scenes, KeepTheOrderOfTheirCommands)
{
    const auto lamp = [this](int dpId) { return action("客厅开关", dpId, R"({"sw":true})"); };
    const auto dimmed = action("餐厅调光灯", 2, R"({"light":10})");
    const int id = buildMode({.desc = "次序", .actions = {lamp(3), dimmed, lamp(1)}});
    openList();
    const auto change = [&](const std::function<void()>& change) {
        edit("次序");
        press("客厅开关");
        change();
        press("确定");
        press("确定");
        EXPECT_EQ(pageName(), "KRModeListVC");
        return brief(mode(id).actions);
    };
    EXPECT_EQ(change([] {}), brief({lamp(3), dimmed, lamp(1)}));
    const auto dropAndAdd = [&] {
        press("灯光3");
        setLevel("灯光2", "打开");
    };
    EXPECT_EQ(change(dropAndAdd), brief({dimmed, lamp(1), lamp(2)}));
}

TEST_F(Scenes, ExistOnceAfterALostReply)
{
    const int namesake = buildMode({.desc = "聚餐"});
    openList();
    tapRight();
    fill(nameField(), "聚餐");
    cut("/build_mode");
    press("确定");
    EXPECT_FALSE(toasts().isEmpty());
    mend("/build_mode");
    const int ours = modeIds("聚餐").last();
    const int foreign = buildMode({.desc = "聚餐", .actions = {action("电视插座", 6, R"({"sw":true})")}});

    fill(nameField(), "晚餐");
    for (const auto* path : {"/mode_list", "/query_mode", "/mode_modify"}) {
        cut(path);
        press("确定");
        EXPECT_FALSE(toasts().isEmpty()) << path;
        EXPECT_EQ(pageName(), "KRModeModifyVC") << path;
        mend(path);
    }
    press("确定");
    wait(500ms);  // the editor stays for a moment before it slides away
    EXPECT_EQ(pageName(), "KRModeListVC");
    EXPECT_EQ(modeIds("晚餐"), QList<int>{ours});
    EXPECT_EQ(modeIds("聚餐"), (QList<int>{namesake, foreign}));

    // Where the request itself was lost, the next try makes it.
    tapRight();
    home.call("fault", {{"path", "/build_mode"}, {"status", 502}, {"body", "Bad Gateway"}, {"times", 1}});
    press("确定");
    EXPECT_EQ(modeIds("新增模式").size(), 0);
    press("确定");
    EXPECT_EQ(modeIds("新增模式").size(), 1);
}

TEST_F(Scenes, AreListedAnewAfterALateSaveOrALostDeletion)
{
    openList();
    swipe("起床");
    edit("看电影");
    fill(nameField(), "看球");
    hold("/mode_modify");
    tap("确定");
    ASSERT_TRUE(sees([&] { return timesAsked("/mode_modify") > 0; }));
    refuse("/mode_list");
    tapBack();
    EXPECT_TRUE(toasted("不行"));
    mend("/mode_modify");
    EXPECT_TRUE(reads("看球"));
    EXPECT_EQ(pageName(), "KRModeListVC");

    cut("/del_mode_list");
    swipe("看球");
    tapUncovered("看球");
    press("确定");
    EXPECT_FALSE(shows("看球"));
}

TEST_F(Scenes, StayOpenWhileAnotherGoes)
{
    for (const auto* name : {"看球", "看书"})
        buildMode({.desc = name});
    openList();
    press("看球");
    EXPECT_TRUE(toasted("已切换到看球"));
    const auto& second = row<KRModeListCell>("看书");
    const auto button = second.toWindow().map(QPointF(290, second.height() / 2));
    swipe("看球");
    tapUncovered("看球");
    hold("/del_mode_list");
    tap("确定");
    screen.drag(button - QPointF(70, 0), button - QPointF(230, 0));
    mend("/del_mode_list");
    settle();
    wait(1s);
    screen.tap(button);
    tap("取消");

    // The one that has gone is listed until no row is open. To delete it again is no failure.
    refuse("/mode_list", -1);
    swipe("看球");
    tapUncovered("看球");
    tap("确定");
    EXPECT_TRUE(sees([&] { return !shows("看球"); }));
    EXPECT_TRUE(shows("看书"));
    EXPECT_EQ(toasts(), QStringList());
}

TEST_F(Scenes, DoNotComeBackWithAnOlderReading)
{
    for (const auto* name : {"看球", "看书"})
        buildMode({.desc = name});
    openList();
    const auto remove = [&](const QPointF& button) {
        screen.drag(button - QPointF(70, 0), button - QPointF(230, 0));
        wait(500ms);
        screen.tap(button);
        tap("确定");
        EXPECT_TRUE(sees([&] { return timesAsked("/del_mode_list") == 1; }));
    };
    const auto& first = row<KRModeListCell>("看球");
    const auto button = first.toWindow().map(QPointF(290, first.height() / 2));
    hold("/mode_list");
    tapRight();
    tapBack();  // it is read anew
    home.call("fault", {{"path", "/del_mode_list"}, {"delay", 300}});
    remove(button);
    hold("/del_mode_list");
    remove(button + QPointF(0, first.height()));
    EXPECT_TRUE(sees([&] { return !shows("看球"); }));
    mend("/mode_list");
    EXPECT_TRUE(until([&] { return wait(0ms), platform::requestsUnderWay() == 1; }));
    EXPECT_FALSE(shows("看球"));
}

TEST_F(Scenes, LeaveTheListWhenTheyAreGone)
{
    const int called = buildMode({.desc = "看球"}), deleted = buildMode({.desc = "看书"});
    openList();
    for (const int id : {called, deleted})
        answerTo(
            [&](auto done) { cloud::userSDK().del_scene(cloud::userToken(), QString::number(id), done); });
    press("看球");
    EXPECT_TRUE(toasted("记录不存在"));
    EXPECT_TRUE(sees([&] { return !shows("看球"); })) << "with all others that are gone";
    EXPECT_FALSE(shows("看书"));

    const int third = buildMode({.desc = "看戏"});
    tapBack();
    openList();
    answerTo(
        [&](auto done) { cloud::userSDK().del_scene(cloud::userToken(), QString::number(third), done); });
    swipe("看戏");
    tapUncovered("看戏");
    press("确定");
    EXPECT_TRUE(toasted("记录不存在"));
    EXPECT_TRUE(sees([&] { return !shows("看戏"); }));
}

TEST_F(Scenes, KeepTheirNamesAndWhatTheEditorDoesNotShow)
{
    auto expected = mode(2);
    ASSERT_EQ(expected.rules.size(), 1);
    openList();
    edit("离开");
    EXPECT_EQ(nameField().text(), "离开");
    tap(nameField());
    EXPECT_FALSE(nameField().isFirstResponder());
    picture("scene editor default");
    press("客厅开关");
    press("灯光2");
    press("确定");
    screen.tap(row<KRDeviceCell>("电视插座").selectBtn());
    wait(150ms);  // a double tap opens no editor
    tap(row<KRDeviceCell>("电视插座").selectBtn());
    EXPECT_FALSE(row<KRDeviceCell>("电视插座").choosen());
    press("确定");
    expected.actions = {expected.actions[0], expected.actions[2]};
    EXPECT_EQ(json(mode(2)), json(expected));

    auto renamed = mode(6);
    renamed.desc = "大片";  // by another phone, since the list was read; its name there is what counts
    answerTo(
        [&](auto done) { cloud::userSDK().mode_modify(cloud::userToken(), "看大片", 6, renamed, done); });
    edit("看电影");
    press("确定");
    renamed.desc = "看大片";
    EXPECT_EQ(json(mode(6)), json(renamed));
}

TEST_F(Scenes, FollowADeviceToItsNewHub)
{
    const QString socket = "电视插座";
    const int id = buildMode({.desc = "电视", .actions = {action(socket, 6, R"({"sw":true})")}});
    const auto hubsNamed = [&] {
        QStringList hubs;
        for (const auto& one : mode(id).actions)
            hubs += one.dest.access_id;
        return hubs;
    };
    openList();
    edit("电视");
    for (const auto* gwId : {&hub, &otherHub})
        hear(*gwId);
    addToHub(home, *device(socket), otherHub);
    wait(3s);
    settle();
    EXPECT_EQ(hubsNamed(), QStringList{otherHubAccessId});
    press("确定");  // by a page that is older
    EXPECT_EQ(hubsNamed(), QStringList{otherHubAccessId});

    // Who looks at once finds it chosen, before the scene has followed.
    linkage::endPointAdded(device(socket)->epId(), hub);
    edit("电视");
    press(socket);
    EXPECT_TRUE(row<CDTableViewCell>("开关").select());
    press("确定");
    press("确定");
    EXPECT_EQ(hubsNamed(), QStringList{hubAccessId});

    cut("/list_ep");
    edit("电视");
    EXPECT_FALSE(nameField().isEnabled()) << "an earlier list may show it at the other hub";
}

TEST_F(Scenes, AreLockedWhereADeviceMayHaveMovedToOrFromAHubThatIsNotRead)
{
    const auto socket = device("电视插座");
    linkage::endPointAdded(socket->epId(), hub);  // which is no move
    wait(3s);
    settle();
    auto moved = action("电视插座", 6, R"({"sw":true})");
    moved.dest.access_id = otherHubAccessId;  // by another phone since
    buildMode({.desc = "搬走", .actions = {moved}});
    moved.dest.ep_id = device("厨房开关")->epId();  // which this phone has never added
    buildMode({.desc = "早搬走", .actions = {moved}});
    openList();
    home.call("fault", {{"path", "/list_ep"}, {"accessId", otherHubAccessId}, {"status", 502}});
    for (const QString name : {"看电影", "搬走", "早搬走"}) {
        edit(name);
        EXPECT_EQ(nameField().isEnabled(), name == "看电影");
        tapBack();
    }

    const QJsonArray listed{QJsonObject{{"ep_id", socket->epId()},
                                        {"ep_type", socket->epType.toInt()},
                                        {"ep_status", QJsonObject{{"online", true}}}}};
    mend("/list_ep");
    home.call("fault", {{"path", "/list_ep"}, {"accessId", hubAccessId}, {"status", 502}});
    home.call("fault", {{"path", "/list_ep"},
                        {"accessId", otherHubAccessId},
                        {"status", 200},
                        {"body", platform::textOf(listed)}});
    edit("看电影");
    EXPECT_FALSE(nameField().isEnabled()) << "its row could name either hub";
}

TEST_F(Scenes, DropOnlyTheActionsOfEndPointsThatAreGone)
{
    auto upper = action("音乐播放器", 2, R"({"seek":5})");
    upper.dest.ep_id = upper.dest.ep_id.toUpper();
    const cloud::Mode_Content_Action gone{.cmd = R"({"sw":true})",
                                          .dest = {hubAccessId, "00124bffffffffff", 1}};
    auto moving = gone;
    moving.dest.ep_id = "00124bfffffffffe";
    linkage::endPointAdded(moving.dest.ep_id.toUpper(), otherHub);  // which hasn't told the cloud yet
    cloud::Mode_Content scene{
        .desc = "旧的", .actions = {gone, upper, moving}, .alerts = {{.message = "响了"}}};
    const int id = buildMode(scene);
    openList();
    home.call("fault", {{"path", "/list_ep"}, {"accessId", hubAccessId}, {"status", 502}});
    edit("旧的");
    EXPECT_TRUE(toasted("设备列表读取失败"));
    press("确定");  // that hub may have them
    EXPECT_EQ(pageName(), "KRModeListVC");
    EXPECT_EQ(json(mode(id)), json(scene));
    mend("/list_ep");

    edit("旧的");
    EXPECT_TRUE(row<KRDeviceCell>("音乐播放器").choosen());
    press("音乐播放器");
    EXPECT_TRUE(row<CDTableViewCell>("音量").select());
    press("确定");
    press("确定");
    scene.actions = {upper, moving};
    EXPECT_EQ(json(mode(id)), json(scene));
}

TEST_F(Scenes, AreNeitherChangedNorSavedUntilAllIsRead)
{
    const auto before = json(mode(6));
    openList();
    hold("/query_mode");
    tap(row<KRModeListCell>("看电影").settingBtn());
    tap("确定");
    mend("/query_mode");
    settle();
    ASSERT_EQ(pageName(), "KRModeModifyVC");
    tapBack();
    const std::pair<const char*, bool> failures[] = {
        {"/search_gw", false}, {"/query_mode", false}, {"/query_mode", true}};
    for (const auto& [path, isStored] : failures) {
        SCOPED_TRACE(path + std::string(isStored ? " stored" : " refused"));
        isStored ? cut(path) : refuse(path, -1);
        edit("看电影");
        EXPECT_FALSE(toasts().isEmpty());
        press("厨房开关");
        press("确定");
        EXPECT_EQ(pageName(), "KRModeModifyVC");
        mend(path);
        press("确定");  // only reads again
        EXPECT_TRUE(row<KRDeviceCell>("客厅开关").choosen());
        tapBack();
        settle();
        toasts();
    }
    home::KRDataCache::sharedInstance().clear();  // as after a start in bad times
    refuse("/list_ep", -1);
    edit("看电影");
    mend("/list_ep");
    press("确定");
    EXPECT_TRUE(row<KRDeviceCell>("客厅开关").choosen());
    EXPECT_EQ(timesAsked("/mode_modify"), 0);
    EXPECT_EQ(json(mode(6)), before);
}

}  // namespace
