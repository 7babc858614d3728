#pragma once

#include "ui/kit/view.h"

namespace ui {

// Cuts off some of its corners, with all that it holds.
class KRClipView : public View {
public:
    enum Corner { TopLeft = 1, TopRight = 2, BottomLeft = 4, BottomRight = 8 };

    explicit KRClipView(const QRectF& frame = {}) : View(frame) {}

    // Rounds one corner or the two of a side (their sum), or with any other value all of them. Holds for the
    // present size: call it again when that has changed.
    void clipCorner(int corners, int radius);
};

}  // namespace ui
