#include "devices/sockets/socketview.h"

#include "devices/sockets/socketbrand.h"
#include "ui/kit/forms.h"
#include "ui/widgets/geometry.h"

namespace devices {

using namespace ui;

namespace {

constexpr double pictureWide = 170, pictureHigh = pictureWide * 19 / 18;
constexpr struct {
    const char *title, *unit;
} infoNameArr[] = {{"历史电能", "kWh"}, {"当前电流", "mA"}, {"当前电压", "V"}, {"实时功率", "W"}};

}  // namespace

MeteringSocketView::MeteringSocketView(const QRectF& frame) : KRDeviceView(frame)
{
    band_ = addView({.frame = {0, barHeight, 320, pictureHigh + 140}, .fill = look::sheetGround});
    auto& band = *band_;
    timing_ = band.addButton({.frame = {12, 10, 44, 44}, .picture = "K【凯普乐插座】按钮添加预约"});
    share_ = band.addButton({.frame = {264, 10, 44, 44}, .picture = "K【凯普乐插座】按钮数据统计"});

    socket_ = band.addPicture({.frame = {75, 10, pictureWide, pictureHigh}});
    const auto centred = [&band](const QRectF& place, const QString& text, double size, const QColor& color) {
        return band.addLabel({.frame = place,
                              .text = text,
                              .size = size,
                              .color = color,
                              .align = Qt::AlignCenter,
                              .shrinks = true});
    };
    warning_ = centred({85, 18, 150, 18}, "漏电警告", 14, rgb(0xe81c1c));
    leakage_ = centred({85, 36, 150, 15}, "漏电电流", 11, rgb(0xe81c1c));
    off_ = centred({96, 142, 36, 40}, "OFF", 13, look::blue);
    on_ = centred({188, 142, 36, 40}, "ON", 13, look::blue);
    switch_ = band.addButton({.frame = {130, 142, 60, 40},
                              .picture = "K【凯普乐插座】按钮off",
                              .selected = "K【凯普乐插座】按钮on"});

    centred({75, 198, 170, 18}, "距上次清零已使用", 12, look::softText);
    sinceReset_ = centred({97, 216, 126, 32}, {}, 22, look::text);
    reset_ = band.addButton({.frame = {223, 210, 44, 44}, .picture = "K【凯普乐插座】按钮清零"});

    band.addLine({15, 260, 290, 0.5}, look::pale);
    for (const auto reading : {Energy, Current, Voltage, Power}) {
        readings_[reading] = band.addLabel({.frame = {80.0 * int(reading), 264, 80, 52},
                                            .size = 12,
                                            .align = Qt::AlignCenter,
                                            .lines = 2,
                                            .spacing = 3,
                                            .shrinks = true});
        readings_[reading]->setTag(100 + reading);
    }
}

QRectF MeteringSocketView::roomBelow() const
{
    return {0, bottom(*band_), width(), height() - bottom(*band_)};
}

void MeteringSocketView::setSwitchShown(bool shown)
{
    off_->setHidden(!shown);
    switch_->setHidden(!shown);
    on_->setHidden(!shown);
}

void MeteringSocketView::setReading(Reading reading, std::optional<double> value, int decimals)
{
    const QString title = infoNameArr[reading].title;
    readings_[reading]->setText(title + '\n' + figure(value, infoNameArr[reading].unit, decimals));
    readings_[reading]->setTextColor(look::softText, 0, int(title.size()));
}

void MeteringSocketView::setSinceReset(std::optional<double> kWh)
{
    sinceReset_->setText(figure(kWh, "kWh"));
}

void MeteringSocketView::setLeakage(std::optional<double> milliamperes)
{
    warning_->setHidden(!milliamperes);
    leakage_->setHidden(!milliamperes);
    if (milliamperes)
        leakage_->setText("漏电电流：" + figure(milliamperes, {}));
}

}  // namespace devices
