#include "ui/widgets/clipview.h"

namespace ui {

void KRClipView::clipCorner(int corners, int radius)
{
    constexpr int together[] = {TopLeft,
                                TopRight,
                                BottomLeft,
                                BottomRight,
                                TopLeft | TopRight,
                                BottomLeft | BottomRight,
                                TopLeft | BottomLeft,
                                TopRight | BottomRight};
    if (std::ranges::find(together, corners) == std::end(together))
        corners = TopLeft | TopRight | BottomLeft | BottomRight;
    const QRectF all(0, 0, width(), height());
    QPainterPath pathRef;
    pathRef.addRoundedRect(all, radius, radius);
    const std::pair<Corner, QPointF> places[] = {{TopLeft, all.topLeft()},
                                                 {TopRight, all.topRight()},
                                                 {BottomLeft, all.bottomLeft()},
                                                 {BottomRight, all.bottomRight()}};
    for (const auto& [corner, place] : places) {
        if (corners & corner)
            continue;
        QPainterPath square;
        square.addRect(QRectF(place, all.center()).normalized());
        pathRef = pathRef.united(square);
    }
    setMask(pathRef);
}

}  // namespace ui
