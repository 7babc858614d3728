#include "ui/kit/view.h"

#include "ui/kit/window.h"

// How views stand in each other.
namespace ui {

void View::insertSubview(const std::shared_ptr<View>& child, int index)
{
    const auto view = child;  // the reference may lie in a list of children that changes here
    Q_ASSERT(view && !isInside(*view));
    const bool onlyMoves = view->superview_ == this;
    if (onlyMoves)
        std::erase(subviews_, view);
    else
        view->removeFromSuperview();
    index = std::clamp(index, 0, int(subviews_.size()));
    subviews_.insert(subviews_.begin() + index, view);
    if (onlyMoves)
        return setNeedsDisplay();
    setNeedsLayout();
    view->superview_ = this;
    if (view->needsLayout_ || view->layoutBelow_)
        layoutBelow_ = true;
    if (movesInLayout_)
        view->setNeedsAnimationWhenLayout(true, wholeTree);
    didAddSubview(*view);
    view->didMoveToSuperview();
    if (auto* shownIn = window())
        view->tellWindow(shownIn);
}

void View::insertAbove(const std::shared_ptr<View>& view, const View& sibling)
{
    if (view.get() == &sibling)
        return;
    insertBelow(view, sibling);
    if (const auto place = std::ranges::find(subviews_, &sibling, &std::shared_ptr<View>::get);
        place != subviews_.end() && place != subviews_.begin())
        std::iter_swap(place - 1, place);
}

void View::insertBelow(const std::shared_ptr<View>& child, const View& sibling)
{
    const auto view = child;  // as above
    if (view.get() == &sibling)
        return;
    if (view->superview_ == this)
        std::erase(subviews_, view);
    const auto found = std::ranges::find(subviews_, &sibling, &std::shared_ptr<View>::get);
    insertSubview(view, int(found - subviews_.begin()));
}

void View::bringToFront(View& view)
{
    if (view.superview_ == this)
        insertSubview(view.shared_from_this(), int(subviews_.size()));
}

void View::sendToBack(View& view)
{
    if (view.superview_ == this)
        insertSubview(view.shared_from_this(), 0);
}

void View::removeAllSubviews()
{
    while (!subviews_.empty())
        subviews_.back()->removeFromSuperview();
}

void View::removeFromSuperview()
{
    auto* parent = superview_;
    if (!parent)
        return;
    const auto self = shared_from_this();
    auto* shownIn = window();
    parent->willRemoveSubview(*this);
    if (shownIn) {
        if (auto* focus = shownIn->firstResponder(); focus && focus->isInside(*this))
            focus->resignFirstResponder();
    }
    if (superview_ != parent)
        return;  // a listener has already removed it, or moved it elsewhere
    std::erase(parent->subviews_, self);
    superview_ = nullptr;
    parent->setNeedsDisplay();
    didMoveToSuperview();
    if (shownIn && !superview_)
        tellWindow(nullptr);
}

bool View::isInside(const View& ancestor) const
{
    for (auto* view = this; view; view = view->superview_) {
        if (view == &ancestor)
            return true;
    }
    return false;
}

View* View::viewWithTag(int tag)
{
    if (tag_ == tag)
        return this;
    for (const auto& child : subviews_) {
        if (auto* found = child->viewWithTag(tag))
            return found;
    }
    return nullptr;
}

View* View::root()
{
    auto* view = this;
    while (view->superview_)
        view = view->superview_;
    return view;
}

Window* View::window() const
{
    return dynamic_cast<Window*>(const_cast<View*>(this)->root());
}

void View::tellWindow(Window* window)
{
    const auto self = shared_from_this();
    if (!window)
        endMotion();
    didMoveToWindow(window);
    const auto children = subviews_;
    for (const auto& child : children) {
        if (child->superview_ == this)
            child->tellWindow(window);
    }
}

}  // namespace ui
