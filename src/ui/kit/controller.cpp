#include "ui/kit/controller.h"

#include "platform/notifications.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/pages.h"
#include "ui/kit/tabcontroller.h"
#include "ui/kit/window.h"

namespace ui {
namespace {

template <class Kind>
Kind* nearestAbove(const Controller& page)
{
    auto* above = page.parent();
    while (above && !dynamic_cast<Kind*>(above))
        above = above->parent();
    return dynamic_cast<Kind*>(above);
}

}  // namespace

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

QString Controller::className() const
{
    return className_.isEmpty() ? shortName(typeid(*this)) : className_;
}

QRectF Controller::wholeScreen()
{
    auto* window = Window::key();
    return window ? window->bounds() : QRectF(0, 0, 320, 568);
}

void Controller::loadView()
{
    auto page = std::make_shared<View>(wholeScreen());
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
        parent->didRemoveChild(*this);
        platform::post([self] {});  // keeps a page that removes itself until its function has ended
    }
}

NavigationController* Controller::navigationController() const
{
    return nearestAbove<NavigationController>(*this);
}

bool Controller::isOnTop() const
{
    const auto* stack = navigationController();
    if (!stack)
        return false;
    const auto* page = this;
    for (; page->parent_ != stack; page = page->parent_) {
        const auto shown = page->parent_->shownChildren();
        if (std::ranges::none_of(shown, [page](const auto& child) { return child.get() == page; }))
            return false;
    }
    return stack->topViewController() == page;
}

void Controller::pushPage(const std::shared_ptr<Controller>& page, bool animated)
{
    if (isOnTop())
        navigationController()->push(page, animated);
}

void Controller::popPage(bool animated)
{
    if (isOnTop())
        navigationController()->pop(animated);
}

TabController* Controller::tabController() const
{
    return nearestAbove<TabController>(*this);
}

void Controller::beginAppearance(bool appears, bool animated)
{
    const auto next = appears ? Appearance::Appearing : Appearance::Disappearing;
    if (appearance_ == next || appearance_ == (appears ? Appearance::Shown : Appearance::Hidden))
        return;
    const auto self = shared_from_this();
    if (appears)
        view();
    settle();
    appearance_ = next;
    animated_ = animated;
    if (appears)
        viewWillAppear(animated);
    else
        viewWillDisappear(animated);
    platform::notify({appears ? pageWillAppear : pageWillDisappear, {}, {}, this});
    for (const auto& child : shownChildren()) {
        if (appearance_ == next)  // viewWillAppear() and the like may have turned it back
            child->beginAppearance(appears, animated);
    }
}

void Controller::endAppearance()
{
    if (appearance_ != Appearance::Appearing && appearance_ != Appearance::Disappearing)
        return;
    const auto self = shared_from_this();
    const auto next = appearance_ == Appearance::Appearing ? Appearance::Shown : Appearance::Hidden;
    appearance_ = next;
    if (next == Appearance::Shown)
        viewDidAppear(animated_);
    else
        viewDidDisappear(animated_);
    for (const auto& child : shownChildren()) {
        if (appearance_ == next)
            child->endAppearance();
    }
}

void Controller::present(const std::shared_ptr<Controller>& page, bool animated, platform::Task done)
{
    if (auto* window = Window::key())
        window->present(page, animated, std::move(done));
    else if (done)
        platform::post(std::move(done));
}

void Controller::dismiss(bool animated, platform::Task done)
{
    auto* window = Window::key();
    const auto level = window ? window->levelOf(*this) : -1;
    const int last = window ? int(window->pages().size()) - 1 : -1;
    if (level >= 0 && last > 0)
        window->dismissAbove(level < last ? level : last - 1, animated, std::move(done));
    else if (done)
        platform::post(std::move(done));
}

Controller* Controller::presentedViewController() const
{
    auto* window = Window::key();
    const auto level = window ? window->levelOf(*this) : -1;
    return level >= 0 && level + 1 < int(window->pages().size()) ? window->pages()[level + 1].get() : nullptr;
}

Controller* Controller::presentingViewController() const
{
    auto* window = Window::key();
    const auto level = window ? window->levelOf(*this) : -1;
    return level > 0 ? window->pages()[level - 1].get() : nullptr;
}

Responder* Controller::nextResponder() const
{
    return view_ ? view_->superview() : nullptr;
}

}  // namespace ui
