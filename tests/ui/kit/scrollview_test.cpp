#include "ui/kit/scrollview.h"
#include "support/screen.h"
#include "ui/kit/control.h"

#include <QCoreApplication>
#include <QWheelEvent>
#include <QWidget>

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct Listener : platform::Owner, ScrollDelegate {
    void willBeginDragging(ScrollView&) override { heard += "b"; }
    void didEndDragging(ScrollView&, bool glides) override { heard += glides ? "g" : "e"; }
    void didEndDecelerating(ScrollView&) override { heard += "r"; }
    void didEndScrollingAnimation(ScrollView&) override { heard += "a"; }
    std::string heard;
};

std::shared_ptr<ScrollView> scroller(View& in, const QRectF& frame, QSizeF content)
{
    auto scroll = in.add<ScrollView>(frame);
    scroll->setContentSize(content);
    return scroll;
}

}  // namespace

TEST(ScrollView, GlidesToRestAndComesBackFromItsEnds)
{
    Screen screen;
    auto scroll = scroller(screen.window(), QRectF(0, 0, 320, 500), QSizeF(320, 3000));
    Listener listener;
    scroll->setDelegate(&listener);
    screen.drag(QPointF(100, 400), QPointF(100, 200), 100ms);
    const double released = scroll->contentOffset().y();
    EXPECT_NEAR(released, 180, 1);
    screen.wait(5s);
    EXPECT_GT(scroll->contentOffset().y(), released + 300);
    EXPECT_EQ(listener.heard, "bgr");
    listener.heard.clear();
    scroll->setContentOffset(QPointF(0, 40));
    screen.press(QPointF(100, 100));
    screen.moveTo(QPointF(100, 110));
    screen.moveTo(QPointF(100, 250));
    EXPECT_EQ(scroll->contentOffset().y(), -50) << "past the end it follows half as far";
    screen.wait(1s);
    screen.release();
    screen.wait(2s);
    EXPECT_EQ(scroll->contentOffset().y(), 0);
    EXPECT_EQ(listener.heard, "bgr");
    scroll->setContentOffset(QPointF(0, 900), true);
    EXPECT_EQ(scroll->contentOffset().y(), 0);
    screen.wait(1s);
    EXPECT_EQ(scroll->contentOffset().y(), 900);
    EXPECT_EQ(listener.heard, "bgra");
    scroll->setContentSize(QSizeF(320, 700));
    EXPECT_EQ(scroll->contentOffset().y(), 200) << "less content leaves no empty view";
}

TEST(ScrollView, StopsUnderAFingerThatPressesNothing)
{
    Screen screen;
    auto scroll = scroller(screen.window(), QRectF(0, 0, 320, 500), QSizeF(320, 3000));
    auto button = scroll->add<Control>(QRectF(0, 0, 320, 3000));
    std::string heard;
    button->on(Event::UpInside, scroll.get(), [&] { heard += "u"; });
    button->on(Event::Cancel, scroll.get(), [&] { heard += "c"; });
    screen.drag(QPointF(100, 400), QPointF(100, 200), 100ms);
    EXPECT_EQ(heard, "c");
    screen.wait(50ms);
    screen.tap(QPointF(100, 100));
    const auto place = scroll->contentOffset();
    screen.wait(3s);
    EXPECT_EQ(scroll->contentOffset(), place);
    EXPECT_EQ(heard, "c");
    screen.tap(QPointF(100, 100));
    EXPECT_EQ(heard, "cu");
    screen.drag(QPointF(100, 400), QPointF(100, 200), 100ms);
    screen.wait(50ms);
    screen.tap(QPointF(100, 100));
    const auto stopped = scroll->contentOffset();
    screen.drag(QPointF(100, 100), QPointF(100, 200));
    EXPECT_NE(scroll->contentOffset(), stopped) << "on at once";
}

TEST(ScrollView, FollowsAThumbThatSetsOutAskew)
{
    Screen screen;
    auto scroll = scroller(screen.window(), QRectF(0, 0, 320, 500), QSizeF(320, 3000));
    auto button = scroll->add<Control>(QRectF(0, 0, 320, 3000));
    int taps = 0;
    button->on(Event::UpInside, scroll.get(), [&] { ++taps; });
    const auto touch = [&](const std::vector<QPointF>& places) {
        screen.press(QPointF(100, 400));
        for (const QPointF place : places)
            screen.moveTo(place);
        const double moved = scroll->contentOffset().y();
        screen.release();
        return moved;
    };
    EXPECT_EQ(touch({{109, 399}, {107, 385}}), 0);
    EXPECT_EQ(taps, 1) << "a tap that slips is still one";
    EXPECT_EQ(touch({{109, 394}, {115, 380}, {118, 300}}), 80);
    EXPECT_EQ(taps, 1);
}

TEST(ScrollView, TurnsOnePageAtATime)
{
    Screen screen;
    auto scroll = scroller(screen.window(), QRectF(0, 0, 320, 200), QSizeF(320 * 4, 200));
    scroll->setPagingEnabled(true);
    const auto drag = [&](double from, double to, Ms time) {
        screen.drag(QPointF(from, 50), QPointF(to, 50), time);
        screen.wait(3s);
        return scroll->contentOffset().x() / 320;
    };
    EXPECT_EQ(drag(300, 10, 50ms), 1) << "a fast stroke turns one page, not more";
    EXPECT_EQ(drag(200, 150, 3000ms), 1) << "a short slow drag turns none";
    EXPECT_EQ(drag(300, 90, 3000ms), 2);
    EXPECT_EQ(drag(100, 180, 100ms), 1);
}

TEST(ScrollView, TurnsWholePagesByTheMouseWheel)
{
    Screen screen;
    auto scroll = scroller(screen.window(), QRectF(0, 0, 320, 200), QSizeF(320 * 4, 200));
    scroll->setPagingEnabled(true);
    Listener listener;
    scroll->setDelegate(&listener);
    const auto turn = [&](double by, int times) {
        for (int i = 0; i < times; ++i) {
            screen.window().turnWheel(QPointF(100, 100), QPointF(by, 0));
            screen.wait(10ms);
        }
        screen.wait(2s);
        return scroll->contentOffset().x() / 320;
    };
    EXPECT_EQ(turn(-40, 1), 1) << "one notch";
    EXPECT_EQ(turn(-15, 60), 2) << "a long stroke on a touch pad";
    EXPECT_EQ(turn(15, 3), 1);
    EXPECT_EQ(turn(400, 5), 0);
    EXPECT_EQ(turn(40, 1), 0) << "there is none before the first";
    EXPECT_EQ(listener.heard, "rrrr");
    screen.window().turnWheel(QPointF(100, 100), QPointF(-40, 0));
    scroll->setContentOffset(QPointF(960, 0));
    screen.wait(2s);
    EXPECT_EQ(scroll->contentOffset().x(), 960) << "the page has sent it elsewhere meanwhile";
}

TEST(ScrollView, TurnsNoPageByASlantingStrokeOnATouchPad)
{
    Screen screen;
    auto outer = scroller(screen.window(), QRectF(0, 0, 320, 500), QSizeF(320, 2000));
    auto pages = scroller(*outer, QRectF(0, 0, 320, 500), QSizeF(960, 500));
    pages->setPagingEnabled(true);
    screen.window().canvas().resize(640, 1136);  // two pixels a point
    const auto turn = [&](QPoint way) {
        const QPointF place(200, 200);
        const QPoint angle = way.isNull() ? QPoint(0, -6) : way * 12;
        QWheelEvent event(place, place, way * 2, angle, {}, {}, Qt::ScrollUpdate, false);
        QCoreApplication::sendEvent(&screen.window().canvas(), &event);
    };
    for (const Ms rest : {10ms, 200ms}) {  // the slow stroke comes in parts
        for (int i = 0; i < 10; ++i) {
            turn({-3, 0});  // some desktops tell each way by itself
            turn({});       // less than a pixel, which comes with the next
            turn({0, -10});
            screen.wait(rest);
        }
    }
    screen.wait(2s);
    EXPECT_EQ(pages->contentOffset(), QPointF());
    EXPECT_EQ(outer->contentOffset(), QPointF(0, 200));
    for (int i = 0; i < 20; ++i) {
        turn({-2, 1});
        screen.wait(10ms);
    }
    screen.wait(2s);
    EXPECT_EQ(pages->contentOffset(), QPointF(320, 0)) << "a stroke that goes across";
    turn({0, -40});
    turn({-40, 0});  // a wheel that tilts
    EXPECT_EQ(pages->contentOffset(), QPointF(360, 0));
    const double before = outer->contentOffset().y();
    turn({0, -40});
    EXPECT_EQ(outer->contentOffset().y(), before + 40) << "the page is still being turned";
}

TEST(ScrollView, LeavesToTheOuterOneWhatItCannotUse)
{
    Screen screen;
    auto outer = scroller(screen.window(), QRectF(0, 0, 320, 500), QSizeF(320, 2000));
    auto pages = scroller(*outer, QRectF(0, 0, 320, 300), QSizeF(960, 300));
    pages->setPagingEnabled(true);
    auto list = scroller(*pages, QRectF(0, 0, 320, 300), QSizeF(320, 400));
    screen.drag(QPointF(250, 100), QPointF(50, 110), 100ms);
    screen.wait(2s);
    EXPECT_EQ(pages->contentOffset(), QPointF(320, 0));
    EXPECT_EQ(outer->contentOffset(), QPointF());
    pages->setContentOffset(QPointF());
    screen.drag(QPointF(100, 250), QPointF(110, 50), 1000ms);
    screen.wait(2s);
    EXPECT_EQ(list->contentOffset(), QPointF(0, 100));
    EXPECT_EQ(outer->contentOffset(), QPointF());
    screen.drag(QPointF(100, 250), QPointF(110, 50), 1000ms);  // at its end now
    EXPECT_GT(outer->contentOffset().y(), 100);
    EXPECT_EQ(list->contentOffset(), QPointF(0, 100));
    EXPECT_EQ(pages->contentOffset(), QPointF());
}

TEST(ScrollView, ShowsARectangleAboveTheKeyboard)
{
    Screen screen;
    auto scroll = scroller(screen.window(), QRectF(0, 0, 320, 500), QSizeF(320, 600));
    scroll->setContentInset(QMarginsF(0, 0, 0, 250));
    scroll->scrollToRect(QRectF(0, 400, 320, 40), false);
    EXPECT_EQ(scroll->contentOffset().y(), 190);
    scroll->scrollToRect(QRectF(0, 300, 320, 40), false);
    EXPECT_EQ(scroll->contentOffset().y(), 190) << "already in sight";
    scroll->setContentInset({});
    EXPECT_EQ(scroll->contentOffset().y(), 100);
}

TEST(ScrollView, MayBeSentElsewhereByWhoHearsItsLastStep)
{
    struct Page : platform::Owner, ScrollDelegate {
        void didScroll(ScrollView& scroll) override
        {
            if (scroll.contentOffset().y() == 900)
                scroll.setContentOffset(QPointF(0, 100), true);
        }
        void didEndScrollingAnimation(ScrollView&) override { ++ends; }
        int ends = 0;
    } page;
    Screen screen;
    auto scroll = scroller(screen.window(), QRectF(0, 0, 320, 500), QSizeF(320, 5000));
    scroll->setDelegate(&page);
    scroll->setContentOffset(QPointF(0, 900), true);
    screen.wait(400ms);
    EXPECT_EQ(page.ends, 1);
    scroll->setContentOffset(QPointF(0, 2000));
    screen.wait(1s);
    EXPECT_EQ(scroll->contentOffset().y(), 2000) << "the second way ends like any other";
    EXPECT_EQ(page.ends, 2);
}

TEST(ScrollView, ComesBackWhenItsContentGoesOnTheWayThere)
{
    Screen screen;
    auto scroll = scroller(screen.window(), QRectF(0, 0, 320, 500), QSizeF(320, 5000));
    scroll->setContentOffset(QPointF(0, 3000), true);
    screen.wait(100ms);
    scroll->setContentSize(QSizeF(320, 600));
    screen.wait(1s);
    EXPECT_EQ(scroll->contentOffset().y(), 100);
}

TEST(ScrollView, MayGoWithItsOwnMovement)
{
    struct Page : platform::Owner, ScrollDelegate {
        void didScroll(ScrollView&) override { std::exchange(scroll, nullptr)->removeFromSuperview(); }
        std::shared_ptr<ScrollView> scroll;
    } page;
    Screen screen;
    const std::function<void()> ways[] = {
        [&] { page.scroll->setContentOffset(QPointF(0, 900), true); },
        [&] { screen.drag(QPointF(100, 250), QPointF(100, 50)); },
        [&] { screen.window().turnWheel(QPointF(100, 100), QPointF(0, -50)); },
    };
    for (const auto& move : ways) {
        page.scroll = scroller(screen.window(), QRectF(0, 0, 320, 500), QSizeF(320, 5000));
        page.scroll->setDelegate(&page);
        move();
        screen.wait(1s);
        EXPECT_TRUE(screen.window().subviews().empty());
    }
}
