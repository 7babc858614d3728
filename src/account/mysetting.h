#pragma once

#include "ui/kit/tableview.h"
#include "ui/pages/krnavigationcontroller.h"

namespace account {

// The user's settings: the hubs' firmware, the password, and the way out.
class MYSettingVC : public ui::KRNavigationController, public ui::TableDataSource, public ui::TableDelegate {
public:
    ui::TableView& table() const { return *table_; }

    void viewDidLoad() override;

    int numberOfSections(ui::TableView&) override { return 2; }
    int numberOfRowsInSection(ui::TableView&, int section) override;
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    void showUpgrades(int number);
    void askToLogOut();

    std::shared_ptr<ui::TableView> table_;
    int upgrades_ = 0;
};

}  // namespace account
