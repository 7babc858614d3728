#include "devices/lighting/jlmcontrols.h"

#include "ui/kit/forms.h"
#include "ui/widgets/geometry.h"

namespace devices {

using namespace ui;

// JLMSlider

JLMSlider::JLMSlider(const QRectF& frame) : View(frame)
{
    addLabel({.frame = {10, 0, 50, 30}, .text = "速度", .size = 14});
    const double spacing = (width() - 40) / 3 - 10;
    for (int level = 0; level < levels; ++level) {
        const double x = spacing * level + 30;
        dotsCache_[size_t(level)] =
            addPicture({.frame = {x + 3, height() - 33, 5, 5}, .name = "jlm_dot.png"})->center();
        addLabel({.frame = {x - 9.5, height() - 25, 30, 25},
                  .text = QStringLiteral("%1级").arg(level + 1),
                  .size = 12,
                  .color = look::softText,
                  .align = Qt::AlignCenter});
    }
    slider_bg_ = addLine({30, 40, width() - 62, 2}, Qt::lightGray);
    slider_per_ = addLine({30, 40, 0, 2}, QColor(0, 147, 233));
    router_ = addPicture({.frame = {22, 26, 25, 30}, .name = "jlm_rotuer.png"});
    dot_ = addPicture({.frame = {33, height() - 33, 5, 5}, .name = "jlm_dot_h.png"});
}

int JLMSlider::level() const
{
    const auto distance = [this](QPointF mark) { return std::abs(mark.x() - router_->center().x()); };
    return int(std::ranges::min_element(dotsCache_, {}, distance) - dotsCache_.begin());
}

void JLMSlider::setLevel(int level)
{
    told_ = std::clamp(level, 0, levels - 1);
    if (grip_)  // the thumb stays under the finger that drags it
        return;
    const QPointF mark = dotsCache_[size_t(told_)];
    moveThumb(mark.x());
    dot_->setCenter(mark);
}

void JLMSlider::moveThumb(double centre)
{
    router_->setCenter({centre, router_->center().y()});
    setWidth(*slider_per_, centre - left(*slider_bg_));
}

void JLMSlider::choose(int level)
{
    setLevel(level);
    if (auto* delegate = delegate_.get())
        delegate->sliderDidSlideTolevel(*this, level);
}

void JLMSlider::touchesBegan(Touch& touch)
{
    const QPointF at = touch.location(*this);
    grip_.reset();
    if (router_->frame().contains(at)) {
        grip_ = at.x() - left(*router_);
        return;
    }
    // Above each mark is a band as wide as two thumbs.
    const QRectF band(-router_->width(), -router_->height(), 2 * router_->width(), router_->height());
    for (int level = levels - 1; level >= 0; --level) {
        if (band.contains(at - dotsCache_[size_t(level)]))
            return choose(level);
    }
}

void JLMSlider::touchesMoved(Touch& touch)
{
    if (grip_)
        moveThumb(std::clamp(touch.location(*this).x() - *grip_, 20.0, slider_bg_->width() + 10) +
                  router_->width() / 2);
}

void JLMSlider::touchesEnded(Touch&)
{
    if (std::exchange(grip_, {}))
        choose(level());
}

void JLMSlider::touchesCancelled(Touch&)
{
    if (std::exchange(grip_, {}))
        setLevel(told_);
}

// JLMButton

void JLMButton::setImageName(const QString& name)
{
    setImage(Image::named(name + ".png"));
    setImage(Image::named(name + "_h.png"), State::Highlighted);
}

void JLMButton::setSelected(bool turns)
{
    setUserInteractionEnabled(!turns);
    if (!turns) {
        platform::cancel(std::exchange(animateTimer_, 0));
        return setBackgroundImage({});
    }
    if (!animateTimer_)
        animateTimer_ = platform::every(this, 350ms, [this] { startAnimate(); });
    if (!waitTimer_)  // it isn't stopped with the turning, and may end the next one early
        waitTimer_ = platform::after(this, 16s, [this] { waitForTimeout(); });
}

void JLMButton::waitForTimeout()
{
    waitTimer_ = 0;
    setSelected(false);
}

void JLMButton::startAnimate()
{
    animateIndex_ = animateIndex_ % 4 + 1;
    setBackgroundImage(Image::named(QStringLiteral("%1.png").arg(animateIndex_ + 1)));
}

void JLMButton::addTarget(const platform::Owner* target, platform::Task action)
{
    selector_ = std::move(action);
    onTap(target, [this] { performAction(); });
}

void JLMButton::performAction()
{
    setSelected(true);
    selector_();
}

}  // namespace devices
