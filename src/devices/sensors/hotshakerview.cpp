#include "devices/sensors/hotshakerview.h"

#include "platform/timeofday.h"
#include "ui/kit/forms.h"
#include "ui/kit/touches.h"

namespace devices {

using namespace ui;

namespace {

constexpr double panelHeight = 80;

Image pattern(bool armed)
{
    return Image::named(armed ? "Z【Tessor警报】$布防背景图案平铺.png"
                              : "Z【Tessor警报】$休眠背景图案平铺.png");
}

}  // namespace

HotShakerView::HotShakerView(const QRectF& frame) : View(frame)
{
    egg_ = addPicture({.frame = {17.5, 55, 285, 285}});
    caption_ = addLabel({.size = 20, .color = look::white, .align = Qt::AlignCenter});

    panel_ = add<JJAnimationView>(QRectF(0, height() - panelHeight, width(), panelHeight));
    panel_->setBackgroundColor(look::white);
    panel_->setUserInteractionEnabled(true);
    panel_->setSpeed(1);
    panel_->addPicture({.frame = {0, 0, 320, 20}, .name = "Z【Tessor警报】$拖动条.png"});
    panel_->addPicture({.frame = {0, 20, 320, 64}, .name = "Z【Tessor警报】$状态条背景.png"});
    switcher_ = panel_->addButton({.frame = {110, 39.5, 100, 25},
                                   .title = "休眠",
                                   .size = 13,
                                   .selectedTitle = "布防",
                                   .background = "Z【Tessor警报】$状态条开关关.png",
                                   .selectedBackground = "Z【Tessor警报】$状态条开关开.png"});
    switcher_->setTouchMargins({20, 15, 20, 15});
    setDefenceOpen(false);
    caption_->setText("正在读取中...");  // it may be armed
}

// On a short screen the panel would cover the caption.
void HotShakerView::layoutSubviews()
{
    caption_->setFrame(0, std::min(345.0, height() - panelHeight - 36), width(), 30);
}

void HotShakerView::setDefenceOpen(bool armed)
{
    setBackgroundPattern(pattern(armed));
    egg_->setImage(
        Image::named(armed ? "Z【Tessor警报】$图示Tessor布防.png" : "Z【Tessor警报】$图示Tessor休眠.png"));
    caption_->setText(armed ? "已布防" : "休眠中");
    switcher_->setSelected(armed);
}

void HotShakerView::showUnknown()
{
    caption_->setText("状态未知，点击开关重试");
}

void HotShakerView::openPannel()
{
    panel_->moveTo({0, height() - panelHeight});
    panel_->setStaysAtBottom(true);
}

ShakerResetView::ShakerResetView(const QRectF& frame, const QString& alertDesc) : View(frame)
{
    setHidden(true);
    setBackgroundPattern(pattern(true));
    lbl_day_ = wrapLabel(48, {120, 20}, 12);
    lbl_time_ = wrapLabel(68, {120, 25}, 20);
    addLine({120, 93, 80, 1}, look::white);
    wrapLabel(94, {160, 20}, 12, alertDesc);
    wrapLabel(114, {160, 20}, 12, "发生警报");
    addPicture({.frame = {10, 125, 300, 200}, .name = "Z【Tessor警报】$图示Tessor警报.png"});
    addButton({.frame = {100, 320, 120, 36},
               .title = "复位",
               .color = look::red,
               .background = "Z【Tessor警报】$按钮复位.png",
               .pressedBackground = "Z【Tessor警报】$按钮复位_h.png"})
        ->onTap(this, &ShakerResetView::reset);
}

std::shared_ptr<Label> ShakerResetView::wrapLabel(double y, QSizeF size, double fontSize, const QString& text)
{
    return addLabel({.frame = {QPointF((width() - size.width()) / 2, y), size},
                     .text = text,
                     .size = fontSize,
                     .color = look::white,
                     .align = Qt::AlignCenter,
                     .shrinks = true});
}

void ShakerResetView::raise()
{
    const auto now = platform::timeOfDay();
    lbl_day_->setText(now.toString(u"yyyy年MM月dd日"));
    lbl_time_->setText(now.toString(u"HH:mm:ss"));
    if (!isHidden())
        return;
    setHidden(false);
    popupOpened(*this);
}

}  // namespace devices
