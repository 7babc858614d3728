#include "devices/sensors/gatemagnetismview.h"

#include "ui/kit/animation.h"
#include "ui/kit/colors.h"
#include "ui/kit/forms.h"

namespace devices {

using namespace ui;

namespace {

constexpr QRectF doorway(31.5, 80, 257, 243);

QRectF leafFrame(bool open)
{
    return {open ? 196.0 : 41.0, -3, 216, 243};
}

}  // namespace

GMSegment::GMSegment(const QRectF& frame) : View(frame)
{
    const double half = width() / 2;
    for (const int i : {0, 1}) {
        const QString name = i == 0 ? "gm_seg_left" : "gm_seg_right";
        halves_[i] = addButton({.frame = {i * half, 0, half, height()},
                                .background = Image::named(name + ".png").stretchable(),
                                .pressedBackground = Image::named(name + "_h.png").stretchable(),
                                .tag = i});
    }
    bell_ = addPicture({.frame = {25, (height() - 23) / 2, 21, 23}});
    state_ = addTexts(56, "推送通知", 12);
    const QRectF letter(half + 10, (height() - 17) / 2, 26, 17);
    addPicture({.frame = letter, .name = "gm_msg.png"});
    dot_ = addPicture(
        {.frame = {letter.right() - 4, letter.top() - 4, 8, 8}, .name = "gm_dot.png", .hidden = true});
    message_ = addTexts(letter.right() + 10, "最近消息", 10);
    messageHalf().onTap(this, [this] { dot_->setHidden(true); });
    setOn(false);
    setMessage("点击进入");
}

std::shared_ptr<Label> GMSegment::addTexts(double x, const QString& title, double size)
{
    addLabel({.frame = {x, 8, 80, 20}, .text = title, .size = 16});
    return addLabel({.frame = {x, 28, 80, 15}, .size = size, .color = look::softText});
}

void GMSegment::setOn(std::optional<bool> on)
{
    state_->setText(!on ? "点击重试" : *on ? "已开启" : "已关闭");
    bell_->setImage(Image::named(!on   ? "gm_notice_unknown.png"
                                 : *on ? "gm_notice_on.png"
                                       : "gm_notice_off.png"));
}

GateMagnetismView::GateMagnetismView(const QRectF& frame) : KRDeviceView(frame)
{
    segment_ = add<GMSegment>(QRectF(30, 360, 260, 48));
    background_ = addPicture({.frame = doorway});
    const auto display = addView({.frame = doorway, .clips = true});
    doorLeft_ = display->addPicture({.frame = {3, 5, 41, 181}});
    doorRight_ = display->addPicture({.frame = leafFrame(false)});
    foreground_ = addPicture({.frame = doorway});
    offline_ = addLabel({.frame = doorway,
                         .text = "离线",
                         .size = 20,
                         .align = Qt::AlignCenter,
                         .fill = rgb(0xEDEDED, 0.75),
                         .hidden = true});
    setInstallPosition(Door);
}

void GateMagnetismView::setInstallPosition(InstallPosition position)
{
    const auto picture = [](const QString& part) {
        return Image::named("S$【设备控制】门磁-" + part + ".png");
    };
    background_->setImage(picture(position == Door ? "门底" : "窗底"));
    foreground_->setImage(picture(position == Door ? "顶层圈" : "窗"));
    if (position == Door) {
        doorLeft_->setImage(picture("门左"));
        doorRight_->setImage(picture("门右"));
    }
}

void GateMagnetismView::setOpen(bool open)
{
    if (std::exchange(open_, open) != open)
        animate(500ms, [=, this] { doorRight_->setFrame(leafFrame(open)); }, {}, {.curve = Curve::Linear});
}

void GateMagnetismView::setOnline(bool online)
{
    offline_->setHidden(online);
}

void GateMagnetismView::layoutSubviews()
{
    KRDeviceView::layoutSubviews();
    setBackgroundColor(rgb(0xEDEDED));
}

}  // namespace devices
