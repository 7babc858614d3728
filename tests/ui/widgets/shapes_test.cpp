#include "ui/widgets/shapes.h"
#include "support/screen.h"
#include "ui/widgets/animationview.h"
#include "ui/widgets/clipview.h"
#include "ui/widgets/waveview.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

TEST(Shapes, TakeAFrameTwoPointsLargerThanThemselves)
{
    const auto expect = [](const char* name, const STShapeView& shape, const QRectF& frame,
                           const QColor& background = {}) {
        EXPECT_EQ(shape.frame(), frame) << name;
        EXPECT_EQ(shape.backgroundColor(), background) << name;
    };
    expect("fan", STFanView({50, 60}, 10, 0, 90), {38, 48, 24, 24});
    expect("rounded", STRoundRectView({10, 20, 40, 30}, 5), {8, 18, 44, 34}, Qt::white);
    expect("cut", STRoundRectView({10, 20, 40, 30}, -5), {8, 18, 44, 34}, Qt::white);
    expect("ellipse", STEllipseView({10, 20, 40, 30}), {8, 18, 44, 34});
    expect("polygon", STPolygonView(QPolygonF({{9, 9}, {5, 5}, {9, 5}})), {3, 3, 8, 8});
    expect("point", STPolygonView(QPolygonF({{5, 5}})), {3, 3, 4, 4});
    expect("ring", STRingView({50, 60}, 10, 20), {28, 38, 44, 44});
    EXPECT_EQ(STDiamondView({0, 0, 20, 10}).vertexs(), QPolygonF({{0, 5}, {10, 0}, {20, 5}, {10, 10}}));
    EXPECT_NEAR(STRGLPolygonView({50, 50}, 15, -90, 3).shapeFrame().width(), 15, 0.01);
}

TEST(Shapes, AreTouchedOnlyInside)
{
    const STFanView fan({50, 50}, 48, 0, 90);  // its quarter lies at the lower right
    EXPECT_TRUE(fan.pointInside({70, 70}));
    EXPECT_FALSE(fan.pointInside({30, 70}));
    EXPECT_EQ(STRoundRectView({2, 2, 40, 30}, 0).path().boundingRect(), QRectF(2, 2, 40, 30));
    const STRoundRectView cut({2, 2, 40, 40}, -10), rounded({2, 2, 40, 40}, 10);
    EXPECT_FALSE(cut.pointInside({8, 8}));
    EXPECT_TRUE(rounded.pointInside({8, 8}));
    EXPECT_FALSE(rounded.pointInside({3, 3}));
    const STRingView ring({150, 150}, 20, 48);
    EXPECT_FALSE(ring.pointInside({50, 15}));
    EXPECT_EQ(ring.innerPathRef().boundingRect(), QRectF(30, 30, 40, 40));
    EXPECT_EQ(ring.outterRadiuos(), 48);
}

TEST(Shapes, AreFilledStrokedOrShaded)
{
    Screen screen;
    const auto shape = screen.window().add<STEllipseView>(QRectF(100, 100, 100, 100));
    const auto colorAt = [&](int x) { return screen.picture(1).pixelColor(x, 150); };
    shape->setFillColor(Qt::green);
    shape->setStrokeColor(Qt::black);
    shape->setStrokeWidth(4);
    EXPECT_EQ(colorAt(150), QColor(Qt::green));
    EXPECT_EQ(colorAt(100), QColor(Qt::black));
    shape->setGradient({{0, Qt::red}, {1, Qt::blue}}, {0, 0.5}, {1, 0.5});
    EXPECT_GT(colorAt(110).red(), 200);
    EXPECT_GT(colorAt(190).blue(), 200);
}

TEST(CircleSlider, RestsOnOneOfFivePlaces)
{
    Screen screen;
    auto slider = screen.window().add<CircleSlider>(QPointF(160, 300), 80, 110);
    int changes = 0;
    slider->on(Event::ValueChanged, slider.get(), [&] { ++changes; });
    const std::tuple<QPointF, QPointF, int> drags[] = {
        {{80, 300}, {160, 390}, 2},
        {{160, 300}, {300, 300}, 2},   // the hole moves nothing
        {{160, 380}, {160, 300}, 2},   // there is no direction in the middle
        {{160, 380}, {200, 210}, 4}};  // above the middle only the ends are left
    for (const auto& [from, to, position] : drags) {
        screen.drag(from, to);
        screen.wait(1s);
        EXPECT_EQ(slider->position(), position) << from.x() << ' ' << to.x();
    }
    screen.press({240, 300});
    screen.moveTo({160, 390});
    screen.window().cancelTouches();
    screen.wait(1s);
    EXPECT_EQ(slider->position(), 4) << "the desktop has taken the touch away";
    EXPECT_EQ(changes, 2);
}

TEST(KRClipView, RoundsTheCornersOfASide)
{
    // Which corners are cut off: top left, top right, bottom left, bottom right.
    const std::pair<int, const char*> cases[] = {{1, "1000"},  {2, "0100"}, {3, "1100"},  {4, "0010"},
                                                 {5, "1010"},  {8, "0001"}, {10, "0101"}, {12, "0011"},
                                                 {15, "1111"}, {0, "1111"}, {6, "1111"},  {7, "1111"}};
    for (const auto& [corners, cut] : cases) {
        KRClipView view(QRectF(30, 30, 100, 40));
        view.clipCorner(corners, 5);
        QString found;
        for (const QPointF place : {QPointF(0.5, 0.5), {99.5, 0.5}, {0.5, 39.5}, {99.5, 39.5}})
            found += view.mask().contains(place) ? '0' : '1';
        EXPECT_EQ(found, cut) << corners;
        EXPECT_TRUE(view.mask().contains(QPointF(50, 20)) && view.mask().contains(QPointF(0.5, 20)));
    }
}

TEST(WaveView, RipplesUntilItIsCancelled)
{
    Screen screen;
    screen.window().setBackgroundColor(QColor(0, 0xaa, 0xee));
    WaveView wave(QRectF(160, 183, 58, 58), screen.window());
    const auto& rings = screen.window().subviews();
    ASSERT_GE(rings.size(), 3u);
    const auto ring = [&](int i) { return rings[rings.size() - 3 + size_t(i)]; };
    EXPECT_EQ(ring(0)->frame().center(), QPointF(160, 183));
    screen.wait(1250ms);
    EXPECT_FALSE(ring(0)->isMoving());
    EXPECT_NEAR(ring(0)->alpha(), 0.6, 0.001);
    EXPECT_TRUE(ring(1)->isMoving() && ring(2)->isMoving());
    screen.save("ripple");
    wave.cancelWaveEffect();
    screen.wait(2s);
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(!ring(i)->isMoving() && ring(i)->transform().isIdentity());
    wave.waveEffect();
    EXPECT_TRUE(ring(0)->isMoving());
    wave.removeWaveView();
    screen.wait(2s);
}

TEST(JJAnimationView, StandsWhereItIsStopped)
{
    struct Listener : platform::Owner, JJAnimationViewDelegate {
        void animationDidStop() override { places << view->frame().x(); }
        View* view = nullptr;
        QList<double> places;
    } listener;
    Screen screen;
    auto view = screen.window().add<JJAnimationView>(QRectF(0, 100, 50, 50));
    listener.view = view.get();
    view->setDelegate(&listener);
    view->setDuration(1);
    view->moveTo(QPointF(200, 100));
    screen.wait(500ms);
    view->moveTo(QPointF(0, 0));  // ignored on the way
    view->stop();
    ASSERT_EQ(listener.places.size(), 1);
    EXPECT_NEAR(listener.places[0], 100, 2);
    screen.wait(2s);
    EXPECT_EQ(view->frame().x(), listener.places[0]);
    view->moveTo(QPointF(200, 100));
    screen.wait(2s);
    view->moveTo(QPointF(7, 100), false);
    EXPECT_EQ(view->frame().x(), 7);
    EXPECT_EQ(listener.places.mid(1), QList<double>{200});
}
