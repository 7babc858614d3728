#include "app/pushhandler.h"
#include "support/screen.h"
#include "ui/kit/pages.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <gtest/gtest.h>

using namespace app;
using namespace std::chrono_literals;

namespace {

struct CameraPage : ui::Controller, AutoLive {
    explicit CameraPage(std::shared_ptr<home::KRDeviceInfo> device) : device(std::move(device)) {}
    void setIsAutoLive(bool on) override { live = on; }

    std::shared_ptr<home::KRDeviceInfo> device;
    bool live = false;
};

struct Push : testing::Test {
    Push()
    {
        ui::registerPage("CMEventListVC", [](const std::any& device) {
            return std::make_shared<CameraPage>(
                std::any_cast<const std::shared_ptr<home::KRDeviceInfo>&>(device));
        });
        screen.window().setRootController(ui::JJNavigationController::shared());
        stack().setAccepts({});
        handler.sessionEnded();
        handler.setActive(false);
        backToTabs();
    }
    ~Push() override { stack().setViewControllers({std::make_shared<ui::Controller>()}); }

    static ui::JJNavigationController& stack() { return ui::JJNavigationController::sharedInstance(); }
    static void backToTabs()
    {
        auto tabs = std::make_shared<ui::Controller>();
        tabs->setClassName("KRMainVC");
        stack().setViewControllers({tabs, std::make_shared<ui::Controller>()});
    }
    // The camera whose page is shown live, on the main tabs.
    static QString shownCamera()
    {
        const auto* page = dynamic_cast<CameraPage*>(stack().visibleViewController());
        return page && page->live && stack().viewControllers().size() == 2
                   ? page->device->appId + ' ' + page->device->epId() + ' ' + page->device->epType
                   : QString();
    }

    Screen screen;
    PushHandler& handler = PushHandler::sharedHandler();
};

}  // namespace

TEST_F(Push, OpensTheCameraThatATappedOneNames)
{
    handler.homeLoaded();
    const QVariantMap alert{{"alert", "有人按门铃"}};
    const QString camera = "hub ep1 10090003";
    const struct {
        const char* key;
        const char* value;
        QString opens;
    } cases[] = {
        {"timeInfo", R"({"appId": "hub", "epId": "EP1", "epType": "10090003"})", camera},
        {"timeInfo", R"({"appId": "hub", "epId": "EP1", "epType": 10090003})", camera},
        {"timeInfo", R"({"appId": "hub", "epId": "EP1", "epType": "10080000"})", ""},
        {"timeInfo", R"({"appId": "hub")", ""},
        {"epinfos", "hub/EP1/10090003", camera},
        {"epinfos", "broken,hub/x/1,hub/EP1/10090003,hub/EP2/10090003", camera},
        {"epinfos", "hub/EP1/10090003/more", ""},
        {"epinfos", "", ""},
        {"epinfos", R"({"flag": "hub/EP1/10090003"})", ""},
        {"other", "hub/EP1/10090003", ""},
    };
    for (const auto& [key, value, opens] : cases) {
        backToTabs();
        handler.received({{"aps", alert}, {key, value}});
        EXPECT_EQ(shownCamera(), opens) << key << ' ' << value;
        EXPECT_EQ(stack().viewControllers().size(), 2u);
    }
}

TEST_F(Push, WaitsForTheHomePageAndEndsWithTheSession)
{
    const auto tapped = [](const char* endPoint) {
        return QVariantMap{{"epinfos", QStringLiteral("hub/%1/10090003").arg(endPoint)}};
    };
    handler.launched({{PushHandler::launchOption, tapped("first")}});
    handler.received(tapped("last"));
    EXPECT_EQ(shownCamera(), "");
    handler.homeLoaded();
    EXPECT_EQ(shownCamera(), "hub last 10090003");

    backToTabs();
    handler.sessionEnded();
    handler.received(tapped("last"));
    handler.sessionEnded();
    handler.homeLoaded();
    EXPECT_EQ(shownCamera(), "") << "it was meant for the user before";

    handler.setActive(true);
    const auto views = screen.window().subviews().size();
    handler.received({{"aps", QVariantMap{{"alert", "门口有动静"}}}, {"epinfos", "hub/a/10090003"}});
    EXPECT_EQ(shownCamera(), "") << "only its text is shown";
    EXPECT_EQ(screen.window().subviews().size(), views + 1);
}
