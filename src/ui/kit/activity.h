#pragma once

#include "ui/kit/view.h"

namespace ui {

// The turning sign of something under way. It is seen only while it turns.
class ActivitySign : public View {
public:
    explicit ActivitySign(const QRectF& frame = {});  // without a size it takes its usual one

    void startAnimating();
    void stopAnimating();
    bool isAnimating() const;
    void setColor(const QColor& color);

    void paint(QPainter& painter) override;
    QSizeF sizeThatFits(QSizeF) const override { return QSizeF(20, 20); }

private:
    QColor color_;
};

}  // namespace ui
