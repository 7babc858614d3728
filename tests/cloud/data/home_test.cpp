#include "support/home.h"
#include "cloud/data/datasdk.h"
#include "platform/settings.h"
#include "support/answers.h"
#include "support/loop.h"

#include <gtest/gtest.h>

using namespace cloud;

namespace {

constexpr auto hub = "5d1f0a6c7b2e4f01";
constexpr auto wallSwitch = "00124b0000000001";

// The client on a desk with a real cloud and broker.
class DataSdkAtHome : public testing::Test, public KRNotifyCallbackDelegate, public platform::Owner {
protected:
    DataSdkAtHome() { sdk.openLocalCache(true); }
    ~DataSdkAtHome() override { platform::loadSettings(); }

    void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int>,
                                            const QString& command, const QString&) override
    {
        heard += pointPath + ' ' + command;
    }
    Answer turn(bool on)
    {
        return answerTo([&](Done done) {
            sdk.publishDatapoint(hub, wallSwitch, 2, {.data = QJsonObject{{"sw", on}}}, done);
        });
    }
    Answer endPoints()
    {
        return answerTo([&](Done done) { sdk.listDeviceEp(hub, done); });
    }

    void didSubscribeNotify() override { isSubscribed = true; }

    SimulatedHome home;
    ZuvoDataSDK sdk;
    QStringList heard;
    bool isSubscribed = false;
};

}  // namespace

TEST_F(DataSdkAtHome, CommandsADeviceAndHearsOfIt)
{
    sdk.setNotifyDelegate(this);
    sdk.subscribeNotifyTopics({hub}, true, {});
    ASSERT_TRUE(until([&] { return isSubscribed; }));
    for (const bool on : {true, false}) {
        heard.clear();
        EXPECT_TRUE(turn(on).ok);
        EXPECT_TRUE(until([&] { return !heard.isEmpty(); }));
        EXPECT_EQ(heard, QStringList(on ? R"(5d1f0a6c7b2e4f01/00124b0000000001/2 {"sw":true})"
                                        : R"(5d1f0a6c7b2e4f01/00124b0000000001/2 {"sw":false})"));
        const auto last = answerTo([&](Done done) { sdk.getDatapointLast(hub, wallSwitch, 2, done); });
        EXPECT_EQ(last.json, (QJsonObject{{"sw", on}}));
    }
}

TEST_F(DataSdkAtHome, GoesOnWithTheLastListsButPretendsNothing)
{
    const auto online = endPoints().list();
    ASSERT_TRUE(online && !online->isEmpty());
    home.kill();
    EXPECT_EQ(endPoints().list(), online);
    EXPECT_FALSE(turn(true).ok);
}

TEST_F(DataSdkAtHome, TrustsOnlyTheCloud)
{
    platform::changeSetting("certificates", QJsonArray());
    EXPECT_FALSE(turn(true).ok);
    EXPECT_TRUE(home.call("requests").toArray().isEmpty());
}
