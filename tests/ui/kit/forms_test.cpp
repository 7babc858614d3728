#include "ui/kit/forms.h"
#include "support/screen.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/toast.h"

#include <gtest/gtest.h>

using namespace ui;

TEST(Forms, MakeControlsThatCanBeReadAndWorked)
{
    Screen screen;
    auto& page = screen.window();
    page.setBackgroundColor(look::ground);
    page.addLabel(
        {.frame = {20, 30, 280, 30}, .text = "标题", .size = 18, .bold = true, .align = Qt::AlignCenter});
    page.addLine({20, 64, 280, 0.5});
    const auto picture = page.addPicture({.frame = {20, 70, 0, 0}, .name = "icon_noData"});
    const auto mark = page.addButton({.frame = {120, 90, 40, 40}, .picture = "选中3", .selected = "选中3_h"});
    const auto field = page.addField({.frame = {20, 160, 280, 44},
                                      .placeholder = "名称",
                                      .padding = 12,
                                      .fill = look::white,
                                      .radius = 5});
    const auto save =
        page.addButton({.frame = {20, 220, 280, 44}, .title = "保存", .fill = look::blue, .radius = 22});
    page.addButton({.frame = {20, 280, 280, 44},
                    .title = "取消",
                    .fill = look::white,
                    .radius = 5,
                    .border = look::pale});
    EXPECT_EQ(picture->frame(), QRectF(20, 70, 80, 80));

    mark->onTap(&page, [&] { mark->setSelected(true); });
    screen.tap(*mark);
    EXPECT_EQ(mark->imageView().image(), Image::named("选中3_h"));
    screen.tapText("名称");
    screen.type("hall");
    screen.key(Qt::Key_Return);
    EXPECT_EQ(field->text(), "hall");
    EXPECT_FALSE(field->isEditing());

    const auto plate = [&] { return screen.picture(1).pixelColor(60, 242); };
    EXPECT_EQ(plate(), look::blue);
    screen.save("forms");
    screen.press({60, 242});
    EXPECT_LT(plate().value(), look::blue.value());
    screen.release();
    save->setEnabled(false);
    EXPECT_EQ(plate(), look::pale);
}

TEST(Control, TellsOfAFingerThatIsDraggedAway)
{
    Screen screen;
    const auto button = screen.window().addButton({.frame = {0, 0, 40, 40}});
    int outside = 0;
    button->on(Event::DragOutside, button.get(), [&] { ++outside; });
    screen.press({20, 20});
    screen.moveTo({30, 30});
    EXPECT_EQ(outside, 0);
    screen.moveTo({200, 200});
    EXPECT_EQ(outside, 1);
    screen.release();
}

TEST(Label, CastsAShadow)
{
    Screen screen;
    const auto label =
        screen.window().addLabel({.frame = {0, 0, 40, 40}, .text = "■", .size = 30, .color = look::white});
    const QImage blank = screen.picture(1);
    label->setShadow(Qt::black, {2, 2});
    EXPECT_NE(screen.picture(1), blank);
}

TEST(Toast, ShowsTheBeginningOfALongText)
{
    Screen screen;
    makeToast(QString(200000, u'长'));
    const auto& box = *screen.window().subviews().back();
    EXPECT_TRUE(screen.window().bounds().contains(box.frame()));
    EXPECT_LE(dynamic_cast<const Label&>(*box.subviews().front()).text().size(), 1000);
}

TEST(Guard, KeepsItsPageUntilTheAnswerButWhatIsStoredEndsWithIt)
{
    auto page = std::make_shared<Controller>();
    const std::weak_ptr<Controller> weak = page;
    std::vector<int> heard;
    const auto hear = [&](int number) { heard.push_back(number); };
    std::function<void(int)> answer = page->guard(hear), stored = page->whileAlive(hear);
    page.reset();
    stored(1);
    std::exchange(answer, nullptr)(2);
    EXPECT_TRUE(weak.expired());
    stored(3);
    auto unshared = std::make_unique<platform::Owner>();
    answer = platform::guard(unshared.get(), hear);
    unshared.reset();
    answer(4);
    EXPECT_EQ(heard, (std::vector{1, 2}));
}

TEST(Guard, DropsTheAnswersToAllButTheNewestRequest)
{
    const auto view = std::make_shared<View>();
    platform::Newest loading;
    std::vector<int> heard;
    const auto hear = [&](int number) { heard.push_back(number); };
    const auto old = view->guard(loading.next(), hear);
    const auto newest = view->guard(loading.next(), hear);
    const auto further = view->guard(loading.current(), hear);
    newest(1);
    old(2);
    further(3);
    loading.drop();
    further(4);
    EXPECT_EQ(heard, (std::vector{1, 3}));
}

TEST(Controller, MovesPagesOnlyWhileItIsOnTop)
{
    const auto root = std::make_shared<Controller>(), page = std::make_shared<Controller>(),
               cover = std::make_shared<Controller>();
    Screen screen;
    const auto stack = std::make_shared<NavigationController>(root);
    screen.window().setRootController(stack);
    root->pushPage(page);
    root->pushPage(cover);
    EXPECT_EQ(stack->topViewController(), page.get());
    page->pushPage(cover);
    page->popPage();
    EXPECT_EQ(stack->topViewController(), cover.get());
    cover->popPage();
    cover->popPage();
    EXPECT_EQ(stack->topViewController(), page.get());
}
