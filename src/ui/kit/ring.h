#pragma once

#include "ui/kit/view.h"

namespace ui {

// A ring that fills from the top, clockwise.
class ProgressRing : public View {
public:
    explicit ProgressRing(const QRectF& frame = {});

    double progress() const { return progress_; }  // 0…1
    void setProgress(double progress, bool animated = false);
    void setTrackColor(const QColor& color);
    void setProgressColor(const QColor& color);
    void setLineWidth(double width);

    void paint(QPainter& painter) override;

private:
    QColor trackColor_, progressColor_;
    double progress_ = 0;
    double shown_ = 0;
    double line_ = 6;
    platform::TimerId moving_ = 0;
};

}  // namespace ui
