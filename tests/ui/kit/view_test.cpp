#include "platform/timeofday.h"
#include "support/loop.h"
#include "support/screen.h"
#include "ui/kit/button.h"
#include "ui/kit/imageview.h"
#include "ui/kit/scrollview.h"
#include "ui/kit/switch.h"
#include "ui/kit/textfield.h"
#include "ui/kit/toast.h"

#include <QCoreApplication>
#include <QMouseEvent>
#include <QPaintEvent>
#include <QScopeGuard>
#include <QWidget>
#include <QWindow>

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct Box : View {
    using View::View;
    void touchesBegan(Touch& touch) override
    {
        place = touch.location(*this);
        log += 'b';
        if (climbs)
            View::touchesBegan(touch);
    }
    void touchesEnded(Touch&) override { log += 'e'; }
    void touchesCancelled(Touch&) override { log += 'c'; }
    void layoutSubviews() override { ++layouts; }

    std::string log;
    QPointF place;
    bool climbs = false;
    int layouts = 0;
};

// Notes which parts of the canvas are painted.
struct PaintWatch : QObject {
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Paint)
            part = static_cast<QPaintEvent*>(event)->rect();
        return false;
    }
    QRect after(const std::function<void()>& change)
    {
        part = {};
        change();
        until([this] { return !part.isEmpty(); });
        return part;
    }
    QRect part;
};

}  // namespace

TEST(Touches, ArriveInTheCoordinatesOfTurnedViews)
{
    Screen screen;
    auto outer = screen.window().add<Box>(QRectF(100, 100, 100, 200));
    outer->setTransform(QTransform().rotate(90));  // now 200 wide and 100 high about (150, 200)
    auto inner = outer->add<Box>(QRectF(0, 0, 50, 50));
    EXPECT_EQ(outer->frame(), QRectF(50, 150, 200, 100));
    screen.tap(QPointF(245, 160));  // right above: where the turned view has its origin
    EXPECT_EQ(inner->log, "be");
    EXPECT_NEAR(inner->place.x(), 10, 0.001);
    EXPECT_NEAR(inner->place.y(), 5, 0.001);
    screen.tap(QPointF(60, 160));
    EXPECT_EQ(outer->log, "be");
    screen.tap(QPointF(150, 110));  // was inside before the turn
    EXPECT_EQ(outer->log, "be");
}

TEST(Touches, FallThroughWhatCannotTakeThem)
{
    Screen screen;
    auto below = screen.window().add<Box>(QRectF(0, 0, 100, 100));
    auto above = screen.window().add<Box>(QRectF(0, 0, 100, 100));
    struct Case {
        std::function<void()> make, undo;
        bool through;
    };
    const std::vector<Case> cases = {
        {[&] { above->setBackgroundColor(Qt::transparent); }, [] {}, false},
        {[&] { above->setHidden(true); }, [&] { above->setHidden(false); }, true},
        {[&] { above->setAlpha(0.005); }, [&] { above->setAlpha(1); }, true},
        {[&] { above->setUserInteractionEnabled(false); }, [&] { above->setUserInteractionEnabled(true); },
         true},
        {[&] { above->setTransform(QTransform::fromScale(0, 0)); }, [&] { above->setTransform({}); }, true},
        {[&] { above->setFrame(QRectF(60, 0, 40, 100)); }, [] {}, true},
        {[&] { above->setTouchMargins(QMarginsF(20, 0, 0, 0)); }, [] {}, false},
    };
    for (size_t i = 0; i < cases.size(); ++i) {
        below->log.clear();
        above->log.clear();
        cases[i].make();
        screen.wait(1s);
        screen.tap(QPointF(50, 50));
        EXPECT_EQ(below->log, cases[i].through ? "be" : "") << i;
        EXPECT_EQ(above->log, cases[i].through ? "" : "be") << i;
        cases[i].undo();
    }
}

TEST(Touches, ClimbUntilSomeoneTakesThem)
{
    Screen screen;
    auto outer = screen.window().add<Box>(QRectF(0, 0, 200, 200));
    auto inner = outer->add<Box>(QRectF(0, 0, 100, 100));
    inner->climbs = true;
    screen.tap(QPointF(20, 20));
    EXPECT_EQ(inner->log, "be");
    EXPECT_EQ(outer->log, "b");
}

TEST(Touches, AreTakenAwayByAGesture)
{
    Screen screen;
    auto outer = screen.window().add<View>(QRectF(0, 0, 300, 300));
    std::vector<Gesture::State> states;
    outer->recognise<PanGesture>([&](Gesture& pan) { states.push_back(pan.state()); },
                                 PanGesture::Axis::Vertical);
    auto button = outer->add<Control>(QRectF(0, 0, 300, 300));
    std::string heard;
    button->on(Event::UpInside, outer.get(), [&] { heard += "u"; });
    button->on(Event::Cancel, outer.get(), [&] { heard += "c"; });
    screen.drag(QPointF(10, 10), QPointF(100, 15));
    EXPECT_EQ(heard, "u") << "a drag across is not this gesture's";
    screen.drag(QPointF(10, 10), QPointF(15, 100));
    EXPECT_EQ(heard, "uc");
    ASSERT_GE(states.size(), 3u);
    EXPECT_EQ(states.front(), Gesture::State::Began);
    EXPECT_EQ(states.back(), Gesture::State::Ended);
}

TEST(Gestures, EndWhenTheyAreSwitchedOff)
{
    Screen screen;
    auto view = screen.window().add<View>(QRectF(0, 0, 300, 300));
    std::vector<Gesture::State> states;
    auto pan = view->recognise<PanGesture>([&](Gesture& pan) { states.push_back(pan.state()); });
    screen.press(QPointF(10, 10));
    screen.moveTo(QPointF(10, 50));
    pan->setEnabled(false);
    screen.moveTo(QPointF(10, 90));
    screen.release();
    EXPECT_EQ(states, (std::vector{Gesture::State::Began, Gesture::State::Cancelled}));
}

TEST(Gestures, DoNotBeginWhenTheLostPressTakesTheTouchAway)
{
    Screen screen;
    auto list = screen.window().add<ScrollView>(QRectF(0, 0, 320, 300));
    list->setContentSize(QSizeF(320, 2000));
    auto button = list->add<Button>(QRectF(0, 0, 320, 200));
    button->on(Event::Cancel, button.get(), [&] { screen.window().cancelTouches(); });
    screen.drag(QPointF(100, 150), QPointF(100, 50));
    EXPECT_FALSE(list->isDragging());
}

TEST(Gestures, LeaveTapsOnButtonsToThem)
{
    Screen screen;
    auto view = screen.window().add<View>(QRectF(0, 0, 300, 300));
    auto button = view->add<Control>(QRectF(200, 200, 50, 50));
    std::string heard;
    view->addGesture(std::make_shared<TapGesture>([&](Gesture&) { heard += "t"; }));
    screen.tap(QPointF(20, 20));
    EXPECT_EQ(heard, "t");
    button->on(Event::UpInside, view.get(), [&] { heard += "b"; });
    screen.tap(*button);
    EXPECT_EQ(heard, "tb");
}

TEST(Control, CallsEachOwnerOnceAndForgetsThoseWhoLeft)
{
    struct Page : platform::Owner {
        void tapped(Control& sender) { sender.setSelected(true), ++taps; }
        int taps = 0;
    };
    Screen screen;
    auto button = screen.window().add<Control>(QRectF(0, 0, 50, 50));
    auto page = std::make_unique<Page>();
    Page other;
    button->on(Event::UpInside, page.get(), &Page::tapped);
    button->on(Event::UpInside, page.get(), &Page::tapped);
    button->on(Event::UpInside, &other, &Page::tapped);
    screen.tap(*button);
    EXPECT_EQ(page->taps, 1);
    page.reset();
    button->setEnabled(false);
    screen.tap(*button);
    EXPECT_EQ(other.taps, 1);
    button->setEnabled(true);
    screen.tap(*button);
    EXPECT_EQ(other.taps, 2);
}

// As when a list is redrawn and another row moves under the finger.
TEST(Control, IsNotTappedForWhatItStandsForSinceTheFingerCameDown)
{
    Screen screen;
    auto button = screen.window().add<Button>(QRectF(0, 0, 100, 40));
    auto flip = screen.window().add<Switch>(QRectF(0, 100, 51, 31));
    int taps = 0;
    button->onTap(&screen.window(), [&] { ++taps; });
    flip->on(Event::ValueChanged, &screen.window(), [&] { ++taps; });
    enum End { Lifted, Dragged, Scrolled };
    for (const auto& control : std::initializer_list<std::shared_ptr<Control>>{button, flip}) {
        for (const bool isOn : {false, true}) {
            for (const auto end : {Lifted, Dragged, Scrolled}) {
                const auto place = control->frame().center();
                flip->setOn(false);
                screen.press(place);
                if (end == Dragged)
                    screen.moveTo(place + QPointF(20, 0));
                control->setTag(control->tag() + 1);
                flip->setOn(isOn);
                if (end == Dragged)
                    screen.moveTo(place - QPointF(20, 0));
                end == Scrolled ? screen.window().cancelTouches() : screen.release();
                EXPECT_EQ(taps, 0) << end;
                EXPECT_EQ(flip->isOn(), isOn) << end;
            }
        }
        screen.wait(1s);
        screen.tap(*control);
        EXPECT_EQ(std::exchange(taps, 0), 1);
    }
}

// The first tap changes what lies under the finger, at once or after a while, or nothing.
TEST(Touches, OfADoubleTapAreForOneThing)
{
    Screen screen;
    auto below = screen.window().add<Button>(QRectF(0, 0, 60, 100));
    auto above = screen.window().add<Button>(QRectF(0, 0, 60, 100));
    auto beside = screen.window().add<Button>(QRectF(60, 0, 60, 100));
    std::string log;
    std::function<void()> change;
    above->onTap(above.get(), [&] { log += 'a', change(); });
    below->onTap(below.get(), [&] { log += 'b'; });
    beside->onTap(beside.get(), [&] { log += 's'; });
    struct Case {
        std::function<void()> change;
        QPointF second{50, 50};
        const char *quick, *slow;
    };
    const Case cases[] = {{[] {}, {55, 50}, "aa", "aa"},
                          {[] {}, {65, 50}, "as", "as"},
                          {[&] { above->setHidden(true); }, {55, 50}, "a", "ab"},
                          {[&] { above->setHidden(true), screen.wait(1s); }, {55, 50}, "a", "ab"},
                          {[&] { above->setTag(above->tag() + 1); }, {55, 50}, "a", "aa"}};
    for (const auto& one : cases) {
        for (const bool isQuick : {true, false}) {
            SCOPED_TRACE(std::string(one.slow) + (isQuick ? " quick" : " slow"));
            change = one.change;
            screen.wait(1s);
            screen.tap(QPointF(50, 50));
            screen.wait(isQuick ? 300ms : 360ms);
            screen.tap(one.second);
            EXPECT_EQ(std::exchange(log, {}), isQuick ? one.quick : one.slow);
            above->setHidden(false);
        }
    }
    // Calm clicks, 400 ms from one to the next.
    change = [&] { above->setHidden(true); };
    screen.wait(1s);
    for (int i = 0; i < 2; ++i, screen.wait(310ms)) {
        screen.press(QPointF(50, 50));
        screen.wait(90ms);
        screen.release();
    }
    EXPECT_EQ(std::exchange(log, {}), "ab");
    above->setHidden(false);
    // Further taps, and what has come up within the touched view.
    const std::function<void()> changes[] = {[&] { above->setHidden(true); },
                                             [&] { above->setTag(above->tag() + 1); },
                                             [&] { above->add<Button>(QRectF(40, 40, 20, 20)); }};
    for (const auto& one : changes) {
        change = one;
        screen.wait(1s);
        for (int i = 0; i < 5; ++i, screen.wait(200ms))
            screen.tap(QPointF(50, 50));
        EXPECT_EQ(std::exchange(log, {}), "a");
        above->setHidden(false);
    }
    auto field = screen.window().add<TextField>(QRectF(0, 200, 200, 40));
    field->setClearButtonMode(TextField::Shown::WhileEditing);
    field->setText("厨房");
    screen.tap(QPointF(186, 220));
    screen.tap(QPointF(186, 220));
    EXPECT_EQ(field->text(), "厨房");
}

TEST(Touches, OfAQuickRowLeadBackThroughSeveralPages)
{
    Screen screen;
    int left = 3;
    for (int i = 0; i < 3; ++i) {
        auto& back = *screen.window().add<Button>(QRectF(0, 20, 44, 44));
        back.setTakesQuickRow();
        back.onTap(&back, [&] { back.setHidden(true), --left; });
    }
    std::string row;
    for (int i = 0; i < 5; ++i, screen.wait(200ms)) {
        screen.tap(QPointF(22, 42));
        row += std::to_string(left);
    }
    EXPECT_EQ(row, "22110") << "a double tap is for one page";
}

// The desktop's user may have set a longer time.
TEST(Touches, MakeADoubleTapWhenTheDesktopSaysSo)
{
    Screen screen;
    auto above = screen.window().add<Button>(QRectF(0, 0, 320, 480));
    auto below = screen.window().add<Button>(QRectF(0, 0, 320, 480));
    screen.window().sendToBack(*below);
    int taps = 0;
    above->onTap(above.get(), [&] { above->setHidden(true); });
    below->onTap(below.get(), [&] { ++taps; });
    const auto click = [&, place = QPointF(100, 100)](QEvent::Type press) {
        for (const auto type : {press, QEvent::MouseButtonRelease}) {
            QMouseEvent event(type, place, place, Qt::LeftButton, Qt::LeftButton, {});
            QCoreApplication::sendEvent(&screen.window().canvas(), &event);
        }
        screen.wait(600ms);
    };
    click(QEvent::MouseButtonPress);
    click(QEvent::MouseButtonDblClick);
    EXPECT_EQ(taps, 0);
    click(QEvent::MouseButtonPress);
    EXPECT_EQ(taps, 1);
}

TEST(Touches, KeepAliveWhatTheyTakeAway)
{
    struct Popup : View {
        void touchesEnded(Touch&) override
        {
            const auto life = weak_from_this();
            removeFromSuperview();
            lived = !life.expired();
        }
        bool& lived;
        Popup(const QRectF& frame, bool& lived) : View(frame), lived(lived) {}
    };
    Screen screen;
    bool lived = false;
    screen.window().add<Popup>(QRectF(0, 0, 100, 100), lived)->add<View>(QRectF(0, 0, 100, 100));
    screen.tap(QPointF(50, 50));
    EXPECT_TRUE(lived);
    EXPECT_TRUE(screen.window().subviews().empty());
}

TEST(Children, MayGoElsewhereWhenTheyLoseTheKeyboard)
{
    Screen screen;
    auto field = screen.window().add<View>()->add<TextField>();
    auto* page = field->superview();
    field->becomeFirstResponder();
    field->on(Event::EditingEnded, field.get(), [&] { screen.window().addSubview(field); });
    field->removeFromSuperview();
    EXPECT_TRUE(page->subviews().empty());
    EXPECT_EQ(field->window(), &screen.window());
    EXPECT_EQ(screen.window().subviews().size(), 2u);
}

TEST(Children, MoveStraightFromOneParentsListToAnother)
{
    const auto one = std::make_shared<View>(), other = std::make_shared<View>();
    for (int tag = 1; tag <= 3; ++tag)
        one->add<View>()->setTag(tag);
    one->addSubview(one->subviews().front());
    one->insertAbove(one->subviews().front(), *one->subviews()[1]);
    while (!one->subviews().empty())
        other->addSubview(one->subviews().front());
    std::vector<int> tags;
    for (const auto& child : other->subviews())
        tags.push_back(child->tag());
    EXPECT_EQ(tags, (std::vector{3, 2, 1}));
}

TEST(Layout, RunsForSizeAndChildrenOnly)
{
    Screen screen;
    auto box = screen.window().add<Box>(QRectF(0, 0, 100, 100));
    screen.picture();
    EXPECT_EQ(box->layouts, 1);
    box->setFrame(QRectF(10, 10, 100, 100));
    box->setBackgroundColor(Qt::red);
    screen.picture();
    EXPECT_EQ(box->layouts, 1);
    box->add<View>();
    screen.picture();
    box->setFrame(QRectF(10, 10, 100, 120));
    screen.picture();
    box->setNeedsLayout();
    screen.picture();
    EXPECT_EQ(box->layouts, 4);
}

TEST(Layout, LetsAPopupGrowWithItsPage)
{
    View page(QRectF(0, 0, 320, 568));
    auto whole = page.add<View>(QRectF(0, 0, 320, 568)), raised = page.add<View>(QRectF(0, -200, 320, 568));
    auto fixed = page.add<View>(QRectF(0, 0, 320, 568)), bar = page.add<View>(QRectF(0, 516, 320, 52));
    bar->setStaysAtBottom(true);
    whole->setGrowsWithParent(true);
    raised->setGrowsWithParent(true);
    page.setFrame(0, 0, 320, 700);
    EXPECT_EQ(whole->frame(), QRectF(0, 0, 320, 700));
    EXPECT_EQ(raised->frame(), QRectF(0, -200, 320, 700));
    EXPECT_EQ(fixed->frame(), QRectF(0, 0, 320, 568));
    EXPECT_EQ(bar->frame(), QRectF(0, 648, 320, 52));
}

TEST(Layout, KeepsThePageWholeInAWideWindow)
{
    Screen screen;
    auto& canvas = screen.window().canvas();
    const auto tap = [&](QPointF place) {
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            QMouseEvent event(type, place, place, Qt::LeftButton, Qt::LeftButton, {});
            QCoreApplication::sendEvent(&canvas, &event);
        }
    };
    canvas.resize(800, 240);
    canvas.grab();
    EXPECT_EQ(screen.window().frame(), QRectF(0, 0, 320, 480));
    auto box = screen.window().add<Box>(QRectF(0, 0, 320, 480));
    tap(QPointF(400, 120));
    EXPECT_EQ(box->place, QPointF(160, 240));
    tap(QPointF(100, 120));  // beside the page
    EXPECT_EQ(box->log, "be");
    canvas.resize(320, 800);
    canvas.grab();
    EXPECT_EQ(screen.window().frame(), QRectF(0, 0, 320, 800));
}

TEST(Layout, LaysTheWindowOnItsSideForAPageThatIsReadSideways)
{
    Screen screen;
    auto& window = screen.window();
    auto& canvas = window.canvas();
    canvas.resize(400, 700);
    auto box = window.add<Box>(QRectF(0, 0, 40, 40));  // the upper left corner
    box->setBackgroundColor(Qt::red);
    for (int round = 0; round < 2; ++round) {
        window.setSideways(true);
        EXPECT_EQ(canvas.size(), QSize(700, 400));
        EXPECT_EQ(window.frame(), QRectF(0, 0, 320, 560));
        EXPECT_EQ(canvas.grab().toImage().pixelColor(10, 390), Qt::red);
        const auto press = [&](QEvent::Type type, QPointF place) {
            QMouseEvent event(type, place, place, Qt::LeftButton, Qt::LeftButton, {});
            QCoreApplication::sendEvent(&canvas, &event);
        };
        screen.wait(1s);
        press(QEvent::MouseButtonPress, {25, 390});
        EXPECT_EQ(box->place, QPointF(8, 20));
        window.setSideways(false);
        EXPECT_EQ(canvas.size(), QSize(400, 700));
        press(QEvent::MouseButtonDblClick, {25, 25});  // its first half closed the page
        EXPECT_EQ(box->place, QPointF(8, 20));
    }

    const QRect place(350, 50, 400, 700);
    for (const auto& [moved, returned] : {std::pair{QPoint(100, 50), place.topLeft()},  // by the desktop
                                          {QPoint(10, 80), QPoint(10, 80)}}) {          // by the user
        canvas.setGeometry(place);
        window.setSideways(true);
        canvas.move(moved);
        window.setSideways(false);
        EXPECT_EQ(canvas.geometry(), QRect(returned, place.size()));
    }

    canvas.resize(500, 900);  // the screen is 800 wide
    window.setSideways(true);
    EXPECT_EQ(canvas.size(), QSize(500, 900));
    EXPECT_EQ(canvas.grab().toImage().pixelColor(10, 610), Qt::red) << "it is turned all the same";

    makeToast("大门门磁打开");
    const auto toast = window.subviews().back();
    const QSizeF turned = toast->frame().size();
    window.setSideways(false);
    EXPECT_EQ(toast->frame().size(), turned.transposed()) << "it is read upright, too";
}

TEST(Touches, DoNothingOnceTheDesktopHasTakenThem)
{
    Screen screen;
    auto& canvas = screen.window().canvas();
    canvas.show();
    auto box = screen.window().add<Box>(QRectF(0, 0, 320, 480));
    const auto send = [](QObject* to, QEvent&& event) { QCoreApplication::sendEvent(to, &event); };
    const QPointF place(100, 100);
    send(&canvas, QMouseEvent(QEvent::MouseButtonPress, place, place, Qt::LeftButton, Qt::LeftButton, {}));
    send(canvas.windowHandle(), QTouchEvent(QEvent::TouchCancel, QPointingDevice::primaryPointingDevice()));
    send(&canvas, QMouseEvent(QEvent::MouseButtonRelease, place, place, Qt::LeftButton, {}, {}));
    EXPECT_EQ(box->log, "bc");
}

TEST(Animation, SetsValuesAtOnceAndMovesThePicture)
{
    Screen screen;
    auto view = screen.window().add<View>(QRectF(0, 0, 100, 100));
    std::vector<bool> done;
    animate(
        400ms, [&] { view->setFrame(QRectF(100, 0, 100, 100)); },
        [&](bool finished) { done.push_back(finished); });
    EXPECT_EQ(view->frame(), QRectF(100, 0, 100, 100));
    EXPECT_EQ(view->shownCenter(), QPointF(50, 50));
    screen.wait(200ms);
    EXPECT_EQ(view->shownCenter(), QPointF(100, 50));
    EXPECT_TRUE(done.empty());
    screen.wait(200ms);
    EXPECT_EQ(view->shownCenter(), QPointF(150, 50));
    EXPECT_FALSE(view->isMoving());
    EXPECT_EQ(done, std::vector{true});
}

TEST(Animation, TellsWhetherItWasFinished)
{
    Screen screen;
    auto view = screen.window().add<View>(QRectF(0, 0, 100, 100));
    std::string done;
    const auto fade = [&](double alpha, char name) {
        animate(
            400ms, [&, alpha] { view->setAlpha(alpha); },
            [&done, name](bool finished) { done += finished ? name : char(std::toupper(name)); });
    };
    fade(0, 'a');
    screen.wait(200ms);
    fade(1, 'b');  // takes over from the present picture
    EXPECT_NEAR(view->shownAlpha(), 0.5, 0.001);
    screen.wait(1s);
    EXPECT_EQ(done, "Ab");
    fade(0, 'c');
    view->setAlpha(0.7);  // set plainly: at rest there
    EXPECT_EQ(view->shownAlpha(), 0.7);
    screen.wait(1s);
    EXPECT_EQ(done, "Abc");
    fade(0, 'd');
    view->removeFromSuperview();
    screen.wait(0ms);
    EXPECT_EQ(done, "AbcD");
    fade(1, 'e');  // out of sight nothing moves
    EXPECT_EQ(view->shownAlpha(), 1);
    screen.wait(0ms);
    EXPECT_EQ(done, "AbcDe");
}

TEST(Animation, TurnsTheShorterWay)
{
    Screen screen;
    auto view = screen.window().add<View>(QRectF(0, 0, 100, 100));
    animate(400ms, [&] { view->setTransform(QTransform().rotate(180)); });
    screen.wait(200ms);
    const auto half = view->shownTransform();
    EXPECT_NEAR(half.m12(), 1, 0.001) << "half way it stands upright, it doesn't shrink to nothing";
}

TEST(Painting, FadesASubtreeAsOne)
{
    Screen screen;
    auto group = screen.window().add<View>(QRectF(0, 0, 100, 100));
    group->setBackgroundColor(Qt::black);
    auto child = group->add<View>(QRectF(0, 0, 50, 100));
    child->setBackgroundColor(Qt::black);
    group->setAlpha(0.5);
    const auto picture = screen.picture(1);
    EXPECT_EQ(picture.pixelColor(25, 50), picture.pixelColor(75, 50));
    EXPECT_NEAR(picture.pixelColor(25, 50).red(), 128, 2);
}

TEST(Painting, IsSharpOnDenseScreens)
{
    QImage pixels(20, 20, QImage::Format_RGB32);
    for (int x = 0; x < 20; ++x) {
        for (int y = 0; y < 20; ++y)
            pixels.setPixelColor(x, y, x % 2 ? Qt::black : Qt::white);
    }
    Screen screen;
    screen.window().add<ImageView>(QRectF(10, 10, 10, 10))->setImage(Image(pixels, 2));
    auto faded = screen.window().add<View>(QRectF(100, 10, 50, 50));
    faded->add<ImageView>(QRectF(0, 0, 10, 10))->setImage(Image(pixels, 2));
    faded->setAlpha(0.9);
    QImage canvas(640, 100, QImage::Format_RGB32);
    canvas.setDevicePixelRatio(2);
    QPainter painter(&canvas);
    screen.window().render(painter);
    painter.end();
    for (int x : {20, 22, 200, 202}) {
        EXPECT_GT(canvas.pixelColor(x, 30).red(), 250) << x;
        EXPECT_LT(canvas.pixelColor(x + 1, 30).red(), 30) << x;
    }
}

TEST(Painting, ASignThatTurnsLeavesTheRestAlone)
{
    // No minute ends meanwhile, with which the status bar would be painted.
    platform::setTimeOfDay(QDateTime({2016, 3, 1}, {9, 0}), platform::Hands::Stand);
    const auto end = qScopeGuard(platform::resetTimeOfDay);
    Screen screen;
    auto& window = screen.window();
    auto& canvas = window.canvas();
    window.makeKeyAndVisible();
    canvas.resize(320, 568);
    auto sign = window.add<View>(QRectF(100, 100, 30, 30)), other = window.add<View>(QRectF(0, 0, 50, 50));
    sign->turnEndlessly("turn", 1s);
    PaintWatch watch;
    canvas.installEventFilter(&watch);
    const QRect whole(0, 0, 320, 568), small(90, 90, 50, 50);
    const auto afterTime = [&](Ms time) { return watch.after([&] { screen.wait(time); }); };
    EXPECT_EQ(watch.after([&] { canvas.show(); }), whole);
    EXPECT_TRUE(small.contains(afterTime(16ms)));
    EXPECT_EQ(watch.after([&] { animate(100ms, [&] { other->setAlpha(0); }); }), whole);
    EXPECT_EQ(afterTime(50ms), whole) << "what moves may go anywhere";
    EXPECT_EQ(afterTime(66ms), whole);
    EXPECT_TRUE(small.contains(afterTime(16ms)));
    watch.after([&] { canvas.update(0, 0, 10, 10); });  // another window lay there
    EXPECT_TRUE(small.contains(afterTime(16ms)));
}
