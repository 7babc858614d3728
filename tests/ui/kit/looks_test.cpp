#include "support/screen.h"
#include "ui/kit/button.h"
#include "ui/kit/colors.h"
#include "ui/kit/font.h"
#include "ui/kit/forms.h"
#include "ui/kit/picturelook.h"

#include <gtest/gtest.h>

using namespace ui;

TEST(Label, CutsWhatDoesNotFitWhereItIsTold)
{
    const QString text = QStringLiteral("客厅的空调已经打开, living room");
    struct Case {
        LineBreak lineBreak;
        int lines;
        QString begin, end;
        bool cut;
    };
    const Case cases[] = {
        {LineBreak::Tail, 1, "客厅", "…", true},     {LineBreak::Head, 1, "…", "room", true},
        {LineBreak::Middle, 1, "客", "m", true},     {LineBreak::Tail, 2, "客厅", "…", true},
        {LineBreak::Tail, 0, "客厅", "room", false}, {LineBreak::Words, 1, "客厅", "room", true}};
    for (const auto& each : cases) {
        Label label(QRectF(0, 0, 90, 80), text);
        label.setFont(font(14));
        label.setLineBreak(each.lineBreak);
        label.setNumberOfLines(each.lines);
        const auto& set = label.setting();
        const QString shown = set.shownText();
        EXPECT_TRUE(shown.startsWith(each.begin) && shown.endsWith(each.end)) << qPrintable(shown);
        EXPECT_EQ(set.isCut(), each.cut) << qPrintable(shown);
        EXPECT_LE(set.size().width(), 91) << qPrintable(shown);
        EXPECT_TRUE(each.lines == 0 || set.lineCount() == each.lines) << qPrintable(shown);
    }
}

TEST(Label, CutsTheLastLineAlsoBehindLineBreaksAndEmoji)
{
    const std::pair<QString, QString> texts[] = {{"门开了\n有烟\n厨房燃气泄漏，请关闭阀门", "厨房燃气泄…"},
                                                 {QStringLiteral("😀").repeated(20), "😀…"}};
    for (const auto& [text, end] : texts) {
        Label label(QRectF(0, 0, 90, 80), text);
        label.setFont(font(14));
        label.setNumberOfLines(3);
        const auto& set = label.setting();
        EXPECT_LE(set.size().width(), 91);
        EXPECT_TRUE(set.shownText().endsWith(end)) << qPrintable(set.shownText());
    }
}

TEST(Label, CutsBetweenJoinedCharacters)
{
    const QString family = QStringLiteral("👨‍👩‍👧‍👦");
    for (const auto lineBreak : {LineBreak::Tail, LineBreak::Head, LineBreak::Middle}) {
        Label label(QRectF(0, 0, 78, 18), "客厅" + family + family + family + "的灯");
        label.setFont(font(12));
        label.setLineBreak(lineBreak);
        const auto& set = label.setting();
        EXPECT_TRUE(set.isCut());
        EXPECT_LE(set.size().width(), 79);
        EXPECT_EQ(set.shownText().remove(family).remove("客厅").remove("的灯"), "…");
    }
}

TEST(Label, ShrinksBeforeItCutsAndNoFurtherThanAllowed)
{
    Label label(QRectF(0, 0, 100, 20), QStringLiteral("一二三四五六七八"));
    label.setFont(font(16));  // 128 points wide
    label.setShrinksToFit(0.5);
    EXPECT_FALSE(label.setting().isCut());
    EXPECT_LE(label.setting().size().width(), 101);
    EXPECT_GT(label.setting().scale(), 0.7);
    label.setFrame(0, 0, 50, 20);
    EXPECT_TRUE(label.setting().isCut());
    EXPECT_EQ(label.setting().scale(), 0.5);
    EXPECT_EQ(label.sizeThatFits(QSizeF()).width(), 128) << "the wish is that of the full size";
}

TEST(Label, PartsKeepTheirLookWhenTheTextIsCutButNotWhenItChanges)
{
    Screen screen;
    const auto label = screen.window().add<Label>(QRectF(0, 0, 60, 30), QStringLiteral("███████████"));
    label->setFont(font(14));
    label->setTextColor(Qt::blue, 0, 1);
    label->setTextColor(Qt::red, 2, 20);
    const auto colorAt = [&](int x) { return screen.picture().pixelColor(x, 30); };
    EXPECT_EQ(colorAt(10), QColor(Qt::blue));
    EXPECT_EQ(colorAt(42), QColor(Qt::black));
    EXPECT_EQ(colorAt(70), QColor(Qt::red));
    label->setText(QStringLiteral("██"));
    EXPECT_EQ(colorAt(10), QColor(Qt::black));
}

TEST(Button, WhatAStateDoesNotSetLooksAsSelectedOrNormal)
{
    const Image normal = plainImage(Qt::red), selected = plainImage(Qt::green), both = plainImage(Qt::blue);
    Button button(QRectF(0, 0, 100, 40));
    button.setImage(normal);
    button.setImage(selected, State::Selected);
    button.setImage(both, State::Selected | State::Highlighted);
    button.setTitle("a");
    button.setTitle("off", State::Disabled);
    const auto shown = [&] { return button.imageView().image(); };
    EXPECT_TRUE(shown() == normal);
    button.setHighlighted(true);
    EXPECT_TRUE(shown() == normal);
    button.setSelected(true);
    EXPECT_TRUE(shown() == both);
    button.setHighlighted(false);
    EXPECT_TRUE(shown() == selected);
    button.setEnabled(false);
    EXPECT_TRUE(shown() == selected) << "what is on still looks on while it can't be tapped";
    EXPECT_EQ(button.titleLabel().text(), "a");
    button.setSelected(false);
    EXPECT_EQ(button.titleLabel().text(), "off");
}

TEST(Button, DarkensUnderAFingerUnlessItHasAPictureForThat)
{
    Screen screen;
    const auto button = screen.window().add<Button>(QRectF(0, 0, 20, 20));
    const auto shown = [&] { return screen.picture().pixelColor(20, 20); };
    button->setImage(plainImage(Qt::white));
    screen.press(QPointF(10, 10));
    EXPECT_LT(shown().lightness(), 200);
    button->setDarkens(false);
    EXPECT_EQ(shown(), QColor(Qt::white));
    button->setDarkens(true);
    button->setImage(plainImage(Qt::yellow), State::Highlighted);
    EXPECT_EQ(shown(), QColor(Qt::yellow));
    screen.release();
    EXPECT_EQ(shown(), QColor(Qt::white));
}

TEST(Button, PicturesAndTitlesStandSideBySide)
{
    Button button(QRectF(0, 0, 100, 40));
    button.setImage(plainImage(Qt::red));
    button.setTitle("一二");
    button.titleLabel().setFont(font(15));  // 30 points wide
    EXPECT_EQ(button.imageView().frame(), QRectF(25, 10, 20, 20));
    EXPECT_EQ(button.titleLabel().frame().left(), 45);
    button.setContentAlignment(Qt::AlignLeft);
    EXPECT_EQ(button.imageView().frame().left(), 0);
    EXPECT_EQ(button.titleLabel().frame().left(), 20);
}

TEST(Image, IsDrawnOnceForItsSizeAndTheMemoryForThatIsBounded)
{
    struct Counting : Drawing {
        mutable int count = 0;
        QSizeF size() const override { return QSizeF(10, 10); }
        void draw(QPainter& painter, const QRectF& rect) const override
        {
            ++count;
            painter.fillRect(rect, Qt::red);
        }
    };
    QImage canvas(1000, 1000, QImage::Format_RGB32);
    QPainter painter(&canvas);
    const auto drawing = std::make_shared<Counting>();
    for (int i = 0; i < 5; ++i)
        Image(drawing).draw(painter, QRectF(3 * i, 7.3 * i, 10, 10));
    EXPECT_EQ(drawing->count, 1);
    EXPECT_EQ(canvas.pixelColor(5, 5), QColor(Qt::red));
    for (int i = 0; i < 20; ++i)
        Image(std::make_shared<Counting>()).draw(painter, QRectF(0, 0, 900, 900));
    Image(drawing).draw(painter, QRectF(0, 0, 10, 10));
    EXPECT_EQ(drawing->count, 2);
}

// At the scale of the first window.
TEST(View, DrawsNoLineThinnerThanAPixel)
{
    View page(QRectF(0, 0, 100, 200));
    page.setBackgroundColor(Qt::white);
    for (int i = 0; i < 10; ++i) {
        const auto row = page.addView({.frame = {0, 17.3 * i, 100, 17.3}, .fill = Qt::white});
        row->addLine({0, 16.8, 100, 0.5}, Qt::black);
        row->addLine({0, i == 0 ? 0.0 : 6.3, 100, 0.5}, Qt::red);
    }
    const auto picture = page.snapshot(1.125);
    int black = 0, red = 0;
    for (int y = 0; y < picture.height(); ++y) {
        const QColor color = picture.pixelColor(50, y);
        black += color.red() < 10;
        red += color.red() > 245 && color.green() < 10;
    }
    EXPECT_EQ(black, 10);
    EXPECT_EQ(red, 10);
}

TEST(Image, OfARowKeepsTheLineAlongItsEnd)
{
    PictureLook row, line;
    row.size = {100, 20};
    row.fill = Qt::white;
    line.size = {100, 0.5};
    line.corner = {0, 19.5};
    line.fill = Qt::black;
    row.parts = {line};
    View list(QRectF(0, 0, 100, 200));
    for (int i = 0; i < 10; ++i)
        list.addPicture({.frame = {0, 20.0 * i, 100, 20}, .name = pictureOf(row)});
    const auto picture = list.snapshot(1.125);
    int lines = 0;
    for (int y = 0; y < picture.height(); ++y)
        lines += picture.pixelColor(50, y).red() < 10;
    EXPECT_EQ(lines, 10);
}

TEST(Image, StretchesFromItsMiddle)
{
    QImage pixels(9, 9, QImage::Format_RGB32);
    pixels.fill(Qt::green);
    for (const auto corner : {QPoint(0, 0), QPoint(8, 0), QPoint(0, 8), QPoint(8, 8)})
        pixels.setPixelColor(corner, Qt::red);
    QImage canvas(40, 30, QImage::Format_RGB32);
    QPainter painter(&canvas);
    Image(pixels).stretchable().draw(painter, QRectF(0, 0, 40, 30));
    EXPECT_EQ(canvas.pixelColor(0, 0), QColor(Qt::red));
    EXPECT_EQ(canvas.pixelColor(39, 29), QColor(Qt::red));
    EXPECT_EQ(canvas.pixelColor(2, 0), QColor(Qt::green));
    EXPECT_EQ(canvas.pixelColor(20, 15), QColor(Qt::green));
}

TEST(Looks, Page)
{
    Screen screen;
    auto& page = screen.window();
    page.setBackgroundColor(Qt::white);
    double y = 10;
    const auto row = [&](const QString& text, double height = 24) {
        const auto label = page.add<Label>(QRectF(10, y, 300, height), text);
        label->setFont(font(14));
        label->setBackgroundColor(rgb(0xF0F4F8));
        y += height + 6;
        return label;
    };
    row("客厅空调 Living room 26℃ gjpq");
    row("右对齐")->setAlignment(Qt::AlignRight);
    row("居中 bold")->setAlignment(Qt::AlignHCenter);
    row("很长的文字会在末尾被截断并且显示省略号, because there is no more room for it");
    row("很长的文字会先缩小, a text that is somewhat too long shrinks")->setShrinksToFit();
    const auto several =
        row("多行文字会在单词边界或者汉字之间换行。The quick brown fox jumps over the lazy dog, "
            "再来一些文字让它超过三行，最后被截断，显示省略号。",
            60);
    several->setNumberOfLines(3);
    several->setFont(boldFont(24), 0, 2);
    const auto colored = row("原价 ¥199 现价 ¥99");
    colored->setStruck(3, 4);
    colored->setTextColor(rgb(0x999999), 0, 7);
    colored->setTextColor(rgb(0xFF5500), 11, 3);
    const auto spaced = row("行距\n行距\n行距", 80);
    spaced->setNumberOfLines(0);
    spaced->setLineSpacing(8);
    spaced->setAlignment(Qt::AlignHCenter | Qt::AlignTop);
    for (int i = 0; i < 4; ++i) {
        const auto button = page.add<Button>(QRectF(10 + 76 * i, y, 70, 40));
        button->setBackgroundImage(Image::filled(rgb(0x00AAEE)));
        button->setImage(plainImage(Qt::yellow, 12));
        button->setTitle("确定");
        button->titleLabel().setFont(font(15));
        button->setCornerRadius(6);
        button->setClipsToBounds(true);
        button->setHighlighted(i & 1);
    }
    screen.save("looks");
}
