#include "ui/widgets/drawer.h"

#include "ui/kit/gesture.h"

namespace ui {

ZKDrawerView::ZKDrawerView(const std::shared_ptr<DrawerContent>& content, double screenHeight)
    : View(QRectF(0, 0, content->width(), content->height() + 40)), content_(content)
{
    const double wide = content->width(), high = content->height();
    content->setFrame(0, 0, wide, high);
    addSubview(content);
    recognise<PanGesture>([this](Gesture& gesture) { handlePan(gesture); }, PanGesture::Axis::Vertical);
    auto& power = content->powerButton();
    power.on(Event::Down, this, &ZKDrawerView::powerButtonClickDown);
    for (const auto event : {Event::UpInside, Event::UpOutside, Event::Cancel})
        power.on(event, this, &ZKDrawerView::powerButtonClickUp);
    // On the smallest screen the drawer stops 40 points lower.
    down_ = QPointF(wide / 2, high / 2 + screenHeight - 40);
    up_ = QPointF(wide / 2, screenHeight - high / 2 + (screenHeight > 480 ? 0 : 40));
    setCenter(down_);
    powerImageViewNormal();
}

void ZKDrawerView::handlePan(Gesture& gesture)
{
    auto& pan = static_cast<PanGesture&>(gesture);
    const auto* parentView = superview();
    if (!parentView)
        return;
    const double way = pan.translation(*parentView).y();
    const double y = std::clamp(center().y() + way, up_.y(), down_.y());
    pan.setTranslation({}, *parentView);
    setCenter(QPointF(center().x(), y));
    if (y == down_.y())
        setPowerReady(true);
    else if (way != 0)
        setPowerReady(false);
    if (pan.state() == Gesture::State::Ended || pan.state() == Gesture::State::Cancelled)
        settle(center().y() >= down_.y() * 4 / 5 ? Down : Up);
}

void ZKDrawerView::settle(State state)
{
    animate(400ms, [&] { setCenter(state == Down ? down_ : up_); }, {},
            {.delay = 80ms, .curve = Curve::EaseOut});
    setPowerReady(state == Down);
    transformArrow(state);
}

void ZKDrawerView::transformArrow(State state)
{
    const auto turn = [&] {
        content_->upTipImageView().setTransform(state == Up ? QTransform().rotate(180) : QTransform());
    };
    const auto done = whileAlive([this, state](bool finished) {
        if (finished)
            state_ = state;
    });
    animate(300ms, turn, done, {.delay = 250ms, .curve = Curve::EaseOut});
}

// The power button

void ZKDrawerView::setPowerReady(bool ready)
{
    content_->powerButton().setUserInteractionEnabled(ready);
    if (ready)
        powerImageViewNormal();
    else
        content_->powerImageView().setHidden(true);
}

void ZKDrawerView::showPower(bool pressed)
{
    const QString name = content_->powerButton().isSelected() ? "电源键打开" : "电源键关闭";
    content_->powerImageView().setImage(Image::named(pressed ? name + "按下.png" : name + ".png"));
    content_->powerImageView().setHidden(false);
}

void ZKDrawerView::powerButtonClickDown()
{
    if (longPressDelegate_)
        longPressDelegate_->buttonIsLongPress(false);
    openLongPressTimer();
    showPower(true);
}

void ZKDrawerView::openLongPressTimer()
{
    closeLongPressTimer();
    timer_ = platform::after(this, 300ms, [this] { longPressClick(); });
}

void ZKDrawerView::longPressGestureUpdated(Gesture& gesture)
{
    content_->powerImageView().setHidden(true);
    content_->powerButton().setEnabled(false);
    gesture.setEnabled(false);
}

void ZKDrawerView::longPressClick()
{
    setPowerReady(false);
    setCenter(down_ - QPointF(0, 10));
    if (longPressDelegate_)
        longPressDelegate_->buttonIsLongPress(true);
}

// However the press ends, the next one must find the button at its place.
void ZKDrawerView::powerButtonClickUp()
{
    closeLongPressTimer();
    setPowerReady(true);
    setCenter(down_);
}

}  // namespace ui
