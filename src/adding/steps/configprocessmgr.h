#pragma once

#include "adding/steps/binding.h"
#include "adding/steps/flows.h"
#include "ui/kit/controller.h"

#include <set>

namespace adding {

// One running flow: it shows its steps on the stack of the page that began it, and returns there at its end.
// It owns the steps' pages, and lives as long as one of them is on the stack.
class ConfigProcessMgr : public std::enable_shared_from_this<ConfigProcessMgr> {
public:
    // Shows the first step. Nobody needs to keep the flow.
    static std::shared_ptr<ConfigProcessMgr> startConfig(Flow flow, ui::Controller& root);
    ConfigProcessMgr(Flow flow, ui::Controller& root);

    const QString& devName() const { return devName_; }
    Binding binding() const { return binding_; }  // for steps that take turns at it
    Role currentProcess() const { return steps_[index_].role; }

    // The next step gets the parameter. The last one has no next, and before the first the flow ends.
    void stepNext(const std::any& param = {});
    void stepPrevious();
    // A sub-step stands above its step, which stays the current one. Back from none, the flow ends.
    void subStepNext(const std::any& param = {});
    void subStepPrevious();
    // Without a parameter the step keeps its earlier one. These three do nothing in a flow without that step.
    void stepToItem(Role role, const std::any& param = {});
    void retry() { stepToItem(Role::Online); }
    void fail();  // the step that failed stays the current one
    void exit();

private:
    struct ProcessItem {
        Role role;
        std::shared_ptr<ui::Controller> executor;
        std::unique_ptr<ProcessItem> subProcess{};
        bool isInSubProcess = false;
    };

    void executeProcess(const ProcessItem& step);
    void executeProcess(const ProcessItem& step, const std::any& param);

    std::shared_ptr<ui::Controller> root_;
    QString devName_;
    std::vector<ProcessItem> steps_;
    size_t index_ = 0;
    std::set<Role> executed_;
    Binding binding_;
};

}  // namespace adding
