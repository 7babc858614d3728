#include "devices/lighting/pages.h"
#include "devices/lighting/zsswitchvc.h"
#include "model/devicetypes.h"
#include "support/signedinhome.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/pages.h"

using namespace devices;
using namespace std::chrono_literals;

namespace {

class WallSwitch : public SignedInHome {
protected:
    WallSwitch()
    {
        devices::lighting::registerPages();
        screen.window().setRootController(stack);
        loadAll();
    }
    ~WallSwitch() override { data.closeNotify(); }

    // Opens the switch as the home page does, and waits for its gangs.
    void open(const QString& epId)
    {
        const auto device = cache.getDeviceWithEpId(epId);
        page = ui::makePage(model::devicePageClassNameForEpTypeMode(device->epType.toInt(), 0), device);
        stack->push(page);
        view = dynamic_cast<ZSSwitchView*>(page->view().get());
        ASSERT_TRUE(view);
        clock.move(400ms);
        ASSERT_TRUE(until([&] { return clock.move(100ms), !view->dpList().isEmpty(); }));
    }
    ui::Button& gang(int number) { return *view->gang(number); }

    std::shared_ptr<ui::NavigationController> stack =
        std::make_shared<ui::NavigationController>(std::make_shared<ui::Controller>());
    std::shared_ptr<ui::Controller> page;
    ZSSwitchView* view = nullptr;
};

}  // namespace

TEST_F(WallSwitch, SwitchesItsGangs)
{
    hear(hub);
    open(wallSwitch);
    ASSERT_TRUE(until([&] { return gang(1).isSelected(); }));
    screen.save("wall switch");
    clock.move(1s);
    screen.save("wall switch");
    home.call("spoilCommands", {{"hub", hub}, {"hold", true}});
    screen.tap(gang(1));
    EXPECT_FALSE(gang(1).isEnabled());
    screen.tap(gang(1));  // goes nowhere
    EXPECT_TRUE(gang(1).isSelected());
    home.call("spoilCommands", {{"hub", hub}});
    ASSERT_TRUE(until([&] { return !gang(1).isSelected(); }));  // now that the hub has taken it
    EXPECT_FALSE(gang(1).isEnabled());
    clock.move(500ms);
    EXPECT_TRUE(gang(1).isEnabled());
    EXPECT_EQ(home.call("commands", {{"hub", hub}}).toArray().size(), 1);

    // Refused, it stays as it is and can be tried again.
    home.call("spoilCommands", {{"hub", hub}, {"refuse", 403}});
    screen.tap(gang(3));
    const bool before = gang(3).isSelected();
    ASSERT_TRUE(until([&] { return home.call("commands", {{"hub", hub}}).toArray().size() == 1; }));
    clock.move(500ms);
    EXPECT_TRUE(gang(3).isEnabled());
    EXPECT_EQ(gang(3).isSelected(), before);

    for (const bool on : {true, false}) {  // some hubs tell numbers
        dynamic_cast<KRDeviceVC&>(*page).didReceiveNotifyMessageAtPointPath(
            "hub/" + wallSwitch + "/2", 0, on ? R"({"sw":1})" : R"({"sw":0})", {});
        clock.move(0ms);
        EXPECT_EQ(gang(2).isSelected(), on);
    }
}

TEST_F(WallSwitch, ArrangesOneToFourGangs)
{
    ZSSwitchView view(QRectF(0, 0, 320, 568));
    const auto shown = [&](int gangs) {
        QJsonArray points;
        for (int dpId = 1; dpId <= gangs; ++dpId)
            points += dpId;
        view.setDpList(points);
        view.layoutIfNeeded();
        QList<QRect> frames;
        for (int dpId = 1; const auto* gang = view.gang(dpId); ++dpId) {
            if (!gang->isHidden())
                frames += gang->frame().toRect();
        }
        return frames;
    };
    using Frames = QList<QRect>;
    EXPECT_EQ(shown(2), Frames({{42, 207, 90, 90}, {185, 207, 90, 90}}));
    EXPECT_EQ(shown(1), Frames({QRectF(92.5, 216.5, 135, 135).toRect()}));
    EXPECT_EQ(shown(3), Frames({{110, 107, 90, 90}, {42, 253, 90, 90}, {182, 253, 90, 90}}));
    EXPECT_EQ(shown(4),
              Frames({{42, 107, 90, 90}, {185, 107, 90, 90}, {42, 263, 90, 90}, {185, 263, 90, 90}}));
    EXPECT_EQ(shown(5), Frames());
    EXPECT_EQ(shown(0), Frames());
}
