#include "linkage/noticeswitch.h"
#include "support/rulecloud.h"

using namespace linkage;
using RuleModeManager::HiddenRules;

namespace {

struct Notices : RuleCloud {
    HiddenRules query(const QList<int>& dpIds, bool deleteMode = true)
    {
        return ask<HiddenRules>([&](auto done) {
            RuleModeManager::anonymityRulesWithDPArray(dpIds, socket->epId(), done, deleteMode);
        });
    }
    NoticeSwitch::State rested(const NoticeSwitch& notices)
    {
        EXPECT_TRUE(until([&] { return notices.state() != NoticeSwitch::Busy; }));
        return notices.state();
    }
    NoticeSwitch::State toggled(NoticeSwitch& notices)
    {
        notices.toggle();
        return rested(notices);
    }
    NoticeSwitch::State reread(NoticeSwitch& notices)
    {
        notices.read();
        return rested(notices);
    }
    Rules ofSocket() { return rules(noticesOf(socket->epId())); }

    const QList<NoticeRule> two{{.dpId = 6, .cmd = {{"sw", true}}, .message = "%1打开"},
                                {.dpId = 4, .cmd = {{"power", 900}}, .message = "%1过载", .method = ">"}};
};

}  // namespace

TEST_F(Notices, OneIsStoredAsTheCloudNeedsItAndPushes)
{
    const auto made = ask<Saved>([&](auto done) {
        RuleModeManager::createAnonymityAlertModeLinkage(*socket, 4, "%1过载", 2, {{"power", 901}}, done);
    });
    ASSERT_TRUE(made.ok);
    const auto stored = read(made.ruleId);
    EXPECT_EQ(stored.rule.desc, "anonymity_linkage:00124b0000000009:4");
    EXPECT_EQ(stored.rule.trigger_mode, "ET");
    EXPECT_EQ(json(platform::toJson(stored.rule.condition.value(0))), json(R"({"method": "=",
        "desc": "电视插座过载", "args": [
        {"type": "self", "data": {"access_id": "5d1f0a6c7b2e4f01", "ep_id": "00124b0000000009", "dp_id": 4}},
        {"type": "data", "data": {"power": 901}}]})"));
    EXPECT_EQ(json(platform::toJson(stored.modes[made.modeId])), json(R"({"desc": "anonymity_mode",
        "actions": [], "rules": [],
        "alerts": [{"message": "电视插座过载", "type": 2, "sound": "default", "extras": {}}]})"));
    const auto onBehalf =
        foundBy<Rules>([&](auto done) { user.rule_list(preferences.userToken(), "1", done); });
    EXPECT_EQ(onBehalf->last().rule_id, made.ruleId);
    change("电视插座", 4, {{"power", 901}});
    EXPECT_TRUE(until([&] { return alerts() == QStringList{"电视插座过载"}; }));

    const auto extrasBy = [&](auto create) {
        const auto one =
            ask<Saved>([&](auto done) { create(*socket, {.dpId = 6, .namesDevice = true}, done); });
        return read(one.ruleId).modes[one.modeId].alerts.value(0).extras["epinfos"].toString();
    };
    EXPECT_EQ(extrasBy(RuleModeManager::createAnonymityRule),
              "5d1f0a6c7b2e4f01/00124b0000000009/" + socket->epType);
    EXPECT_EQ(extrasBy(RuleModeManager::createPlaySoundRule), R"({"flag":"pellik_five_tap"})");
}

TEST_F(Notices, OneThatIsSwitchedOffMakesOnlyItsLikeStale)
{
    const auto id = socket->epId();
    EXPECT_TRUE(query({1, 2}).inForce.value().isEmpty());
    store(noticeDesc(id, 1));
    const int second = store(noticeDesc(id.toUpper(), 2));
    for (const auto& other : {noticeDesc(id, 10), noticeDesc(id + 'a', 1), tapDesc(id, 1, 2, 1),
                              "anonymity_linkage:" + id + ":powertrue#{}"})
        store(other, false);
    EXPECT_EQ(query({1, 2}).inForce.value().size(), 2);

    const auto before = rules().size();
    const int modes = modeCount();
    setEnabled(second, false);
    EXPECT_EQ(query({1, 2}, false).stale.value().size(), 2);
    cut("/rule_list");
    EXPECT_TRUE(query({1, 2}).answer.isStored);
    refuse("/rule_list");
    EXPECT_TRUE(query({1, 2}).failed());
    EXPECT_EQ(rules().size(), before) << "nothing is deleted so far";

    EXPECT_FALSE(query({1, 2}).inForce);
    EXPECT_EQ(rules().size(), before - 2);
    EXPECT_EQ(modeCount(), modes - 2);
    const auto all = ask<HiddenRules>([&](auto done) { RuleModeManager::anonymityRulesWithEpId(id, done); });
    EXPECT_EQ(all.stale.value().size(), 1);
    EXPECT_EQ(rules().size(), before - 3) << "timers and tap actions stay";

    const auto filter = noticeDesc(id, 1);  // which the tap action begins with
    EXPECT_EQ(
        foundBy<Rules>([&](auto done) { RuleModeManager::rulesWithEpId(id, filter, done); }).value().size(),
        1);
    const auto taps =
        ask<HiddenRules>([&](auto done) { RuleModeManager::anonymityRulesWithEpId(id, filter, done); });
    EXPECT_EQ(taps.stale.value().size(), 1);
    EXPECT_EQ(rules().size(), before - 4);
}

TEST_F(Notices, ABatchDescribesEachDataPointAndAnswersOnce)
{
    const auto shaker = cache.getDeviceWithEpType(10180000).value(0);
    ASSERT_TRUE(shaker);
    const auto batch = [&](const QList<int>& dpIds) {
        return ask<bool>([&](auto done) { RuleModeManager::creatPushLinkage(*shaker, dpIds, true, done); });
    };
    EXPECT_TRUE(batch({}));
    EXPECT_TRUE(batch({1, 2, 3}));
    const auto made = rules(noticesOf(shaker->epId()));
    QStringList told;
    for (const auto& rule : made) {
        const auto stored = read(rule.rule_id);
        const auto point = stored.conditions().value(0);
        told += rule.desc.right(1) + stored.rule.trigger_mode + point->method + point->dpCommand +
                point->desc.remove(shaker->alias());
    }
    told.sort();
    EXPECT_EQ(told.join(' '), R"(1LT={"move":1}移动通知 2LT>{"shake":0}通知 3LT={"dtap":true}双击通知)");

    refuse("/build_mode");
    EXPECT_FALSE(batch({1, 2, 3})) << "the first failed, the last didn't";
    EXPECT_TRUE(ask<bool>([&](auto done) { RuleModeManager::creatPushLinkage(*socket, {6}, true, done); }));
    EXPECT_TRUE(ofSocket().isEmpty()) << "the lists name no field of it";
    refuse("", -1);
    EXPECT_FALSE(batch({4})) << "its description can't be had";
}

TEST_F(Notices, TheSwitchIsOnWithAllItsRules)
{
    NoticeSwitch notices(socket, two);
    QList<int> states;
    notices.changed = [&] { states += notices.state(); };
    const int modes = modeCount();
    refuse("/rule_list");
    EXPECT_EQ(reread(notices), NoticeSwitch::Unknown);
    EXPECT_TRUE(toasted("获取消息通知状态失败"));
    EXPECT_EQ(toggled(notices), NoticeSwitch::Off) << "this tap only reads";
    notices.toggle();
    EXPECT_EQ(toggled(notices), NoticeSwitch::On) << "the second of two taps does nothing";
    EXPECT_EQ(states, (QList<int>{NoticeSwitch::Busy, NoticeSwitch::Unknown, NoticeSwitch::Busy,
                                  NoticeSwitch::Off, NoticeSwitch::Busy, NoticeSwitch::On}));

    const auto both = ofSocket();
    ASSERT_EQ(both.size(), 2);
    ask<bool>([&](auto done) { deleteRules({both[1]}, done); });
    EXPECT_EQ(reread(notices), NoticeSwitch::Off);
    refuse("/build_rule");
    EXPECT_EQ(toggled(notices), NoticeSwitch::Off);
    EXPECT_TRUE(toasted("开启消息通知失败"));
    EXPECT_EQ(toggled(notices), NoticeSwitch::On);
    EXPECT_EQ(ofSocket().size(), 2);
    EXPECT_EQ(ofSocket()[0].rule_id, both[0].rule_id) << "only the missing one is made";

    refuse("/del_rule_list");
    EXPECT_EQ(toggled(notices), NoticeSwitch::On);
    EXPECT_TRUE(toasted("不行"));
    cut("/rule_list");
    EXPECT_EQ(toggled(notices), NoticeSwitch::On) << "a stored list is no ground for deleting";
    EXPECT_TRUE(toasted("关闭消息通知失败"));
    EXPECT_EQ(toggled(notices), NoticeSwitch::Off);
    EXPECT_TRUE(ofSocket().isEmpty());
    EXPECT_EQ(modeCount(), modes);
}

TEST_F(Notices, TheSwitchStartsAnewAfterARuleWasDisabled)
{
    store(noticeDesc(socket->epId(), 6), false);
    store(noticeDesc(socket->epId(), 4));
    NoticeSwitch plain(socket, {});
    EXPECT_EQ(reread(plain), NoticeSwitch::Off);
    EXPECT_EQ(ofSocket().size(), 2) << "they aren't this one's";

    NoticeSwitch notices(socket, two);
    EXPECT_TRUE(ask<bool>([&](auto done) { notices.turn(true, done); }));
    EXPECT_EQ(query({4, 6}).inForce.value().size(), 2);
    setEnabled(ofSocket()[0].rule_id, false);
    EXPECT_EQ(reread(notices), NoticeSwitch::Off);
    EXPECT_TRUE(ofSocket().isEmpty());
}

TEST_F(Notices, TheSwitchIsOffWhileARuleHasNoMode)
{
    NoticeSwitch notices(socket, two);
    EXPECT_TRUE(ask<bool>([&](auto done) { notices.turn(true, done); }));
    home.call("terse");
    EXPECT_EQ(reread(notices), NoticeSwitch::On) << "a list that names no modes proves nothing";
    refuse("/rule_query");
    EXPECT_EQ(reread(notices), NoticeSwitch::Unknown);

    const auto before = ofSocket();
    const auto modeId = read(before.value(0).rule_id).modeId();
    answerTo([&](auto done) { user.del_mode_list(preferences.userToken(), {modeId}, done); });
    for (const bool terse : {true, false}) {
        home.call("terse", {{"on", terse}});
        EXPECT_EQ(reread(notices), NoticeSwitch::Off);
    }
    EXPECT_EQ(ofSocket().size(), 2) << "reading deletes nothing";
    EXPECT_EQ(toggled(notices), NoticeSwitch::On);
    ASSERT_EQ(ofSocket().size(), 2);
    EXPECT_EQ(ofSocket()[0].rule_id, before[1].rule_id) << "only the dead one is made anew";
    change("电视插座", 6, {{"sw", false}});
    change("电视插座", 6, {{"sw", true}});
    EXPECT_TRUE(until([&] { return alerts() == QStringList{"电视插座打开"}; }));
}

TEST_F(Notices, AfterALostAnswerTheStateIsUnknownUntilItIsRead)
{
    NoticeSwitch notices(socket, two);
    EXPECT_EQ(reread(notices), NoticeSwitch::Off);
    const auto togglesUnheard = [&](const QString& path) {
        home.call("fault", {{"path", path}, {"hold", true}});
        timesAsked("");
        notices.toggle();
        EXPECT_TRUE(until([&] { return timesAsked(path) == 1; }));
        home.setGate("https", {.refuse = true});
        home.dropConnections("https");
        const auto state = rested(notices);
        home.setGate("https");
        home.call("fault", {{"path", path}});
        return state;
    };
    EXPECT_EQ(togglesUnheard("/build_rule"), NoticeSwitch::Unknown);
    EXPECT_EQ(toggled(notices), NoticeSwitch::Off) << "one of the two is there";
    EXPECT_EQ(toggled(notices), NoticeSwitch::On);
    EXPECT_EQ(ofSocket().size(), 2);
    EXPECT_EQ(togglesUnheard("/del_rule_list"), NoticeSwitch::Unknown);
    EXPECT_FALSE(notices.isOn());
    EXPECT_EQ(toggled(notices), NoticeSwitch::Off);
    EXPECT_TRUE(ofSocket().isEmpty());
}

TEST_F(Notices, TwoPagesThatSwitchAtOnceMakeEachRuleOnce)
{
    NoticeSwitch(socket, two).turn(true);  // its page is left at once
    NoticeSwitch other(socket, two);
    other.turn(true);
    EXPECT_EQ(rested(other), NoticeSwitch::On);
    EXPECT_EQ(ofSocket().size(), 2);
}

TEST_F(Notices, ASwitchThatWaitsWhileTheLoginEndsIsAnswered)
{
    NoticeSwitch(socket, two).read();
    NoticeSwitch other(socket, two);
    EXPECT_FALSE(ask<bool>([&](auto done) {
        other.turn(true, done);
        model::ZDUserDefault::sharedDefault().userToken.set("another");
    }));
    EXPECT_EQ(other.state(), NoticeSwitch::Unknown);
}
