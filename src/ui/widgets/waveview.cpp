#include "ui/widgets/waveview.h"

namespace ui {
namespace {

void rest(View& ring)
{
    withoutAnimation([&] {
        ring.setTransform({});
        ring.setAlpha(0.6);
    });
}

}  // namespace

WaveView::WaveView(const QRectF& frame, View& parent) : View(frame)
{
    for (auto& ring : rings_) {
        ring = parent.add<View>(QRectF(QPointF(), frame.size()));
        ring->setCenter(frame.topLeft());
        ring->setCornerRadius(frame.width() / 2);
        ring->setBorder(2, Qt::white);
        rest(*ring);
    }
    waveEffect();
}

void WaveView::waveEffect()
{
    wave(0);
}

void WaveView::wave(size_t index)
{
    const auto& ring = rings_[index];
    rest(*ring);
    const auto grow = [&] {
        ring->setTransform(QTransform::fromScale(1.5, 1.5));
        ring->setAlpha(0);
    };
    const auto done = ring->whileAlive([ring = ring.get()](bool) {
        if (!ring->isMoving())  // else it has begun anew
            rest(*ring);
    });
    animate(1000ms, grow, done);
    platform::after(this, 500ms, [this, next = (index + 1) % rings_.size()] { wave(next); });
}

void WaveView::cancelWaveEffect()
{
    platform::cancelAll(this);
}

void WaveView::removeWaveView()
{
    for (const auto& ring : rings_)
        ring->removeFromSuperview();
}

void WaveView::disableUserInteraction()
{
    for (const auto& ring : rings_)
        ring->setUserInteractionEnabled(false);
}

void WaveView::setWaveCenter(QPointF center)
{
    for (const auto& ring : rings_)
        ring->setCenter(center);
}

}  // namespace ui
