#include "ui/widgets/menutable.h"
#include "support/screen.h"
#include "ui/kit/switch.h"

#include <gtest/gtest.h>

using namespace ui;

namespace {

struct Settings : platform::Owner {
    Menu menu()
    {
        return {
            {{.title = "名称", .detail = name, .action = [this] { name = "书房"; }},
             {.title = "消息通知", .on = notices, .toggled = [this](bool on) { wanted = on; }},
             {.title = "铃声", .subtitle = "收到通知时播放", .checked = true, .shown = notices}},
            {{.title = "从不显示", .shown = false}},
            {"固件",
             {{.title = "升级", .picture = "wifi", .badge = 12, .action = [] {}},
              {.title = "格式化", .action = [this] { ++harm; }, .enabled = false}},
             "升级时请勿断电"},
            {{.title = "删除设备", .kind = MenuRow::Kind::Danger, .action = [this] { ++harm; }}},
        };
    }

    QString name = "客厅";
    bool notices = false;
    std::optional<bool> wanted;
    int harm = 0;
};

}  // namespace

TEST(MenuTable, ShowsWhatItsOwnerSaysAndCallsItWhileItLives)
{
    Screen screen;
    auto page = std::make_unique<Settings>();
    const auto table = MenuTable::below(screen.window(), page.get(), &Settings::menu);
    screen.tapText("名称");
    EXPECT_TRUE(screen.find("书房"));
    EXPECT_EQ(table->numberOfSections(), 3);

    const auto toggle = [&]() -> Switch& {
        return dynamic_cast<Switch&>(*table->cellForRow({0, 1})->accessoryView());
    };
    screen.tap(toggle());
    EXPECT_EQ(page->wanted, true);
    EXPECT_FALSE(toggle().isOn()) << "the page hasn't agreed yet";
    EXPECT_FALSE(screen.find("铃声"));
    page->notices = true;
    table->refresh();
    EXPECT_TRUE(screen.find("铃声"));
    EXPECT_TRUE(toggle().isOn());
    page->wanted.reset();
    screen.wait(200ms);
    screen.tap(toggle().toWindow().map(toggle().bounds().center()));
    EXPECT_FALSE(page->wanted) << "a second tap that was under way when the page agreed";
    EXPECT_TRUE(toggle().isOn());

    screen.tapText("格式化");
    EXPECT_EQ(page->harm, 0);
    screen.wait(1s);
    screen.save("menu table");
    screen.tapText("删除设备");
    EXPECT_EQ(page->harm, 1);
    page.reset();
    screen.tapText("删除设备");
    EXPECT_TRUE(screen.find("书房"));
}
