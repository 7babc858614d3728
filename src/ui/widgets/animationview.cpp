#include "ui/widgets/animationview.h"

namespace ui {

void JJAnimationView::moveTo(QPointF place, bool animated)
{
    if (moving_)
        return;
    const QRectF target(place, frame().size());
    if (!animated)
        return setFrame(target);
    moving_ = true;
    const auto done = whileAlive([this, move = ++move_](bool) {
        if (moving_ && move == move_)
            ended();
    });
    const double seconds = duration_ > 0 ? duration_ : speed_;
    animate(Ms(std::lround(1000 * seconds)), [&] { setFrame(target); }, done);
}

void JJAnimationView::stop()
{
    if (!moving_)
        return;
    const QPointF reached = shownCenter();
    withoutAnimation([&] { setCenter(reached); });
    ended();
}

void JJAnimationView::ended()
{
    moving_ = false;
    if (delegate_)
        delegate_->animationDidStop();
}

}  // namespace ui
