#pragma once

#include "ui/kit/control.h"
#include "ui/kit/look.h"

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
    QColor currentColor_ = look::blue;
    QColor otherColor_ = look::rule;
    int pages_ = 0;
    int current_ = 0;
};

}  // namespace ui
