/*
 * Checks how a text field makes room at its right end for a hint and a button, and which keyboard
 * a field type brings.
 */
#include "ui/widgets/zuvotextfield.h"
#include "support/screen.h"

#include <gtest/gtest.h>

using namespace ui;

TEST(ZuvoTextField, HasRoomForAHintAndAButton)
{
    Screen screen;
    auto field = screen.window().add<ZuvoTextField>(QRectF(10, 40, 300, 40));
    field->rightLabel().setText("输入wifi密码");
    field->rightButton().setImage(Image::named("F【Ostrel引导】$密码不可见"));
    screen.window().layoutIfNeeded();
    // The hint's 80 and the button's 44 make 124, set against the right edge at 300 - 124 = 176.
    // With the hint hidden only 44 remain, starting at 256.
    EXPECT_EQ(field->zuvoRightView().frame(), QRectF(176, 0, 124, 40));
    EXPECT_EQ(field->rightLabel().frame(), QRectF(0, 0, 80, 40));
    EXPECT_EQ(field->rightButton().frame(), QRectF(80, 0, 44, 40));
    screen.save("formfield");

    screen.tap(field->rightLabel());
    EXPECT_TRUE(field->isEditing());

    field->rightLabel().setHidden(true);
    field->setNeedsLayout();
    screen.window().layoutIfNeeded();
    EXPECT_EQ(field->zuvoRightView().frame(), QRectF(256, 0, 44, 40));
    EXPECT_EQ(field->rightButton().frame(), QRectF(0, 0, 44, 40));
}

TEST(FieldType, PresetsOnlyThePlainOne)
{
    TextField field;
    // Type 1 comes first, while the keyboard is still untouched, since type 0 changes it.
    field.setFieldType(1);
    EXPECT_EQ(field.fieldType(), 1);
    EXPECT_EQ(field.keyboardKind(), KeyboardKind::Text);
    field.setFieldType(0);
    EXPECT_EQ(field.keyboardKind(), KeyboardKind::Ascii);
}
