#include "support/screen.h"
#include "ui/kit/colors.h"
#include "ui/widgets/adoption.h"
#include "ui/widgets/geometry.h"
#include "ui/widgets/styles.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

TEST(Colors, ComeFromHexadecimalTexts)
{
    const std::pair<const char*, QColor> cases[] = {{"00aaee", QColor(0, 170, 238)},
                                                    {"FFF", Qt::white},
                                                    {"0aE", QColor(0, 170, 238)},
                                                    {"zz0000", Qt::black},
                                                    {"#00aaee", {}},
                                                    {"12345", {}},
                                                    {"", {}}};
    for (const auto& [text, color] : cases)
        EXPECT_EQ(colorWithHexString(text), color) << text;
    EXPECT_NEAR(colorWithHexString("000000", 0.5).alphaF(), 0.5, 0.01);
    EXPECT_EQ(randomColor({"FFF", "ffffff"}), QColor(Qt::white));
    EXPECT_EQ(integerValueFromHex("ff"), 255u);
    EXPECT_EQ(integerValueFromHex("0x1A"), 26u);
    EXPECT_EQ(integerValueFromHex("xyz"), 0u);
}

TEST(Geometry, ChangesOnlyWhatItNames)
{
    const QRectF start(10, 20, 30, 40);
    const std::tuple<void (*)(View&, double), const char*, QRectF> cases[] = {
        {setLeft, "left", {100, 20, 30, 40}},   {setTop, "top", {10, 100, 30, 40}},
        {setRight, "right", {70, 20, 30, 40}},  {setBottom, "bottom", {10, 60, 30, 40}},
        {setWidth, "width", {10, 20, 100, 40}}, {setHeight, "height", {10, 20, 30, 100}}};
    for (const auto& [set, name, frame] : cases) {
        View view(start);
        set(view, 100);
        EXPECT_EQ(view.frame(), frame) << name;
    }
    View scrolled(start);
    scrolled.setBounds({5, 6, 30, 40});
    setBoundsWidth(scrolled, 50);
    setBoundsHeight(scrolled, 60);
    EXPECT_EQ(scrolled.bounds(), QRectF(5, 6, 50, 60));
    EXPECT_EQ(scrolled.center(), start.center());
}

TEST(Geometry, PlacesViewsInAndBesideOthers)
{
    View other(QRectF(100, 200, 60, 80));
    const std::tuple<Side, QPointF, QPointF> cases[] = {{Side::Left, {5, 2}, {65, 2}},
                                                        {Side::Right, {25, 2}, {165, 2}},
                                                        {Side::Top, {1, 5}, {1, 155}},
                                                        {Side::Bottom, {1, 35}, {1, 285}}};
    for (const auto& [side, inside, beside] : cases) {
        View view(QRectF(1, 2, 30, 40));
        marginTo(view, other, side, 5);
        EXPECT_EQ(view.frame().topLeft(), inside) << int(side);
        view.setFrame(1, 2, 30, 40);
        distanceTo(view, other, side, 5);
        EXPECT_EQ(view.frame().topLeft(), beside) << int(side);
    }
    View view(QRectF(0, 0, 30, 40));
    xAlignIn(view, other);
    yAlignIn(view, other);
    EXPECT_EQ(view.center(), QPointF(30, 40));
    xAlignTo(view, other);
    yAlignTo(view, other);
    EXPECT_EQ(view.center(), other.center());
}

TEST(Geometry, TurnsAnticlockwiseUntilStopped)
{
    Screen screen;
    auto view = screen.window().add<View>(QRectF(0, 0, 10, 10));
    rotate360DegreeWithTime(*view, 4);
    screen.wait(1s);
    EXPECT_NEAR(view->shownTransform().map(QPointF(1, 0)).y(), -1, 0.01);
    stopRotating(*view);
    EXPECT_TRUE(view->shownTransform().isIdentity());
}

TEST(Styles, GiveEachFormButtonItsColor)
{
    Screen screen;
    double y = 20;
    const std::pair<const char*, QColor> cases[] = {
        {"blue", {0x00, 0xaa, 0xee}}, {"green", {0x35, 0xbe, 0x7b}}, {"gray", {0xc9, 0xd1, 0xd8}}};
    for (const auto& [name, color] : cases) {
        const auto button = buttonWithColor(name);
        button->setFrame(20, y, 280, 44);
        button->setTitle("登录");
        screen.window().addSubview(button);
        EXPECT_EQ(screen.picture(1).pixelColor(30, int(y) + 22), color) << name;
        y += 60;
    }
    auto price = screen.window().add<Label>(QRectF(20, y, 200, 30));
    setStrikethroughText(*price, "¥ 128.00");
    screen.save("formbuttons");
}

TEST(Adoption, GivesPagesTheirPlacesByNameOrClass)
{
    struct Page : Controller {
        explicit Page(const std::shared_ptr<View>& view) { setView(view); }
        void viewWillAppear(bool) override { ++appeared; }
        int appeared = 0;
    };
    const auto text = std::make_shared<Page>(std::make_shared<Label>());
    const auto picture = std::make_shared<Page>(std::make_shared<ImageView>());
    const auto other = std::make_shared<Page>(std::make_shared<Button>());
    std::shared_ptr<Label> title;
    std::shared_ptr<ImageView> icon;
    const std::vector<AdoptingPart> parts{{"title", title}, {"icon", icon}};

    associateSubviewsWithPropertyNames(parts, {{"title", text}, {"unknown", picture}});
    EXPECT_EQ(title, text->view());
    EXPECT_EQ(icon, nullptr);
    associateSubviewsWithPropertyTypes(parts, {other, picture});
    EXPECT_EQ(icon, picture->view());
    EXPECT_EQ(text->appeared + picture->appeared, 2);
    EXPECT_EQ(other->appeared, 0);
}

TEST(LayoutMovement, ReachesWhatIsAddedLater)
{
    auto top = std::make_shared<View>();
    auto inner = top->add<View>();
    top->setNeedsAnimationWhenLayout(true);
    EXPECT_FALSE(inner->needsAnimationWhenLayout());
    auto later = std::make_shared<View>();
    auto leaf = later->add<View>();
    top->addSubview(later);
    EXPECT_TRUE(leaf->needsAnimationWhenLayout());
    top->setNeedsAnimationWhenLayout(false, View::wholeTree);
    EXPECT_FALSE(leaf->needsAnimationWhenLayout());
}
