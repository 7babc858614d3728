#include "ui/kit/tabcontroller.h"

namespace ui {

class TabController::Pane : public View {
public:
    Pane(const QRectF& frame, std::shared_ptr<Stage> stage) : View(frame), stage_(std::move(stage))
    {
        addSubview(stage_);
    }

    void setMargins(const QMarginsF& margins)
    {
        margins_ = margins;
        layoutSubviews();
    }
    void layoutSubviews() override { stage_->setFrame(bounds().marginsRemoved(margins_)); }

private:
    std::shared_ptr<Stage> stage_;
    QMarginsF margins_;
};

void TabController::setViewControllers(std::vector<std::shared_ptr<Controller>> pages)
{
    const auto old = std::exchange(tabs_, std::move(pages));
    selected_ = std::clamp(selected_, 0, std::max(0, int(tabs_.size()) - 1));
    for (const auto& page : old) {
        if (std::ranges::find(tabs_, page) == tabs_.end())
            page->removeFromParent();
    }
    const auto added = tabs_;
    for (const auto& page : added)
        addChild(page);
    showSelected();
}

void TabController::setSelectedIndex(int index)
{
    if (index < 0 || index >= int(tabs_.size()))
        return;
    selected_ = index;
    showSelected();
}

void TabController::setPageMargins(const QMarginsF& margins)
{
    margins_ = margins;
    if (stage_)
        static_cast<Pane&>(*stage_->superview()).setMargins(margins);
}

void TabController::showSelected()
{
    if (stage_)
        stage_->show(tabs_.empty() ? nullptr : tabs_[selected_]);
}

void TabController::loadView()
{
    stage_ = std::make_shared<Stage>();
    auto pane = std::make_shared<Pane>(wholeScreen(), stage_);
    pane->setMargins(margins_);
    setView(pane);
    showSelected();
}

std::vector<std::shared_ptr<Controller>> TabController::shownChildren() const
{
    if (!stage_ || !stage_->page())
        return {};
    return {stage_->page()};
}

void TabController::settle()
{
    if (stage_)
        stage_->settle();
}

void TabController::didRemoveChild(Controller& page)
{
    if (!std::erase_if(tabs_, [&](const auto& other) { return other.get() == &page; }))
        return;
    selected_ = std::clamp(selected_, 0, std::max(0, int(tabs_.size()) - 1));
    showSelected();
}

}  // namespace ui
