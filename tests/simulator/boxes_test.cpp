#include "platform/qrcamera.h"
#include "support/signedinhome.h"

using Unboxing = SignedInHome;

TEST_F(Unboxing, TheCameraReadsWhatIsHeldUpToIt)
{
    QStringList codes;
    QImage seen;
    const auto label = home.call("unbox", {{"kind", "readyHub"}})["code"].toString();
    EXPECT_EQ(label.size(), 32);
    std::unique_ptr<platform::QrCamera> camera;
    const auto read = [&](const QString& code) {
        codes << code;
        if (code == "最后")
            camera.reset();
    };
    home.call("showCode", {{"text", label}});
    ASSERT_TRUE(until([&] {
        return bool(camera =
                        platform::QrCamera::open({.picture = [&](auto now) { seen = now; }, .code = read}));
    }));
    ASSERT_TRUE(until([&] { return codes.contains(label); }));
    EXPECT_GT(seen.width(), 100);
    codes.clear();
    wait(250ms);
    EXPECT_TRUE(codes.contains(label)) << "it is still in sight";

    home.call("showCode");
    ASSERT_TRUE(until([&] { return seen.width() == 1; }));
    codes.clear();
    wait(1s);
    home.call("showCode", {{"text", "最后"}});
    ASSERT_TRUE(until([&] { return !camera; }));
    EXPECT_EQ(codes, QStringList("最后"));

    home.call("showCode", {{"camera", false}});
    EXPECT_TRUE(until([] { return !platform::QrCamera::open({}); }));
}

TEST_F(Unboxing, ANewUserBindsWhatHasJoinedAndAHubTakesOnlyEndPointsInReach)
{
    logIn("13700000000");
    home.call("emptyHome");
    EXPECT_EQ(loadAll().value().size(), 0);
    QList<cloud::GatewayBinding> bindings;
    for (const auto* kind : {"wiredCamera", "readyHub"}) {
        const auto box = home.call("unbox", {{"kind", kind}});
        hear(box["id"].toString());
        bindings.append({.app_id = box["code"].toString(), .gw_id = box["id"].toString()});
    }
    const auto id = bindings[1].gw_id;
    EXPECT_EQ(sdk.getBroadcastSize(), 2);
    EXPECT_EQ(sdk.getBroadcastWithId(bindings[0].gw_id)->gwAbility, 0);
    answerTo([&](auto done) { user.add_gw(preferences.userToken(), bindings, done); });
    const auto devices = loadAll().value();
    ASSERT_EQ(devices.size(), 1);
    EXPECT_EQ(devices[0]->alias(), "有线摄像头");

    platform::Owner listening;
    QList<int> events;
    sdk.registerMainControlCallback(&listening, [&](const Params&, int event) { events << event; });
    sdk.connectGatewayWithId(id);
    ASSERT_TRUE(until([&] { return events.contains(event_connected); }));
    sdk.helloGatewayWithId(id, platform::settingText("hub.password"));
    ASSERT_TRUE(until([&] { return events.contains(event_hello_accepted); }));
    home.call("unbox", {{"kind", "endPoint"}, {"hub", hub}});
    sdk.endpointAddAllStartWithId(id);
    ASSERT_TRUE(until([&] { return events.contains(event_addall_started); }));
    EXPECT_EQ(home.call("box")["endPoints"], 0);
    for (int i = 0; i < 33; ++i)
        home.call("unbox", {{"kind", "endPoint"}});
    EXPECT_EQ(home.call("box")["endPoints"], 32);

    // The next household finds none of it.
    for (const bool isEmpty : {true, false}) {
        home.call("emptyHome", {{"empty", isEmpty}});
        EXPECT_NE(loadAll().value()[0]->online, isEmpty);
    }
}
