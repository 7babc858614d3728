#include "devices/lighting/jlmcurtainview.h"

#include "ui/kit/forms.h"
#include "ui/widgets/geometry.h"
#include "ui/widgets/styles.h"

namespace devices {

using namespace ui;

namespace {

constexpr double halfWide = 177;
constexpr double travel = 160;  // of a half, from closed to open
constexpr double rightClosed = 320 - halfWide;

}  // namespace

JLMCurtainView::JLMCurtainView(const QRectF& frame) : KRDeviceView(frame)
{
    const double high = std::min(frame.width() + 20, 0.56 * frame.height());
    setClipsToBounds(true);  // the open halves would hang over a page that slides beside this one
    addCurtain(high);
    addControls(high);
    bringToFront(fakeNavigationBar());
    displayPercent();
}

void JLMCurtainView::addCurtain(double high)
{
    const auto addHalf = [&](double x, const char* picture) {
        auto half = add<JJAnimationView>(QRectF(x, 0, halfWide, high));
        half->setImage(Image::named(picture));
        half->setUserInteractionEnabled(true);
        half->setDelegate(this);
        return half;
    };
    addPicture({.frame = {0, 0, 320, high}, .name = "jlm_curtain_bg.png", .mode = ContentMode::Stretch});
    left_ = addHalf(0, "jlm_curtain_left.png");
    right_ = addHalf(rightClosed, "jlm_curtain_right.png");
    addPicture({.name = "jlm_pelmet"});  // the top bar is a part of it
    addPicture({.frame = {0, high - 24, 320, 24}, .name = "jlm_unit.png"});
    const auto percent_bg = addPicture({.frame = {115, high - 58, 90, 31},
                                        .name = resizableImage2("jlm_pop.png"),
                                        .mode = ContentMode::Stretch});
    fld_percent_ = percent_bg->addLabel({.frame = {10, 2, 70, 25},
                                         .size = 14,
                                         .color = look::white,
                                         .align = Qt::AlignCenter,
                                         .shrinks = true});
    addPicture({.frame = {width() - 50, high - 68, 40, 38}, .name = "hand.png"});
}

void JLMCurtainView::addControls(double top)
{
    const auto addKey = [&](double x, const char* picture) {
        auto button = add<JLMButton>(QRectF(x, top + 50, 54, 54));
        button->setImageName(picture);
        return button;
    };
    const auto addRule = [this](const QRectF& place, const char* pattern) {
        addView({.frame = place})->setBackgroundPattern(Image::named(pattern));
    };
    addLabel({.frame = {10, top + 20, 60, 30}, .text = "控制", .size = 14});
    open_ = addKey(40, "jlm_open");
    stop_ = addKey(width() / 2 - 27, "jlm_pause");
    close_ = addKey(width() - 96, "jlm_close");
    slider_ = add<JLMSlider>(QRectF(0, height() - 100, width(), 90));
    addRule({left(*stop_) - 27, top + 46, 1, 62}, "ver.png");
    addRule({right(*stop_) + 27, top + 46, 1, 62}, "ver.png");
    addRule({25, bottom(*stop_) + 0.7 * (ui::top(*slider_) - bottom(*stop_)), width() - 50, 1}, "hor.png");
}

void JLMCurtainView::setPercent(int percent, bool animated)
{
    if (movingHalves_ > 0) {
        waiting_ = {percent, animated};
        return;
    }
    const double way = travel / 100 * (percent >= 99 ? 100 : percent <= 1 ? 0 : percent);
    movingHalves_ = 2;
    for (const auto& [half, x] : {std::pair{left_, -way}, {right_, rightClosed + way}}) {
        half->setDuration(animated ? 0.99 : 0.05);
        half->moveTo({x, 0});
    }
}

void JLMCurtainView::animationDidStop()
{
    if (--movingHalves_ > 0)
        return;
    displayPercent();
    if (const auto next = std::exchange(waiting_, {}))
        setPercent(next->percent, next->animated);
}

void JLMCurtainView::animateStop()
{
    waiting_.reset();
    left_->stop();
    right_->stop();
}

void JLMCurtainView::openBy(double points)
{
    const double way = std::clamp(points - left(*left_), 0.0, travel);
    setLeft(*left_, -way);
    setLeft(*right_, rightClosed + way);
    displayPercent();
}

int JLMCurtainView::calcPercent() const
{
    return int(std::lround(std::abs(left(*left_)) * 100 / travel));
}

void JLMCurtainView::displayPercent()
{
    const int percent = calcPercent();
    fld_percent_->setText(QString(percent >= 100 ? "开度%1%" : "开度 %1 %").arg(percent));
    fld_percent_->setFont(font(16), 2, int(fld_percent_->text().size()) - 3);
}

void JLMCurtainView::setSpeed(int speed)
{
    speed_ = std::clamp(speed, 1, JLMSlider::levels);
    slider_->setLevel(speed_ - 1);
}

}  // namespace devices
