#pragma once

#include "ui/kit/view.h"

namespace ui {

// White rings that grow and fade on the parent, one after the other, about the origin of the frame. They go
// on for as long as this object lives, and then stay until they are removed.
class WaveView : public View {
public:
    WaveView(const QRectF& frame, View& parent);

    void waveEffect();        // begins at once, and again after a cancel
    void cancelWaveEffect();  // what grows still ends its way
    void removeWaveView();
    void disableUserInteraction();
    QPointF waveCenter() const { return rings_.front()->center(); }
    void setWaveCenter(QPointF center);
    void updateCenter(QPointF center) { setWaveCenter(center); }

private:
    void wave(size_t ring);

    std::array<std::shared_ptr<View>, 3> rings_;
};

}  // namespace ui
