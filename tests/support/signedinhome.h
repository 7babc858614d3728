#pragma once

#include "cloud/data/datasdk.h"
#include "cloud/data/sdkcache.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "model/userdefault.h"
#include "platform/settings.h"
#include "support/answers.h"
#include "support/application.h"

namespace testing_support {

// For the rooms below the screens: the known user has signed in, but the application hasn't started.
class SignedInHome : public ApplicationTest {
protected:
    SignedInHome()
    {
        user.openLocalCache(true);
        data.openLocalCache(true);
        logIn();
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
    std::optional<::home::Devices> loadAll()
    {
        return foundBy<::home::Devices>([&](auto done) { cache.endpoint_all(done); });
    }

    platform::HandClock& clock = screen.clock();
    const model::ZDUserDefault& preferences = model::ZDUserDefault::sharedDefault();
    cloud::ZuvoUserSDK& user = cloud::ZuvoUserSDK::sharedUserSDK();
    cloud::ZuvoDataSDK& data = cloud::ZuvoDataSDK::sharedDataSDK();
    KovraConfigSDK& sdk = KovraConfigSDK::sharedConfigSDK();
    ::home::KRDataCache& cache = ::home::KRDataCache::sharedInstance();

    const QString wallSwitch = "00124b0000000001";
};

}  // namespace testing_support

using testing_support::SignedInHome;
