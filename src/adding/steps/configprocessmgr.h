#pragma once

#include "adding/steps/binding.h"
#include "adding/steps/flows.h"
#include "ui/kit/controller.h"

#include <set>

namespace adding {

// One step of a flow: its page, and the chain of sub-steps that stand above that.
class ProcessItem : public std::enable_shared_from_this<ProcessItem> {
public:
    static std::shared_ptr<ProcessItem> processWithID(Role id, std::shared_ptr<ui::Controller> executor);
    ProcessItem(Role id, std::shared_ptr<ui::Controller> page) : processID(id), executor(std::move(page)) {}

    void setSubProcess(const std::shared_ptr<ProcessItem>& item);
    std::shared_ptr<ProcessItem> subProcess() const { return subProcess_; }
    std::shared_ptr<ProcessItem> supperProcess() const { return superProcess_.lock(); }

    const Role processID;
    const std::shared_ptr<ui::Controller> executor;
    // Of a top-level step: the sub-step that is shown, or the step itself after going back from there.
    std::weak_ptr<ProcessItem> currentSubProcess;

private:
    std::shared_ptr<ProcessItem> subProcess_;
    std::weak_ptr<ProcessItem> superProcess_;
};

// What a flow's steps may want to reach; the flow only keeps it.
class ConfigManagerProtocol {
public:
    virtual ~ConfigManagerProtocol() = default;
};

// One running flow: it shows its steps on the stack of the page that began it, and returns there at its end.
// It owns the steps' pages, and lives as long as one of them is on the stack.
class ConfigProcessMgr : public std::enable_shared_from_this<ConfigProcessMgr> {
public:
    using Item = std::shared_ptr<ProcessItem>;

    // Makes the flow of the table and shows its first step. Nobody needs to keep it.
    static std::shared_ptr<ConfigProcessMgr> startConfig(Flow flow, ui::Controller& root);
    explicit ConfigProcessMgr(ui::Controller& root) : root_(root.shared_from_this()) {}

    const QString& devName() const { return devName_; }
    void setDevName(const QString& name) { devName_ = name; }
    std::shared_ptr<ConfigManagerProtocol> delegate() const { return delegate_.lock(); }
    void setDelegate(std::weak_ptr<ConfigManagerProtocol> delegate) { delegate_ = std::move(delegate); }
    Binding binding() const { return binding_; }  // for steps that take turns at it

    void addProcess(const Item& item) { items_ += item; }
    void insertProcess(const Item& item, int index);
    void replaceProcess(const Item& old, const Item& item) { std::ranges::replace(items_, old, item); }

    // Each answers the last that fits, or none. Sub-steps aren't searched.
    Item currentProcess() const { return items_.value(processIndex_); }
    Item processWithID(Role id) const;
    Item processWithFuzzyID(const QString& partOfName) const;
    ui::Controller* existViewController(const QString& className) const;  // on the stack

    void startConfig();
    // The next step gets the parameter. Nothing follows the last step, and going back from the first ends the
    // flow.
    void stepNext(const std::any& param = {});
    void stepPrevious();
    // A sub-step stands above its step, which stays the current one. Going back without a sub-step ends the
    // flow.
    void subStepNext(const std::any& param = {});
    void subStepPrevious();
    // Without a parameter the step keeps its earlier one. These four do nothing in a flow without that step.
    void stepToItem(Role id, const std::any& param = {});
    bool executeByProcessID(Role id, const std::any& param = {});  // the current step stays what it is
    void retry() { stepToItem(Role::Online); }
    void fail() { executeByProcessID(Role::Fail); }
    void exit();

    // Shows its page: by going back to it, if that is on the stack already.
    void executeProcess(const Item& item);

private:
    void setUpProcessItems(const FlowDefinition& definition);
    void goBackTo(const Item& item);

    std::shared_ptr<ui::Controller> root_;
    std::weak_ptr<ConfigManagerProtocol> delegate_;
    QString devName_;
    QList<Item> items_;
    qsizetype processIndex_ = 0;
    std::set<Role> executedIDs_;
    Binding binding_;
};

}  // namespace adding
