#pragma once

#include "ui/kit/delegate.h"
#include "ui/kit/imageview.h"

namespace ui {

class JJAnimationViewDelegate {
public:
    virtual ~JJAnimationViewDelegate() = default;
    virtual void animationDidStop() = 0;
};

// A picture that moves to a place. It can be stopped on its way, and then stands where it was seen.
class JJAnimationView : public ImageView {
public:
    explicit JJAnimationView(const QRectF& frame = {}) : ImageView(frame) {}

    void setDelegate(Delegate<JJAnimationViewDelegate> delegate) { delegate_ = delegate; }
    // Seconds of a move. Without a duration it takes as many as the speed says.
    void setDuration(double seconds) { duration_ = seconds; }
    void setSpeed(double seconds) { speed_ = seconds; }

    // The corner comes to the place. While it moves, a further move is ignored.
    void moveTo(QPointF place, bool animated = true);
    void stop();

private:
    void ended();

    Delegate<JJAnimationViewDelegate> delegate_;
    double duration_ = 0;
    double speed_ = 0.25;
    int move_ = 0;  // the number of the one that runs
    bool moving_ = false;
};

}  // namespace ui
