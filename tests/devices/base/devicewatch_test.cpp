#include "devices/base/devicewatch.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "support/signedinhome.h"

using namespace devices;
using namespace std::chrono_literals;

namespace {

class Watch : public SignedInHome, public DeviceListener {
protected:
    using Mark = DeviceWatch::Mark;

    void SetUp() override
    {
        loadAll();
        device = cache.getDeviceWithEpId(wallSwitch);  // its points 1 to 3 are on, off and off
        follow({device->appId});
        watch = std::make_shared<DeviceWatch>(device, *this);
        data.setNotifyDelegate(watch.get());
        watch->followPhone();
    }
    void begin(const QJsonArray& points)
    {
        watch->setDataPoints(points);
        watch->check();
        pass(1s);
    }
    // Time passes only between requests.
    void pass(platform::Ms time)
    {
        for (settle(); time > 0ms; time -= 250ms, settle())
            clock.move(std::min<platform::Ms>(time, 250ms));
    }
    int reads() { return timesAsked("get_last"); }

    void updateDpCmd(const QJsonObject& value, int dpId) override
    {
        shown[dpId] = value["sw"].toBool();
        level = value["level"].toInt(level);
    }
    void watchChanged() override {}
    std::shared_ptr<const void> hold() const override { return {}; }

    Device device;
    QMap<int, bool> shown;
    int level = 0;
    std::shared_ptr<DeviceWatch> watch;
};

cloud::Answer reply(const QString& json, bool isStored = false)
{
    return {.ok = true, .json = platform::parseJson(json), .isStored = isStored};
}

}  // namespace

// Each step is a moment: what is heard, sent, asked for or answered.
TEST(PointValue, KeepsWhatIsNewerThanAReply)
{
    PointValue value;
    EXPECT_EQ(value.takeReply(reply(R"({"a":1,"b":1})", true), 1, true), QJsonObject({{"a", 1}, {"b", 1}}));
    EXPECT_TRUE(value.isMissing()) << "a stored reply only stands in";
    EXPECT_TRUE(value.takeReply(reply(R"({"a":2,"b":2})"), 2, true));
    EXPECT_TRUE(value.isCurrent());
    value.hear({{"a", 5}}, 5);
    EXPECT_EQ(value.takeReply(reply(R"({"a":4,"b":4})"), 4, false), QJsonObject({{"a", 5}, {"b", 4}}));
    EXPECT_EQ(value.takeReply(reply(R"({"a":3,"b":3})"), 3, true), QJsonObject({{"a", 5}, {"b", 4}}));
    EXPECT_TRUE(value.isCurrent());
    EXPECT_FALSE(value.takeReply(reply(R"({"a":9})", true), 6, true));
    EXPECT_TRUE(value.isMissing()) << "the read has failed";

    EXPECT_FALSE(value.takeCommand({{"a", 8}}, 4, 7)) << "the report may be the newer of the two";
    EXPECT_TRUE(value.takeCommand({{"a", 8}}, 6, 8));
    EXPECT_EQ(value.takeReply(reply(R"({"a":5})"), 7, true), QJsonObject({{"a", 8}}));
    EXPECT_TRUE(value.isCurrent());

    value.hear({{"a", QJsonValue::Null}}, 9);
    EXPECT_FALSE(value.isCurrent()) << "it says nothing";

    PointValue quick;  // of two commands the first is answered late
    EXPECT_TRUE(quick.takeCommand({{"a", 1}}, 1, 3));
    EXPECT_TRUE(quick.takeCommand({{"a", 2}}, 2, 4));
    EXPECT_FALSE(quick.takeCommand({{"a", 1}}, 1, 5));

    const QJsonObject off{{"a", false}};
    // Whether it has done what was sent at 1.
    const std::pair<QJsonObject, bool> reports[] = {{{{"a", false}, {"b", 7}}, true},
                                                    {{{"a", 0}}, true},
                                                    {{{"a", true}}, false},
                                                    {{{"a", QJsonValue::Null}}, false},
                                                    {{{"b", 7}}, false}};
    for (const auto& [report, isDone] : reports) {
        PointValue sent;
        sent.note(off, 0);
        sent.note(report, 2);
        EXPECT_EQ(sent.isReportedDone(off, 1), isDone) << platform::writeJson(report).constData();
        EXPECT_FALSE(sent.isReportedDone(off, 3)) << "it is from before";
    }

    PointValue commanded;
    commanded.announceCommand();
    EXPECT_FALSE(commanded.takeReply(reply(R"({"a":1})", true), 1, true));
    for (const char* nothing : {"null", R"("")", "[]", "{}", R"({"a":null})"}) {
        PointValue silent;
        EXPECT_FALSE(silent.takeReply(reply(nothing), 1, true)) << nothing;
        EXPECT_TRUE(!silent.isMissing() && !silent.isCurrent()) << nothing;
    }
}

TEST_F(Watch, ReadsAgainWhatMayHaveChanged)
{
    begin({1, 2});
    EXPECT_TRUE(watch->isCurrent(1) && watch->isCurrent(2));
    reads();
    pass(5min);
    EXPECT_EQ(reads(), 0) << "while all is well nothing is read";

    home.call("killBroker");
    ASSERT_TRUE(until([&] { return !watch->isCurrent(1); }));
    change(wallSwitch, 2, {{"sw", true}});
    EXPECT_EQ(watch->mark(), Mark::None);
    pass(3s);
    EXPECT_EQ(watch->mark(), Mark::Unknown);
    pass(4s);
    EXPECT_TRUE(shown[2]) << "it is read nevertheless";
    EXPECT_FALSE(watch->isCurrent(2));
    pass(5min);
    reads();
    pass(5min);
    EXPECT_NEAR(reads(), 10, 2) << "both once a minute";
    home.call("startBroker");
    EXPECT_TRUE(sees([&] { return watch->isCurrent(1) && watch->isCurrent(2); }));
    EXPECT_EQ(watch->mark(), Mark::None);
}

// It tells of some changes in between.
TEST_F(Watch, TrustsABrokerThatComesAndGoesNoLongerThanItsLineLasts)
{
    begin({1, 2});
    watch->didLoseNotify();
    watch->didReceiveNotifyMessageAtPointPath(device->appId + '/' + wallSwitch + "/2", 0, R"({"sw": true})",
                                              {});
    EXPECT_TRUE(until([&] { return shown[2] && watch->isCurrent(2); }));
    watch->didLoseNotify();
    EXPECT_FALSE(watch->isCurrent(2));
    pass(5min);
    reads();
    for (int i = 0; i < 30; ++i) {
        watch->didLoseNotify();
        pass(10s);
    }
    EXPECT_NEAR(reads(), 10, 2) << "both once a minute";
    watch->didSubscribeNotify();
    pass(1s);
    EXPECT_TRUE(watch->isCurrent(2));
}

TEST_F(Watch, SaysForEachFaultWhatItKnows)
{
    const auto notice = [](const char* name) { return [=] { platform::notify(name); }; };
    const auto refuse = [this](const char* path, bool refuses) {
        return [=, this] {
            home.call("fault",
                      refuses ? QJsonObject{{"path", path}, {"status", 502}} : QJsonObject{{"path", path}});
        };
    };
    const struct {
        const char* what;
        std::function<void()> begin, end;
        Mark mark;
    } faults[] = {
        {"asleep", notice(platform::phonenotice::didEnterBackground),
         notice(platform::phonenotice::willEnterForeground), Mark::None},
        {"no network", [this] { setReachability(platform::Reachability::None); },
         [this] { setReachability(platform::Reachability::WiFi); }, Mark::Unknown},
        {"off line", [this] { setOnline(wallSwitch, false), watch->check(); },
         [this] { setOnline(wallSwitch, true), watch->checkOnLine(); }, Mark::OffLine},
        {"closed", [this] { watch->setIsClosed(true); }, [this] { watch->setIsClosed(false); }, Mark::None},
        {"no status", [=, this] { refuse("/device/get_status", true)(), watch->setIsClosed(false); },
         refuse("/device/get_status", false), Mark::Unknown},
        {"no values", [=, this] { refuse("/datapoint/get_last", true)(), watch->setIsClosed(false); },
         refuse("/datapoint/get_last", false), Mark::Unknown},
    };
    begin({1, 2});
    for (const auto& fault : faults) {
        SCOPED_TRACE(fault.what);
        ASSERT_TRUE(watch->isCurrent(1));
        fault.begin();
        pass(5s);
        EXPECT_FALSE(watch->isCurrent(1));
        EXPECT_EQ(watch->mark(), fault.mark);
        fault.end();
        pass(20s);
        EXPECT_TRUE(watch->isCurrent(1));
        EXPECT_EQ(watch->mark(), Mark::None);
    }
}

TEST_F(Watch, HearsWhileItReadsThatADeviceIsBack)
{
    begin({1, 2});
    reads();
    home.call("fault", {{"path", "/datapoint/get_last"}, {"hold", true}});
    watch->setIsClosed(true);
    watch->setIsClosed(false);
    ASSERT_TRUE(until([&] { return reads() > 0; }));
    setOnline(wallSwitch, false);
    watch->checkOnLine();
    ASSERT_TRUE(until([&] { return watch->mark() == Mark::OffLine; }));
    setOnline(wallSwitch, true);
    change(wallSwitch, 2, {{"sw", true}});
    ASSERT_TRUE(until([&] { return shown[2]; }));
    home.call("fault", {{"path", "/datapoint/get_last"}});
    pass(3s);
    EXPECT_EQ(watch->mark(), Mark::None);
    EXPECT_TRUE(watch->isCurrent(1));
}

TEST_F(Watch, LeavesInPeaceWhatHasNothingToTell)
{
    begin({1, 9});  // there is no 9
    pass(4s);
    EXPECT_EQ(watch->mark(), Mark::Unknown);
    pass(20s);
    EXPECT_EQ(watch->mark(), Mark::None) << "refused three times, while the other was answered";
    EXPECT_FALSE(watch->isCurrent(9));
    reads();
    toasts();
    for (int minute = 0; minute < 3; ++minute) {
        watch->checkOnLine();
        pass(1min);
        EXPECT_EQ(watch->mark(), Mark::None);
    }
    EXPECT_EQ(reads(), 3) << "only beside the status";
    pass(5min);
    EXPECT_NEAR(reads(), 5, 1) << "also where nobody asks for the status";
    EXPECT_EQ(toasts(), QStringList());

    home.call("fault", {{"path", "/datapoint/get_last"}, {"status", 200}, {"body", "null"}});
    platform::notify(platform::phonenotice::willEnterForeground);
    ASSERT_TRUE(until([&] { return !data.missesNotifies(); }));
    pass(5s);
    EXPECT_EQ(watch->mark(), Mark::None) << "never reported";
    EXPECT_FALSE(watch->isCurrent(1));
}

TEST_F(Watch, DoesNotTakeABusyCloudForARefusal)
{
    const auto refuse = [this](int status, QJsonObject about = {}) {
        about["path"] = "/datapoint/get_last";
        about["status"] = status;
        about["body"] = R"({"error_code": 10000, "error": "服务器繁忙"})";
        home.call("fault", about);
    };
    const auto wake = [this] {
        platform::notify(platform::phonenotice::willEnterForeground);
        EXPECT_TRUE(until([this] { return !data.missesNotifies(); }));  // its line is made anew
    };
    const QJsonObject second{{"accessId", device->appId}, {"endPoint", wallSwitch}, {"point", 2}};
    const std::pair<const char*, std::function<void()>> faults[] = {
        {"too many requests", [&] { refuse(429, second), wake(); }},
        {"out of service", [&] { refuse(503, second), wake(); }},
        {"first for one, then for all", [&] {
             refuse(200, second), wake();
             pass(2s);
             EXPECT_TRUE(watch->isCurrent(1));
             refuse(200);
         }}};
    begin({1, 2});
    for (const auto& [what, begin] : faults) {
        SCOPED_TRACE(what);
        ASSERT_TRUE(watch->isCurrent(2));
        begin();
        pass(3min);
        EXPECT_EQ(watch->mark(), Mark::Unknown);
        home.call("fault", {{"path", "/datapoint/get_last"}});
        pass(1min);
        EXPECT_EQ(watch->mark(), Mark::None);
    }

    refuse(200, second), wake();
    pass(30s);
    EXPECT_EQ(watch->mark(), Mark::None) << "a refusal";
    EXPECT_FALSE(watch->isCurrent(2));
    home.call("fault", {{"path", "/datapoint/get_last"}});
    watch->checkOnLine();
    pass(1s);
    EXPECT_TRUE(watch->isCurrent(2));
}

TEST_F(Watch, ReadsTwiceHoweverManyReportsTellNoValue)
{
    begin({1});
    reads();
    home.call("fault", {{"path", "/datapoint/get_last"}, {"hold", true}});
    const auto path = QStringLiteral("%1/%2/1").arg(device->appId, device->epId());
    for (int i = 0; i < 20; ++i)
        watch->didReceiveNotifyMessageAtPointPath(path, {}, "1", {});
    EXPECT_TRUE(until([&] { return reads() == 1; }));
    home.call("fault", {{"path", "/datapoint/get_last"}});
    pass(1s);
    EXPECT_EQ(reads(), 1) << "the first reply may be from before the last report";
}

TEST_F(Watch, ChecksACommandThatNoReportConfirms)
{
    begin({1, 2});
    const auto send = [&] {  // nobody hears it
        EXPECT_TRUE(watch->takeCommand(2, {{"sw", true}}, watch->announceCommand(2)));
        shown[2] = true;
    };
    send();
    pass(9s);
    EXPECT_TRUE(watch->isJustSent(2) && shown[2]);
    pass(2s);
    EXPECT_FALSE(watch->isJustSent(2) || shown[2]);
    EXPECT_TRUE(watch->isCurrent(2));

    send();
    change(wallSwitch, 2, {{"sw", true}});
    ASSERT_TRUE(sees([&] { return !watch->isJustSent(2); }));
    reads();
    pass(20s);
    EXPECT_EQ(reads(), 0);

    home.call("fault", {{"path", "/datapoint/get_last"}, {"status", 502}});
    EXPECT_TRUE(watch->takeCommand(1, {{"sw", false}}, watch->announceCommand(1)));
    pass(11s);
    EXPECT_FALSE(watch->isCurrent(1));
}

// The reports of quick commands come late.
TEST_F(Watch, ShowsNoReportThatContradictsTheLastCommand)
{
    const auto take = [this](bool on, Moment sent) {
        EXPECT_TRUE(watch->takeCommand(2, {{"sw", on}}, sent));
        shown[2] = on;
    };
    const auto tell = [this](const char* report) {
        watch->didReceiveNotifyMessageAtPointPath(device->appId + '/' + wallSwitch + "/2", {}, report, {});
        settle();
    };
    begin({1, 2});
    reads();
    take(true, watch->announceCommand(2));
    const auto second = watch->announceCommand(2);
    tell(R"({"sw":false})");
    EXPECT_TRUE(shown[2]);
    EXPECT_TRUE(watch->isReportedDone(2, {{"sw", false}}, second)) << "its answer may get lost";
    take(false, second);
    for (const char* report : {R"({"sw":true})", R"({"sw":1,"by":"hand"})", R"({"sw":0})"}) {
        tell(report);
        EXPECT_FALSE(shown[2]) << report;
    }
    pass(3s);
    take(true, watch->announceCommand(2));
    tell(R"({"sw":true})");
    take(true, watch->announceCommand(2));  // of which the switch reports nothing, since it is on
    tell(R"({"sw":false})");
    EXPECT_FALSE(shown[2]) << "switched by hand";
    tell(R"({"sw":true})");

    take(false, watch->announceCommand(2));
    const auto underWay = watch->announceCommand(2);
    tell(R"({"sw":false})");
    take(true, underWay);
    pass(3s);
    EXPECT_EQ(reads(), 0);

    for (int i = 0; i < 4; ++i, pass(1s))  // again and again, since it can't be switched on
        tell(R"({"sw":false})");
    EXPECT_FALSE(shown[2]);
    EXPECT_EQ(reads(), 1);

    for (const bool on : {true, false, true})
        take(on, watch->announceCommand(2));
    for (const bool on : {true, true, false, false, true}) {  // some twice
        tell(on ? R"({"sw":true})" : R"({"sw":false})");
        EXPECT_TRUE(shown[2]) << "the first report was that of the first command";
    }
    tell(R"({"sw":false})");
    pass(3s);
    EXPECT_FALSE(shown[2]) << "switched by hand";
    reads();

    // Two fields that are reported one by one, and the first isn't as it was commanded.
    EXPECT_TRUE(watch->takeCommand(2, {{"level", 37}}, watch->announceCommand(2)));
    take(true, watch->announceCommand(2));
    tell(R"({"level":36})");
    tell(R"({"sw":true})");
    pass(3s);
    EXPECT_EQ(reads(), 1) << "the first is still to be shown";
    EXPECT_FALSE(watch->isJustSent(2));

    take(true, watch->announceCommand(2));
    tell(R"({"sw":false,"level":5})");
    tell(R"({"sw":true})");
    EXPECT_EQ(level, 5) << "it came with a report that wasn't shown";

    const auto next = watch->announceCommand(2);
    tell(R"({"sw":1})");  // the same once more
    take(false, next);
    tell(R"({"sw":false})");

    EXPECT_TRUE(watch->takeCommand(2, {{"level", 90}}, watch->announceCommand(2)));
    level = 90;
    for (int second = 0; second < 13; ++second, pass(1s)) {
        tell(qPrintable(QString(R"({"level":%1})").arg(second)));
        EXPECT_EQ(level, second < 11 ? 90 : second) << "a lamp that fades, but never gets there";
    }

    setOnline(wallSwitch, false);
    watch->check();
    ASSERT_TRUE(until([&] { return watch->mark() == Mark::OffLine; }));
    take(true, watch->announceCommand(2));
    settle();
    setOnline(wallSwitch, true);
    tell(R"({"sw":false})");
    EXPECT_EQ(watch->mark(), Mark::None) << "it shows that the device is back";
    pass(3s);

    home.call("fault", {{"path", "/datapoint/get_last"}, {"status", 502}});
    toasts();
    auto sent = watch->announceCommand(2);
    tell(R"({"sw":false})");
    take(true, sent);
    pass(3s);
    EXPECT_FALSE(shown[2]) << "it said that it can't before the command was answered";
    sent = watch->announceCommand(2);
    tell(R"({"sw":true})");
    EXPECT_FALSE(watch->takeCommand(2, {{"sw", false}}, sent));
    pass(3s);
    take(true, watch->announceCommand(2));  // which changes nothing
    pass(11s);
    EXPECT_TRUE(watch->isCurrent(2) && toasts().isEmpty());

    take(false, watch->announceCommand(2));
    tell(R"({"sw":true})");
    pass(1500ms);
    sent = watch->announceCommand(2);
    pass(1s);
    EXPECT_FALSE(shown[2]) << "the next command is under way";
    take(false, sent);
    tell(R"({"sw":false})");

    for (const bool isClosedMeanwhile : {false, true}) {
        take(true, watch->announceCommand(2));
        tell(R"({"sw":false})");
        EXPECT_TRUE(shown[2]);
        for (const bool isClosed : {true, false})
            if (isClosedMeanwhile)
                watch->setIsClosed(isClosed);
        pass(3s);
        EXPECT_EQ(shown[2], isClosedMeanwhile) << "the device's last word holds, unless it may be outdated";
        EXPECT_EQ(watch->isCurrent(2), !isClosedMeanwhile);
        EXPECT_EQ(toasts().isEmpty(), !isClosedMeanwhile);
    }
}

TEST_F(Watch, TellsAFailureOnceForAllValues)
{
    begin({1, 2, 3});
    for (int morning = 0; morning < 2; ++morning) {
        toasts();
        home.call("fault", {{"path", "/datapoint/get_last"}, {"status", 502}});
        platform::notify(platform::phonenotice::didEnterBackground);
        platform::notify(platform::phonenotice::willEnterForeground);
        pass(1min);
        EXPECT_EQ(toasts().size(), 1);
        home.call("fault", {{"path", "/datapoint/get_last"}});
        pass(1min);
        EXPECT_TRUE(watch->isCurrent(1) && watch->isCurrent(3));
    }
}
