#include "support/screen.h"
#include "ui/kit/activity.h"
#include "ui/kit/busysign.h"
#include "ui/kit/button.h"
#include "ui/kit/pagedots.h"
#include "ui/kit/plot.h"
#include "ui/kit/ring.h"
#include "ui/kit/slider.h"
#include "ui/kit/switch.h"

#include <gtest/gtest.h>

using namespace ui;

namespace {

// Stands for any scroll view around a control.
std::shared_ptr<View> scroller(Screen& screen, PanGesture::Axis axis, int& drags)
{
    auto view = screen.window().add<View>(QRectF(0, 0, 320, 400));
    view->recognise<PanGesture>([&drags](Gesture& pan) { drags += pan.state() == Gesture::State::Began; },
                                axis);
    return view;
}

}  // namespace

TEST(Slider, KeepsDragsAlongItAndGivesAwayThoseAcross)
{
    Screen screen;
    int drags = 0;
    auto around = scroller(screen, PanGesture::Axis::Any, drags);
    auto slider = around->add<Slider>(QRectF(48, 100, 224, 40));
    slider->setMaximumValue(100);
    slider->setValue(50);
    std::vector<double> heard;
    slider->on(Event::ValueChanged, around.get(), [&] { heard.push_back(slider->value()); });
    screen.drag(QPointF(160, 120), QPointF(200, 122));
    EXPECT_DOUBLE_EQ(slider->value(), 70);
    EXPECT_EQ(heard.size(), 10u);
    EXPECT_EQ(drags, 0);

    heard.clear();
    screen.drag(QPointF(200, 120), QPointF(210, 220));
    EXPECT_EQ(drags, 1);
    EXPECT_DOUBLE_EQ(slider->value(), 70) << "a scroll that begins on the slider leaves it as it was";

    heard.clear();
    slider->setContinuous(false);
    screen.drag(QPointF(200, 120), QPointF(310, 120));
    EXPECT_EQ(heard, std::vector{100.0});

    heard.clear();
    slider->setTransform(QTransform().rotate(90));  // now it stands upright about (160, 120)
    screen.drag(QPointF(160, 210), QPointF(160, 20));
    EXPECT_EQ(heard, std::vector{5.0});
    EXPECT_EQ(drags, 1);
}

TEST(Slider, MovesAfterItsValueAndStaysWithinItsBounds)
{
    Screen screen;
    auto slider = screen.window().add<Slider>(QRectF(0, 0, 124, 40));
    slider->setMinimumValue(30);
    slider->setMaximumValue(120);
    EXPECT_EQ(slider->value(), 30);
    slider->setValue(500, true);
    EXPECT_EQ(slider->value(), 120);
    EXPECT_EQ(slider->thumbRect().left(), 0);
    screen.wait(300ms);
    EXPECT_EQ(slider->thumbRect().left(), 100);
}

TEST(Slider, StaysUnderTheFingerWhateverIsTold)
{
    Screen screen;
    auto slider = screen.window().add<Slider>(QRectF(0, 0, 124, 40));
    slider->setMaximumValue(100);
    const auto holdAt = [&](double x) {
        slider->setValue(0);
        screen.press({12, 20});
        screen.moveTo({x, 20});
        slider->setValue(50);
    };
    holdAt(92);
    EXPECT_EQ(slider->value(), 80);
    screen.release();
    EXPECT_EQ(slider->value(), 80);
    holdAt(92);
    screen.window().cancelTouches();
    EXPECT_EQ(slider->value(), 50);
    holdAt(12);
    screen.release();
    EXPECT_EQ(slider->value(), 50);
}

TEST(Slider, TakesAQuickFingerThatLeavesPastItsEnd)
{
    Screen screen;
    auto slider = screen.window().add<Slider>(QRectF(100, 100, 124, 40));
    QString ends;
    slider->on(Event::UpInside, slider.get(), [&] { ends += QString("%1 ").arg(slider->value()); });
    slider->on(Event::UpOutside, slider.get(), [&] { ends += "beside "; });
    for (const QPointF to : {QPointF(-60, 120), {400, 120}, {160, 300}})
        screen.drag(slider->toWindow().map(slider->thumbRect().center()), to);
    EXPECT_EQ(ends, "0 1 beside ");
}

TEST(Switch, TellsOfTapsAndDragsOnce)
{
    Screen screen;
    auto flip = screen.window().add<Switch>(QRectF(100, 100, 0, 0));
    int changes = 0;
    flip->on(Event::ValueChanged, &screen.window(), [&] { ++changes; });
    flip->setOn(true);
    EXPECT_EQ(changes, 0);
    screen.tap(*flip);
    EXPECT_FALSE(flip->isOn());
    screen.drag(QPointF(110, 115), QPointF(145, 115));
    EXPECT_TRUE(flip->isOn());
    EXPECT_EQ(changes, 2);
    screen.drag(QPointF(140, 115), QPointF(150, 115));  // it is there already
    flip->setEnabled(false);
    screen.tap(*flip);
    EXPECT_TRUE(flip->isOn());
    EXPECT_EQ(changes, 2);
    flip->setEnabled(true);
    screen.tap(QPointF(125, 115));
    screen.wait(100ms);
    screen.tap(QPointF(125, 115));
    EXPECT_TRUE(flip->isOn()) << "each of his own taps turns it";
    flip->setOn(false, true);  // a failure
    screen.wait(200ms);
    screen.tap(QPointF(125, 115));
    EXPECT_FALSE(flip->isOn()) << "he has seen it on";
    screen.wait(1s);
    changes = 2;
    for (const bool isScroll : {false, true}) {
        flip->setOn(false);
        screen.press({125, 115});
        flip->setOn(true);  // is told while the finger is on it
        isScroll ? screen.window().cancelTouches() : screen.release();
        EXPECT_TRUE(flip->isOn());
        EXPECT_EQ(changes, 3);
    }
    screen.press({140, 115});
    screen.moveTo({110, 115});
    screen.window().cancelTouches();
    EXPECT_TRUE(flip->isOn());
    screen.tap(QPointF(125, 115));
    EXPECT_FALSE(flip->isOn());

    flip->on(Event::ValueChanged, flip.get(), [&] {  // of a page that waits for the answer
        const bool on = flip->isOn();
        flip->setOn(!on, true);
        platform::after(flip.get(), 100ms, [&, on] { flip->setOn(on, true); });
    });
    for (const bool on : {true, false, true}) {  // in a calm row
        screen.wait(250ms);
        screen.tap(QPointF(125, 115));
        screen.wait(100ms);
        EXPECT_EQ(flip->isOn(), on);
    }
}

TEST(Button, TellsThatItIsBusyAfterAWhile)
{
    Screen screen;
    const auto button = screen.window().add<Button>(QRectF(20, 40, 90, 90));
    button->setTitle("关阀");
    int taps = 0;
    button->onTap(button.get(), [&] { ++taps; });
    const auto isTold = [&] {
        return std::ranges::any_of(button->subviews(), [](const auto& view) {
            const auto* sign = dynamic_cast<const ActivitySign*>(view.get());
            return sign && sign->isAnimating() && !sign->isHidden();
        });
    };
    const int first = 1, second = 2;
    showBusy(*button, true, &first);
    screen.wait(600ms);
    showBusy(*button, true, &second);
    showBusy(*button, false, &first);
    screen.wait(600ms);
    EXPECT_FALSE(isTold()) << "each alone is quick enough";
    showBusy(*button, true, &second);
    screen.wait(100ms);
    EXPECT_TRUE(isTold());
    screen.tap(QPointF(101, 49));  // on the sign
    EXPECT_EQ(taps, 1);

    showBusy(*button, true, &first);
    showBusy(*button, false, &second);
    EXPECT_TRUE(isTold()) << "until the last has ended";
    showBusy(*button, false, &first);
    EXPECT_FALSE(isTold());
    showBusy(*button, false, &first);
    screen.wait(1s);
    EXPECT_FALSE(isTold());

    button->setTitle({});  // as where the picture below it shows several choices
    showBusy(*button, true);
    screen.wait(1s);
    EXPECT_EQ(button->subviews().back()->center(), button->bounds().center());
}

TEST(Control, KnowsWhatWasSeenByWhoTouchesIt)
{
    Screen screen;
    const auto button = screen.window().add<Button>(QRectF(20, 40, 90, 90));
    std::vector<bool> seen;
    button->onTap(button.get(), [&] { seen.push_back(button->wasSelected()); });
    const auto pressAfter = [&](platform::Ms pause) {
        screen.wait(pause);
        screen.press({60, 80});
    };
    pressAfter(0ms);
    button->setSelected(true);
    screen.release();
    button->send(Event::UpInside);  // without a finger
    button->setEnabled(false);
    pressAfter(1s);
    button->setSelected(false);
    button->setEnabled(true);
    screen.release();
    pressAfter(1s);
    button->setSelected(true);
    screen.window().cancelTouches();
    button->send(Event::UpInside);
    pressAfter(200ms);  // the finger was on its way when it turned
    screen.release();
    pressAfter(400ms);
    screen.release();
    const auto cover = screen.window().add<View>(screen.window().bounds());
    button->setSelected(false);  // nobody has seen what it was
    cover->removeFromSuperview();
    pressAfter(200ms);
    screen.release();
    EXPECT_EQ(seen, std::vector({false, true, true, true, false, true, false}));
}

TEST(Control, TellsWhatWasAimedAt)
{
    Screen screen;
    const auto toggle = screen.window().add<Button>(QRectF(20, 40, 90, 90));
    std::vector<bool> seen;
    std::optional<platform::Ms> answer;
    toggle->onTap(toggle.get(), [&] {
        seen.push_back(toggle->wasSelected());
        if (answer)
            platform::after(toggle.get(), *answer, [&, on = !seen.back()] { toggle->setSelected(on); });
    });
    const auto tapAfter = [&](platform::Ms pause) {  // for 50 ms
        screen.wait(pause);
        screen.tap(QPointF(60, 80));
    };
    const auto turnAfter = [&](platform::Ms pause) {
        screen.wait(pause);
        toggle->setSelected(!toggle->isSelected());
    };
    const auto expect = [&](const std::vector<bool>& wanted, const char* what) {
        EXPECT_EQ(seen, wanted) << what;
        screen.wait(5s);
        seen.clear();
    };
    turnAfter(0ms);
    turnAfter(200ms);
    tapAfter(200ms);
    expect({false}, "a report, and its contradiction");

    tapAfter(0ms);
    turnAfter(50ms);
    tapAfter(300ms);
    turnAfter(50ms);
    tapAfter(300ms);
    turnAfter(50ms);
    expect({false, true, false}, "a calm rhythm on a quick line");

    screen.press({60, 80});
    screen.window().cancelTouches();
    tapAfter(400ms);
    turnAfter(50ms);
    tapAfter(300ms);
    turnAfter(50ms);
    expect({true, false}, "the same after a scroll that began on it");

    tapAfter(0ms);
    tapAfter(350ms);
    turnAfter(50ms);
    tapAfter(250ms);
    expect({true, true, true}, "the answer to the first of three taps");

    toggle->setTag(4);
    turnAfter(0ms);
    tapAfter(100ms);
    expect({true}, "another row's state");

    const auto cover = screen.window().add<View>(screen.window().bounds());
    withoutAnimation([&] { cover->setAlpha(0); });
    animate(200ms, [&] { cover->setAlpha(1); }, {}, {.delay = 1s});
    turnAfter(300ms);
    cover->removeFromSuperview();
    tapAfter(100ms);
    expect({false}, "a page that has just loaded");

    tapAfter(0ms);
    turnAfter(50ms);
    for (int more = 0; more < 3; ++more)
        tapAfter(200ms);
    expect({false, false, false, false}, "a quick row of taps");

    const bool first = toggle->isSelected();
    Touch touch;
    for (touch.taps = 1; touch.taps < 3; ++touch.taps) {
        toggle->touchesBegan(touch);
        toggle->send(Event::UpInside);
        toggle->touchesCancelled(touch);
        screen.wait(100ms);
        toggle->setSelected(!first);
        screen.wait(100ms);
    }
    expect({first, first}, "a double tap that is passed on, as by a plug, and ends as it begins");

    // However long the finger stays and the answer takes, each tap of a calm row turns it, also after one
    // that has met a report and repeats that.
    const platform::Ms rhythms[][3] = {{50ms, 400ms, 200ms},
                                       {100ms, 350ms, 100ms},
                                       {250ms, 300ms, 50ms},
                                       {300ms, 150ms, 200ms},
                                       {400ms, 300ms, 0ms}};
    for (const auto& [held, pause, late] : rhythms) {
        const bool first = toggle->isSelected();
        answer = late;
        turnAfter(0ms);
        screen.wait(100ms);
        for (int taps = 0; taps < 5; ++taps) {
            screen.press({60, 80});
            screen.wait(held);
            screen.release();
            screen.wait(pause);
        }
        expect({first, !first, first, !first, first}, "a calm row");
    }

    const bool last = toggle->isSelected();
    answer = 1250ms;
    for (const auto pause : {0ms, 1100ms, 320ms})
        tapAfter(pause);
    expect({last, last, last}, "a tap on a slow line, and two more when nothing happens for a second");
}

TEST(CurvePlot, StaysWithinItsValues)
{
    CurvePlot plot(QRectF(0, 0, 100, 80));
    plot.setFillColors(Qt::red, Qt::red);
    for (const std::vector<double>& values : {std::vector<double>{}, {7}, {0, 0, 0}, {5, std::nan(""), -4}}) {
        plot.setValues(values);
        plot.snapshot();
    }
    plot.setValues({0, 0, 10, 0, 0, 10, 10, 0, 0});
    EXPECT_EQ(plot.place(8), QPointF(80, 80));
    const auto picture = plot.snapshot(1);
    EXPECT_EQ(picture.pixelColor(20, 5).alpha(), 255) << "the highest value";
    EXPECT_EQ(picture.pixelColor(5, 78).alpha(), 0) << "between two zeros";
    EXPECT_EQ(picture.pixelColor(90, 78).alpha(), 0) << "right of the last value";
}

TEST(Controls, LookLikeOneFamily)
{
    Screen screen(QSizeF(320, 420));
    auto& page = screen.window();
    double y = 20;
    for (const double value : {0.0, 0.4, 1.0}) {
        auto slider = page.add<Slider>(QRectF(20, y, 200, 32));
        slider->setValue(value);
        auto flip = page.add<Switch>(QRectF(240, y, 0, 0));
        flip->setOn(value > 0);
        slider->setEnabled(value < 1);
        flip->setEnabled(value < 1);
        y += 45;
    }
    auto dots = page.add<PageDots>(QRectF(20, y, 100, 20));
    dots->setNumberOfPages(5);
    dots->setCurrentPage(1);
    auto sign = page.add<ActivitySign>(QRectF(150, y, 0, 0));
    auto large = page.add<ActivitySign>(QRectF(200, y - 8, 36, 36));
    sign->startAnimating();
    large->startAnimating();
    screen.wait(300ms);
    auto ring = page.add<ProgressRing>(QRectF(20, y + 40, 100, 100));
    ring->setProgress(0.7);
    auto plot = page.add<CurvePlot>(QRectF(140, y + 50, 160, 80));
    plot->setFillColors(QColor(0xff, 0xba, 0x42), QColor(0x23, 0xd8, 0xff));
    plot->setValues({12, 30, 80, 75, 60, 20, 22, 18, 10});
    screen.save("controls");
}
