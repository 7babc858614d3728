#include "morning.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "ui/kit/scrollview.h"
#include "ui/widgets/loadingview.h"

INSTANTIATE_TEST_SUITE_P(TheFirstReading, Morning, testing::Bool(),
                         [](const auto& fails) { return fails.param ? "Fails" : "Succeeds"; });

void Morning::sleep(const Night& night)
{
    ASSERT_FALSE(night.isSeen()) << "nothing has changed yet";
    std::map<const ui::ScrollView*, QPointF> places;
    for (const auto* list : all<ui::ScrollView>())
        places[list] = list->contentOffset();
    platform::notify(platform::phonenotice::willResignActive);
    platform::notify(platform::phonenotice::didEnterBackground);
    home.setGate("mqtt", {.refuse = true});
    night.change();
    wait(1min);
    home.setGate("mqtt");
    EXPECT_FALSE(night.isSeen()) << "asleep";

    toasts();
    timesAsked(night.reading);
    if (GetParam())
        home.call("fault", {{"path", night.reading}, {"status", 502}});
    platform::notify(platform::phonenotice::willEnterForeground);
    platform::notify(platform::phonenotice::didBecomeActive);
    wait(100ms);
    EXPECT_TRUE(all<ui::ZuvoLoadingView>().isEmpty()) << "it covers nothing";
    if (GetParam()) {
        wait(1s);
        settle();
        EXPECT_GT(timesAsked(night.reading), 0);
        EXPECT_FALSE(night.isSeen());
        home.call("fault", {{"path", night.reading}});
    }
    EXPECT_TRUE(sees(night.isSeen)) << texts().join('|').toStdString();
    wait(500ms);
    for (const auto* list : all<ui::ScrollView>())
        EXPECT_TRUE(!places.contains(list) || places[list] == list->contentOffset()) << "it doesn't scroll";
    EXPECT_EQ(toasts().join('|').toStdString(), "");
}
