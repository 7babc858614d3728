#pragma once

#include "ui/kit/control.h"

namespace ui {

// On or off. A tap turns it over, a drag moves it; both send ValueChanged once.
class Switch : public Control {
public:
    explicit Switch(const QRectF& frame = {});  // without a size it takes its usual one

    bool isOn() const { return isSelected(); }
    void setOn(bool on, bool animated = false);  // silent

    void paint(QPainter& painter) override;
    QSizeF sizeThatFits(QSizeF) const override { return QSizeF(51, 31); }
    void touchesBegan(Touch& touch) override;
    void touchesMoved(Touch& touch) override;
    void touchesEnded(Touch& touch) override;
    void touchesCancelled(Touch& touch) override;
    bool keepsDrag(QPointF way) const override
    {
        return isEnabled() && std::abs(way.x()) > std::abs(way.y());
    }

private:
    double shown_ = 0;  // 0 off … 1 on
    platform::TimerId moving_ = 0;
    bool before_ = false;  // when the finger came down
    bool dragged_ = false;
};

}  // namespace ui
