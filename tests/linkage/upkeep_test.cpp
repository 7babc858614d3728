#include "home/notices.h"
#include "linkage/bookings.h"
#include "linkage/noticeswitch.h"
#include "platform/notifications.h"
#include "support/joining.h"
#include "support/rulecloud.h"
#include "support/timeofday.h"

using namespace linkage;

namespace {

struct Upkeep : RuleCloud {
    Upkeep()
    {
        hear(hub);
        hear(otherHub);
    }

    void joins(const QString& gwId) { addToHub(home, *socket, gwId); }
    void leaves(const QString& gwId)
    {
        home.call("leaveEndPoint", {{"hub", gwId}, {"endPoint", socket->epId()}});
    }
    void pass(platform::Ms time)
    {
        settle();
        clock.move(time);
        settle();
    }

    int book(const home::KRDeviceInfo& device, const CronTime& time)
    {
        return ask<Saved>([&](auto done) {
                   saveBooking(
                       device,
                       {.tag = tags::on, .time = time, .dpId = 6, .command = R"({"sw":true})", .alert = "开"},
                       done);
               })
            .ruleId;
    }
    bool isEnabled(int ruleId)
    {
        for (const auto& rule : rules())
            if (rule.rule_id == ruleId)
                return rule.property.enable;
        return false;
    }
    // All rules and modes as the cloud keeps them.
    QStringList everything()
    {
        const auto token = preferences.userToken();
        const auto textOf = [](const auto& found) {
            return QString::fromUtf8(json(platform::toJson(found.value())));
        };
        QStringList texts;
        for (const auto& rule : rules())
            texts += textOf(
                foundBy<cloud::Rule_Content>([&](auto done) { user.rule_query(token, rule.rule_id, done); }));
        const auto modes =
            foundBy<QList<cloud::Rule_Content_Mode>>([&](auto done) { user.mode_list(token, done); }).value();
        for (const auto& mode : modes)
            texts += mode.desc + textOf(foundBy<cloud::Mode_Content>(
                                     [&](auto done) { user.query_mode(token, mode.mode_id, done); }));
        return texts;
    }
    int writes()
    {
        int count = 0;
        for (const QJsonValue request : home.call("requests").toArray())
            for (const auto* path :
                 {"/update_rule", "/mode_modify", "/rule_property_modify", "/del_rule_list"})
                count += request["path"].toString().endsWith(path);
        return count;
    }
    // A linkage that watches it, switches it and names it in its push.
    Draft useOfSocket(const QString& name)
    {
        auto point = *socket;
        point.dpid = 6;
        point.dpCommand = R"({"sw":true})";
        return {.mode = {.actions = {actionOf(point)},
                         .alerts = {{.message = name, .extras = epInfosExtras(&point)}}},
                .rule = {.desc = name, .condition = {conditionOf(point)}, .trigger_mode = "ET"},
                .source = sources::user};
    }
    void furnish()
    {
        home::KRDeviceInfo sensor;
        sensor.appId = hubAccessId;
        sensor.setEpId("00124b0000000010");
        const auto make = [&](const home::EPDevice& device, const NoticeRule& rule) {
            ask<Saved>([&](auto done) { RuleModeManager::createAnonymityRule(device, rule, done); });
        };
        make(*socket, {.dpId = 4, .cmd = {{"power", 900}}, .message = "%1过载", .namesDevice = true});
        make(*door, {.dpId = 1, .cmd = {{"alarm", true}}, .message = "%1打开"});
        book(*socket, CronTime::at(7, 5, everyDay));
        auto point = std::make_shared<home::KRDeviceInfo>(*socket);
        point->dpid = 6;
        point->dpCommand = R"({"sw":true})";
        auto opening = *door;
        opening.dpCommand = R"({"alarm":true})";
        saved(
            {.mode = {.actions = {actionOf(*point)},
                      .alerts =
                          {{.message = "a", .type = 2, .sound = "ring", .extras = epInfosExtras(door.get())},
                           {.message = "ring", .extras = {{"epinfos", phoneFinder}}}}},
             .rule = {.desc = "a", .condition = {conditionOf(opening)}, .trigger_mode = "ET"},
             .source = sources::user});
        // Another client has renamed it only in the list.
        const cloud::Mode_Content scene{.desc = "before", .actions = {actionOf(*point)}};
        const auto token = preferences.userToken();
        const auto made = answerTo([&](auto done) { user.build_mode(token, scene, done); });
        answerTo(
            [&](auto done) { user.mode_modify(token, "after", made.json["mode_id"].toInt(), scene, done); });
    }
};

// The same records, with that device on the other hub.
QStringList moved(QStringList texts, const QString& epId, const QString& from, const QString& to)
{
    const QRegularExpression point(
        "(\"access_id\":\")" + from + "(?=\",\"dp_id\":-?\\d+,\"ep_id\":\"" + epId + ')',
        QRegularExpression::CaseInsensitiveOption);
    const QString info = R"(\"appId\":\"%1\",\"epId\":\")" + epId;
    for (auto& text : texts)
        text.replace(point, "\\1" + to)
            .replace(from + '/' + epId, to + '/' + epId)
            .replace(info.arg(from), info.arg(to));
    return texts;
}

}  // namespace

TEST_F(Upkeep, WhatNamesADeviceFollowsItToAnotherHub)
{
    furnish();
    const auto before = everything();
    joins(otherHub);
    writes();
    pass(3s);
    const auto after = everything();
    const auto expected = moved(before, socket->epId(), hubAccessId, otherHubAccessId);
    ASSERT_EQ(after.size(), expected.size());
    int changed = 0;
    for (int i = 0; i < after.size(); ++i) {
        EXPECT_EQ(after[i], expected[i]);
        changed += after[i] != before[i];
    }
    EXPECT_GE(changed, 5);
    EXPECT_EQ(writes(), changed) << "only those are written";
    pass(1h);
    EXPECT_EQ(writes(), 0);
}

// It gets one with a new password. Which devices it has may not be known then.
TEST_F(Upkeep, WhatNamesAHubFollowsItToAnotherAccessId)
{
    furnish();
    const auto before = everything();
    const auto old = draftOf(read(1));
    const auto living = ::home::ZuvoModel::zuvoWithDevice(*socket);
    cache.clear();
    foundBy<::home::Hubs>([&](auto done) { cache.gateWay_list(done); });
    const auto changed =
        ask<::home::HubAnswer>([&](auto done) { living->updateAlias("一楼", "123456", done); });
    const QString now = changed.gateway->gwAppId;
    hubChanged(hubAccessId, *changed.gateway);
    pass(3s);  // the page that has set the password may yet tell it
    pass(3h);
    EXPECT_EQ(everything(), before) << "the cloud hasn't heard of it";

    cut("/update_gw");
    passTime(home, 1min);
    platform::notify(::home::hubAdded);
    pass(3s);
    pass(3s);
    auto expected = before;
    EXPECT_EQ(everything(), expected.replaceInStrings(hubAccessId, now));
    EXPECT_TRUE(saved(old).ok) << "by a page that was open all the time";
    EXPECT_EQ(read(1).conditions().value(0)->appId, now);
    EXPECT_EQ(read(1).actions().value(0)->appId, now);
    writes();
    pass(1h);
    EXPECT_EQ(writes(), 0);
}

// The cloud is slow: it carries the first one out only after the second, and refuses that.
TEST_F(Upkeep, WhatNamesAHubOutlastsTwoChanges)
{
    furnish();
    auto expected = everything();
    const auto living = ::home::ZuvoModel::zuvoWithDevice(*socket);
    QString now;
    home.call("fault", {{"path", "/update_gw"}, {"late", true}});
    for (const QString password : {"first1", "second"}) {
        const auto changed =
            ask<::home::HubAnswer>([&](auto done) { living->updateAlias("一楼", password, done); });
        hubChanged(hubAccessId, *changed.gateway);
        timesAsked("");
        living->synWithGateway(*changed.gateway, [](const auto&) {});
        EXPECT_TRUE(until([&] { return timesAsked("/update_gw") > 0; }));
        preferences.setGwPwd(password, hub);
        now = changed.gateway->gwAppId;
    }
    clock.move(3s);
    EXPECT_TRUE(until([&] { return timesAsked("/search_gw") > 0; })) << "it isn't to go by that list";
    home.call("fault", {{"path", "/update_gw"}});
    settle();
    EXPECT_NE(everything(), expected.replaceInStrings(hubAccessId, now))
        << "the cloud has refused the second";
    passTime(home, 1min);
    pass(6s);
    pass(3s);
    EXPECT_EQ(everything(), expected);
}

// Its user has taken the new password back, before the cloud heard of it or afterwards.
TEST_F(Upkeep, AHubThatHasItsFormerAccessIdAgainKeepsIt)
{
    home.call("setOnline", {{"accessId", hubAccessId}, {"online", false}});
    for (const auto& told : {hubAccessId, QString("another")}) {
        SCOPED_TRACE(told.toStdString());
        Gateway changed;
        changed.gwId = hub;
        changed.gwAppId = "another";
        hubChanged(hubAccessId, changed);
        changed.gwAppId = hubAccessId;
        hubChanged(told, changed);
        passTime(home, 1min);
        pass(3s);
        EXPECT_EQ(timesAsked("/update_gw"), 0);
    }

    // By another phone: the cloud sees it there.
    const auto setOnline = [this](bool online) {
        home.call("setOnline", {{"accessId", hubAccessId}, {"online", online}});
    };
    setOnline(true);
    Gateway changed;
    changed.gwId = hub;
    changed.gwAppId = "another";
    hubChanged(hubAccessId, changed);
    passTime(home, 15min);
    pass(3s);
    setOnline(false);
    pass(3s);
    EXPECT_EQ(timesAsked("/update_gw"), 0);
}

TEST_F(Upkeep, APageThatIsOlderThanTheMoveSavesTheNewHub)
{
    const auto made = saved(useOfSocket("a"));
    const auto old = draftOf(read(made.ruleId));
    const auto hubNow = [&] {
        EXPECT_TRUE(saved(old).ok);
        const auto stored = read(made.ruleId);
        const auto hub = stored.actions().value(0)->appId;
        EXPECT_EQ(stored.conditions().value(0)->appId, hub);
        EXPECT_EQ(parseEpInfos(stored.modes[stored.modeId()].alerts[0].extras["epinfos"].toString())[0].appId,
                  hub);
        return hub;
    };
    joins(otherHub);
    EXPECT_EQ(hubNow(), hubAccessId) << "nobody has seen it there";
    pass(3s);
    EXPECT_EQ(hubNow(), otherHubAccessId);
    loadAll();
    EXPECT_EQ(hubNow(), otherHubAccessId);
    pass(1h);
    EXPECT_EQ(hubNow(), otherHubAccessId);

    // Another phone has taken it back.
    home.call("setOnline", {{"accessId", otherHubAccessId}, {"endPoint", socket->epId()}, {"online", false}});
    loadAll();
    EXPECT_EQ(hubNow(), hubAccessId);

    // After a new start only the hubs' lists tell where it is.
    home.call("setOnline", {{"accessId", hubAccessId}, {"endPoint", socket->epId()}, {"online", false}});
    home.call("setOnline", {{"accessId", otherHubAccessId}, {"endPoint", socket->epId()}, {"online", true}});
    restart();
    loadAll();
    EXPECT_EQ(hubNow(), otherHubAccessId);
}

TEST_F(Upkeep, WhatTheUserSavesDuringAMoveStays)
{
    auto draft = useOfSocket(noticeDesc(socket->epId(), 6));  // whose turn comes first
    const auto made = saved(draft);
    draft.ruleId = made.ruleId;
    draft.modeId = made.modeId;
    joins(otherHub);
    pass(3s);
    // To and fro. What has been read, or is being written, is from before the save.
    const std::tuple<const char*, const char*, QString, QString> cases[] = {
        {"/rule_query", "hold", hub, hubAccessId},
        {"/query_mode", "hold", otherHub, otherHubAccessId},
        {"/update_rule", "late", hub, hubAccessId},
        {"/mode_modify", "late", otherHub, otherHubAccessId}};
    for (const auto& [path, fault, gwId, accessId] : cases) {
        SCOPED_TRACE(path);
        endPointAdded(socket->epId(), gwId);
        home.call("fault", {{"path", path}, {fault, true}, {"times", fault == QString("late") ? 1 : -1}});
        timesAsked(path);
        clock.move(3s);
        EXPECT_TRUE(until([&, path = path] { return timesAsked(path) > 0; }));
        draft.rule.condition[0].desc += "1";
        draft.mode.actions[0].cmd += " ";
        EXPECT_TRUE(saved(draft).ok) << "it doesn't wait";
        home.call("fault", {{"path", path}});
        pass(0s);
        const auto stored = read(made.ruleId);
        EXPECT_EQ(stored.rule.condition[0].desc, draft.rule.condition[0].desc);
        EXPECT_EQ(stored.actions().value(0)->dpCommand, draft.mode.actions[0].cmd);
        EXPECT_EQ(stored.actions().value(0)->appId, accessId);
        EXPECT_EQ(stored.conditions().value(0)->appId, accessId);
    }
}

TEST_F(Upkeep, ADeviceThatMovesOnIsFollowed)
{
    const auto made = saved(useOfSocket("a"));
    joins(otherHub);
    home.call("fault", {{"path", "/query_mode"}, {"hold", true}});
    clock.move(3s);
    EXPECT_TRUE(until([&] { return timesAsked("/query_mode") > 0; }));
    endPointAdded(socket->epId(), hub);
    home.call("fault", {{"path", "/query_mode"}});
    pass(0s);
    pass(3s);
    EXPECT_EQ(read(made.ruleId).actions().value(0)->appId, hubAccessId);
    EXPECT_EQ(read(made.ruleId).conditions().value(0)->appId, hubAccessId);
}

TEST_F(Upkeep, WhatADeviceIsDeadWithoutMovesFirstAndFourAtATime)
{
    for (int i = 0; i < 6; ++i)
        saved(useOfSocket(QString::number(i)));
    book(*door, CronTime::at(7, 5, everyDay));
    const int booking = book(*socket, CronTime::at(7, 5, everyDay));
    joins(otherHub);
    settle();
    home.call("fault", {{"path", "/rule_query"}, {"hold", true}});
    home.call("requests");
    clock.move(3s);
    const auto asked = [&] {
        QStringList ids;
        for (const QJsonValue request : home.call("requests").toArray())
            if (request["path"].toString().endsWith("/rule_query"))
                ids += request["fields"]["rule_id"].toString();
        return ids;
    };
    QStringList first;
    EXPECT_TRUE(until([&] { return !(first = asked()).isEmpty(); }));
    EXPECT_EQ(first, QStringList{QString::number(booking)});
    home.call("fault", {{"path", "/rule_query"}, {"hold", true}});
    QStringList others;
    EXPECT_TRUE(until([&] { return (others += asked()).size() == 4; }));
    rules();
    EXPECT_TRUE(asked().isEmpty());
    home.call("fault", {{"path", "/rule_query"}});
}

TEST_F(Upkeep, WhatTheCloudKeepsToItselfIsSetAsItsMakerDoes)
{
    furnish();
    home.call("terse");
    joins(otherHub);
    pass(3s);
    home.call("terse", {{"on", false}});
    QStringList told;
    for (const auto& rule : rules()) {
        const auto stored = read(rule.rule_id);
        if (!stored.rule.condition.isEmpty() && rule.rule_id > 100)
            told += stored.rule.trigger_mode;
        for (const auto& mode : stored.modes)
            for (const auto& alert : mode.alerts)
                if (rule.rule_id > 100)
                    told += alert.sound;
    }
    EXPECT_EQ(told.join(' '), "ET default ET default LT default ET default ios7铃声-煎茶.caf");
}

TEST_F(Upkeep, AMoveIsKeptUntilItHasEndedWell)
{
    furnish();
    const auto before = everything();
    const auto expected = moved(before, socket->epId(), hubAccessId, otherHubAccessId);
    cut("/rule_list");
    joins(otherHub);
    pass(3s);
    EXPECT_EQ(everything(), before) << "nothing follows from a stored list";
    refuse("/rule_list", 1, "{}");
    pass(3s);
    EXPECT_EQ(everything(), before) << "nor from an answer that is none";
    refuse("/mode_modify", 2);
    cut("/update_rule");
    pass(6s);
    EXPECT_NE(everything(), expected);

    // Another user has nothing to do with it.
    logIn("13700000000");
    writes();
    beginUpkeep();
    pass(1h);
    EXPECT_EQ(writes(), 0);
    logIn();
    beginUpkeep();
    pass(0s);
    EXPECT_EQ(everything(), expected);
    writes();
    beginUpkeep();
    pass(1h);
    EXPECT_EQ(writes(), 0);
}

TEST_F(Upkeep, AMoveLapsesWhenTheDeviceHasLeft)
{
    furnish();
    const auto before = everything();
    refuse("/rule_list", -1);
    joins(otherHub);
    pass(3s);
    leaves(otherHub);
    pass(10s);
    home.call("fault", {{"path", "/rule_list"}});
    joins(otherHub);
    endPointAdded(socket->epId(), hub);  // by a later adding
    pass(1h);
    EXPECT_EQ(everything(), before);
}

TEST_F(Upkeep, ADeadHubIsNotTakenForTheDevicesPlace)
{
    furnish();
    const auto before = everything();
    joins(otherHub);
    home.call("setOnline", {{"accessId", otherHubAccessId}, {"endPoint", socket->epId()}, {"online", false}});
    pass(3s);
    EXPECT_EQ(everything(), before) << "it is on line at the other one";
    home.call("setOnline", {{"accessId", otherHubAccessId}, {"endPoint", socket->epId()}, {"online", true}});
    pass(3s);
    EXPECT_NE(everything(), before);
}

TEST_F(Upkeep, TimersOfADeletedHubAreSwitchedOff)
{
    const auto pushed = *device("门口摄像头");
    auto byAnother = *socket;
    byAnother.appId = hubAccessId.toUpper();
    const int ofSocket = book(byAnother, CronTime::at(7, 5, everyDay));
    const int ofCamera =
        ask<Saved>([&](auto done) {
            saveBooking(pushed, {.tag = tags::push, .time = CronTime::at(7, 5, everyDay), .alert = "看"},
                        done);
        }).ruleId;
    const int notice = store(noticeDesc(socket->epId(), 1));
    const auto remove = [&](const home::EPDevice& device) {
        const auto hub = ::home::ZuvoModel::zuvoWithDevice(device);
        return ask<bool>([&](auto done) { deleteHub(*hub, done); });
    };
    refuse("/del_gw_list");
    EXPECT_FALSE(remove(*socket));
    pass(1h);
    EXPECT_TRUE(isEnabled(ofSocket) && isEnabled(ofCamera)) << "the hub is still there";

    cut("/del_gw_list");
    EXPECT_FALSE(remove(*socket)) << "nobody knows";
    pass(0s);
    EXPECT_FALSE(isEnabled(ofSocket));
    EXPECT_TRUE(isEnabled(ofCamera) && isEnabled(notice));

    EXPECT_TRUE(remove(*socket)) << "it is gone already";

    cut("/search_gw", 2);
    EXPECT_TRUE(remove(pushed));
    pass(3s);
    EXPECT_FALSE(isEnabled(ofCamera));
}

TEST_F(Upkeep, TimersOfADeletedHubWaitForWhatHasMoved)
{
    const int booking = book(*socket, CronTime::at(7, 5, everyDay));
    refuse("/mode_list", -1);
    joins(otherHub);
    const auto old = ::home::ZuvoModel::zuvoWithDevice(*socket);
    EXPECT_TRUE(ask<bool>([&](auto done) { deleteHub(*old, done); }));
    pass(3s);
    EXPECT_TRUE(isEnabled(booking)) << "it will name the new hub";
    leaves(otherHub);
    pass(10s);
    EXPECT_FALSE(isEnabled(booking));
}

TEST_F(Upkeep, ALongDeletionIsForWhoBeganItAndKeepsItsJob)
{
    const int booking = book(*socket, CronTime::at(7, 5, everyDay));
    home.call("fault", {{"path", "/search_gw"}, {"hold", true}, {"times", 1}});
    timesAsked("/search_gw");
    std::optional<bool> isDeleted;
    deleteHub(*::home::ZuvoModel::zuvoWithDevice(*socket), [&](bool ok) { isDeleted = ok; });
    EXPECT_TRUE(until([&] { return timesAsked("/search_gw") > 0; }));
    beginUpkeep();  // it still finds the hub
    clock.move(0s);
    EXPECT_TRUE(until([&] { return timesAsked("/rule_list") > 0; }));
    logIn("13700000000");
    home.call("fault", {{"path", "/search_gw"}});
    EXPECT_TRUE(until([&] { return isDeleted.has_value(); }) && *isDeleted);
    logIn();
    beginUpkeep();
    pass(0s);
    EXPECT_FALSE(isEnabled(booking));
}

TEST_F(Upkeep, ATimerThatHasRunOnceIsSwitchedOff)
{
    setTime(home, "2016-05-03T07:59");
    const int once = book(*socket, CronTime::countdown(0, 1));
    const int daily = book(*socket, CronTime::at(8, 0, everyDay));
    const int unreadable = store("anonymity_linkage:" + socket->epId() + ":powertrue#{}");
    const int named =
        saved({.rule = {.desc = "a", .condition = {conditionOf(*timerDevice(CronTime::at(8, 0)))}}}).ruleId;
    for (const auto [day, isOn] : {std::pair("04", true), {"05", false}}) {
        setTime(home, QString("2016-05-%1T00:01").arg(day));
        refuse("/rule_property_modify");
        beginUpkeep();
        pass(10s);
        EXPECT_EQ(isEnabled(once), isOn) << day;
    }
    EXPECT_TRUE(isEnabled(daily) && isEnabled(unreadable) && isEnabled(named));
}
