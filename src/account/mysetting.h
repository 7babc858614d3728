#pragma once

#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/menutable.h"

namespace account {

// The user's settings: the hubs' firmware, the password, and the way out.
class MYSettingVC : public ui::KRNavigationController {
public:
    ui::TableView& table() const { return *table_; }

    void viewDidLoad() override;

private:
    ui::Menu menu();
    void askToLogOut();

    std::shared_ptr<ui::MenuTable> table_;
    int upgrades_ = 0;
};

}  // namespace account
