#include "ui/kit/pictures.h"
#include "platform/files.h"
#include "support/screen.h"
#include "ui/kit/imageview.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

using ui::pictureNamed;

namespace {

// A resources folder with a small catalogue; the usual one is back after the test.
class Pictures : public testing::Test {
protected:
    ~Pictures() override
    {
        platform::setResourcesFolder({});
        ui::loadPictures();
    }

    QString load(const QByteArray& pictures)
    {
        const QByteArray text = R"({"colors": {"main": "00AAEE", "red": "FF0000"},
"twins": ["_h"],
"styles": {"default": {"size": 10, "color": "main"}, "box": {"size": 20, "fill": "main", "pressed": {"fill": "red"}}},
"tables": {"kinds": {"1": {"fill": "red"}, "2": "home"}, "any": {"on": {"size": 30}, "*": {}}},
"pictures": {
)" + pictures + "\n}}";
        QDir(folder_.path()).mkpath("pictures");
        platform::writeFile(folder_.filePath("pictures.json"), text);
        platform::setResourcesFolder(folder_.path());
        return ui::loadPictures();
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
"kind_1_special": {"size": 7, "fill": "main"})"),
              "");
    const QColor main("#00AAEE"), red("#FF0000");
    struct Case {
        const char* name;
        double size;  // 0 for no picture
        QColor color;
    };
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
        const auto image = pictureNamed(each.name);
        EXPECT_EQ(image.isNull(), each.size == 0) << each.name;
        if (!image.isNull()) {
            EXPECT_EQ(image.size(), QSizeF(each.size, each.size)) << each.name;
            EXPECT_EQ(middle(image), each.color) << each.name;
        }
    }
    EXPECT_TRUE(pictureNamed("kind_1_on") == pictureNamed("kind_1_on.png"));
}

TEST_F(Pictures, ARealFileWins)
{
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
    const Case cases[] = {{"\"a\": \"box\",\n\"b\" \"box\"", ":7: "},
                          {"\"a\": \"box\",\n\"b\": \"box no-such-glyph\"", ":7: b: "},
                          {"\"a\": {\"fill\": \"blu\"}", ":6: a: no such colour: blu"},
                          {"\"a\": {\"style\": \"bx\"}", ":6: a: no such style: bx"},
                          {"\"a\": {\"colour\": \"main\"}", ":6: a: no such attribute: colour"},
                          {"\"a_*\": {\"cases\": [\"kind\"]}", ":6: a_*: no such table: kind"}};
    for (const auto& each : cases) {
        const auto fault = load(each.pictures);
        EXPECT_TRUE(fault.startsWith(folder_.filePath("pictures.json") + each.fault)) << qPrintable(fault);
        EXPECT_TRUE(pictureNamed("a").isNull());
    }
}

// Every picture of the real catalogue on one page, plain and pressed.
TEST(PictureCatalogue, Page)
{
    const auto fault = ui::loadPictures();
    ASSERT_TRUE(fault.isEmpty()) << qPrintable(fault);
    const auto text = platform::readFile(platform::resource("pictures.json"));
    ASSERT_TRUE(text);
    QStringList names = QJsonDocument::fromJson(*text)["pictures"].toObject().keys();
    for (const auto* family : {"zuvo_btn_%1", "zuvo_main_interface_%1_small"}) {
        for (const auto* word :
             {"blue", "gray", "green", "white", "home", "leave", "travel", "sleep", "getup", "other"})
            names += QString(family).arg(word);
    }
    for (const auto* kind :
         {"10030000", "10040000", "10050000", "10070000", "10080000", "10090003", "10100001", "10120001",
          "10130001", "10180002", "11000000", "100000008", "102", "10000002"})
        names << QString("device_type_%1_1").arg(kind) << QString("device_list_type_%1_0").arg(kind);
    Screen screen(QSizeF(640, 900));
    screen.window().setBackgroundColor(QColor("#DDE6EC"));
    QPointF place(8, 8);
    for (const auto& name : std::as_const(names)) {
        for (const auto& image : {pictureNamed(name), pictureNamed(name + "_h.png")}) {
            if (image.isNull())
                continue;
            const QSizeF size = image.size().boundedTo(QSizeF(106, 106));
            if (place.x() + size.width() > 632)
                place = QPointF(8, place.y() + 66);
            screen.window().add<ui::ImageView>(QRectF(place, size), image);
            place.rx() += size.width() + 8;
        }
    }
    screen.save("pictures");
}
