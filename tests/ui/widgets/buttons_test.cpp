#include "ui/widgets/buttons.h"
#include "support/screen.h"
#include "ui/widgets/menubutton.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct Listener : platform::Owner, KRSegmentDelegate, KRGroupButtonDelegate, STMenuButtonDelegate {
    void didSelectAtIndex(KRSegment&, int index) override { heard << QString::number(index); }
    void didSelectButton(GuideTitleBar&, Button& button) override { heard << button.title(); }

    int numberOfItems() override { return 3; }
    double heightForItemAtIndex(int) override { return 35; }
    QString titleForItemAtIndex(int index) override { return QStringList{"高清", "标清", "流畅"}[index]; }
    void didSelectSubItemIndex(STMenuButton&, int index) override { heard << QString::number(index); }
    void menuDidOpen() override { heard << "open"; }
    void menuDidClose() override { heard << "close"; }

    QStringList heard;
};

}  // namespace

TEST(KRSegment, TellsTheFirstChoiceEvenOfTheFirstTab)
{
    Screen screen;
    Listener listener;
    auto segment = screen.window().add<KRSegment>(QRectF(20, 100, 180, 28));
    segment->setImages({Image::filled(Qt::gray), Image::filled(Qt::gray)});
    segment->setHImages({Image::filled(Qt::blue), Image::filled(Qt::blue)});
    segment->setDelegate(&listener);
    screen.window().layoutIfNeeded();
    EXPECT_EQ(segment->selectIndex(), -1);
    EXPECT_EQ(screen.picture(1).pixelColor(40, 110), QColor(Qt::blue)) << "the first looks selected";
    segment->setSelectIndex(0);
    screen.tap(QPointF(160, 110));
    screen.tap(QPointF(160, 110));
    EXPECT_EQ(listener.heard.join(' '), "0 1");
    EXPECT_EQ(screen.picture(1).pixelColor(40, 110), QColor(Qt::gray));
}

TEST(GuideTitleBar, SelectsOneButton)
{
    Screen screen;
    Listener listener;
    auto bar = screen.window().add<GuideTitleBar>(QRectF(0, 100, 320, 47));
    std::vector<std::shared_ptr<Button>> buttons;
    for (const char* name : {"灯", "插座", "空调"}) {
        buttons.push_back(std::make_shared<Button>());
        buttons.back()->setTitle(name);
    }
    bar->setButtonArray(buttons);
    bar->setDelegate(&listener);
    screen.tap(*buttons[0]);
    screen.tap(*buttons[2]);
    EXPECT_EQ(listener.heard.join(' '), "灯 空调");
    EXPECT_TRUE(!buttons[0]->isSelected() && !buttons[1]->isSelected() && buttons[2]->isSelected());
    EXPECT_EQ(buttons[2]->frame().height(), 47);
}

// As on the camera's sideways page: the button stands turned at the left edge of a bar.
TEST(STMenuButton, OpensAMenuThatTurnsWithIt)
{
    Screen screen;
    Listener listener;
    auto bar = screen.window().add<View>(QRectF(0, 200, 60, 200));
    bar->setTouchMargins(QMarginsF(0, 0, 120, 0));
    auto button = std::make_shared<STMenuButton>(QRectF(7, 50, 46, 46));
    button->setDelegate(&listener);
    button->setTransform(QTransform().rotate(90));
    button->addToSuperView(*bar);
    button->setSelectedIndex(1);
    EXPECT_EQ(button->title(), "标清");
    EXPECT_TRUE(listener.heard.isEmpty());
    screen.tap(*button);
    EXPECT_TRUE(button->isOpen());
    screen.wait(1s);
    // Upwards is to the right now; the lowest item stands nearest.
    screen.tap(QPointF(7 + 46 + 4 + 17, 273));
    EXPECT_FALSE(button->isOpen());
    EXPECT_EQ(button->title(), "流畅");
    EXPECT_EQ(listener.heard.join(' '), "open close 2");
    screen.wait(1s);
    EXPECT_EQ(button->subviews().size(), 2u) << "the menu is gone";
}
