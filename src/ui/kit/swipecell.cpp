#include "ui/kit/swipecell.h"

namespace ui {

SwipeCell::SwipeCell(Style style, const QString& reuseIdentifier) : TableViewCell(style, reuseIdentifier)
{
    pan_ = recognise<PanGesture>([this](Gesture&) { swipe_.panned(*pan_); }, PanGesture::Axis::Horizontal);
    pan_->shouldBegin = [this](Gesture& pan) {
        return swipe_.takesDrag(pan.touch().position - pan.touch().start);
    };
    swipe_.willChange = [this](bool open) {
        if (delegate_)
            delegate_->swipeWillChange(*this, open);
    };
    swipe_.tapped = [this](int button) {
        if (delegate_)
            delegate_->swipeButtonTapped(*this, button);
    };
}

std::shared_ptr<View> SwipeCell::hitTest(QPointF point)
{
    auto hit = TableViewCell::hitTest(point);
    return hit && isOpen() && !swipe_.holds(*hit) ? shared_from_this() : hit;
}

void SwipeCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    swipe_.follow();
}

void SwipeCell::touchesBegan(Touch& touch)
{
    if (isOpen())
        hideButtons();
    else
        TableViewCell::touchesBegan(touch);
}

}  // namespace ui
