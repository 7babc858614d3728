#include "ui/kit/controller.h"

#include "ui/kit/window.h"

namespace ui
{

Controller::~Controller()
{
    for (const auto& child : children_)
        child->parent_ = nullptr;
    if (view_)
        view_->controller_ = nullptr;
}

const std::shared_ptr<View>& Controller::view()
{
    if (!view_) {
        loadView();
        if (!view_)
            setView(std::make_shared<View>());
        viewDidLoad();
    }
    return view_;
}

void Controller::setView(const std::shared_ptr<View>& view)
{
    if (view_)
        view_->controller_ = nullptr;
    view_ = view;
    if (view_)
        view_->controller_ = this;
}

void Controller::loadView()
{
    auto* window = Window::key();
    auto page = std::make_shared<View>(window ? window->bounds() : QRectF(0, 0, 320, 568));
    page->setBackgroundColor(Qt::white);
    setView(page);
}

void Controller::addChild(const std::shared_ptr<Controller>& child)
{
    if (child->parent_ == this)
        return;
    child->removeFromParent();
    child->parent_ = this;
    children_.push_back(child);
}

void Controller::removeFromParent()
{
    if (auto* parent = std::exchange(parent_, nullptr)) {
        const auto self = shared_from_this();
        std::erase(parent->children_, self);
    }
}

void Controller::beginAppearance(bool appears, bool animated)
{
    const auto next = appears ? Appearance::Appearing : Appearance::Disappearing;
    if (appearance_ == next || appearance_ == (appears ? Appearance::Shown : Appearance::Hidden))
        return;
    const auto self = shared_from_this();
    appearance_ = next;
    animated_ = animated;
    if (appears) {
        view();
        viewWillAppear(animated);
    } else {
        viewWillDisappear(animated);
    }
    for (const auto& child : shownChildren())
        child->beginAppearance(appears, animated);
}

void Controller::endAppearance()
{
    if (appearance_ != Appearance::Appearing && appearance_ != Appearance::Disappearing)
        return;
    const auto self = shared_from_this();
    const bool appeared = appearance_ == Appearance::Appearing;
    appearance_ = appeared ? Appearance::Shown : Appearance::Hidden;
    if (appeared)
        viewDidAppear(animated_);
    else
        viewDidDisappear(animated_);
    for (const auto& child : shownChildren())
        child->endAppearance();
}

Responder* Controller::nextResponder() const
{
    return view_ ? view_->superview() : nullptr;
}

}  // namespace ui
