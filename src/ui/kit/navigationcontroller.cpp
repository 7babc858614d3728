#include "ui/kit/navigationcontroller.h"

namespace ui {

using Slide = Stage::Slide;

NavigationController::NavigationController(const std::shared_ptr<Controller>& root)
{
    if (root)
        push(root, false);
}

void NavigationController::setViewControllers(std::vector<std::shared_ptr<Controller>> pages, bool animated)
{
    const bool back = !pages.empty() && std::ranges::find(stack_, pages.back()) != stack_.end();
    const auto old = std::exchange(stack_, std::move(pages));
    for (const auto& page : old) {
        if (std::ranges::find(stack_, page) == stack_.end())
            page->removeFromParent();
    }
    const auto added = stack_;
    for (const auto& page : added)
        addChild(page);
    showTop(!animated ? Slide::None : back ? Slide::Back : Slide::Forward);
}

Controller* NavigationController::visibleViewController() const
{
    auto* page = topViewController();
    while (auto* above = page ? page->presentedViewController() : nullptr)
        page = above;
    return page;
}

void NavigationController::push(const std::shared_ptr<Controller>& page, bool animated)
{
    if (std::ranges::find(stack_, page) != stack_.end())
        return;
    addChild(page);
    stack_.push_back(page);
    showTop(animated ? Slide::Forward : Slide::None);
}

void NavigationController::pop(bool animated)
{
    if (stack_.size() > 1)
        cut(stack_.size() - 1, animated);
}

void NavigationController::popTo(const Controller& page, bool animated)
{
    const auto found = std::ranges::find(stack_, &page, &std::shared_ptr<Controller>::get);
    if (found != stack_.end())
        cut(size_t(found - stack_.begin()) + 1, animated);
}

void NavigationController::popToRoot(bool animated)
{
    if (!stack_.empty())
        cut(1, animated);
}

void NavigationController::cut(size_t count, bool animated)
{
    const std::vector gone(stack_.begin() + ptrdiff_t(count), stack_.end());
    stack_.resize(count);
    for (const auto& page : gone)
        page->removeFromParent();
    showTop(animated ? Slide::Back : Slide::None);
}

void NavigationController::showTop(Slide slide)
{
    if (stage_)
        stage_->show(stack_.empty() ? nullptr : stack_.back(), slide);
}

void NavigationController::loadView()
{
    stage_ = std::make_shared<Stage>(wholeScreen());
    setView(stage_);
    showTop(Slide::None);
}

std::vector<std::shared_ptr<Controller>> NavigationController::shownChildren() const
{
    if (!stage_ || !stage_->page())
        return {};
    return {stage_->page()};
}

void NavigationController::settle()
{
    if (stage_)
        stage_->settle();
}

// A page that was taken away by itself, like one that moved to another stack.
void NavigationController::didRemoveChild(Controller& page)
{
    if (std::erase_if(stack_, [&](const auto& other) { return other.get() == &page; }))
        showTop(Slide::None);
}

}  // namespace ui
