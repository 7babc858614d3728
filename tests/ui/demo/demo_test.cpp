#include "ui/demo/demo.h"
#include "support/screen.h"
#include "ui/kit/button.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/tableview.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

template <class Kind>
std::shared_ptr<Kind> find(ui::View& in)
{
    for (const auto& child : in.subviews()) {
        if (auto found = std::dynamic_pointer_cast<Kind>(child))
            return found;
        if (auto found = find<Kind>(*child))
            return found;
    }
    return nullptr;
}

ui::Button* buttonCalled(const QString& title, ui::View& in)
{
    if (auto* button = dynamic_cast<ui::Button*>(&in); button && button->title() == title)
        return button;
    for (const auto& child : in.subviews()) {
        if (auto* found = buttonCalled(title, *child))
            return found;
    }
    return nullptr;
}

void collectButtons(ui::View& in, QStringList& titles)
{
    if (auto* button = dynamic_cast<ui::Button*>(&in); button && !button->title().isEmpty())
        titles += button->title();
    for (const auto& child : in.subviews())
        collectButtons(*child, titles);
}

}  // namespace

// Walks through the list as a person does, by touching each row, and leaves a picture of every page.
TEST(Demonstration, OpensAPageForEveryControl)
{
    Screen screen;
    auto stack = std::make_shared<ui::NavigationController>(demo::makeList());
    screen.window().setRootController(stack);
    screen.save("demo");
    auto* list = stack->topViewController();
    auto table = find<ui::TableView>(*list->view());
    ASSERT_TRUE(table);
    QStringList opened;
    for (int section = 0; section < table->numberOfSections(); ++section) {
        for (int row = 0; row < table->numberOfRows(section); ++row) {
            table->scrollToRow({section, row}, ui::TableView::Position::Middle, false);
            const auto cell = table->cellForRow({section, row});
            ASSERT_TRUE(cell);
            screen.tap(*cell);
            auto* page = stack->topViewController();
            ASSERT_NE(page, list);
            screen.wait(1s);
            opened += page->title();
            screen.save("demo " + page->title());
            const std::weak_ptr<ui::Controller> life = page->weak_from_this();
            screen.tap(QPointF(20, 42));
            screen.wait(1s);
            EXPECT_EQ(stack->topViewController(), list);
            EXPECT_TRUE(life.expired()) << page->title().toStdString() << " is not freed";
        }
    }
    EXPECT_EQ(opened, demo::names());
}

// What doesn't fit on the screen of a phone is to be looked at too.
TEST(Demonstration, LeavesPicturesOfLongPages)
{
    for (const QString& name : demo::names()) {
        const double height = [&] {
            Screen phone;
            return 64 + find<ui::ScrollView>(*demo::makePage(name)->view())->contentSize().height();
        }();
        Screen screen(QSizeF(320, std::max(568.0, height)));
        screen.window().setRootController(std::make_shared<ui::NavigationController>(demo::makePage(name)));
        screen.wait(1s);
        screen.save("whole " + name);
    }
}

TEST(Demonstration, ShowsWhatAButtonOpens)
{
    const struct {
        const char *page, *button;
        const char* closes = nullptr;  // what takes it away again
    } cases[] = {
        {"提示", "两个选择", "删除"},
        {"提示", "要输入的", "确定"},
        {"提示", "选择照片", "拍照"},
        {"提示", "下方"},
        {"网格", "编辑"},
        {"页面", "打开标签页"},
        {"询问", "删除设备", "取消"},
        {"询问", "无线网络密码", "确定"},
        {"等待", "正在升级"},
        {"选择", "多选", "确定"},
    };
    for (const auto& [name, button, closes] : cases) {
        Screen screen;
        auto page = demo::makePage(name);
        screen.window().setRootController(std::make_shared<ui::NavigationController>(page));
        auto* opener = buttonCalled(button, *page->view());
        ASSERT_TRUE(opener) << button;
        screen.tap(*opener);
        screen.wait(500ms);
        screen.save(QString("demo %1 %2").arg(name, button));
        if (!closes)
            continue;
        auto* answer = buttonCalled(closes, screen.window());
        ASSERT_TRUE(answer) << closes;
        screen.tap(*answer);
        screen.wait(1s);
        EXPECT_FALSE(buttonCalled(closes, screen.window()));
    }
}

// One picture of each popup, as it stands on its page.
TEST(Demonstration, OpensEveryPopup)
{
    for (const char* name : {"询问", "等待", "选择"}) {
        const auto titles = [&] {
            Screen screen;
            QStringList all;
            collectButtons(*demo::makePage(name)->view(), all);
            return all;
        }();
        EXPECT_GE(titles.size(), 5) << name;
        for (const QString& title : titles) {
            Screen screen;
            auto page = demo::makePage(name);
            screen.window().setRootController(std::make_shared<ui::NavigationController>(page));
            auto* button = buttonCalled(title, *page->view());
            const auto column = find<ui::ScrollView>(*page->view());
            column->scrollToRect(button->frame(), false);
            const auto popups = screen.window().subviews().size();
            screen.tap(*button);
            EXPECT_GT(screen.window().subviews().size(), popups) << title.toStdString();
            screen.wait(600ms);
            screen.save(QString("popup %1 %2").arg(name, title));
        }
    }
}
