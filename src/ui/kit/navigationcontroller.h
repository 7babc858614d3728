#pragma once

#include "ui/kit/controller.h"
#include "ui/kit/stage.h"

namespace ui {

// A stack of pages; the last one is seen. It has no bar: pages draw their own. The stack changes at once,
// the picture follows.
class NavigationController : public Controller {
public:
    explicit NavigationController(const std::shared_ptr<Controller>& root = nullptr);

    const std::vector<std::shared_ptr<Controller>>& viewControllers() const { return stack_; }
    void setViewControllers(std::vector<std::shared_ptr<Controller>> pages, bool animated = false);
    Controller* topViewController() const { return stack_.empty() ? nullptr : stack_.back().get(); }
    // The top page, or what is presented above it.
    Controller* visibleViewController() const;

    virtual void push(const std::shared_ptr<Controller>& page, bool animated = true);
    // The root always stays.
    void pop(bool animated = true);
    void popTo(const Controller& page, bool animated = true);  // nothing when it isn't on the stack
    void popToRoot(bool animated = true);

    void loadView() override;
    std::vector<std::shared_ptr<Controller>> shownChildren() const override;

protected:
    void settle() override;
    void didRemoveChild(Controller& page) override;

private:
    void cut(size_t count, bool animated);
    void showTop(Stage::Slide slide);

    std::vector<std::shared_ptr<Controller>> stack_;
    std::shared_ptr<Stage> stage_;
};

}  // namespace ui
