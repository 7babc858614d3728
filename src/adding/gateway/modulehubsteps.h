#pragma once

#include "adding/steps/gwlistvc.h"

// The pages that only the hub on a Wi-Fi module has.
namespace adding {

using MTListView = GWListView;
using MTListCell = GWListCell;

// The choice among several new hubs.
class MTListVC : public FoundListStep {
public:
    MTListVC() : FoundListStep(AnyHub) {}
    void viewDidLoad() override;

private:
    void dressCell(MTListCell& cell) override;
    void refreshButtonClick();
    void endRefresh();

    std::shared_ptr<ui::View> tipRefreshLabel_, refreshImg_;
    platform::TimerId myTimer_ = 0;
};

// The hub is bound (its std::shared_ptr<Gateway> is the parameter); the user may go on to name it.
class MTSuccessVC : public ConfigStep {
public:
    void viewDidLoad() override;

private:
    void leftButtonClick() override { leftButtonAction(); }
    void leftButtonAction() { exit(); }
    void rightButtonAction();
    void openHubForm();
};

}  // namespace adding
