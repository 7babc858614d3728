#include "devices/sensors/kickquiltviews.h"

#include "ui/kit/colors.h"
#include "ui/kit/forms.h"

namespace devices {

using namespace ui;

namespace {

const QColor ink = rgb(0x7A4520);

}  // namespace

KickView::KickView(const QRectF& frame, const QString& picture, double spaceBelow, ContentMode mode)
    : View(frame)
{
    setBackgroundColor(QColor(254, 209, 170));
    setGrowsWithParent(true);
    addPicture({.frame = {0, 64, width(), height() - 64 - spaceBelow}, .name = picture, .mode = mode});
    addLabel({.frame = {60, 23, 200, 30},
              .text = "踢被子模式",
              .size = 17,
              .color = ink,
              .align = Qt::AlignCenter});
    back_ = addButton({.frame = {5, 20, 36, 36}, .picture = "按钮返回.png"});
}

void KickView::addMainButton(const QRectF& frame, const QString& title, const QString& picture)
{
    button_ = addButton({.frame = frame,
                         .title = title,
                         .size = 17,
                         .background = picture + ".png",
                         .pressedBackground = picture + "_h.png"});
}

void KickView::addWideButton(const QString& title, const QString& picture)
{
    addMainButton({16, height() - 74, width() - 32, 46}, title, picture);
    button_->setStaysAtBottom(true);
}

std::shared_ptr<Label> KickView::addNumber(double y, double height, const QString& text,
                                           const QString& caption)
{
    addLabel({.frame = {0, y + height + 4, width(), 20},
              .text = caption,
              .size = 14,
              .color = ink,
              .align = Qt::AlignCenter});
    return addLabel(
        {.frame = {110, y, 100, height}, .text = text, .size = 30, .color = ink, .align = Qt::AlignCenter});
}

KickQuiltView::KickQuiltView(const QRectF& frame) : KickView(frame, "Z【Tessor】$图例1.png", 0)
{
    addMainButton({width() / 2 - 37, height() / 2 - 37, 74, 74}, "开始", "Z【Tessor】$按钮1");
}

KickCountView::KickCountView(const QRectF& frame) : KickView(frame, "Z【Tessor】$图例2.png", 100)
{
    count_ = addNumber(0.65 * height(), 50, "0", "踢被子次数");
    addWideButton("结束", "Z【Tessor】$按钮2");
}

KickResultView::KickResultView(const QRectF& frame)
    : KickView(frame, "Z【Tessor】$图例3.png", 100, ContentMode::Stretch)
{
    stars_ = addPicture({.frame = {0, 110, 320, 160}});
    percent_ = addNumber(0.6 * height(), 30, "1%", "踢被子指数");
    addWideButton("分享", "Z【Tessor】$按钮3");
    setStarLevel(1);
}

void KickResultView::setStarLevel(int level)
{
    starLevel_ = level;
    stars_->setImage(Image::named(QStringLiteral("Z【Tessor】$星星%1.png").arg(level)));
}

}  // namespace devices
