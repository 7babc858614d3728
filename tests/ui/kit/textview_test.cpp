#include "ui/kit/textview.h"
#include "support/screen.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

TEST(TextViews, AreTypedInLineByLine)
{
    Screen screen;
    auto view = screen.window().add<TextView>(QRectF(20, 20, 200, 60));
    screen.tap(*view);
    screen.type("one");
    screen.key(Qt::Key_Return);
    screen.key(Qt::Key_Return);
    screen.type("three");
    EXPECT_EQ(view->text(), "one\n\nthree");
    EXPECT_GT(view->contentOffset().y(), 0);  // follows the cursor

    screen.key(Qt::Key_Up);
    screen.type("two");
    screen.key(Qt::Key_Up);
    screen.key(Qt::Key_Home);
    screen.type("<");
    screen.key(Qt::Key_End);
    screen.type(">");
    screen.key(Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_EQ(view->text(), "<one>\ntwo\nthree");
    EXPECT_EQ(view->editing()->selectedText().left(4), "\ntwo");
    EXPECT_EQ(view->contentOffset().y(), 0);
    screen.key(Qt::Key_Left);
    screen.compose("pin");
    screen.save("textview-typing");
    screen.key(Qt::Key_Return);
    EXPECT_EQ(view->text(), "<one>\ntwpin\no\nthree");
    screen.commit("\r\n");
    EXPECT_EQ(view->text(), "<one>\ntwpin\n\no\nthree");
}

TEST(TextViews, ScrollATextThatIsHigherThanTheView)
{
    Screen screen;
    const QString text =
        QStringLiteral("每台主机拥有独立的访问密码，请妥善管理您的主机访问密码。\n").repeated(6);
    auto view = screen.window().add<TextView>(QRectF(20, 20, 280, 100), text);
    view->setEditable(false);
    view->setTextAlignment(Qt::AlignHCenter);
    view->setLineSpacing(8);
    screen.save("textview");
    screen.drag(QPointF(100, 100), QPointF(100, 40));
    EXPECT_GT(view->contentOffset().y(), 40);
    EXPECT_FALSE(view->isFirstResponder());
    screen.tap(*view);
    EXPECT_FALSE(view->isFirstResponder());

    view->setFrame(QRectF(QPointF(20, 20), view->sizeThatFits(QSizeF(280, 1000))));
    EXPECT_NEAR(view->contentSize().height(), view->height(), 0.01);
    EXPECT_EQ(view->contentOffset().y(), 0);
}
