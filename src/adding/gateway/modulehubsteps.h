#pragma once

#include "adding/steps/gwlistvc.h"

// The pages that only the hub on a Wi-Fi module has.
namespace adding {

// The choice among several new hubs.
class MTListVC : public FoundListStep {
public:
    MTListVC() : FoundListStep(AnyHub) {}
    void viewDidLoad() override;

private:
    void dressCell(ui::TableViewCell& cell) override;
    void refreshButtonClick();
    void showRefreshing(bool refreshing);

    std::shared_ptr<ui::View> refreshTip_, refreshSign_;
    platform::TimerId refreshEnd_ = 0;
};

// The hub is bound (its std::shared_ptr<Gateway> is the parameter); the user may go on to name it.
class MTSuccessVC : public ConfigStep {
public:
    void viewDidLoad() override;

private:
    void leftButtonClick() override { exit(); }
    void rightButtonAction();
    void openHubForm();
};

}  // namespace adding
