#include "adding/steps/configprocessmgr.h"

#include "adding/steps/configstep.h"
#include "home/notices.h"
#include "platform/notifications.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/pages.h"

namespace adding {

std::shared_ptr<ConfigProcessMgr> ConfigProcessMgr::startConfig(Flow flow, ui::Controller& root)
{
    const auto running = std::make_shared<ConfigProcessMgr>(flow, root);
    running->executeProcess(running->steps_.front());
    return running;
}

ConfigProcessMgr::ConfigProcessMgr(Flow flow, ui::Controller& root)
    : root_(root.shared_from_this()), devName_(definitionOf(flow).devName)
{
    for (const auto& step : definitionOf(flow).steps) {
        ProcessItem item{step.role, ui::makePage(step.page)};
        if (step.isSubStep)
            steps_.back().subProcess = std::make_unique<ProcessItem>(std::move(item));
        else
            steps_.push_back(std::move(item));
    }
}

void ConfigProcessMgr::stepNext(const std::any& param)
{
    if (index_ + 1 < steps_.size())
        executeProcess(steps_[++index_], param);
}

void ConfigProcessMgr::stepPrevious()
{
    index_ == 0 ? exit() : executeProcess(steps_[--index_]);
}

void ConfigProcessMgr::subStepNext(const std::any& param)
{
    auto& step = steps_[index_];
    if (!step.subProcess)
        return;
    step.isInSubProcess = true;
    executeProcess(*step.subProcess, param);
}

void ConfigProcessMgr::subStepPrevious()
{
    auto& step = steps_[index_];
    std::exchange(step.isInSubProcess, false) ? executeProcess(step) : exit();
}

void ConfigProcessMgr::stepToItem(Role role, const std::any& param)
{
    const auto step = std::ranges::find(steps_, role, &ProcessItem::role);
    if (step == steps_.end())
        return;
    index_ = size_t(step - steps_.begin());
    param.has_value() ? executeProcess(*step, param) : executeProcess(*step);
}

void ConfigProcessMgr::fail()
{
    if (const auto step = std::ranges::find(steps_, Role::Fail, &ProcessItem::role); step != steps_.end())
        executeProcess(*step);
}

void ConfigProcessMgr::exit()
{
    const auto self = shared_from_this();
    // Who came this far may have added something, however the flow ends.
    if (double(executed_.size()) / double(steps_.size()) > 0.66)
        platform::notify(home::hubAdded);
    if (auto* stack = root_->navigationController())
        stack->popTo(*root_);
}

void ConfigProcessMgr::executeProcess(const ProcessItem& step, const std::any& param)
{
    if (auto* page = dynamic_cast<ConfigStep*>(step.executor.get()))
        page->param_ = param;
    executeProcess(step);
}

void ConfigProcessMgr::executeProcess(const ProcessItem& step)
{
    const auto self = shared_from_this();
    auto* stack = root_->navigationController();
    if (!stack)
        return;
    executed_.insert(step.role);
    if (auto* page = dynamic_cast<ConfigStep*>(step.executor.get()))
        page->flow_ = self;
    if (step.executor->navigationController() == stack)
        stack->popTo(*step.executor);
    else  // The stack's share in the page is one in the whole flow, which so ends however its pages leave.
        stack->push(std::shared_ptr<ui::Controller>(self, step.executor.get()));
}

}  // namespace adding
