#include "adding/steps/configprocessmgr.h"

#include "adding/steps/awaydevices.h"
#include "adding/steps/configstep.h"
#include "home/notices.h"
#include "platform/notifications.h"
#include "ui/kit/pages.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace adding {
namespace {

using Item = ConfigProcessMgr::Item;

Item lastOf(const QList<Item>& items, const std::function<bool(Role)>& fits)
{
    const auto found =
        std::find_if(items.rbegin(), items.rend(), [&](const Item& item) { return fits(item->processID); });
    return found == items.rend() ? nullptr : *found;
}

void handOn(const std::any& param, const Item& item)
{
    if (auto* page = dynamic_cast<ConfigStep*>(item->executor.get()))
        page->setParam(param);
}

}  // namespace

Item ProcessItem::processWithID(Role id, std::shared_ptr<ui::Controller> executor)
{
    return std::make_shared<ProcessItem>(id, std::move(executor));
}

void ProcessItem::setSubProcess(const Item& item)
{
    subProcess_ = item;
    if (item)
        item->superProcess_ = weak_from_this();
}

// The steps

std::shared_ptr<ConfigProcessMgr> ConfigProcessMgr::startConfig(Flow flow, ui::Controller& root)
{
    const auto running = std::make_shared<ConfigProcessMgr>(root);
    running->setUpProcessItems(definitionOf(flow));
    running->startConfig();
    return running;
}

void ConfigProcessMgr::setUpProcessItems(const FlowDefinition& definition)
{
    setDevName(definition.devName);
    Item before;
    for (const auto& step : definition.steps) {
        const auto item = ProcessItem::processWithID(step.role, ui::makePage(step.page));
        step.isSubStep ? before->setSubProcess(item) : addProcess(item);
        before = item;
    }
}

void ConfigProcessMgr::insertProcess(const Item& item, int index)
{
    items_.insert(std::clamp<qsizetype>(index, 0, items_.size()), item);
}

Item ConfigProcessMgr::processWithID(Role id) const
{
    return lastOf(items_, [&](Role role) { return role == id; });
}

Item ConfigProcessMgr::processWithFuzzyID(const QString& partOfName) const
{
    return lastOf(items_, [&](Role role) { return nameOf(role).contains(partOfName); });
}

ui::Controller* ConfigProcessMgr::existViewController(const QString& className) const
{
    const auto* stack = dynamic_cast<ui::JJNavigationController*>(root_->navigationController());
    return stack ? stack->existViewController(className) : nullptr;
}

// The moves

void ConfigProcessMgr::startConfig()
{
    AwayDevices::dropBound();
    processIndex_ = 0;
    executeProcess(currentProcess());
}

void ConfigProcessMgr::stepNext(const std::any& param)
{
    if (processIndex_ + 1 >= items_.size())
        return;
    const auto next = items_[++processIndex_];
    handOn(param, next);
    executeProcess(next);
}

void ConfigProcessMgr::stepPrevious()
{
    goBackTo(processIndex_ == 0 ? nullptr : items_[--processIndex_]);
}

void ConfigProcessMgr::subStepNext(const std::any& param)
{
    const auto step = currentProcess();
    if (!step || !step->subProcess())
        return;
    const auto current = step->currentSubProcess.expired() ? step : step->currentSubProcess.lock();
    const auto next = current->subProcess() ? current->subProcess() : current;
    step->currentSubProcess = next;
    handOn(param, next);
    executeProcess(next);
}

void ConfigProcessMgr::subStepPrevious()
{
    const auto step = currentProcess();
    const auto current = step ? step->currentSubProcess.lock() : nullptr;
    if (!current)
        return exit();
    step->currentSubProcess = current->supperProcess();
    goBackTo(current->supperProcess());
}

void ConfigProcessMgr::goBackTo(const Item& item)
{
    item && item->executor ? executeProcess(item) : exit();
}

void ConfigProcessMgr::stepToItem(Role id, const std::any& param)
{
    if (const auto item = processWithID(id))
        processIndex_ = items_.indexOf(item);
    executeByProcessID(id, param);
}

bool ConfigProcessMgr::executeByProcessID(Role id, const std::any& param)
{
    const auto item = processWithID(id);
    if (!item)
        return false;
    if (param.has_value())
        handOn(param, item);
    executeProcess(item);
    return true;
}

void ConfigProcessMgr::exit()
{
    const auto self = shared_from_this();
    // Who came this far may have added something, however the flow ends.
    if (double(executedIDs_.size()) > 0.66 * double(items_.size()))
        platform::notify(home::hubAdded);
    if (auto* stack = root_->navigationController())
        stack->popTo(*root_);
}

void ConfigProcessMgr::executeProcess(const Item& item)
{
    auto* stack = root_->navigationController();
    if (!stack || !item || !item->executor)
        return;
    // The pointer that the stack gets also owns the flow, so the flow ends when its last page has left the
    // stack.
    const auto flowAndStep =
        std::make_shared<std::pair<std::shared_ptr<ConfigProcessMgr>, Item>>(shared_from_this(), item);
    const std::shared_ptr<ui::Controller> page(flowAndStep, item->executor.get());
    executedIDs_.insert(item->processID);
    if (auto* step = dynamic_cast<ConfigStep*>(page.get()))
        step->flow_ = weak_from_this();
    page->navigationController() == stack ? stack->popTo(*page) : stack->push(page);
}

}  // namespace adding
