#include "home/datacache.h"

#include "platform/notifications.h"
#include "support/signedinhome.h"

using namespace home;
using namespace std::chrono_literals;

namespace {

class DataCacheTest : public SignedInHome {
protected:
    template <typename List>
    static QStringList texts(const List& list)
    {
        QStringList texts;
        for (const auto& entry : list)
            texts += entry.desc;
        return texts;
    }
    // The modes that the cloud was asked to make since the last call, in the order of their names.
    QStringList newModes()
    {
        QStringList modes;
        for (const QJsonValue request : home.call("requests").toArray()) {
            if (request["path"].toString().endsWith("/mode/build_mode"))
                modes += platform::objectOf(request["fields"]["mode_content"])["desc"].toString();
        }
        modes.sort();
        return modes;
    }
    // Begins the session, and waits until the default modes have been looked after.
    void begin()
    {
        bool isTold = false;
        const auto told = platform::observe(modesDefault, [&](const auto&) { isTold = true; });
        cache.initCache();
        EXPECT_TRUE(until([&] { return isTold && !cache.linkage_all().isEmpty(); }));
    }
};

}  // namespace

TEST_F(DataCacheTest, HoldsHubsAndEndPoints)
{
    const auto all = loadAll();
    ASSERT_TRUE(all);
    EXPECT_EQ(all->size(), home.deviceCount());
    const auto hubs = cache.gateway_list();
    ASSERT_EQ(hubs.size(), 4);
    EXPECT_EQ(hubs[0]->alias(), "客厅主机");
    EXPECT_EQ(hubs[0]->ability, 5);
    EXPECT_EQ(hubs[0]->signal, 80);
    EXPECT_TRUE(hubs[0]->online);
    EXPECT_EQ(cache.zuvoWithGwId("a0b1c2d30002"), hubs[1]);
    EXPECT_EQ(cache.zuvoWithDevice(*hubs[1]->devices[0]), hubs[1]);
    EXPECT_FALSE(cache.zuvoWithGwId({}));

    const auto device = cache.getDeviceWithEpId("00124B0000000101");
    ASSERT_TRUE(device);
    EXPECT_EQ(device->epId(), "00124b0000000101");
    EXPECT_EQ(device->epType, "10000002");
    EXPECT_EQ(device->gwId, otherHub);
    EXPECT_TRUE(device->online);
    EXPECT_FALSE(cache.getDeviceWithEpId("00124b0000000106")->online);
    EXPECT_EQ(cache.getDeviceWithEpId("00124b000000010e")->alias(), "00124b000000010e");
    EXPECT_EQ(cache.getDeviceWithEpType(10030000).size(), 3);
    EXPECT_TRUE(cache.getDeviceWithEpType(1).isEmpty());

    // They keep their order when another hub answers first.
    home.call("fault", {{"path", "/device/list_ep"}, {"delay", 100}, {"times", 1}});
    EXPECT_EQ(loadAll()->first()->epId(), all->first()->epId());

    // The devices of a hub that is off line are, too.
    home.call("setOnline", {{"accessId", hubs[0]->appId}, {"online", false}});
    loadAll();
    EXPECT_FALSE(cache.getDeviceWithEpId(wallSwitch)->online);
}

TEST_F(DataCacheTest, KeepsWhatCouldNotBeLoaded)
{
    loadAll();
    cache.gateway_list()[0]->islocal = true;
    const auto refused = [](const char* path, int times) {
        return QJsonObject{{"path", path}, {"status", 502}, {"body", "<html>"}, {"times", times}};
    };
    home.call("fault", refused("/device/list_ep", 1));
    const auto answer = answerTo([&](auto done) {
        cache.endpoint_all([=](const auto&, const cloud::Answer& answer) { done(answer); });
    });
    EXPECT_TRUE(answer.isStored);  // the end points of one hub are
    EXPECT_EQ(cache.endpoint_all().size(), home.deviceCount());
    EXPECT_TRUE(cache.gateway_list()[0]->islocal);
    EXPECT_FALSE(cache.gateway_list()[1]->islocal);
    home.call("fault", refused("/device/get_status", 4));
    loadAll();
    EXPECT_EQ(cache.gateway_list()[0]->ability, 5) << "it is still a hub proper";
    home.call("fault", refused("/gw/search_gw", 1));
    EXPECT_FALSE(loadAll());
    EXPECT_EQ(cache.endpoint_all().size(), home.deviceCount());

    // Without a network the last good replies do, also after a new start.
    const auto modes = [&] { return foundBy<Modes>([&](auto done) { cache.modesNamed(done); }); };
    EXPECT_EQ(modes()->size(), 6);
    loadAll();
    home.setGate("https", {.refuse = true});
    cache.clear();
    EXPECT_EQ(loadAll()->size(), home.deviceCount());
    EXPECT_TRUE(cache.getDeviceWithEpId(wallSwitch)->online);
    EXPECT_EQ(modes()->size(), 6);
    cloud::ZuvoSdkCache::clearReplies();
    EXPECT_FALSE(loadAll());
    EXPECT_FALSE(modes());
    EXPECT_EQ(cache.endpoint_all().size(), home.deviceCount());
}

TEST_F(DataCacheTest, HubsLoadedMeanwhileGetTheirEndPoints)
{
    home.call("fault", {{"path", "/device/list_ep"}, {"hold", true}});
    bool isLoaded = false;
    cache.endpoint_all([&](const auto&, const auto&) { isLoaded = true; });
    ASSERT_TRUE(until([&] { return cache.knowsHubs(); }));
    ASSERT_TRUE(foundBy<Hubs>([&](auto done) { cache.gateWay_list(done); }));
    home.call("fault", {{"path", "/device/list_ep"}});
    ASSERT_TRUE(until([&] { return isLoaded; }));
    Devices ofHubs;
    for (const auto& each : cache.gateway_list())
        ofHubs += each->devices;
    EXPECT_EQ(ofHubs.size(), home.deviceCount());
    EXPECT_EQ(ofHubs, cache.endpoint_all());
}

// A hub that was added by its code has an id only once it has told it.
TEST_F(DataCacheTest, AnOlderListTakesNoHubsIdAway)
{
    ASSERT_TRUE(loadAll());
    const auto hub = cache.gateway_list()[0];
    const auto token = model::ZDUserDefault::sharedDefault().userToken();
    const auto forget = [&](auto done) {
        cloud::ZuvoUserSDK::sharedUserSDK().update_gw(token, {{hub->appId, {hub->appId}}}, done);
    };
    ASSERT_TRUE(testing_support::answerTo(forget).isAccepted());
    const auto hubs = foundBy<Hubs>([&](auto done) { cache.gateWay_list(done); });
    ASSERT_TRUE(hubs);
    EXPECT_EQ(cache.zuvoWithGwId(hub->gwId), hubs->at(0));
    EXPECT_EQ(hubs->at(0)->alias(), "客厅主机");
}

TEST_F(DataCacheTest, SortsModesAndRules)
{
    begin();
    EXPECT_EQ(cache.modes_all().size(), 9);
    EXPECT_EQ(texts(cache.modes_named()).last(), "看电影");
    EXPECT_EQ(cache.modes_default().size(), 5);
    EXPECT_EQ(cache.modes_anonymity().size(), 3);
    EXPECT_EQ(texts(cache.linkage_named()), QStringList({"开门亮灯", "离家布防"}));
    const auto hidden = foundBy<Rules>([&](auto done) { cache.linkageAnonymity(done); });
    ASSERT_TRUE(hidden);
    EXPECT_EQ(hidden->size(), cache.linkage_all().size() - 2);
    EXPECT_EQ(texts(*hidden), texts(cache.linkage_anonymity()));

    // What others see follows at once when the last one goes.
    answerTo([&](auto done) { user.del_rule_list(preferences.userToken(), {1, 2}, done); });
    const auto rules = foundBy<Rules>([&](auto done) { cache.linkageNamed(done); });
    EXPECT_TRUE(rules && rules->isEmpty());
    EXPECT_TRUE(cache.linkage_named().isEmpty());
}

TEST_F(DataCacheTest, MakesMissingDefaultModesOncePerLogin)
{
    begin();
    EXPECT_EQ(newModes(), QStringList());
    answerTo([&](auto done) { user.del_mode_list(preferences.userToken(), {3, 5}, done); });
    cache.initCache();  // the same login
    EXPECT_TRUE(until([&] { return cache.modes_all().size() == 7; }));
    EXPECT_EQ(newModes(), QStringList());

    // A list that didn't come isn't an empty one.
    logIn("13800000000", "home2014");
    home.call("fault", {{"path", "/mode/mode_list"}, {"status", 502}, {"body", "<html>"}, {"times", 1}});
    cache.initCache();
    EXPECT_TRUE(until([&] { return !cache.linkage_all().isEmpty(); }));
    settle();  // the modes may be refused after the rules have come
    EXPECT_EQ(newModes(), QStringList());
    // The next one is good enough, whoever asks for it.
    const auto modes = [&] { return foundBy<Modes>([&](auto done) { cache.modesNamed(done); }); };
    bool isTold = false;
    const auto told = platform::observe(modesDefault, [&](const auto&) { isTold = true; });
    EXPECT_EQ(modes()->size(), 4);
    EXPECT_TRUE(until([&] { return isTold; }));
    EXPECT_EQ(newModes(), QStringList({"default_旅游", "default_起床"}));
    EXPECT_EQ(modes()->size(), 6);
}

TEST_F(DataCacheTest, DropsWhatComesAfterTheLogin)
{
    home.call("fault", {{"path", "/gw/search_gw"}, {"hold", true}});
    int answers = 0;
    cache.endpoint_all([&](const auto& devices, const auto&) {
        EXPECT_FALSE(devices);
        ++answers;
    });
    home.call("requests");
    preferences.logOut();
    home.call("fault", {{"path", "/gw/search_gw"}});
    EXPECT_TRUE(until([&] { return answers == 1; }));
    EXPECT_FALSE(cache.knowsHubs());
}
