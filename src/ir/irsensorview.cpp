#include "ir/irsensorview.h"

#include "model/reading.h"
#include "platform/json.h"
#include "ui/kit/forms.h"

namespace ir {

using namespace ui;

namespace {

Image ringOf(const QString& reading, const char* color)
{
    return Image::named(QStringLiteral("S【设备控制】$红外摇控器%1%2.png").arg(reading, color));
}

}  // namespace

void IRSensorView::Reading::show(const QString& text, bool isWell) const
{
    label->setText(text);
    imageView->setImage(ringOf(name, isWell ? "绿色" : "橙色"));
}

IRSensorView::IRSensorView(const QRectF& frame) : KRDeviceView(frame)
{
    const double middle = width() / 2;
    ground_ = addPicture({.name = "S【设备控制】$红外摇控器背景.png", .mode = ContentMode::Stretch});
    sendToBack(*ground_);

    temp = addReading("温度", {middle - 50, 80, 120, 120}, {middle - 40, 75, 70, 100}, 40);
    airQuality = addReading("空气质量", {30, 140, 60, 60}, {38, 147, 30, 30}, 12);
    wet = addReading("湿度", {width() - 80, 140, 60, 60}, {width() - 78, 142, 40, 40}, 12);
    transmitter_ = addPicture({.name = "ir_transmitter"});

    gridView = add<GridView>(QRectF(0, height() - 240, width(), 175), GridView::Arrangement::Pages);
    gridView->setItemSize(itemSize);
    gridView->setBounces(false);
    gridView->setShowsHorizontalScrollIndicator(false);
    pageControl = add<PageDots>(QRectF(0, height() - 75, width(), 20));
    pageControl->setNumberOfPages(1);
    pageControl->setCurrentColor(rgb(0x8fc31f));
    pageControl->setOtherColor(rgb(0xc7c7c7));
    pageControl->setUserInteractionEnabled(false);
    addIRButton = addButton({.frame = {middle - 70, height() - 50, 140, 40},
                             .title = "添加遥控器",
                             .background = "S【设备控制】$红外摇控器添加按钮.png"});
    for (auto* part : std::initializer_list<View*>{gridView.get(), pageControl.get(), addIRButton.get()})
        part->setStaysAtBottom(true);
}

// The remotes keep to the bottom. The ground's blue reaches down to them, and the picture of the transmitter
// has what the readings leave of it.
void IRSensorView::layoutSubviews()
{
    KRDeviceView::layoutSubviews();
    constexpr double blueOfGround = 316, wholeGround = 568, belowReadings = 222;
    const double blue = height() - (wholeGround - blueOfGround);
    ground_->setFrame(0, std::min(0.0, blue - blueOfGround), width(),
                      wholeGround * std::max(1.0, blue / blueOfGround));
    const double room = std::max(0.0, blue - 10 - belowReadings);
    transmitter_->setFrame(width() / 2 - 110, belowReadings, 220, room);
    transmitter_->setHidden(room < 40);
}

IRSensorView::Reading IRSensorView::addReading(const QString& name, const QRectF& ring, const QRectF& value,
                                               double size)
{
    addLabel({.frame = {value.center().x() - 40, 199, 80, 18},
              .text = name,
              .size = 12,
              .color = look::softText,
              .align = Qt::AlignCenter});
    return {
        name, addPicture({.frame = ring, .name = ringOf(name, "灰色")}),
        addLabel({.frame = value, .text = "--", .size = size, .align = Qt::AlignCenter, .shrinks = true})};
}

void IRSensorView::showTemperature(const QJsonValue& degrees)
{
    const auto whole = platform::integerOf(degrees);
    temp.show(model::readingText(degrees), whole >= 23 && whole <= 28);
}

void IRSensorView::showHumidity(qint64 percent)
{
    wet.show(percent <= 30 ? "干燥" : percent <= 70 ? "正常" : "潮湿", true);
}

void IRSensorView::showAirQuality(qint64 grade)
{
    static const char* const grades[] = {"差", "中", "良", "优"};
    if (grade >= 1 && grade <= 4)
        airQuality.show(grades[grade - 1], grade >= 3);
}

}  // namespace ir
