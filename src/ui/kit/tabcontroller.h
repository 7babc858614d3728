#pragma once

#include "ui/kit/controller.h"
#include "ui/kit/stage.h"

namespace ui {

// Several pages of which one is selected and seen. It has no bar: derived classes put one on top of the view
// and keep room for it.
class TabController : public Controller {
public:
    const std::vector<std::shared_ptr<Controller>>& viewControllers() const { return tabs_; }
    virtual void setViewControllers(std::vector<std::shared_ptr<Controller>> pages);
    int selectedIndex() const { return selected_; }
    virtual void setSelectedIndex(int index);
    Controller* selectedViewController() const { return tabs_.empty() ? nullptr : tabs_[selected_].get(); }

    // Room around the pages, like the height of a bar that they end above.
    void setPageMargins(const QMarginsF& margins);

    void loadView() override;
    std::vector<std::shared_ptr<Controller>> shownChildren() const override;

protected:
    void settle() override;
    void didRemoveChild(Controller& page) override;

private:
    class Pane;
    void showSelected();

    std::vector<std::shared_ptr<Controller>> tabs_;
    std::shared_ptr<Stage> stage_;
    QMarginsF margins_;
    int selected_ = 0;
};

}  // namespace ui
