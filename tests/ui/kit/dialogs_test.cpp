#include "support/screen.h"
#include "ui/kit/actionsheet.h"
#include "ui/kit/alert.h"
#include "ui/kit/button.h"
#include "ui/kit/textfield.h"
#include "ui/kit/toast.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

template <class T>
T* find(View& in, const std::function<bool(T&)>& fits)
{
    for (const auto& child : in.subviews()) {
        if (auto* view = dynamic_cast<T*>(child.get()); view && fits(*view))
            return view;
        if (auto* inside = find<T>(*child, fits))
            return inside;
    }
    return nullptr;
}

}  // namespace

class Dialogs : public testing::Test {
protected:
    Button* button(const QString& title)
    {
        return find<Button>(screen.window(), [&](Button& view) { return view.title() == title; });
    }
    Label* text(const QString& text)
    {
        return find<Label>(screen.window(), [&](Label& view) { return view.text() == text; });
    }
    void tap(const QString& title)
    {
        auto* found = button(title);
        ASSERT_TRUE(found) << title.toStdString();
        screen.tap(*found);
    }

    Screen screen;
};

// The second half of a double tap lands where the question's answers stand by then.
TEST_F(Dialogs, AreNotAnsweredByTheTouchesThatOpenThem)
{
    int answers = 0;
    const auto ask = [&] {
        showAlert({.buttons = {"取消", "删除"}}, [&](int, const QString&) { ++answers; });
    };
    auto below = screen.window().add<Button>(QRectF(0, 0, 320, 568));
    below->on(Event::UpInside, below.get(), ask);
    const auto answer = [&] { return button("删除")->toWindow().map(QPointF(20, 20)); };
    screen.tap(QPointF(10, 10));
    for (const auto pause : {0ms, 100ms, 100ms}) {  // and each tap takes 50 ms
        screen.wait(pause);
        screen.tap(answer());
        EXPECT_EQ(answers, 0);
    }
    screen.tap(answer());
    EXPECT_EQ(answers, 1) << "400 ms later it is an answer";
    screen.wait(1s);

    screen.press(QPointF(10, 10));
    screen.wait(1s);
    ask();
    screen.wait(1s);
    screen.release();  // lost: a dialog takes the touches away from the page
    screen.wait(100ms);
    screen.tap(answer());
    EXPECT_EQ(answers, 1) << "the finger was on the canvas while it came up";
    screen.wait(1s);
    screen.tap(answer());
    EXPECT_EQ(answers, 2);

    screen.wait(1s);
    ask();  // no touch has opened this one, but one may have been on its way to the page
    screen.wait(250ms);
    screen.tap(answer());
    EXPECT_EQ(answers, 2);
    screen.wait(100ms);
    const auto place = answer();
    screen.tap(place);
    EXPECT_EQ(answers, 3);

    screen.wait(1s);
    for (const auto pause : {400ms, 100ms, 0ms}) {  // a slow double tap, and another one
        EXPECT_EQ(answers, 3);
        screen.tap(place);
        screen.wait(pause);
    }
    EXPECT_EQ(answers, 4);
}

TEST_F(Dialogs, AlertTellsTheButtonAndTheTextOnce)
{
    std::vector<std::pair<int, QString>> answers;
    const auto note = [&](int index, const QString& text) { answers.emplace_back(index, text); };
    auto below = screen.window().add<Button>(QRectF(0, 0, 320, 568));
    int tapsBelow = 0;
    below->on(Event::UpInside, below.get(), [&] { ++tapsBelow; });

    showAlert({.title = "设置电价",
               .message = "请输入每度电的价格（元）",
               .buttons = {"取消", "确定"},
               .field = AlertField{.keyboard = KeyboardKind::Decimal, .text = "0.5"}},
              note);
    screen.wait(1s);
    screen.save("alert");
    screen.tap(QPointF(10, 10));  // beside it
    EXPECT_TRUE(answers.empty());
    auto* field = find<TextField>(screen.window(), [](TextField&) { return true; });
    ASSERT_TRUE(field);
    EXPECT_TRUE(field->isFirstResponder());
    field->setText("0.62");
    const QPointF sure = button("确定")->toWindow().map(QPointF(20, 20));
    screen.tap(sure);
    screen.tap(sure);  // while it fades
    screen.wait(1s);
    EXPECT_EQ(answers, (std::vector<std::pair<int, QString>>{{1, "0.62"}}));
    EXPECT_EQ(tapsBelow, 0);
    screen.tap(sure);
    EXPECT_EQ(tapsBelow, 1) << "nothing of it is left";

    showAlert({.title = "提示", .buttons = {"取消", "确定"}}, note);
    tap("取消");
    EXPECT_EQ(answers.back(), std::make_pair(0, QString()));
}

TEST_F(Dialogs, AlertHoldsLongMessagesAndManyButtons)
{
    showAlert({.title = "提示",
               .message = QString("固件升级期间请不要断开电源。").repeated(40),
               .buttons = {"取消", "现在升级", "今晚升级"}});
    screen.wait(1s);
    screen.save("alert-long");
    const auto* last = button("取消");
    ASSERT_TRUE(last);
    EXPECT_TRUE(screen.window().bounds().contains(last->convertTo(screen.window(), last->bounds())));
    EXPECT_GT(last->frame().y(), button("今晚升级")->frame().y());
}

TEST_F(Dialogs, ActionSheetIsCancelledBesideIt)
{
    std::vector<int> answers;
    const ActionSheet sheet{
        .title = "选择图片", .buttons = {"取消", "拍照", "从相册选择", "删除"}, .destructive = 3};
    const auto show = [&] { showActionSheet(sheet, [&](int index) { answers.push_back(index); }); };
    show();
    screen.wait(1s);
    screen.save("actionsheet");
    tap("从相册选择");
    screen.wait(1s);
    show();
    screen.wait(1s);
    screen.tap(QPointF(160, 100));
    screen.wait(1s);
    show();
    screen.wait(1s);
    tap("取消");
    EXPECT_EQ(answers, (std::vector{2, 0, 0}));
}

TEST_F(Dialogs, OneToastReplacesTheOtherAndOutlivesItsPage)
{
    auto page = screen.window().add<View>(QRectF(0, 100, 320, 400));
    makeToast(*page, "第一条");
    makeToast(*page, "操作成功\n设备稍后更新");
    EXPECT_FALSE(text("第一条"));
    auto* toast = text("操作成功\n设备稍后更新");
    ASSERT_TRUE(toast);
    EXPECT_EQ(toast->superview()->frame().bottom(), 440);
    page->removeFromSuperview();
    screen.wait(2500ms);
    screen.save("toast");
    EXPECT_TRUE(text("操作成功\n设备稍后更新"));
    screen.wait(500ms);
    EXPECT_FALSE(text("操作成功\n设备稍后更新"));

    makeToast(*page, "没有窗口");
    makeToast("");
    EXPECT_TRUE(screen.window().subviews().empty());
    screen.window().setSideways(true);
    makeToast("截图成功");
    const QRectF turned = screen.window().subviews().back()->frame();
    EXPECT_EQ(turned.center(), QPointF(40, 284));
    EXPECT_GT(turned.height(), turned.width());
    screen.wait(300ms);
    screen.save("toast-left");
    makeToast(QString("大门门磁打开\n").repeated(8).trimmed());
    EXPECT_EQ(screen.window().subviews().back()->frame().left(), 10);
    hideToast();
    EXPECT_TRUE(screen.window().subviews().empty());
}
