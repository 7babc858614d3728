#pragma once

#include "ui/kit/control.h"

namespace ui {

// One dot for each page, the present one in its own colour. A tap beside it turns one page and sends
// ValueChanged.
class PageDots : public Control {
public:
    explicit PageDots(const QRectF& frame = {}) : Control(frame) {}

    int numberOfPages() const { return pages_; }
    void setNumberOfPages(int pages);
    int currentPage() const { return current_; }
    void setCurrentPage(int page);  // silent; stays within the pages
    void setCurrentColor(const QColor& color);
    void setOtherColor(const QColor& color);

    void paint(QPainter& painter) override;
    QSizeF sizeThatFits(QSizeF) const override;
    void touchesEnded(Touch& touch) override;

private:
    QColor currentColor_{0x00, 0xaa, 0xee};
    QColor otherColor_{0xc6, 0xc6, 0xc6};
    int pages_ = 0;
    int current_ = 0;
};

}  // namespace ui
