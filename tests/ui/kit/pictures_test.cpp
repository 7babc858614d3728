/*
 * Checks how pictures are found by name in catalogues, drawn in their styles and colours, and
 * reported when something is wrong. Most tests write a small catalogue and some files into a
 * temporary folder, load them, and then compare sizes and middle colours, or the fault that
 * loading returns, which is empty if all is well. The resources folder and the loaded catalogue
 * are shared by the whole program, so the fixture sets them back. The last test loads the usual
 * catalogues and lays their pictures out on pages to look at.
 */
#include "ui/kit/pictures.h"
#include "platform/files.h"
#include "support/screen.h"
#include "ui/kit/forms.h"

#include <QTemporaryDir>

#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>

using ui::pictureNamed;

namespace {

// A resources folder with a small catalogue; the usual one is back after the test.
class Pictures : public testing::Test {
protected:
    // The folder has to be set back before loading, which reads from whichever folder is set at
    // that time.
    ~Pictures() override
    {
        platform::setResourcesFolder({});
        ui::loadPictures();
    }

    QString load(const QByteArray& pictures)
    {
        const QByteArray text = R"({
"twins": ["_h"],
"styles": {"default": {"size": 10, "color": "blue"}, "box": {"size": 20, "fill": "blue", "pressed": {"fill": "red"}}},
"tables": {"kinds": {"1": {"fill": "red"}, "2": "home"}, "any": {"on": {"size": 30}, "*": {}}},
"pictures": {
)" + pictures + "\n}}";
        QDir(folder_.path()).mkpath("pictures");
        platform::writeFile(folder_.filePath("pictures/pictures.json"), text);
        platform::setResourcesFolder(folder_.path());
        return ui::loadPictures();
    }
    void write(const QString& name, const QByteArray& text)
    {
        const QString path = folder_.filePath("pictures/" + name);
        QDir().mkpath(QFileInfo(path).path());
        platform::writeFile(path, text);
    }
    static QColor middle(const ui::Image& image)
    {
        const auto pixels = image.pixels(1);
        return pixels.pixelColor(pixels.rect().center());
    }

    QTemporaryDir folder_;
};

}  // namespace

TEST_F(Pictures, AreFoundByNameFamilyAndTwin)
{
    ASSERT_EQ(load(R"("S【设备】$a.b": "box",
"kind_*_*": {"style": "box", "cases": ["kinds", "any"]},
"kind_1_special": {"size": 7, "fill": "blue"})"),
              "");
    const QColor main = ui::look::blue, red = ui::look::red;
    struct Case {
        const char* name;
        double size;  // 0 for no picture
        QColor color;
    };
    // For kind_1_on the style box gives size 20 and blue, "1" in kinds turns it red, and "on" in
    // any makes it 30. kind_1_off falls to "*", which changes nothing, so it stays 20 and red.
    // kind_1_special has its own entry, which goes before the family. kind_3_on has no case in
    // kinds, and kind_1 lacks the second part. The ending _h asks for the twin, drawn with the
    // pressed fill.
    const Case cases[] = {{"S【设备】$a.b", 20, main},
                          {"S【设备】$a.b.png", 20, main},
                          {"S【设备】$a.b_h.png", 20, red},
                          {"kind_1_on", 30, red},
                          {"kind_1_off", 20, red},
                          {"kind_1_special", 7, main},
                          {"kind_3_on", 0, {}},
                          {"kind_1", 0, {}},
                          {"", 0, {}},
                          {"_h", 0, {}},
                          {"kind_*_*", 0, {}}};
    for (const auto& each : cases) {
        EXPECT_EQ(ui::hasPicture(each.name), each.size > 0) << each.name;
        if (each.size > 0) {
            const auto image = pictureNamed(each.name);
            EXPECT_EQ(image.size(), QSizeF(each.size, each.size)) << each.name;
            EXPECT_EQ(middle(image), each.color) << each.name;
        }
    }
    EXPECT_TRUE(pictureNamed("kind_1_on") == pictureNamed("kind_1_on.png"));
}

TEST_F(Pictures, ARealFileWins)
{
    // An empty file stands in the folder while the catalogue is loaded. The real pixels are saved
    // only afterwards and must still be shown, so they can't have been taken in by loading.
    write("a.png", {});
    ASSERT_EQ(load(R"("a": "box", "b": "box")"), "");
    QImage file(12, 12, QImage::Format_RGB32);
    file.fill(Qt::green);
    ASSERT_TRUE(file.save(folder_.filePath("pictures/a.png")));
    EXPECT_EQ(middle(pictureNamed("a")), QColor(Qt::green));
    EXPECT_EQ(pictureNamed("a.png").size(), QSizeF(12, 12));
    EXPECT_EQ(pictureNamed("b").size(), QSizeF(20, 20));
}

TEST_F(Pictures, ABrokenCatalogueIsNamedWithFileAndLine)
{
    struct Case {
        const char* pictures;
        const char* fault;
    };
    // Entries on the first line are reported at 6, those after the line break at 7. Only the
    // beginning of a fault is compared, so its wording may go on behind that.
    const Case cases[] = {{"\"a\": \"box\",\n\"b\" \"box\"", ":7: "},
                          {"\"a\": \"box\",\n\"b\": \"box no-such-glyph\"", ":7: b: "},
                          {"\"a\": {\"fill\": \"blu\"}", ":6: a: no such colour: blu"},
                          {"\"a\": {\"style\": \"bx\"}", ":6: a: no such style: bx"},
                          {"\"a\": {\"colour\": \"main\"}", ":6: a: no such attribute: colour"},
                          {"\"a_*\": {\"cases\": [\"kind\"]}", ":6: a_*: no such table: kind"},
                          {"\"a\": {\"svg\": \"door\"}", ":6: a: door.svg: no such illustration"},
                          {"\"a\": \"box\",\n\"a\": \"home\"", ":7: a: is entered in "}};
    for (const auto& each : cases) {
        const auto fault = load(each.pictures);
        EXPECT_TRUE(fault.startsWith(folder_.filePath("pictures/pictures.json") + each.fault))
            << qPrintable(fault);
    }
}

TEST_F(Pictures, OneThatIsUndrawnOrEnteredTwiceFailsTheTestThatShowsIt)
{
    // Both catalogues have a style called own: each must use its own, which gives a the size 5 and
    // c the size 6. They also both enter b, which is a fault even though the entries are alike.
    write("one/pictures.json",
          R"({"styles": {"own": {"size": 5}}, "pictures": {"a": "own home", "b": "box"}})");
    write("two/pictures.json",
          R"({"styles": {"own": {"size": 6}}, "pictures": {"c": "own home", "b": "box"}})");
    EXPECT_TRUE(load(R"("d": "box")").contains("two/pictures.json:1: b: is entered in "));
    // The fault about b doesn't keep the other entries from being used.
    EXPECT_EQ(pictureNamed("a").size().width(), 5);
    EXPECT_EQ(pictureNamed("c").size().width(), 6);
    // Asking whether a picture exists is no mistake and stays quiet; asking for the picture itself
    // fails the test.
    EXPECT_FALSE(ui::Image::exists("e"));
    EXPECT_NONFATAL_FAILURE(ui::Image::named("e.png"), "nobody has drawn the picture \"e\"");
    EXPECT_NONFATAL_FAILURE(ui::Image::named("b"), "is entered in");
}

TEST_F(Pictures, IllustrationsTakeThePalettesColoursAndAreSharpAtAnyScale)
{
    write("room/door.svg", R"svg(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 2">
<rect width="1" height="2" fill="var(--wood)"/><rect x="1" width="3" height="2" fill="currentColor"/></svg>)svg");
    ASSERT_EQ(load(R"("alarm": {"svg": "door", "color": "red"})"), "");
    // At scale 100 the view box of 4 by 2 becomes 400 by 200, and the border between the two
    // rectangles at x = 1 falls between the pixels 99 and 100. Drawing small and enlarging would
    // blur it.
    const QImage large = pictureNamed("door.png").pixels(100);
    ASSERT_EQ(large.size(), QSize(400, 200));
    EXPECT_EQ(large.pixelColor(99, 100), ui::look::wood);
    EXPECT_EQ(large.pixelColor(100, 100), ui::look::blue);
    EXPECT_EQ(pictureNamed("alarm").size(), QSizeF(4, 2));
    // The middle pixel of the 4 by 2 picture is at x = 1, in the rectangle that takes
    // currentColor, so it shows the entry's red in place of the default blue.
    EXPECT_EQ(middle(pictureNamed("alarm")), ui::look::red);

    write("room/odd.svg", R"svg(<svg viewBox="0 0 4 2"><rect fill="var(--blu)"/></svg>)svg");
    // A wrong colour in an illustration is found by loading alone, before anyone shows it.
    EXPECT_TRUE(ui::loadPictures().endsWith("odd.svg: no such colour: blu"));
}

// The real catalogues are sound; each room's pictures are left on a page.
TEST(PictureCatalogue, Pages)
{
    const auto fault = ui::loadPictures();
    ASSERT_TRUE(fault.isEmpty()) << qPrintable(fault);
    constexpr int across = 10, side = 80, high = 96;
    for (QString room : ui::roomsWithPictures()) {
        const auto names = ui::picturesOfRoom(room);
        // Rounds the rows up: 23 names need (23 + 9) / 10 = 3 rows, so the screen is 24 + 3 * 96 =
        // 312 high.
        Screen screen(QSizeF(across * side, 24 + high * double((names.size() + across - 1) / across)));
        screen.window().setBackgroundColor(QColor("#DDE6EC"));
        for (int i = 0; i < names.size(); ++i) {
            const auto image = pictureNamed(names[i]);
            // The division is one of whole numbers and gives the row: number 23 is in column 3 of
            // row 2, at x = 244 and y = 216.
            const QPointF place(i % across * side + 4, 24 + i / across * high);
            // At most 72 each way, which leaves a gap to the next column and room for the 22 of
            // the label within the 96 of a row.
            screen.window().addPicture(
                {.frame = {place, image.size().boundedTo(QSizeF(72, 72))}, .name = image});
            screen.window().addLabel(
                {.frame = {place + QPointF(0, 72), QSizeF(74, 22)}, .text = names[i], .size = 7, .lines = 2});
        }
        // A room may contain a slash, which would point into another folder if the name is used
        // for a file.
        screen.save(("pictures " + room.replace('/', ' ')).trimmed());
    }
}
