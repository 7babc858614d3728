#pragma once

#include "ir/add/addpage.h"
#include "ui/kit/tableview.h"

namespace ir {

// The models of a brand, to be searched and chosen from. Who doesn't know the model goes on to the scan.
class IRDeviceModelVC : public IRCodeSetPage, public ui::TableDataSource, public ui::TableDelegate {
public:
    using IRCodeSetPage::IRCodeSetPage;

    void viewDidLoad() override;

private:
    void addSearchField();
    void searchChanged(ui::TextField& field);
    void search(const ui::TextField& field);
    void scanIRButtonClick();

    int numberOfRowsInSection(ui::TableView&, int) override { return int(searchArray_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

    QList<Model> currentData_, searchArray_;
    std::shared_ptr<ui::TableView> modelTableView_;
    platform::TimerId search_ = 0;
};

}  // namespace ir
