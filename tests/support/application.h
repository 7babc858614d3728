#pragma once

#include "home/device.h"
#include "platform/json.h"
#include "support/home.h"
#include "support/loop.h"
#include "support/screen.h"
#include "ui/kit/controller.h"

#include <gtest/gtest.h>

namespace platform {
enum class Reachability;
}
namespace ui {
class JJNavigationController;
}

namespace testing_support {

using namespace std::chrono_literals;

// The whole application, newly installed on a phone in the simulated home, and a user who reads and taps. The
// clock stands unless it is said that time passes. Nothing of one test is left for the next: a singleton
// joins in by platform::atReset().
//     auto& page = openDevice<ZSSwitchVC>("客厅开关");
//     tap("灯光2");
//     EXPECT_TRUE(becomes("客厅开关", 2, {{"sw", true}}));
class ApplicationTest : public testing::Test {
protected:
    using Device = std::shared_ptr<::home::KRDeviceInfo>;

    static inline const QString userPhone = "13800000000", userPassword = "home2014";
    static inline const QString hub = "A0B1C2D30001", hubAccessId = "5d1f0a6c7b2e4f01";  // takes datagrams
    static inline const QString otherHub = "A0B1C2D30002", otherHubAccessId = "5d1f0a6c7b2e4f02";

    ApplicationTest();
    ~ApplicationTest() override;

    // Starting. Who opens a page or asks for a device without a start gets startAtHome().

    void logIn(const QString& phone = userPhone, const QString& password = userPassword);  // as if earlier
    void start(const QVariantMap& options = {});  // only up to the first page
    // Signed in and on the home page, with everything loaded; changes are told, and both hubs are heard.
    void startAtHome();
    void startAway();  // the same, but no hub is heard
    void restart();    // only files and preferences are left; ends like the start before it
    void goAway(bool away = true);
    void hear(const QString& gwId);                    // waits until that hub is heard
    void follow(const QStringList& accessIds);         // waits until the broker has confirmed it
    void setReachability(platform::Reachability now);  // what the phone says; the simulator's gates stay

    // Pages. Opening returns when the page stands and the cloud has answered it.

    ui::Controller& openDevice(const QString& name);  // as its tile does; the values have been read
    ui::Controller& openPage(const QString& name, const std::any& argument = {});
    ui::Controller& openPage(const std::shared_ptr<ui::Controller>& page);
    template <class Page>
    Page& openDevice(const QString& name)
    {
        return dynamic_cast<Page&>(openDevice(name));
    }
    static ui::JJNavigationController& stack();
    static QString pageName();
    template <class Page = ui::Controller>
    static Page& page()  // the one that is seen
    {
        return dynamic_cast<Page&>(visiblePage());
    }
    template <class PageView>
    static PageView& pageView()
    {
        return dynamic_cast<PageView&>(*visiblePage().view());
    }

    // Touching. Half a second passes after each, for what slides or fades. screen.tap() lets none pass.

    void tap(const QString& text);   // waits for exactly this text, and scrolls to it
    void tap(const ui::View& view);  // scrolls to it
    void tapBack();
    void tapRight();  // the top bar's right button: a device's settings
    void fill(const QString& placeholder, const QString& text);
    void fill(const ui::View& field, const QString& text);  // in the place of what stands there

    // Reading. What waits moves the clock in small steps. It gives up when 5 real seconds and 12 seconds of
    // the clock have passed.

    bool sees(const std::function<bool()>& condition);  // waits
    bool reads(const QString& part);                    // waits until a text on the screen contains this
    bool shows(const QString& part);                    // now
    QStringList texts();                                // all that aren't hidden, from back to front
    bool toasted(const QString& part);  // waits for a toast that contains this; each counts once
    QStringList toasts();               // those not asked for so far
    // The views of a class that aren't hidden, from back to front.
    template <class Kind>
    QList<Kind*> all()
    {
        QList<Kind*> found;
        for (auto* view : shownViews()) {
            if (auto* one = dynamic_cast<Kind*>(view))
                found += one;
        }
        return found;
    }
    void wait(platform::Ms time) { screen.wait(time); }
    // Returns when all requests to the cloud are answered, and those that follow from them. No time passes.
    void settle();
    void picture(const QString& name);  // build/pictures/NAME.png, half a second later

    // Devices, by the name that the user sees or by their id.

    Device device(const QString& name);
    QJsonValue valueOf(const QString& name, int dpId);  // in the simulated home
    // Waits until it has these, and the application has heard of it.
    bool becomes(const QString& name, int dpId, const QJsonObject& fields);
    void change(const QString& name, int dpId, const QJsonObject& fields);  // by hand, at the device
    void setOnline(const QString& name, bool online);
    // How often the cloud was asked for a path that ends so, since the last question about any.
    int timesAsked(const QString& path);

private:
    struct State;

    static ui::Controller& visiblePage();
    QList<ui::View*> shownViews();
    QJsonObject addressOf(const QString& name);
    void startSignedIn();
    void stop();

    std::unique_ptr<State> state_;  // before the members below: it holds the documents folder

protected:
    Screen screen;
    SimulatedHome home;
};

}  // namespace testing_support

using testing_support::ApplicationTest;
using namespace std::chrono_literals;
