#pragma once

#include "ui/kit/control.h"

namespace ui {

// A value between two bounds, set by dragging the thumb. Sends ValueChanged while it is dragged, or only at
// the end; then UpInside, or UpOutside for a finger that has slipped off far above or below it. A drag along
// it is its own, one across it belongs to the scroll view around.
class Slider : public Control {
public:
    explicit Slider(const QRectF& frame = {});

    double value() const { return value_; }
    // Silent. While a finger holds the thumb, the value is only noted. It shows after the touch, unless the
    // user has chosen another.
    void setValue(double value, bool animated = false);
    double minimumValue() const { return minimum_; }
    double maximumValue() const { return maximum_; }
    void setMinimumValue(double minimum);
    void setMaximumValue(double maximum);
    bool isContinuous() const { return continuous_; }
    void setContinuous(bool continuous) { continuous_ = continuous; }

    // Pictures in the place of the drawn thumb and track; a track's picture may be stretchable.
    void setThumbImage(const Image& image);
    void setMinimumTrackImage(const Image& image);
    void setMaximumTrackImage(const Image& image);
    QRectF thumbRect() const;

    void paint(QPainter& painter) override;
    void touchesBegan(Touch& touch) override;
    void touchesMoved(Touch& touch) override;
    void touchesEnded(Touch& touch) override;
    void touchesCancelled(Touch& touch) override;
    bool keepsDrag(QPointF way) const override;

private:
    QSizeF thumbSize() const;
    void setShown(double value);
    void moveTo(double value, bool animated = false);

    Image thumb_, minimumTrack_, maximumTrack_;
    double minimum_ = 0, maximum_ = 1;
    double value_ = 0;
    double shown_ = 0;   // follows the value when that is set animated
    double before_ = 0;  // the value when the finger landed
    double told_ = 0;    // what to show if the touch changes nothing
    double grip_ = 0;    // from the thumb's middle to the finger
    platform::TimerId moving_ = 0;
    bool continuous_ = true;
    bool held_ = false;
};

}  // namespace ui
