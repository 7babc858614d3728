#include "linkage/builder.h"
#include "linkage/template.h"
#include "linkage/turn.h"
#include "platform/http.h"
#include "support/rulecloud.h"

using namespace linkage;
using namespace linkage::SLLinkagePublic;

namespace {

struct Linkages : RuleCloud {
    static Device command(const Device& of, int dpId, const QString& value, const QString& method = {})
    {
        auto point = std::make_shared<home::KRDeviceInfo>(*of);
        point->dpid = dpId;
        point->dpCommand = value;
        point->method = method;
        return point;
    }
    Draft named(const QString& name)
    {
        return {.mode = {.actions = {actionOf(*command(socket, 6, R"({"sw":true})"))}},
                .rule = {.desc = name, .condition = {conditionOf(*command(door, 1, R"({"alarm":true})"))}},
                .source = sources::user};
    }
    // Beside those that the home began with.
    std::pair<int, int> rulesAndModes()
    {
        EXPECT_TRUE(until([] { return platform::requestsUnderWay() == 0; }));  // such as to delete a mode
        return {int(rules().size()) - furnishedRules, modeCount() - furnishedModes};
    }
    Linkage overload(int conditions)
    {
        auto linkage = Linkage::linkageWithDevice(socket);
        linkage.desc = "过载";
        linkage.alert = LKAlert::alertWithMessage("太热", "ring", socket.get());
        linkage.addAction(LKAction::actionWithCmd(R"({"sw":false})", 6, 5));
        for (int method = 0; method < conditions; ++method)
            linkage.addCondition(LKCondition::conditionWithCmd(R"({"power":900})", 4, method));
        return linkage;
    }

    const int furnishedRules = int(rules().size()), furnishedModes = modeCount();
};

}  // namespace

TEST_F(Linkages, ANewOneIsWholeOrNotThere)
{
    for (const auto* reply : {"{}", R"({"mode_id": 0})", "[]"}) {
        refuse("/build_mode", 1, reply);
        EXPECT_FALSE(saved(named("a")).ok) << reply;
    }
    refuse("/build_rule");
    auto draft = named("a");
    draft.isTipError = true;
    EXPECT_FALSE(saved(draft).ok);
    EXPECT_EQ(toasts(), QStringList{"不行"});
    refuse("/build_rule", 1, "<html>");
    EXPECT_FALSE(saved(named("a")).ok);
    EXPECT_EQ(rulesAndModes(), std::pair(0, 0));

    cut("/build_rule");
    const auto made = saved(named("a"));
    EXPECT_TRUE(made.ok) << "the reply was lost, but the rule is there";
    EXPECT_EQ(read(made.ruleId).modeId(), made.modeId);
    EXPECT_EQ(rulesAndModes(), std::pair(1, 1));
}

TEST_F(Linkages, SavingAgainAfterALostReplyDoublesNothing)
{
    const platform::Owner editor;
    auto draft = named("a");
    draft.editor = &editor;
    cut("/build_rule");
    cut("/rule/rule_list", 2);
    EXPECT_FALSE(saved(draft).ok);
    EXPECT_FALSE(saved(draft).ok) << "not while it can't look";
    logIn("13700000000");  // his login has ended meanwhile
    EXPECT_TRUE(saved(named("a")).ok);
    logIn();
    EXPECT_TRUE(saved(named("another")).ok);
    draft.rule.desc = "b";
    EXPECT_TRUE(saved(draft).ok);
    EXPECT_EQ(rules(describedAs({"b", "another"})).size(), 2);
    EXPECT_EQ(rulesAndModes(), std::pair(2, 2));
}

TEST_F(Linkages, WorkWaitsForWhatItsUserBeganBeforeAnotherLogin)
{
    std::optional<Turn> first;
    takeTurn("rules", [&](const Turn& turn) { first = turn; });
    bool hasBegun = false;
    const auto begin = [&](const Turn&) { hasBegun = true; };
    logIn();
    takeTurn("rules", begin);
    EXPECT_FALSE(hasBegun) << "it would make the same rules again";
    first.reset();
    EXPECT_TRUE(until([&] { return hasBegun; }));
}

TEST_F(Linkages, ARuleThatMayYetBeStoredKeepsItsMode)
{
    const auto lose = [this](const char* path, bool cut) {
        home.call("fault", {{"path", path}, {"status", 504}, {"body", "lost"}, {"cut", cut}, {"times", 1}});
    };
    int made = 0;
    for (const bool cut : {true, false}) {
        lose("/build_rule", cut);
        EXPECT_FALSE(saved(named("a")).ok);
        EXPECT_EQ(rulesAndModes(), std::pair(made, made + 1));
        EXPECT_TRUE(saved(named("a")).ok);
        ++made;
        EXPECT_EQ(rulesAndModes(), std::pair(made, made)) << "the next try has cleared it away";
    }
    lose("/update_rule", false);
    EXPECT_FALSE(saved(draftOf(read(rules(describedAs({"a"})).last().rule_id))).ok);
    EXPECT_EQ(rulesAndModes(), std::pair(made, made + 1));
}

TEST_F(Linkages, ASaveThatOutlastsALogOutStaysWithItsUser)
{
    const auto newUser = [&] { logIn("13700000000"); };
    for (const bool isRefused : {false, true}) {
        home.call("fault", {{"path", "/build_mode"}, {"hold", true}});
        auto draft = named("a");
        draft.isTipError = true;
        QList<bool> ends;
        save(draft, [&](const Saved& end) { ends += end.ok; });
        newUser();
        if (isRefused)
            refuse("/build_rule", 1, R"({"error_code": 10301, "error": "请先登录"})");
        home.call("fault", {{"path", "/build_mode"}});
        EXPECT_TRUE(until([&] { return ends == QList{!isRefused}; }));
        EXPECT_EQ(toasts(), QStringList()) << "who is there now has saved nothing";
        EXPECT_FALSE(preferences.userToken().isEmpty());
        EXPECT_EQ(rules().size(), 0);
        EXPECT_EQ(modeCount(), 0);
        logIn();
        EXPECT_EQ(rulesAndModes(), std::pair(1, 1));
    }
}

TEST_F(Linkages, AChangeKeepsScenesAndDropsFormerModes)
{
    auto draft = named("a");
    const auto spare = answerTo([&](auto done) {
        user.build_mode(preferences.userToken(), {hiddenModeDesc, draft.mode.actions}, done);
    });
    const int movie = 6;
    draft.rule.modes = {{.mode_id = movie}, {.mode_id = spare.json["mode_id"].toInt()}};
    const auto made = saved(draft);
    draft = draftOf(read(made.ruleId));
    refuse("/update_rule");
    EXPECT_FALSE(saved(draft).ok);
    EXPECT_EQ(rulesAndModes(), std::pair(1, 2)) << "only the new mode is taken back";
    home.call("requests");
    const int modeId = saved(draft).modeId;
    const auto asked = platform::textOf(home.call("requests"));
    EXPECT_TRUE(asked.contains(QString(R"({\"desc\":\"\",\"mode_id\":%1})").arg(modeId)))
        << "the rule names its mode by the id alone";
    EXPECT_EQ(read(made.ruleId).modes.keys(), (QList{movie, modeId}));
    EXPECT_EQ(read(made.ruleId).actions().size(), 2);
    EXPECT_EQ(rulesAndModes(), std::pair(1, 1));

    refuse("/query_mode");
    EXPECT_FALSE(foundBy<QList<StoredLinkage>>([&](auto done) { findLinkages(anyRule(), done); }));
    cut("/query_mode", -1);
    EXPECT_FALSE(foundBy<StoredLinkage>([&](auto done) { readLinkage(made.ruleId, done); }));
    const auto shown = foundBy<QList<StoredLinkage>>(
        [&](auto done) { findLinkages(describedAs({"a"}), done, Reply::AlsoStored); });
    EXPECT_EQ(shown.value().value(0).conditions().value(0)->alias(), "大门门磁");

    refuse("/del_rule_list");
    EXPECT_FALSE(ask<bool>([&](auto done) { deleteRuleWithId(made.ruleId, done); }));
    EXPECT_EQ(rulesAndModes(), std::pair(1, 1));
    cut("/del_rule_list");
    EXPECT_TRUE(ask<bool>([&](auto done) { deleteRuleWithId(made.ruleId, done); }));
    EXPECT_FALSE(saved(draft).ok) << "its rule is gone";
    EXPECT_FALSE(ask<bool>([&](auto done) { deleteRules({}, done); }));
    EXPECT_EQ(rulesAndModes(), std::pair(0, 0));
}

TEST_F(Linkages, OneFromDevicesNamesItsCamera)
{
    const auto camera = command(cache.getDeviceWithEpType(10090003).value(0), 4, "{}");
    const auto create = [&](const Devices& actions, bool isShowAlert) {
        const auto made = ask<Saved>([&](auto done) {
            createLinkageWithActionArray(actions, {door}, {.isShowAlert = isShowAlert, .message = "看"},
                                         done);
        });
        const auto stored = read(made.ruleId);
        EXPECT_EQ(stored.rule.trigger_mode, "LT");
        EXPECT_EQ(json(stored.rule.condition[0].args[0].data),
                  json(R"({"access_id": "5d1f0a6c7b2e4f01", "ep_id": "00124B000000000B", "dp_id": 1})"));
        return stored.modes[made.modeId];
    };
    EXPECT_EQ(parseEpInfos(create({camera, socket}, true).alerts.value(0).extras["epinfos"].toString()),
              (QList<EpInfo>{{camera->appId, camera->epId(), "10090003"}}));
    EXPECT_EQ(json(create({socket, camera}, true).alerts.value(0).extras), R"({"epinfos":""})");
    const auto silent = create({socket}, false);
    EXPECT_TRUE(silent.alerts.isEmpty());
    EXPECT_EQ(silent.actions.value(0).dest.ep_id, "00124b0000000009");
}

TEST_F(Linkages, CommandsAreGroupedAndConverted)
{
    Groups groups;
    groupDp({command(socket, 6, "a"), command(door, 1, "b"), command(socket, 0, "c")}, groups);
    ASSERT_EQ(groups.size(), 2);
    groups[0].devices[0]->setDelayTime(30);
    auto actions = device2modeContentAction(devicesOf(groups));
    ASSERT_EQ(actions.size(), 2) << "one has no data point";
    actions[0].dest.ep_id = actions[0].dest.ep_id.toUpper();
    actions[1].dest.dp_id = 0;
    const auto back = modeContentAction2device(actions);
    ASSERT_EQ(back.size(), 1);
    EXPECT_EQ(back[0]->alias() + back[0]->dpCommand, "电视插座a");
    EXPECT_EQ(back[0]->delayTime(), 30);
    EXPECT_EQ(PKTapPublic::modeContentAction2device(actions).value(0)->delayTime(), -1);

    groupSingleEp({}, groups);
    groupSingleEp(back, groups);
    EXPECT_EQ(devicesOf(groups), (Devices{back[0], groups[1].devices[0]}));
}

TEST_F(Linkages, CommandsAreToldInWords)
{
    const auto ofType = [&](int type) { return cache.getDeviceWithEpType(type).value(0); };
    const auto told = [&](const Devices& devices) {
        QStringList texts;
        formatConditionInfo(devices, [&](const QString& text) { texts += text; });
        settle();
        return texts;
    };
    const auto gone = command(socket, 4, R"({"note": "untrue"})", "<");
    gone->setEpId("gone");
    const std::pair<Device, const char*> cases[] = {
        {command(door, 1, R"({"alarm": true})", "="), "门磁打开 "},
        {command(socket, 4, R"({"power": 30.5})", ">"), "功率>30.5 "},
        {command(ofType(10000002), 2, R"({"mode": "sleep"})"), "模式睡眠 "},
        {command(ofType(10180000), 1, R"({"move": 1})", ">"), "移动 "},
        {gone, "note<untrue "},
    };
    for (const auto& [device, text] : cases)
        EXPECT_EQ(told({device}), QStringList{text});
    EXPECT_EQ(told({cases[0].first, cases[1].first}), (QStringList{"门磁打开 ", "门磁打开 功率>30.5 "}));

    // In their order, also when another is answered first.
    home.call("fault", {{"path", "/get_info"}, {"point", 6}, {"delay", 200}});
    EXPECT_EQ(told({command(socket, 6, R"({"sw": true})"), command(socket, 5, R"({"energy": 2})")}).last(),
              "开关打开 energy2 ");
}

TEST_F(Linkages, ABuiltOneIsSentWhole)
{
    const auto made = ask<Saved>([&](auto done) { LKCreater::createNamed(overload(4), done); });
    EXPECT_EQ(made.answer.json, (QJsonObject{{"rule_id", made.ruleId}, {"mode_id", made.modeId}}));
    const auto stored = read(made.ruleId);
    QString conditions = stored.rule.trigger_mode;
    for (const auto& condition : stored.rule.condition)
        conditions +=
            ' ' + condition.desc + condition.method + platform::textOf(condition.args[1].data["power"]);
    EXPECT_EQ(conditions, "LT 太热=900 太热<900 太热>900 太热=900");
    const auto mode = stored.modes[made.modeId];
    EXPECT_EQ(json(platform::toJson(mode.actions.value(0))),
              json(R"({"cmd": "{\"sw\":false}", "desc": "电视插座",
        "dest": {"access_id": "5d1f0a6c7b2e4f01", "ep_id": "00124b0000000009", "dp_id": 6}, "delay_time": 5})"));
    EXPECT_EQ(mode.alerts.value(0).extras, epInfosExtras(socket.get()));

    EXPECT_FALSE(ask<Saved>([&](auto done) { LinkageAPI::createLinkage({}, done); }).ok);
    EXPECT_TRUE(ask<bool>([&](auto done) { LinkageAPI::deleteLinkageByID(made.ruleId, done); }));
    EXPECT_EQ(rulesAndModes(), std::pair(0, 1)) << "only the rule goes";
}

TEST_F(Linkages, AnAnonymousOneBecomesARuleForEachConditionOrNone)
{
    EXPECT_TRUE(ask<bool>([&](auto done) { AnnoLinkage(overload(0)).createConcurrent(done); }));
    refuse("/build_rule");
    EXPECT_FALSE(ask<bool>([&](auto done) { AnnoLinkage(overload(3)).createConcurrent(done); }));
    EXPECT_EQ(rulesAndModes(), std::pair(0, 0));
    refuse("/build_rule");
    timesAsked("");
    EXPECT_FALSE(ask<bool>([&](auto done) { LKCreater::createAnnomity(overload(3), done); }));
    EXPECT_EQ(timesAsked("/build_mode"), 1) << "no pass follows one that failed";

    AnnoLinkage linkage(overload(3));
    EXPECT_FALSE(ask<bool>([&](auto done) { linkage.createSerial(done), linkage.cancel(); }));
    EXPECT_EQ(rulesAndModes(), std::pair(0, 0));
    EXPECT_TRUE(ask<bool>([&](auto done) { linkage.createSerial(done); }));
    QString methods;
    for (const auto& stored : foundBy<QList<StoredLinkage>>([&](auto done) {
                                  findLinkages(describedAs({"过载"}), done);
                              }).value_or(QList<StoredLinkage>())) {
        EXPECT_TRUE(stored.rule.condition.size() == 1 && stored.hasAlert());
        methods += stored.rule.trigger_mode + stored.rule.condition[0].method;
    }
    EXPECT_EQ(methods, "ET=ET<ET>");
    linkage.cancel();
    EXPECT_EQ(rulesAndModes(), std::pair(0, 0));
}

TEST_F(Linkages, ATemplateIsBoundToTheUsersDevices)
{
    Template bought;
    bought.assignWithDictionary(platform::parseJson(QByteArray(R"({"id": 7, "condition": [
        {"dpInfoId": 2, "epType": 4711}, {"dpInfoId": "1", "epType": "10080000"}, {"dpInfoId": 3, "epType": 10080000}],
        "actions": [{"epType": 10030000}]})")));
    EXPECT_EQ(bought.templateId, "7");
    auto conditions = bought.conditionDevices();
    ASSERT_EQ(conditions.size(), 3);
    EXPECT_TRUE(!conditions[0]->exists && conditions[0]->epType == "4711");
    EXPECT_TRUE(conditions[1]->exists && conditions[1]->alias() == "大门门磁" && conditions[1] != door);

    conditions.removeFirst();
    conditions.last()->setEpId("chosen");
    EXPECT_EQ(json(bought.line_config_from({}, conditions, {"alert"})),
              json(R"({"line_config": {"actions": [],
        "condition": [{"dp_id": "1", "ep_id": "chosen", "access_id": "5d1f0a6c7b2e4f01"}], "alerts": ["alert"]}})"));
    const auto last = cache.getDeviceWithEpType(10030000).last();
    const auto config = bought.line_config()["line_config"].toObject();
    EXPECT_EQ(config.keys(), (QStringList{"actions", "condition"}));
    EXPECT_EQ(json(config["actions"]),
              json(QJsonArray{QJsonObject{{"ep_id", last->epId()}, {"access_id", last->appId}}}));
}
