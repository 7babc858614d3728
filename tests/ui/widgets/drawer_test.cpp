#include "ui/widgets/drawer.h"
#include "support/screen.h"
#include "ui/kit/gesture.h"
#include "ui/widgets/datepicker.h"
#include "ui/widgets/hostactivity.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

class Panel : public DrawerContent {
public:
    Panel() : DrawerContent(QRectF(0, 0, 320, 200))
    {
        power_ = add<Button>(QRectF(130, 0, 60, 30));
        power_->setTitle("开");
        picture_ = add<ImageView>(QRectF(0, 0, 45, 45));
        tip_ = add<ImageView>(QRectF(0, 60, 20, 20));
    }
    Button& powerButton() override { return *power_; }
    ImageView& powerImageView() override { return *picture_; }
    ImageView& upTipImageView() override { return *tip_; }

private:
    std::shared_ptr<Button> power_;
    std::shared_ptr<ImageView> picture_, tip_;
};

struct Presses : platform::Owner, ButtonLongPressDelegate {
    void buttonIsLongPress(bool isLong) override { heard << (isLong ? "long" : "down"); }
    QStringList heard;
};

}  // namespace

TEST(ZKDrawerView, FallsIntoOneOfTwoPlaces)
{
    const ZKDrawerView low(std::make_shared<Panel>(), 480), high(std::make_shared<Panel>(), 568);
    EXPECT_EQ(low.downPoint(), QPointF(160, 540));
    EXPECT_EQ(low.upPoint(), QPointF(160, 420));
    EXPECT_EQ(high.downPoint(), QPointF(160, 628));
    EXPECT_EQ(high.upPoint(), QPointF(160, 468));

    Screen screen;
    auto panel = std::make_shared<Panel>();
    auto drawer = screen.window().add<ZKDrawerView>(panel, 568);
    screen.drag(QPointF(40, 550), QPointF(40, 100));
    screen.wait(1s);
    EXPECT_EQ(drawer->center(), drawer->upPoint());
    EXPECT_EQ(drawer->drawState(), ZKDrawerView::Up);
    EXPECT_FALSE(panel->powerButton().isUserInteractionEnabled());
    screen.drag(QPointF(40, 450), QPointF(40, 520));
    screen.wait(1s);
    EXPECT_EQ(drawer->center(), drawer->downPoint());
    EXPECT_EQ(drawer->drawState(), ZKDrawerView::Down);
}

TEST(ZKDrawerView, TellsLongPressesAndIsReadyForTheNext)
{
    Screen screen;
    Presses presses;
    auto panel = std::make_shared<Panel>();
    auto drawer = screen.window().add<ZKDrawerView>(panel, 568);
    drawer->setLongPressDelegate(&presses);
    screen.tap(panel->powerButton());
    screen.wait(1s);
    EXPECT_EQ(presses.heard.join(' '), "down");
    screen.press(QPointF(160, 520));
    screen.wait(400ms);
    EXPECT_EQ(presses.heard.join(' '), "down down long");
    screen.moveTo(QPointF(164, 522));
    screen.release();
    EXPECT_TRUE(panel->powerButton().isUserInteractionEnabled());
    EXPECT_EQ(drawer->center(), drawer->downPoint());

    const auto own = panel->powerButton().recognise<LongPressGesture>(
        [&](Gesture& gesture) { drawer->longPressGestureUpdated(gesture); });
    screen.press(QPointF(160, 520));
    screen.wait(1s);
    screen.release();
    EXPECT_FALSE(panel->powerButton().isEnabled());
    EXPECT_TRUE(panel->powerImageView().isHidden());
    EXPECT_FALSE(own->isEnabled());
}

TEST(KRActivity, CoversAViewOnce)
{
    Screen screen;
    auto host = screen.window().add<View>(QRectF(0, 0, 320, 568));
    KRActivity::hideToastActivity(*host);
    KRActivity::showToastActivity(*host);
    KRActivity::showToastActivity(*host);
    EXPECT_EQ(host->subviews().size(), 1u);
    KRActivity::addHideTimeinterval(2, *host);
    screen.wait(1900ms);
    EXPECT_EQ(host->subviews().size(), 1u);
    screen.wait(400ms);
    EXPECT_TRUE(host->subviews().empty());
}

TEST(VPDatePicker, KeepsToTheDaysOfTheMonth)
{
    VPDatePicker panel;
    auto& picker = panel.picker();
    picker.setDate(QDate(2024, 1, 31));
    EXPECT_EQ(picker.date(), QDate(2024, 1, 31));
    picker.selectRow(1, 1);
    picker.didSelectRow(picker, 1, 1);
    EXPECT_EQ(picker.date(), QDate(2024, 2, 29));
}
