#include "platform/settings.h"
#include "support/screen.h"
#include "ui/kit/scrollview.h"
#include "ui/kit/textfield.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct TheKeyboard : testing::Test {
    ~TheKeyboard() override { setKeyboardHeight(-1); }
    Screen screen;
};

}  // namespace

TEST_F(TheKeyboard, TellsWhenItComesChangesAndGoes)
{
    QStringList log;
    std::vector<platform::Registration> ears;
    for (const auto& name : {keyboardWillShow, keyboardWillHide, keyboardWillChange}) {
        ears.push_back(platform::observe(name, [&](const platform::Notice& notice) {
            log << notice.name.mid(12) + QString::number(std::any_cast<KeyboardChange>(notice.object).height);
        }));
    }
    auto first = screen.window().add<TextField>(QRectF(20, 20, 200, 40));
    auto second = screen.window().add<TextField>(QRectF(20, 80, 200, 40));
    screen.tap(*first);
    screen.window().endEditing();
    platform::changeSetting("phone.keyboardHeight", 216);
    screen.tap(*first);
    screen.tap(*second);
    setKeyboardHeight(300);
    screen.window().endEditing();
    platform::changeSetting("phone.keyboardHeight", {});
    EXPECT_EQ(log.join(' '), "Show0 Hide0 Show216 Change216 Change300 Hide0");
    EXPECT_EQ(keyboardHeight(), 0);
}

TEST_F(TheKeyboard, LiftsPopupsClearOfItself)
{
    setKeyboardHeight(200);  // its upper edge lies at 368
    auto panel = screen.window().add<View>(QRectF(0, 428, 320, 140));
    auto field = panel->add<TextField>(QRectF(20, 20, 200, 40));
    auto high = screen.window().add<View>(QRectF(0, 100, 320, 100));
    KeyboardLift lift(panel, 10);
    KeyboardLift idle(high);
    screen.tap(*field);
    EXPECT_EQ(panel->frame(), QRectF(0, 218, 320, 140));
    EXPECT_EQ(high->frame(), QRectF(0, 100, 320, 100));
    setKeyboardHeight(250);
    EXPECT_EQ(panel->frame().bottom(), 308);
    panel->setFrame(QRectF(0, 408, 320, 160));  // laid out anew meanwhile
    lift.update();
    EXPECT_EQ(panel->frame().bottom(), 308);
    field->resignFirstResponder();
    EXPECT_EQ(panel->frame(), QRectF(0, 408, 320, 160));
}

TEST_F(TheKeyboard, LeavesScrollViewsRoomForTheEditedField)
{
    setKeyboardHeight(200);
    auto form = screen.window().add<ScrollView>(QRectF(0, 64, 320, 454));  // 50 above the lower edge
    form->setContentSize(QSizeF(320, 454));
    form->setContentInset(QMarginsF(0, 0, 0, 5));
    auto field = form->add<TextField>(QRectF(20, 400, 200, 40));
    KeyboardInset inset(form);
    screen.tap(*field);
    screen.wait(1s);
    EXPECT_EQ(form->contentInset().bottom(), 155);
    EXPECT_LE(field->toWindow().mapRect(field->bounds()).bottom(), 368);
    field->resignFirstResponder();
    screen.wait(1s);
    EXPECT_EQ(form->contentInset().bottom(), 5);
    EXPECT_LE(form->contentOffset().y(), 5);
}
