#pragma once

#include "platform/registration.h"
#include "ui/kit/tableview.h"
#include "ui/pages/krnavigationcontroller.h"

namespace app {

// "我的": the way to everything the user owns, and to the settings.
class KRMineVC : public ui::KRNavigationController, public ui::TableDataSource, public ui::TableDelegate {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    // The linkages have an entry while there are some.
    void recount();

    ui::TableView& table() { return *table_; }

    int numberOfSections(ui::TableView& table) override;
    int numberOfRowsInSection(ui::TableView& table, int section) override;
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    struct Entry;

    static const std::vector<std::vector<Entry>> entries;
    std::shared_ptr<ui::TableView> table_;
    std::vector<std::vector<const Entry*>> shown_;
    platform::Registration linkages_;
};

}  // namespace app
