#include "screens/zuvomessagevc.h"
#include "cloud/data/datasdk.h"
#include "cloud/user/usersdk.h"
#include "platform/notifications.h"
#include "support/answers.h"
#include "support/application.h"
#include "ui/kit/tableview.h"
#include "ui/pages/jjnavigationcontroller.h"

using namespace screens;
using namespace std::chrono_literals;

namespace {

constexpr auto doorContact = "00124b000000000b";

struct Messages : ApplicationTest {
    Messages()
    {
        door->appId = hubAccessId;
        door->setEpId(doorContact);
        door->epType = "10080000";
    }
    static int rowsOf(ZuvoMessageVC& page) { return page.list().tableView->numberOfRows(0); }

    std::shared_ptr<home::KRDeviceInfo> door = std::make_shared<home::KRDeviceInfo>();
};

}  // namespace

TEST_F(Messages, ShowsWhatADeviceToldAndWhatItTells)
{
    auto& sdk = cloud::ZuvoDataSDK::sharedDataSDK();
    bool connected = false;
    sdk.subscribeNotifyTopics({hubAccessId}, true, [&](auto event) { connected |= event == sdk.Subscribed; });
    ASSERT_TRUE(until([&] { return connected; }));
    const auto page = std::make_shared<ZuvoMessageVC>(door, ZuvoMessageVC::Page);
    page->setDpArray({1});
    auto& stack = ui::JJNavigationController::sharedInstance();
    stack.setViewControllers({std::make_shared<ui::Controller>(), page});
    ASSERT_TRUE(until([&] { return rowsOf(*page) > 0; }));
    const int before = rowsOf(*page);
    EXPECT_GE(before, 7) << "twelve hours, a record every 95 minutes";
    EXPECT_TRUE(shows("最近12小时"));
    const auto first = page->list().tableView->cellForRow({0, 0});
    const auto second = page->list().tableView->cellForRow({0, 1});
    EXPECT_GT(first->detailTextLabel().text(), second->detailTextLabel().text()) << "the newest on top";
    screen.wait(500ms);
    screen.save("messages");

    home.call("change", {{"accessId", hubAccessId},
                         {"endPoint", doorContact},
                         {"point", 1},
                         {"value", QJsonObject{{"alarm", true}}}});
    EXPECT_TRUE(until([&] { return rowsOf(*page) == before + 1 || (screen.wait(100ms), false); }))
        << "heard while it is shown";
    EXPECT_EQ(page->list().tableView->cellForRow({0, 0})->textLabel().text(), "门磁打开");

    home.setGate("https", simulator::Faults{.refuse = true});
    bool answered = false;
    page->refresh();
    cloud::ZuvoUserSDK::sharedUserSDK().get_userInfo("", [&](const auto&) { answered = true; });
    EXPECT_TRUE(until([&] { return answered; }));
    EXPECT_EQ(rowsOf(*page), before + 1) << "a failure takes nothing away";
    EXPECT_TRUE(until([&] { return shows("加载失败，点击重试"); }));
    picture("messages old");
    screen.tap(page->leftBtn());
    EXPECT_EQ(stack.viewControllers().size(), 1u);
}

TEST_F(Messages, FollowsTheChosenSensor)
{
    const auto page = std::make_shared<ZuvoMessageVC>();
    page->setDpArray({1});
    ui::JJNavigationController::sharedInstance().setViewControllers({page});
    EXPECT_EQ(rowsOf(*page), 0);
    platform::notify(shakerChange, door);
    EXPECT_TRUE(until([&] { return rowsOf(*page) > 0; }));
    EXPECT_EQ(page->device(), door);
}
