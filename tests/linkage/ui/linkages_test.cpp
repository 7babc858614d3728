#include "editors.h"

#include "linkage/ui/chooser.h"
#include "linkage/ui/linkageeditor.h"
#include "linkage/ui/linkagelist.h"
#include "linkage/upkeep.h"
#include "screens/timeviews.h"
#include "support/timeofday.h"

using namespace linkage;

namespace {

const QString addConditions = "步骤一：设置启动条件", addTasks = "步骤二：添加执行任务";

class Linkages : public Editors {
protected:
    void openList() { openPage("SLLinkageListVC", true); }
    void openNew()
    {
        openList();
        tapRight();
    }
    // Through the chooser and the generic editor.
    void choose(const QString& step, const QString& name, const QString& point, const QString& level = {})
    {
        press(step);
        press(name);
        if (level.isEmpty())
            press(point);
        else
            setLevel(point, level);
        press("确定");
        press("确定");
    }
    void expectUnchangedBySaving(const QString& name)
    {
        const auto before = json(stored(name));
        press(name);
        home.call("requests");
        press("保存");
        EXPECT_EQ(timesAsked("/update_rule"), 1);
        EXPECT_EQ(pageName(), "SLLinkageListVC");
        EXPECT_EQ(json(stored(name)), before);
    }
    void buildRule(const cloud::Rule_Content& rule)
    {
        answerTo(
            [&](auto done) { cloud::userSDK().build_rule(cloud::userToken(), sources::user, rule, done); });
    }
    cloud::Rule_Content_Condition condition(const QString& name, int dpId, const QString& value,
                                            const QString& method = {})
    {
        return conditionOf(
            *SLLinkagePublic::modeContentAction2device({action(name, dpId, value, method)}).first());
    }
    QJsonArray alertsWith(const QString& message)
    {
        QJsonArray found;
        for (const QJsonValue alert : home.call("alerts").toArray())
            if (alert["message"] == message)
                found += alert;
        return found;
    }
    ui::Button& power(const QString& name) { return row<SLLinkageListCell>(name).powerButton(); }
    void remove(const QString& name)
    {
        swipe(name);
        tapUncovered(name);
        EXPECT_TRUE(shows("是否删除当前联动"));
        tap("确定");
        settle();
        wait(500ms);
    }
};

// The list

TEST_F(Linkages, AreOnlySwitchedAndDeletedFromMine)
{
    model::ZDUserDefault::sharedDefault().guidStr.set(false, "linkage_show");
    tap("我的");
    tap("智慧联动");
    tap("知道了");
    EXPECT_TRUE(reads("离家布防"));
    EXPECT_FALSE(shows("anonymity"));
    press("开门亮灯");
    tapRight();
    EXPECT_EQ(pageName(), "SLLinkageListVC");

    tap(power("开门亮灯"));
    tap(power("离家布防"));
    settle();
    EXPECT_FALSE(rules("开门亮灯").first().property.enable);
    EXPECT_TRUE(rules("离家布防").first().property.enable);
    refuse("/rule_property_modify");
    tap(power("开门亮灯"));
    EXPECT_TRUE(toasted("不行"));
    EXPECT_FALSE(power("开门亮灯").isSelected());

    swipe("离家布防");
    swipe("开门亮灯");
    EXPECT_FALSE(row<SLLinkageListCell>("离家布防").isOpen());
    picture("linkage list");
    refuse("/del_rule_list");
    remove("开门亮灯");
    EXPECT_TRUE(toasted("不行"));
    EXPECT_EQ(modeIds(hiddenModeDesc), QList<int>({7, 8, 9})) << "the rule that stays keeps its mode";

    int told = 0;
    const auto last = platform::observe("linkageNameNull", [&](const auto&) { ++told; });
    remove("开门亮灯");
    EXPECT_EQ(told, 0);
    EXPECT_EQ(home::KRDataCache::sharedInstance().linkage_named().size(), 1);
    remove("离家布防");
    EXPECT_EQ(told, 1);
    EXPECT_EQ(modeIds(hiddenModeDesc), QList<int>({8}));
    wait(3s);
    picture("linkage list empty");
    tapBack();
    EXPECT_TRUE(shows("情景模式"));
    EXPECT_FALSE(shows("智慧联动"));
}

TEST_F(Linkages, KeepTheirRowsAndSwitchesThroughBadTimes)
{
    openList();
    tapRight();
    refuse("/rule_list");
    tapBack();
    EXPECT_TRUE(toasted("不行"));
    EXPECT_TRUE(shows("开门亮灯") && shows("加载失败，点击重试"));
    picture("linkage list old");
    press("加载失败，点击重试");
    EXPECT_TRUE(shows("开门亮灯") && !shows("加载失败"));

    // The second rule's row moves up while its switch waits.
    hold("/rule_property_modify");
    tap(power("离家布防"));
    swipe("开门亮灯");
    tapUncovered("开门亮灯");
    tap("确定");
    EXPECT_TRUE(sees([&] { return !shows("开门亮灯"); }));
    auto& waiting = all<SLLinkageListCell>().first()->powerButton();
    EXPECT_FALSE(waiting.isEnabled());
    wait(10s);
    EXPECT_TRUE(sees([&] { return all<SLLinkageListCell>().first()->powerButton().isEnabled(); }));
}

TEST_F(Linkages, AreSwitchedWhereTheFingerCameDown)
{
    buildRule({.desc = "睡前关灯", .condition = {condition("大门门磁", 1, R"({"alarm":true})")}});
    openList();
    const auto isOn = [&](const QString& name) { return rules(name).first().property.enable; };
    const bool was[] = {isOn("开门亮灯"), isOn("离家布防"), isOn("睡前关灯")};
    const auto& first = power("开门亮灯");
    const auto& second = power("离家布防");
    const auto place = second.toWindow().map(second.bounds().center());

    // The first answer comes under the finger that switches the second.
    hold("/rule_property_modify");
    tap(first);
    screen.press(place);
    mend("/rule_property_modify");
    EXPECT_TRUE(sees([&] { return shows("开门亮灯") && first.isEnabled(); }));
    screen.release();
    settle();
    EXPECT_EQ(isOn("开门亮灯"), !was[0]);
    EXPECT_EQ(isOn("离家布防"), !was[1]);

    // Or it comes under a finger that means the same again.
    wait(1s);  // he has seen the first answer
    hold("/rule_property_modify");
    timesAsked("");
    tap(second);
    EXPECT_TRUE(sees([&] { return timesAsked("/rule_property_modify") == 1; }));
    screen.press(place);
    mend("/rule_property_modify");
    EXPECT_TRUE(sees([&] { return power("离家布防").isEnabled(); }));
    screen.release();
    settle();
    EXPECT_EQ(isOn("离家布防"), was[1]);
    wait(1s);
    tap(second);
    settle();

    swipe("开门亮灯");
    tapUncovered("开门亮灯");
    hold("/del_rule_list");
    tap("确定");
    screen.press(place);
    mend("/del_rule_list");
    EXPECT_TRUE(sees([&] { return !shows("开门亮灯"); }));
    screen.release();  // where the third one stands now
    settle();
    EXPECT_EQ(isOn("离家布防"), !was[1]);
    EXPECT_EQ(isOn("睡前关灯"), was[2]);
    EXPECT_EQ(power("睡前关灯").isSelected(), was[2]);
}

TEST_F(Linkages, AreNotTouchedByAFingerOnItsWayToAnother)
{
    buildRule({.desc = "睡前关灯", .condition = {condition("大门门磁", 1, R"({"alarm":true})")}});
    openList();
    const auto& second = power("离家布防");
    const auto place = second.toWindow().map(second.bounds().center());
    swipe("开门亮灯");
    tapUncovered("开门亮灯");
    hold("/del_rule_list");
    tap("确定");
    screen.drag(place, place - QPointF(160, 0));
    EXPECT_TRUE(std::ranges::none_of(all<SLLinkageListCell>(), &SLLinkageListCell::isOpen));
    mend("/del_rule_list");
    EXPECT_TRUE(until([&] { return rules("开门亮灯").isEmpty(); }));
    settle();
    home.call("requests");
    for (const int isCalm : {0, 1}) {
        screen.tap(place);  // the third one's switch is there now
        settle();
        EXPECT_EQ(timesAsked("/rule_property_modify"), isCalm);
        wait(400ms);
    }
}

TEST_F(Linkages, LeaveTheListWhenTheyAreGone)
{
    openList();
    findRules(describedAs({"开门亮灯"}),
              [](const auto& rules, const cloud::Answer&) { deleteRules(rules.value()); });
    settle();
    tap(power("开门亮灯"));
    EXPECT_TRUE(toasted("记录不存在"));
    EXPECT_TRUE(sees([&] { return !shows("开门亮灯"); }) && shows("离家布防"));
}

// The editor

TEST_F(Linkages, AreMadeThroughTheBoughtService)
{
    tap("我的");
    for (const char* row : {"我的服务", "自定义联动"})
        press(row);
    tapRight();
    choose(addConditions, "大门门磁", "门磁", "打开");
    choose(addTasks, "客厅开关", "灯光2", "打开");
    fill("自定义名称", "进门亮灯");
    screen.key(Qt::Key_Return);
    press("保存");
    home.call("openDoor");
    EXPECT_TRUE(becomes("客厅开关", 2, on));
    tapBack();
    EXPECT_EQ(pageName(), "MyBillsListVC");
}

TEST_F(Linkages, MadeHereRunInTheHomeAndStayAsTheyAre)
{
    openNew();
    picture("linkage editor empty");
    press("保存");
    EXPECT_TRUE(toasted("请选择智慧联动条件"));
    wait(3s);

    press(addConditions);
    press("大门门磁");
    setLevel("门磁", "打开");
    press("确定");
    EXPECT_TRUE(row<SLAddConditionCell>("大门门磁").selectButton().isSelected());
    press("确定");
    press("保存");
    EXPECT_TRUE(toasted("请输入智慧联动名字"));

    choose(addTasks, "客厅开关", "灯光2", "打开");
    choose(addTasks, "门口摄像头", "拍照");
    press("是否推送本条联动");
    fill("自定义名称", "开门开灯再拍张照");
    screen.key(Qt::Key_Return);
    EXPECT_TRUE(toasted("字符超出最大限制，已经截取"));
    EXPECT_TRUE(shows("2个设备成为执行任务"));
    wait(3s);
    picture("linkage editor");
    press("保存");
    ASSERT_EQ(pageName(), "SLLinkageListVC");

    const QString name = "开门开灯再拍张";
    EXPECT_TRUE(shows(name));
    EXPECT_EQ(stored(name).rule.trigger_mode, "ET");
    expectUnchangedBySaving(name);
    home.call("openDoor");
    EXPECT_TRUE(becomes("客厅开关", 2, on));
    const auto alerts = alertsWith(name + "联动被触发");
    ASSERT_EQ(alerts.size(), 1);
    EXPECT_EQ(alerts[0]["type"], 2);
    EXPECT_EQ(alerts[0]["extras"]["epinfos"], "5d1f0a6c7b2e4f03/00124b0000000011/10090003");
}

TEST_F(Linkages, MayOnlyTellWhatHappened)
{
    openNew();
    choose(addConditions, "大门门磁", "门磁", "打开");
    EXPECT_TRUE(shows("1个设备成为条件"));
    choose(addConditions, "多联感应器", "双击");
    EXPECT_TRUE(shows("2个设备成为条件，须同时满足"));
    picture("linkage editor conditions");
    tap(row<LinkageGroupCell>("多联感应器").delButton());
    press("是否推送本条联动");
    fill("自定义名称", "有人进门");
    press("保存");
    ASSERT_EQ(pageName(), "SLLinkageListVC");
    home.call("openDoor");
    EXPECT_TRUE(sees([&] { return alertsWith("有人进门联动被触发").size() == 1; }));
}

TEST_F(Linkages, RunAtTheirTimes)
{
    setTime(home, "2016-05-03T07:58");
    openNew();
    press(addConditions);
    picture("linkage chooser conditions");
    press("时间条件");
    tap("重复");
    tap("工作日");
    press("完成");
    press("确定");
    choose(addTasks, "客厅开关", "灯光3", "打开");
    fill("自定义名称", "早起");
    EXPECT_TRUE(shows("工作日(重复)"));
    press("工作日(重复)");
    EXPECT_EQ(pageName(), "SLLinkageTimeVC");
    EXPECT_TRUE(shows("工作日"));
    press("完成");
    picture("linkage editor time");
    press(addConditions);
    tap(row<screens::SLTimeConditionCell>("时间条件").configButton());
    EXPECT_TRUE(shows("工作日")) << "the gear opens what was chosen";
    press("完成");
    press("确定");
    press("保存");
    expectUnchangedBySaving("早起");
    EXPECT_EQ(valueOf("客厅开关", 3), QJsonValue(off));
    passTime(home, 24h);
    EXPECT_TRUE(becomes("客厅开关", 3, on));
}

TEST_F(Linkages, AreNotSavedForATimeThatHasPassed)
{
    setTime(home, "2016-05-03T07:50");
    const auto chooseLater = [&](int minutes) {
        for (int minute = 0; minute < minutes; ++minute) {
            screen.tap(QPointF(190, pageView<screens::SLLinkageTimeView>().pickerView().center().y() + 40));
            wait(1s);
        }
        press("完成");
    };
    openNew();
    fill("自定义名称", "早起");
    press(addConditions);
    press("时间条件");
    chooseLater(1);
    press("确定");
    passTime(home, 1min);
    press("保存");
    EXPECT_TRUE(toasted("预约时间已过，请重新选择"));
    EXPECT_TRUE(rules("早起").isEmpty());
    press("07:51");
    chooseLater(1);
    press("保存");
    EXPECT_TRUE(rules("早起").value(0).property.enable);

    press("早起");
    press("07:52");
    chooseLater(1);
    hold("/update_rule");
    tap("保存");
    ASSERT_TRUE(until([&] { return timesAsked("/update_rule") > 0; }));
    passTime(home, 2min);
    mend("/update_rule");
    EXPECT_TRUE(toasted("预约时间已过，请重新选择"));
    EXPECT_FALSE(rules("早起").value(0).property.enable);
    press("07:53");
    chooseLater(2);
    press("保存");
    EXPECT_TRUE(rules("早起").value(0).property.enable);

    passTime(home, 5min);
    expectUnchangedBySaving("早起");

    tap(power("早起"));
    settle();
    tap(power("早起"));
    EXPECT_TRUE(toasted("预约时间已过，请重新选择"));
    EXPECT_FALSE(power("早起").isSelected() || rules("早起").value(0).property.enable);
}

TEST_F(Linkages, NeedADeviceBesideAPeriod)
{
    openNew();
    fill("自定义名称", "夜里");
    press(addConditions);
    press("时间条件");
    tap("时间区间");
    tap("时间段");
    press("完成");
    press("确定");
    press("保存");
    EXPECT_TRUE(toasted("定时段联动，需要增加其他设备做为条件"));
    choose(addConditions, "多联感应器", "双击");
    press("保存");  // without a task
    const auto saved = stored("夜里");
    EXPECT_EQ(saved.rule.condition.size(), 2);
    EXPECT_EQ(saved.rule.trigger_mode, "LT");
    EXPECT_TRUE(saved.actions().isEmpty());
    EXPECT_FALSE(saved.hasAlert());
}

TEST_F(Linkages, TakeTheTriggerModeFromRowsThatWereNeverSeen)
{
    cloud::Rule_Content rule{.desc = "很多条件", .trigger_mode = "LT"};
    for (const auto* name : {"客厅开关", "厨房开关", "走廊开关", "场景面板", "餐厅调光灯"})
        rule.condition += condition(name, 1, R"({"sw":true})");
    rule.condition += condition("阳台气象站", 1, R"({"temp":25.5})", ">");
    rule.condition += condition("多联感应器", 1, R"({"move":1})");
    rule.modes = {{buildMode({.desc = hiddenModeDesc})}};
    buildRule(rule);
    openList();
    expectUnchangedBySaving("很多条件");

    const auto modeFor = [&](const QString& name, int dpId) {
        return SLLinkageDetailVC::triggleMode({{"", conditionDevices({condition(name, dpId, "{}")})}});
    };
    EXPECT_EQ(modeFor("多联感应器", 2), "ET");
    EXPECT_EQ(modeFor("客厅开关", 3), "ET");
}

TEST_F(Linkages, LeaveTheUsersScenesAloneAndJoinTheirHiddenModes)
{
    auto late = action("客厅开关", 2, R"({"sw":true})");
    late.delayTime = 30;
    const int first = buildMode({.desc = hiddenModeDesc, .actions = {late}, .alerts = {{.type = 2}}});
    const int second =
        buildMode({.desc = hiddenModeDesc, .actions = {action("移动插座", 1, R"({"bool":true})")}});
    const auto door = condition("大门门磁", 1, R"({"alarm":true})");
    buildRule({.desc = "混合", .condition = {door}, .modes = {{6}, {first}, {second}}});
    buildRule({.desc = "只有情景", .condition = {door}, .modes = {{6}}});
    const auto scene = json(mode(6));

    openList();
    press("混合");
    EXPECT_TRUE(shows("2个设备成为执行任务"));
    EXPECT_FALSE(row<SLLinkageAlertCell>("是否推送本条联动").select()) << "its alert has no message";
    press("保存");
    const auto mixed = stored("混合");
    ASSERT_EQ(mixed.rule.modes.size(), 2);
    EXPECT_EQ(mixed.rule.modes[0].mode_id, 6) << "the scene still comes first";
    const auto joined = mixed.modes[mixed.modeId()].actions;
    EXPECT_EQ(brief(joined), R"(2:{"sw":true} 1:{"bool":true})");
    EXPECT_EQ(joined[0].delayTime, 30);
    for (const int former : {first, second})
        EXPECT_FALSE(modeIds(hiddenModeDesc).contains(former));

    press("只有情景");
    choose(addTasks, "厨房开关", "灯光1", "关闭");
    press("保存");
    EXPECT_EQ(stored("只有情景").modes.size(), 2);
    remove("只有情景");
    EXPECT_EQ(json(mode(6)), scene);
}

TEST_F(Linkages, AreNeitherChangedNorSavedUntilAllIsRead)
{
    const auto before = json(stored("开门亮灯"));
    openList();
    for (const auto* path : {"/rule_query", "/query_mode"}) {
        for (const bool isStored : {false, true}) {
            SCOPED_TRACE(path + std::string(isStored ? " stored" : " refused"));
            isStored ? cut(path) : refuse(path, -1);
            press("开门亮灯");
            EXPECT_FALSE(toasts().isEmpty());
            EXPECT_FALSE(shows("您还没有设置") || shows("是否推送"));
            press(addTasks);
            press("保存");
            EXPECT_EQ(pageName(), "SLLinkageDetailVC");
            EXPECT_FALSE(nameField().isEnabled());
            mend(path);
            press("保存");  // only reads again
            EXPECT_TRUE(shows("走廊开关"));
            tapBack();
            settle();
            toasts();
        }
    }
    EXPECT_EQ(timesAsked("/mode_modify"), 0);
    EXPECT_EQ(json(stored("开门亮灯")), before);
}

TEST_F(Linkages, AreLockedOnlyByAHubWhoseDevicesTheyName)
{
    buildRule({.desc = "很热", .condition = {condition("阳台气象站", 1, R"({"temp":30})", ">")}});
    auto moved = *device("大门门磁");
    endPointAdded(moved.epId(), hub);  // which is no move
    wait(3s);
    settle();
    moved.appId = otherHubAccessId;  // by another phone since
    moved.dpCommand = R"({"alarm":true})";
    buildRule({.desc = "搬走", .condition = {conditionOf(moved)}});
    home::KRDataCache::sharedInstance().clear();  // as after a start in bad times
    home.call("fault", {{"path", "/list_ep"}, {"accessId", otherHubAccessId}, {"status", 502}});
    openList();
    expectUnchangedBySaving("开门亮灯");
    for (const QString name : {"很热", "搬走"}) {
        press(name);
        EXPECT_TRUE(toasted("设备列表读取失败"));
        EXPECT_FALSE(nameField().isEnabled());
        tapBack();
    }
}

TEST_F(Linkages, AskForATypeThatTheCacheLacksAndTellADeletedDevice)
{
    openList();
    const QJsonArray untyped{QJsonObject{{"ep_id", device("大门门磁")->epId()},
                                         {"ep_status", QJsonObject{{"alias", "大门门磁"}}}}};
    home.call("fault", {{"path", "/list_ep"}, {"status", 200}, {"body", platform::textOf(untyped)}});
    refuse("/endpoint/get_status");
    press("开门亮灯");
    EXPECT_TRUE(reads("该设备已删除"));
    refuse("/list_ep");
    press("大门门磁");
    EXPECT_TRUE(toasted("获取信息失败"));
    press("大门门磁");
    EXPECT_EQ(pageName(), "CommonVC");
    EXPECT_TRUE(row<CDTableViewCell>("门磁").select());
}

TEST_F(Linkages, TakeWhatTheirPagesHandBack)
{
    openList();
    press("开门亮灯");
    press("是否推送本条联动");
    press("走廊开关");
    setLevel("灯光4", "关闭");
    press("灯光1");
    press("确定");
    EXPECT_TRUE(shows("灯光4关闭"));
    EXPECT_FALSE(shows("灯光1"));

    press(addTasks);
    picture("linkage chooser tasks");
    press("厨房开关");
    tapBack();
    EXPECT_FALSE(row<SLAddConditionCell>("厨房开关").selectButton().isSelected());
    press("走廊开关");
    EXPECT_TRUE(shows("关闭")) << "the row opens what was chosen";
    tapBack();
    tap(row<SLAddConditionCell>("走廊开关").selectButton());
    EXPECT_FALSE(row<SLAddConditionCell>("走廊开关").selectButton().isSelected());
    tapBack();
    EXPECT_TRUE(shows("灯光4关闭")) << "the way back changes nothing";

    press("走廊开关");
    press("灯光4");
    press("确定");
    EXPECT_TRUE(shows("您还没有设置任何执行任务"));
    EXPECT_TRUE(shows("是否推送本条联动")) << "it may still tell of the door";
    EXPECT_FALSE(pageView<SLLinkageDetailView>().thenButton().isSelected());
    choose(addTasks, "厨房开关", "灯光1", "打开");
    EXPECT_TRUE(row<SLLinkageAlertCell>("是否推送本条联动").select());

    press(addTasks);
    for (int half = 0; half < 2; ++half, wait(150ms))
        screen.tap(row<SLAddConditionCell>("厨房开关").selectButton());
    EXPECT_FALSE(row<SLAddConditionCell>("厨房开关").selectButton().isSelected());  // and no editor opens
    tapBack();

    tap(row<LinkageGroupCell>("大门门磁").delButton());
    EXPECT_TRUE(shows("您还没有设置任何启动条件"));
    EXPECT_TRUE(shows("厨房开关"));

    choose(addTasks, "走廊开关", "灯光1", "打开");
    const auto minus = row<LinkageGroupCell>("厨房开关").delButton().toWindow().map(QPointF(22, 22));
    screen.tap(minus);
    wait(400ms);
    screen.tap(minus);
    EXPECT_FALSE(shows("厨房开关"));
    EXPECT_TRUE(shows("走廊开关")) << "a slow double tap deletes one task";
}

TEST_F(Linkages, ChooseAmongTheDevicesThatCanServe)
{
    const auto rows = [&] {
        auto& table = *all<ui::TableView>().last();
        QStringList names;
        for (int i = 0; i < table.numberOfRows(0); ++i)
            if (const auto cell = std::dynamic_pointer_cast<SLAddConditionCell>(
                    page<SLAddConditionVC>().cellForRow(table, {0, i})))
                names += cell->deviceLabel().text();
        return names;
    };
    openNew();
    press(addConditions);
    EXPECT_TRUE(rows().contains("大门门磁"));
    EXPECT_FALSE(rows().contains("车库摄像头"));
    tapBack();
    press(addTasks);
    const auto whole = rows();
    EXPECT_TRUE(whole.contains("车库摄像头"));
    EXPECT_FALSE(whole.contains("大门门磁"));
    EXPECT_FALSE(shows("时间条件"));
    tapBack();

    // Neither a hub that is slow to answer nor any status keeps the others' rows waiting.
    hold("/device/get_status");
    home.call("fault", {{"path", "/list_ep"}, {"accessId", hubAccessId}, {"hold", true}});
    tap(addTasks);
    ASSERT_TRUE(sees([&] { return !rows().isEmpty(); }));
    EXPECT_LT(rows().size(), whole.size());
    mend("/list_ep");
    EXPECT_TRUE(sees([&] { return rows().size() == whole.size(); }));
    mend("/device/get_status");
    tapBack();

    refuse("/list_ep");
    press(addTasks);
    EXPECT_TRUE(toasted("不行"));
    EXPECT_FALSE(rows().isEmpty());
    EXPECT_LT(rows().size(), whole.size());
}

TEST_F(Linkages, AreSavedOnceWhateverGoesWrong)
{
    openNew();
    choose(addConditions, "大门门磁", "门磁", "关闭");
    fill("自定义名称", "关门");
    const auto hidden = modeIds(hiddenModeDesc);
    refuse("/build_rule");
    press("保存");
    EXPECT_TRUE(toasted("不行"));
    EXPECT_EQ(pageName(), "SLLinkageDetailVC");
    EXPECT_EQ(modeIds(hiddenModeDesc), hidden);

    // The success comes when another page lies on the editor.
    hold("/build_rule");
    home.call("requests");
    tap("保存");
    tap("保存");
    stack().push(std::make_shared<ui::Controller>());
    wait(500ms);
    mend("/build_rule");
    settle();
    EXPECT_EQ(timesAsked("/build_mode"), 1);
    EXPECT_EQ(pageName(), "Controller");
    stack().pop();
    wait(500ms);
    press("保存");
    EXPECT_EQ(pageName(), "SLLinkageListVC");
    EXPECT_EQ(rules("关门").size(), 1);
    EXPECT_EQ(modeIds(hiddenModeDesc).size(), hidden.size() + 1);
}

TEST_F(Linkages, RunAsBeforeWhenAChangeIsRefused)
{
    const auto before = json(stored("开门亮灯"));
    const auto hidden = modeIds(hiddenModeDesc);
    openList();
    press("开门亮灯");
    press("走廊开关");
    setLevel("灯光1", "关闭");
    press("确定");
    refuse("/update_rule");
    press("保存");
    EXPECT_TRUE(toasted("不行"));
    EXPECT_EQ(json(stored("开门亮灯")), before);
    EXPECT_EQ(modeIds(hiddenModeDesc), hidden);
    press("保存");
    EXPECT_EQ(stored("开门亮灯").actions().value(0)->dpCommand, platform::textOf(off));
    EXPECT_EQ(modeIds(hiddenModeDesc).size(), hidden.size());
}

TEST_F(Linkages, SayWhenSavingTakesTooLong)
{
    buildRule({.desc = "很慢", .condition = {condition("大门门磁", 1, R"({"alarm":true})")}});
    openList();
    press("很慢");
    // Each request is slow, and the third is never answered, so that a fourth has to look.
    home.call("requests");
    hold("/rule_list");
    screen.tap(page<SLLinkageDetailVC>().rightBtn());
    const auto passes = [&](const QString& path, const QString& next) {
        ASSERT_TRUE(testing_support::until([&] { return timesAsked(path) > 0; })) << qPrintable(path);
        wait(8s);
        hold(next);
    };
    passes("/rule_list", "/build_mode");
    mend("/rule_list");
    passes("/build_mode", "/update_rule");
    mend("/build_mode");
    passes("/update_rule", "/rule_list");
    wait(2s);
    ASSERT_TRUE(testing_support::until([&] { return timesAsked("/rule_list") > 0; }));
    wait(5s);
    EXPECT_TRUE(toasted("保存智慧联动超时"));
    EXPECT_EQ(pageName(), "SLLinkageDetailVC");
    mend("/rule_list");
    EXPECT_TRUE(sees([] { return pageName() == "SLLinkageListVC"; })) << "the late success";
}

// The rows

TEST_F(Linkages, ShowTimesInWords)
{
    const std::tuple<QString, QString, QString> cases[] = {
        {R"({"type":2,"hourSingle":7,"minuteSingle":30,"weeks":[2,3,4,5,6]})", "07:30", "工作日(重复)"},
        {R"({"type":2,"year":2016,"month":3,"day":5})", "00:00", "2016年3月5日(重复)"},
        {R"({"type":0,"hourStart":8,"minuteStart":5,"hourEnd":9,"minuteEnd":30,"year":2016,"month":3,"day":5})",
         "08:05 - 09:30", "2016年3月5日(单次)"},
        {"?", "00:00 - 00:00", "0年0月0日(单次)"}};
    const auto cell = std::make_shared<SLLinkageConditionCell>();
    for (const auto& [desc, first, second] : cases) {
        const auto time = timerDevice({});
        time->desc = desc;
        cell->setCondictionInfo({time});
        cell->setCondictionInfo({});
        EXPECT_EQ(cell->epNameLabel().text(), first);
        EXPECT_EQ(cell->conditionLabel().text(), second);
    }
}

TEST_F(Linkages, AskForTheNamesOfStrangersAndDropLateOnes)
{
    const auto door = SLLinkagePublic::modeContentAction2device({action("大门门磁", 1, R"({"alarm":true})")});
    door.first()->setAlias("old");
    home::KRDataCache::sharedInstance().clear();
    const auto cell = std::make_shared<SLLinkageConditionCell>();
    cell->setActionInfo(door);
    EXPECT_EQ(cell->epNameLabel().text(), "old");
    settle();
    EXPECT_EQ(cell->epNameLabel().text(), "大门门磁");
    EXPECT_EQ(cell->epInfo()->battery, 64);

    cell->setCondictionInfo(door);
    cell->setCondictionInfo({timerDevice(CronTime::at(6, 0, workdays))});
    settle();
    EXPECT_EQ(cell->epNameLabel().text(), "06:00");
}

}  // namespace
