#include "cloud/user/usersdk.h"
#include "devices/hubs/epeditvc.h"
#include "devices/hubs/myzuvoeditvc.h"
#include "home/datacache.h"
#include "home/notices.h"
#include "home/session.h"
#include "hubtest.h"
#include "platform/phone.h"
#include "support/answers.h"
#include "support/timeofday.h"
#include "ui/kit/pages.h"
#include "ui/pages/jjnavigationcontroller.h"

using namespace devices;

namespace {

class HubList : public HubTest {
protected:
    HubList() { openPage("MyZuvoVC"); }

    Hub listed(const QString& gwId)
    {
        for (const auto* head : all<MyZuvoHeadView>()) {
            if (head->zuvo()->gwId == gwId)
                return head->zuvo();
        }
        return nullptr;
    }
    void askToDelete(const QString& name)
    {
        swipe(name);
        tapSwipeButton(deleteButton);
        EXPECT_EQ(shows("录像和照片将无法查看"), name.endsWith("相机"));
        tap("确定");
    }
};

class HubEditing : public HubList {
protected:
    HubEditing()
    {
        swipe("客厅主机");
        tapSwipeButton(editButton);
        settle();
    }
    void save(const QString& name, const std::optional<QString>& password = {})
    {
        fill(pageView<MyZuvoEditView>().gatewayNameTF(), name);
        if (password)
            fill(pageView<MyZuvoEditView>().gatewayPwdTF(), *password);
        tap("保存");
    }
    bool hubTakes(const QString& password)
    {
        std::optional<bool> taken;
        home::openHub(hub, [&](const home::HubAnswer& answer) { taken = answer.ok; }, password);
        return until([&] { return taken.has_value(); }) && *taken;
    }
    const QString firstPassword = storedPassword(hub);
};

class Renaming : public HubTest {
protected:
    Renaming() { openPage("EPEditVC", device("客厅开关")); }
    void rename(const QString& name)
    {
        fill(pageView<EPEditView>().devNameField(), name);
        tap("更新");
    }
};

}  // namespace

TEST(HubRows, ShowSignalsInSteps)
{
    for (const auto& [signal, level] : {std::pair(0, 0), {24, 0}, {25, 1}, {74, 2}, {100, 3}, {INT_MAX, 3}})
        EXPECT_TRUE(hubSignalPicture(signal).endsWith(QString::number(level) + ".png")) << signal;
    for (const auto& [signal, level] :
         {std::pair(-90, 1), {0, 1}, {25, 1}, {26, 2}, {75, 3}, {76, 4}, {101, 4}})
        EXPECT_TRUE(endPointSignalPicture(signal).endsWith(QString::number(level) + ".png")) << signal;
}

TEST_F(HubList, OpensOneHubAtATimeWithWhatItHasNow)
{
    const auto count = listed(otherHub)->devices.size();
    EXPECT_TRUE(shows(QString("%1/%2在线").arg(count - 1).arg(count)));
    picture("hub list");
    tap("二楼主机");
    EXPECT_TRUE(shows("空气净化器"));
    swipe("空气电台");
    picture("hub list open");
    swipe("空气净化器");
    EXPECT_EQ(std::ranges::count_if(all<MyZuvoCell>(), &MyZuvoCell::isOpen), 1);
    tap("客厅主机");
    EXPECT_TRUE(shows("客厅开关") && !shows("空气净化器"));
    tap("客厅主机");
    EXPECT_TRUE(all<MyZuvoCell>().isEmpty());

    tapBack();
    home.call("leaveEndPoint", {{"hub", hub}, {"id", device("厨房开关")->epId()}});
    home.call("setOnline", {{"accessId", otherHubAccessId}, {"online", false}});
    openPage("MyZuvoVC");
    EXPECT_TRUE(shows("离线"));
    swipe("二楼主机");
    picture("hub list off line");
    tapSwipeButton(editButton);
    EXPECT_TRUE(toasted("设备离线，无法操作！"));
    tap("客厅主机");
    EXPECT_TRUE(shows("客厅开关") && !shows("厨房开关"));
}

TEST_F(HubList, TellsOnlyWhatTheCloudTellsNow)
{
    const QString notice = "加载失败，点击重试";
    const auto reopen = [this] {
        tapBack();
        openPage("MyZuvoVC");
    };
    home.call("fault", {{"path", "/device/list_ep"}, {"status", 200}, {"body", R"({"error_code":1})"}});
    reopen();
    EXPECT_TRUE(shows("客厅主机") && shows("状态未知") && shows(notice));
    EXPECT_FALSE(shows("在线") || shows("暂无"));
    picture("hub list unread");
    home.call("fault", {{"path", "/device/list_ep"}});
    tap(notice);
    settle();
    EXPECT_TRUE(shows("在线") && !shows("状态未知") && !shows(notice));

    home.call("setOnline", {{"accessId", hubAccessId}, {"online", false}});
    home.setGate("https", {.refuse = true});
    reopen();
    EXPECT_TRUE(shows("客厅主机") && shows("状态未知") && shows(notice));
    EXPECT_FALSE(shows("在线"));
    home.setGate("https", {});
    tap(notice);
    settle();
    EXPECT_TRUE(shows("离线") && !shows("状态未知") && !shows(notice));
}

TEST_F(HubList, FollowsWhoIsOffLineWhileItStaysOpen)
{
    for (const bool online : {false, true}) {
        home.call("setOnline", {{"accessId", otherHubAccessId}, {"online", online}});
        wait(1min);
        settle();
        EXPECT_EQ(shows("离线"), !online);
    }
    const auto devices = listed(otherHub)->devices;
    for (const auto& device : devices)
        setOnline(device->alias(), false);
    wait(1min);
    EXPECT_TRUE(reads(QString("0/%1在线").arg(devices.size())));
}

TEST_F(HubList, FollowsEachHubOnTheHomeNetwork)
{
    // Only the second one is heard from now on.
    home.call("setOnline", {{"accessId", hubAccessId}, {"online", false}});
    ASSERT_TRUE(sees([&] {
        KovraConfigSDK::sharedConfigSDK().searchClearGateway();
        hear(otherHub);
        return !KovraConfigSDK::sharedConfigSDK().getBroadcastWithId(hub);
    }));
    const auto living = listed(hub);
    // From now on the cache has other objects for the hubs than the page, which goes by its own "islocal".
    home::KRDataCache::sharedInstance().gateWay_list([](const auto&, const auto&) {});
    settle();
    endSearch();
    EXPECT_TRUE(living->islocal);
    swipe("客厅主机");  // and it stays open
    endSearch();
    EXPECT_FALSE(living->islocal);
    EXPECT_TRUE(listed(otherHub)->islocal);
    tapSwipeButton(editButton);
    EXPECT_TRUE(toasted("手机和设备不在同一路由，无法编辑"));
}

TEST_F(HubList, SaysWhichHubsAreAtHomeUntilTheNextSearch)
{
    goAway();
    setReachability(platform::Reachability::None);
    setReachability(platform::Reachability::WiFi);
    for (int search = 0; search < 4; ++search)  // some of them count the upgrades
        endSearch();
    EXPECT_GT(timesAsked("/gw/search_gw"), 0) << "the list is read anew";
    EXPECT_TRUE(listed(hub)->islocal && listed(otherHub)->islocal);
}

TEST_F(HubList, DeletesHubsInTheCloud)
{
    const auto& deleted = notices(home::hubDeleted);
    const auto usual = storedPassword(hub);
    model::ZDUserDefault::sharedDefault().setGwPwd("secret", hub);
    home.call("fault", {{"path", "/gw/del_gw_list"}, {"times", 1}, {"status", 500}});
    askToDelete("客厅主机");
    EXPECT_TRUE(toasted("删除失败"));
    EXPECT_TRUE(listed(hub) && deleted.empty());

    tap("二楼主机");
    askToDelete("客厅主机");
    EXPECT_TRUE(sees([&] { return !listed(hub); }));
    EXPECT_TRUE(shows("空气净化器")) << "the same hub stays open";
    ASSERT_EQ(deleted.size(), 1u);
    EXPECT_EQ(std::any_cast<Hub>(deleted[0])->gwId, hub);
    EXPECT_EQ(storedPassword(hub), usual);
    while (!all<MyZuvoHeadView>().isEmpty() && !HasFailure()) {
        askToDelete(all<MyZuvoHeadView>()[0]->zuvo()->alias());
        settle();
    }
    EXPECT_TRUE(reads("暂无数据"));
    picture("hub list empty");
}

TEST_F(HubList, KnowsAHubWithoutAnIdByItsAccessId)
{
    tapBack();
    const auto forgetId = [](auto done) {
        const cloud::GatewayChange change{otherHubAccessId,
                                          {.app_id = otherHubAccessId, .gw_alias = "别墅主机"}};
        cloud::ZuvoUserSDK::sharedUserSDK().update_gw(model::ZDUserDefault::sharedDefault().userToken(),
                                                      {change}, done);
    };
    ASSERT_TRUE(testing_support::answerTo(forgetId).isAccepted());
    openPage("MyZuvoVC");
    tap("别墅主机");
    wait(61s);
    settle();
    EXPECT_TRUE(shows("空气净化器")) << "it stays open when the list is read again";
    askToDelete("别墅主机");
    settle();
    EXPECT_FALSE(shows("别墅主机"));
}

TEST_F(HubList, DeletesAnEndPointWithAPasswordThatTheHubAccepts)
{
    const auto& deleted = notices(home::deviceDeleted);
    const auto before = storedPassword(hub);
    tap("客厅主机");
    refuse("remove");
    askToDelete("厨房开关");
    EXPECT_TRUE(toasted("删除失败！"));
    refuse("remove", {{"status", 0}});

    changePasswordElsewhere();
    askToDelete("厨房开关");
    ASSERT_TRUE(asksForPassword());
    picture("hub password");
    typePassword("wrong");
    ASSERT_TRUE(asksForPassword());
    tap("取消");
    EXPECT_EQ(storedPassword(hub), before);
    EXPECT_TRUE(shows("厨房开关") && deleted.empty() && !shows("加载中"));

    askToDelete("厨房开关");
    typePassword("theirs");
    EXPECT_TRUE(sees([&] { return !shows("厨房开关"); }));
    EXPECT_EQ(storedPassword(hub), "theirs");
    ASSERT_EQ(deleted.size(), 1u);
    EXPECT_EQ(std::any_cast<EndPoint>(deleted[0])->alias(), "厨房开关");
}

TEST_F(HubList, DropsADeviceThatHasLeftAlready)
{
    tap("客厅主机");
    home.call("leaveEndPoint", {{"hub", hub}, {"id", device("厨房开关")->epId()}});
    askToDelete("厨房开关");
    EXPECT_TRUE(toasted("删除失败！"));
    EXPECT_TRUE(sees([&] { return !shows("厨房开关"); }));
    EXPECT_TRUE(shows("客厅开关"));
}

TEST_F(HubList, DropsADeviceAlsoWhenItWasReadAnewBehindTheQuestion)
{
    const auto count = listed(hub)->devices.size();
    tap("客厅主机");
    swipe("厨房开关");
    tapSwipeButton(deleteButton);
    setOnline("客厅窗帘", false);
    for (int nights = 0; nights < 2; ++nights) {
        platform::notify(platform::phonenotice::didEnterBackground);
        platform::notify(platform::phonenotice::willEnterForeground);
        ASSERT_TRUE(reads(QString("%1/%2在线").arg(count - 1).arg(count)));
        settle();
    }
    tap("确定");
    EXPECT_TRUE(sees([&] { return !shows("厨房开关"); }));
}

TEST_F(HubList, LeavesARowOpenThatWasSwipedBeforeItsDevicesCame)
{
    tapBack();
    home.call("fault", {{"path", "/device/list_ep"}, {"hold", true}});
    stack().push(ui::makePage("MyZuvoVC"));
    ASSERT_TRUE(arrivesAt("MyZuvoVC") && reads("二楼主机"));
    wait(500ms);
    swipe("二楼主机");
    ASSERT_FALSE(swipeButtons().isEmpty());
    home.call("fault", {{"path", "/device/list_ep"}});
    settle();
    EXPECT_FALSE(swipeButtons().isEmpty());
}

TEST_F(HubList, GivesUpWaitingForTheCloudToDeleteAHub)
{
    home.call("fault", {{"path", "/gw/del_gw_list"}, {"hold", true}});
    askToDelete("客厅主机");
    EXPECT_TRUE(shows("加载中"));
    ASSERT_TRUE(sees([&] { return timesAsked("/gw/del_gw_list") > 0; }));
    wait(10s);  // the request gives up before its overlay does
    EXPECT_TRUE(toasted("删除失败"));
    EXPECT_TRUE(sees([&] { return !listed(hub); })) << "the cloud has deleted it nevertheless";
    wait(30s);
    EXPECT_TRUE(toasts().isEmpty() && !shows("加载中"));
}

TEST_F(HubList, TakesARemovalThatEndsAfterItsTimeOut)
{
    const auto& deleted = notices(home::deviceDeleted);
    std::shared_ptr<home::HubConnection> earlierVisit;
    home::openHub(hub, [&](const home::HubAnswer& answer) { earlierVisit = answer.connection; });
    ASSERT_TRUE(until([&] { return earlierVisit != nullptr; }));
    tap("客厅主机");
    askToDelete("厨房开关");
    wait(28s);
    EXPECT_TRUE(shows("加载中") && toasts().isEmpty());
    wait(3s);
    EXPECT_TRUE(toasted("操作超时"));
    EXPECT_TRUE(shows("厨房开关") && !shows("加载中"));
    earlierVisit.reset();
    EXPECT_TRUE(sees([&] { return deleted.size() == 1 && !shows("厨房开关"); }));
}

TEST_F(HubList, GivesADeviceThatIsItsOwnHubOneName)
{
    tapBack();
    const auto own =
        home.call("addLanHubs", {{"hubs", 1}, {"endPointsEach", 1}, {"ability", 4}})[0].toString();
    hear(own);
    home::openHub(own, [&](const home::HubAnswer& answer) {
        cloud::ZuvoUserSDK::sharedUserSDK().add_gw(model::ZDUserDefault::sharedDefault().userToken(),
                                                   {{answer.gateway->gwAppId, own, "插座"}}, {});
    });
    ASSERT_TRUE(sees([&] { return timesAsked("/gw/add_gw") == 1; }));
    openPage("MyZuvoVC");
    tap("插座");
    swipe(listed(own)->devices[0]->alias());
    EXPECT_EQ(swipeButtons().size(), 1);
    tapSwipeButton(editButton);
    fill("输入设备名称", "台灯");
    tap("更新");
    ASSERT_TRUE(arrivesAt("MyZuvoVC"));
    EXPECT_EQ(texts().count("台灯"), 2);

    openPage("MyZuvoEditVC", listed(own));
    swipe("台灯");
    EXPECT_EQ(swipeButtons().size(), 1);
    fill("编辑主机名称", "风扇");
    tap("保存");
    ASSERT_TRUE(arrivesAt("MyZuvoVC"));
    EXPECT_EQ(texts().count("风扇"), 2);
    wait(61s);
    settle();
    EXPECT_EQ(texts().count("风扇"), 2) << "when the list is read again";
}

// A hub tells the cloud of it some seconds later.
TEST_F(HubList, KeepsANewNameThatTheCloudDoesNotKnowYet)
{
    QJsonArray before;
    for (const auto& device : listed(hub)->devices)
        before +=
            QJsonObject{{"ep_id", device->epId()},
                        {"ep_type", device->epType},
                        {"ep_status", QJsonObject{{"alias", device->alias()}, {"online", device->online}}}};
    refuse("list", {{"status", 2}});  // that doesn't mean the password
    tap("客厅主机");
    swipe("客厅开关");
    tapSwipeButton(editButton);
    wait(61s);  // the list is read again at the return
    home.call("fault", {{"path", "/device/list_ep"},
                        {"device", "客厅主机"},
                        {"status", 200},
                        {"body", platform::textOf(before)}});
    fill("输入设备名称", "大灯");
    tap("更新");
    ASSERT_TRUE(arrivesAt("MyZuvoVC"));
    wait(2s);
    settle();
    EXPECT_TRUE(shows("大灯") && !shows("客厅开关"));
}

TEST_F(HubEditing, ChecksTheFormAndSavesWhatWasSent)
{
    const auto& changed = notices(home::hubPasswordChanged);
    auto& form = pageView<MyZuvoEditView>();
    EXPECT_EQ(form.gwAbility(), 5);
    EXPECT_TRUE(form.gatewayPwdTF().isSecureTextEntry());
    picture("hub edit");
    tap("显示主机访问密码");
    EXPECT_FALSE(form.gatewayPwdTF().isSecureTextEntry());
    const std::tuple<QString, QString, QString> refused[] = {{"", "12345", "请输入内容"},
                                                             {"一楼", "", "请输入内容"},
                                                             {"一楼", "12345", "不能少于6个字符"},
                                                             {"一楼", QString(33, 'x'), "最多为32个字符"},
                                                             {"一楼", QString(22, u'密'), "输入的密码过长"}};
    for (const auto& [name, password, text] : refused) {
        save(name, password);
        EXPECT_TRUE(toasted(text));
    }
    fill(form.gatewayPwdTF(), "123456");
    save("一二三四五六七a");
    EXPECT_TRUE(toasted("字符超出最大限制，已经截取"));
    EXPECT_EQ(form.gatewayNameTF().text(), "一二三四五六七");
    EXPECT_EQ(storedPassword(hub), firstPassword);

    screen.tap(form.saveButton());
    form.gatewayNameTF().setText("later");
    form.gatewayPwdTF().setText("later1");
    EXPECT_TRUE(toasted("信息更新成功"));
    ASSERT_TRUE(arrivesAt("MyZuvoVC"));
    EXPECT_TRUE(shows("一二三四五六七"));
    EXPECT_EQ(changed.size(), 1u);
    EXPECT_EQ(storedPassword(hub), "123456");
    EXPECT_TRUE(hubTakes("123456"));
    settle();
    EXPECT_EQ(home::KRDataCache::sharedInstance().zuvoWithGwId(hub)->alias(), "一二三四五六七");
}

// With it the hub gets another access id, and its devices are known to the cloud by that one.
TEST_F(HubEditing, ANewPasswordSilencesNoAlarm)
{
    const auto rings = [this] {
        home.call("openDoor");
        home.call("closeDoor");
        return !home.call("alerts").toArray().isEmpty();
    };
    EXPECT_TRUE(rings());
    save("一楼", "123456");
    ASSERT_TRUE(arrivesAt("MyZuvoVC"));
    settle();
    EXPECT_TRUE(rings()) << "who closes the application now hears of no alarm until its next start";

    // Another phone gives it one while the page stands open, and the cloud hears of that.
    swipe("一楼");
    tapSwipeButton(editButton);
    settle();
    const auto theirs = home::ZuvoModel::zuvoWithDevice(*device("客厅开关"));
    home::HubAnswer changed;
    theirs->updateAlias("一楼", "theirs", [&](const home::HubAnswer& answer) { changed = answer; });
    ASSERT_TRUE(until([&] { return changed.ok; }));
    testing_support::answerTo([&](auto done) { theirs->synWithGateway(*changed.gateway, done); });
    save("一楼", "654321");
    typePassword("theirs");
    EXPECT_TRUE(toasted("网关不存在"));
    passTime(home, 1min);
    EXPECT_TRUE(sees(rings));
}

TEST_F(HubEditing, StaysWhenTheHubOrTheCloudRefuses)
{
    refuse("update");
    save("一楼", "123456");
    EXPECT_TRUE(toasted("信息修改失败"));
    EXPECT_EQ(storedPassword(hub), firstPassword);
    refuse("update", {{"status", 0}});
    home.call("fault", {{"path", "/gw/update_gw"}, {"status", 500}, {"body", R"({"error":"云端忙"})"}});
    tap("保存");
    EXPECT_TRUE(toasted("云端忙"));
    EXPECT_EQ(storedPassword(hub), "123456");
    EXPECT_EQ(pageName(), "MyZuvoEditVC");

    // The cloud hears of the hub's new access id though the page stands still, with a record of its own.
    platform::notify(home::hubAdded);
    settle();
    timesAsked("");
    home.call("fault", {{"path", "/gw/update_gw"}});
    passTime(home, 1min);
    EXPECT_TRUE(sees([this] { return timesAsked("/gw/update_gw") > 0; }));
    settle();
    EXPECT_TRUE(
        sees([] { return home::KRDataCache::sharedInstance().zuvoWithGwId(hub)->alias() == "一楼"; }));
    save("一楼", "654321");
    EXPECT_TRUE(arrivesAt("MyZuvoVC"));
}

TEST_F(HubEditing, LeavesPausesForACloudThatSaysYesAndDoesNothing)
{
    home.call("fault", {{"path", "/gw/update_gw"}, {"status", 200}, {"body", R"({"error_code":0})"}});
    home.call("fault", {{"path", "/rule/rule_query"}, {"status", 502}});
    save("一楼", "123456");
    ASSERT_TRUE(arrivesAt("MyZuvoVC"));
    timesAsked("");
    passTime(home, 1min);
    EXPECT_TRUE(sees([this] { return timesAsked("/gw/update_gw") > 0; }));
    settle();
    EXPECT_EQ(timesAsked("/gw/update_gw"), 0);
}

TEST_F(HubEditing, SavesAlsoWhenTheHubHangsUpWithItsAnswer)
{
    auto& sdk = KovraConfigSDK::sharedConfigSDK();
    sdk.registerMainControlCallback(&page(), [&sdk](const Params&, int event) {
        if (event == event_gateway_updated)
            sdk.disconnectGatewayWithId(hub);
    });
    save("一楼", "123456");
    EXPECT_TRUE(toasted("信息更新成功"));
    ASSERT_TRUE(arrivesAt("MyZuvoVC"));
    EXPECT_EQ(storedPassword(hub), "123456");
    EXPECT_TRUE(hubTakes("123456"));
    EXPECT_EQ(timesAsked("/gw/update_gw"), 1);
}

// It may have to ask the cloud for its new access id.
TEST_F(HubEditing, WaitsForAHubThatNeedsLongForANewPassword)
{
    refuse("update", {{"hold", true}});
    save("一楼", "123456");
    ASSERT_TRUE(until([] {
        const auto known = KovraConfigSDK::sharedConfigSDK().getGatewayInfoWithId(hub);
        return known && !known->gwAppId.isEmpty();  // it has said hello
    }));
    wait(28s);
    EXPECT_TRUE(shows("加载中")) << "else another password could be typed, and would be lost";
    refuse("update", {{"status", 0}});
    ASSERT_TRUE(arrivesAt("MyZuvoVC"));
    EXPECT_EQ(storedPassword(hub), "123456");
    EXPECT_EQ(timesAsked("/gw/update_gw"), 1);
}

TEST_F(HubEditing, RenamesAHubThatIsJustGettingANewPassword)
{
    refuse("update", {{"hold", true}});
    save("一楼", "123456");
    tapBack();
    swipe("客厅主机");
    tapSwipeButton(editButton);
    save("二楼");
    refuse("update", {{"status", 0}});
    for (const auto* change : {"the password", "the name"})
        EXPECT_TRUE(toasted("信息更新成功")) << "the hub has taken " << change;
    EXPECT_TRUE(hubTakes("123456"));
}

TEST_F(HubEditing, KeepsANewPasswordForWhoHasSetIt)
{
    refuse("update", {{"hold", true}});
    save("一楼", "123456");
    ::home::endSession();
    logIn("13700000000");
    refuse("update", {{"status", 0}});
    EXPECT_TRUE(sees([&] { return hubTakes("123456"); }));
    EXPECT_EQ(storedPassword(hub), firstPassword) << "the next user's";
    logIn();
    EXPECT_EQ(storedPassword(hub), "123456");
}

TEST_F(HubEditing, SetsTheWantedPasswordAfterATypedOne)
{
    changePasswordElsewhere();
    save("一楼", "123456");
    typePassword("theirs");
    ASSERT_TRUE(arrivesAt("MyZuvoVC"));
    EXPECT_EQ(storedPassword(hub), "123456");
    EXPECT_TRUE(hubTakes("123456"));

    // Who only renames it doesn't bring back the password that this phone knew.
    changePasswordElsewhere();
    openPage("MyZuvoEditVC", listed(hub))
        .setSupperViewController(stack().existViewController("KRMainVC")->shared_from_this());
    save("二楼");
    typePassword("theirs");
    ASSERT_TRUE(arrivesAt("KRMainVC"));
    EXPECT_EQ(storedPassword(hub), "theirs");
    EXPECT_TRUE(hubTakes("theirs"));
}

// Only the cloud hears of the deletion.
TEST_F(HubEditing, ADeletedHubIsAddedAgainWithThePasswordThatThePhoneKnew)
{
    save("一楼", "123456");
    ASSERT_TRUE(arrivesAt("MyZuvoVC"));
    askToDelete("一楼");
    ASSERT_TRUE(sees([this] { return !listed(hub); }));
    EXPECT_EQ(storedPassword(hub), firstPassword);
    tapBack();
    home.call("join");
    hear(hub);
    endSearch();
    wait(500ms);
    tap("添加 一楼");
    ASSERT_TRUE(asksForPassword());
    wait(500ms);
    picture("hub password known");
    tap("确定");
    EXPECT_TRUE(sees([] { return home::KRDataCache::sharedInstance().zuvoWithGwId(hub) != nullptr; }));
}

TEST_F(HubEditing, ShowsTheEndPointsThatComeLater)
{
    tapBack();
    const auto zuvo = listed(hub);
    const auto count = zuvo->devices.size();
    zuvo->devices.clear();
    home.call("fault", {{"path", "/device/list_ep"}, {"hold", true}});
    openPage("MyZuvoEditVC", zuvo);
    EXPECT_TRUE(shows("该主机下已连接0个设备"));
    home.call("fault", {{"path", "/device/list_ep"}});
    EXPECT_TRUE(reads(QString("该主机下已连接%1个设备").arg(count)));
    EXPECT_TRUE(shows("客厅开关"));

    tapBack();
    home.call("fault", {{"path", "/device/list_ep"}, {"status", 502}, {"times", 1}});
    openPage("MyZuvoEditVC", zuvo);
    picture("hub edit unread");
    tap("加载失败，点击重试");
    EXPECT_TRUE(sees([&] { return !shows("加载失败") && shows("客厅开关"); }));
}

TEST_F(HubEditing, RenamesAndDeletesEndPoints)
{
    const auto& deleted = notices(home::deviceDeleted);
    const auto count = home::KRDataCache::sharedInstance().zuvoWithGwId(hub)->devices.size();
    EXPECT_TRUE(shows(QString("该主机下已连接%1个设备").arg(count)));
    swipe("客厅开关");
    picture("hub edit swiped");
    tap("修改");
    fill("输入设备名称", "大灯");
    tap("更新");
    ASSERT_TRUE(arrivesAt("MyZuvoEditVC"));
    askToDelete("大灯");
    EXPECT_TRUE(reads(QString("该主机下已连接%1个设备").arg(count - 1)));
    EXPECT_EQ(deleted.size(), 1u);
    tapBack();
    EXPECT_TRUE(shows(QString("%1在线").arg(count - 1)));
}

TEST_F(Renaming, CutsThenSendsAndTells)
{
    const auto& renamed = notices(home::deviceRenamed);
    EXPECT_TRUE(shows("00124b0000000001") && shows("客厅主机"));
    picture("end point edit");
    rename("");
    EXPECT_TRUE(toasted("设备名称不能为空"));
    changePasswordElsewhere();
    rename("一二三四五六七八");
    EXPECT_TRUE(toasted("字符超出最大限制，已经截取"));
    tap("更新");
    EXPECT_TRUE(toasted("主机拒绝访问!"));
    pageView<EPEditView>().devNameField().setText("later");
    typePassword("theirs");
    EXPECT_TRUE(toasted("修改成功!"));
    ASSERT_TRUE(arrivesAt("KRMainVC"));
    ASSERT_EQ(renamed.size(), 1u);
    EXPECT_EQ(std::any_cast<EndPoint>(renamed[0])->alias(), "一二三四五六七");
    settle();
    EXPECT_EQ(device("00124b0000000001")->alias(), "一二三四五六七");
}

TEST_F(Renaming, SaysWhyItFailed)
{
    refuse("rename");
    rename("灯");
    EXPECT_TRUE(toasted("修改失败!"));
    refuse("hello");
    rename("灯");
    EXPECT_TRUE(toasted("连接失败!"));
    ASSERT_TRUE(asksForPassword());
    tap("取消");
    refuse("hello", {{"silent", true}});
    rename("一二三四五六七八");
    EXPECT_TRUE(toasted("已经截取") && !shows("加载中")) << "the user sees first what is left";
    tap("更新");
    EXPECT_TRUE(shows("加载中"));
    wait(15s);
    EXPECT_TRUE(toasted("主机连接失败!"));
    wait(30s);
    EXPECT_TRUE(toasts().isEmpty());
    EXPECT_TRUE(pageName() == "EPEditVC" && shows("客厅开关"));
}

TEST_F(Renaming, ALateAnswerMovesNoPageAndKeepsNone)
{
    const auto& renamed = notices(home::deviceRenamed);
    const auto editor = page().weak_from_this();
    fill(pageView<EPEditView>().devNameField(), "灯");
    screen.tapText("更新");
    stack().pop(false);
    stack().push(ui::makePage("MyZuvoVC"), false);
    EXPECT_TRUE(sees([&] { return renamed.size() == 1 && editor.expired(); }));
    EXPECT_EQ(pageName(), "MyZuvoVC");
}
