#pragma once

#include "ui/kit/view.h"

namespace ui {

// A curve over values, the oldest on the left, with the area below it filled. Heights go from 0 to the
// largest.
class CurvePlot : public View {
public:
    explicit CurvePlot(const QRectF& frame = {});

    const std::vector<double>& values() const { return values_; }
    void setValues(std::vector<double> values);
    void setFillColors(const QColor& top, const QColor& bottom);
    void setLineColor(const QColor& color);

    // Where value i of the present ones stands. The last keeps two steps from the right edge, so that a label
    // centred below it has room.
    QPointF place(int i) const;

    void paint(QPainter& painter) override;

private:
    QPainterPath curve() const;

    std::vector<double> values_;
    QColor top_, bottom_;
    QColor line_ = Qt::transparent;
};

}  // namespace ui
