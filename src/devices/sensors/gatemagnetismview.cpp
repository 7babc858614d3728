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
    noticeHalf().setBackgroundImage(Image::named("gm_seg_left_h.png").stretchable(),
                                    State::Selected | State::Highlighted);
    left_icon_ = addPicture({.frame = {25, (height() - 23) / 2, 21, 23}});
    left_sublabel_ = addTexts(56, "推送通知", 12);
    const QRectF right_icon(half + 10, (height() - 17) / 2, 26, 17);
    addPicture({.frame = right_icon, .name = "gm_msg.png"});
    dot_ = addPicture({.frame = {right_icon.right() - 4, right_icon.top() - 4, 8, 8},
                       .name = "gm_dot.png",
                       .hidden = true});
    right_sublabel_ = addTexts(right_icon.right() + 10, "最近消息", 10);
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
    noticeHalf().setSelected(on.value_or(false));
    left_sublabel_->setText(!on ? "点击重试" : *on ? "已开启" : "已关闭");
    left_icon_->setImage(Image::named(!on   ? "gm_notice_unknown.png"
                                      : *on ? "gm_notice_on.png"
                                            : "gm_notice_off.png"));
}

GateMagnetismView::GateMagnetismView(const QRectF& frame) : KRDeviceView(frame)
{
    segment_ = add<GMSegment>(QRectF(30, 360, 260, 48));
    gm_background_ = addPicture({.frame = doorway});
    // A little narrower than the wall in front, or the open leaf peeps out where pixels are rounded.
    const auto gm_displayView = addView({.frame = doorway.adjusted(0, 0, -2, 0), .clips = true});
    gm_door_left_ = gm_displayView->addPicture({.frame = {3, 5, 41, 181}});
    gm_door_right_ = gm_displayView->addPicture({.frame = leafFrame(false)});
    gm_foreground_ = addPicture({.frame = doorway});
    veil_ = addLabel({.frame = doorway, .size = 20, .align = Qt::AlignCenter, .fill = rgb(0xEDEDED, 0.75)});
    setInstallPosition(Door);
    showVeil();
}

void GateMagnetismView::setInstallPosition(InstallPosition position)
{
    const auto picture = [](const QString& part) {
        return Image::named("S$【设备控制】门磁-" + part + ".png");
    };
    gm_background_->setImage(picture(position == Door ? "门底" : "窗底"));
    gm_foreground_->setImage(picture(position == Door ? "顶层圈" : "窗"));
    if (position == Door) {
        gm_door_left_->setImage(picture("门左"));
        gm_door_right_->setImage(picture("门右"));
    }
}

void GateMagnetismView::setOpen(bool open)
{
    if (std::exchange(open_, open) != open)
        animate(500ms, [=, this] { gm_door_right_->setFrame(leafFrame(open)); }, {},
                {.curve = Curve::Linear});
}

void GateMagnetismView::setOnline(bool online)
{
    online_ = online;
    showVeil();
}

void GateMagnetismView::setIsKnown(bool known)
{
    isKnown_ = known;
    showVeil();
}

void GateMagnetismView::showVeil()
{
    veil_->setText(online_ ? "未知" : "离线");
    veil_->setHidden(online_ && isKnown_);
}

void GateMagnetismView::layoutSubviews()
{
    KRDeviceView::layoutSubviews();
    setBackgroundColor(look::quietGround);
}

}  // namespace devices
