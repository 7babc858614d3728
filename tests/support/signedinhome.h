#pragma once

#include "cloud/data/datasdk.h"
#include "cloud/data/sdkcache.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "model/userdefault.h"
#include "platform/settings.h"
#include "support/answers.h"
#include "support/folder.h"
#include "support/home.h"
#include "support/loop.h"
#include "support/screen.h"

#include <gtest/gtest.h>

namespace testing_support {

using namespace std::chrono_literals;

// The known user has signed in, and the clock stands.
class SignedInHome : public testing::Test {
protected:
    SignedInHome()
    {
        user.openLocalCache(true);
        data.openLocalCache(true);
        logIn("13800000000", "home2014");
    }
    ~SignedInHome() override
    {
        preferences.logOut();
        cache.clear();
        cloud::ZuvoSdkCache::clearReplies();
        sdk.terminateGateway();
        clock.move(10s);  // no search goes on
        sdk.searchClearGateway();
    }

    // What a call answers first, and whether it answers once.
    template <typename Answer, typename Call>
    Answer ask(Call call)
    {
        const auto answers = std::make_shared<QList<Answer>>();
        call([answers](const Answer& answer, const auto&...) {
            EXPECT_TRUE(answers->isEmpty()) << "answered twice";
            answers->append(answer);
        });
        EXPECT_TRUE(until([&] { return !answers->isEmpty(); }));
        return answers->value(0);
    }
    void logIn(const QString& phone, const QString& password)
    {
        const auto answer = answerTo([&](const cloud::Done& done) { user.login(phone, password, done); });
        preferences.setUserInfo(phone, password);
        preferences.logIn(answer.json["user_token"].toString(), 1000000);
        EXPECT_TRUE(preferences.isLoggedIn());
    }
    std::optional<::home::Devices> loadAll()
    {
        return foundBy<::home::Devices>([&](auto done) { cache.endpoint_all(done); });
    }
    // The home network's hubs are heard.
    void hear(const QString& gwId)
    {
        sdk.searchGateway();
        home.call("announceHubs");
        EXPECT_TRUE(until([&] { return sdk.getBroadcastWithId(gwId) != nullptr; }));
    }

    const OwnDocuments documents;
    Screen screen;
    platform::HandClock& clock = screen.clock();
    SimulatedHome home;
    const model::ZDUserDefault& preferences = model::ZDUserDefault::sharedDefault();
    cloud::ZuvoUserSDK& user = cloud::ZuvoUserSDK::sharedUserSDK();
    cloud::ZuvoDataSDK& data = cloud::ZuvoDataSDK::sharedDataSDK();
    KovraConfigSDK& sdk = KovraConfigSDK::sharedConfigSDK();
    ::home::KRDataCache& cache = ::home::KRDataCache::sharedInstance();

    const QString hub = "A0B1C2D30001";  // takes datagrams
    const QString otherHub = "A0B1C2D30002";
    const QString wallSwitch = "00124b0000000001";
};

}  // namespace testing_support

using testing_support::SignedInHome;
