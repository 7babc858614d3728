#pragma once

#include "linkage/ui/commandchoice.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/loadingview.h"

namespace linkage {

// An end point that can be chosen.
class SLAddConditionCell : public ui::TableViewCell {
public:
    SLAddConditionCell();

    ui::Button& selectButton() { return *select_; }
    ui::ImageView& deviceImageView() { return *icon_; }
    ui::Label& deviceLabel() { return *name_; }
    ui::Button& configButton() { return *config_; }
    void layoutSubviews() override;

private:
    std::shared_ptr<ui::Button> select_, config_;
    std::shared_ptr<ui::ImageView> icon_;
    std::shared_ptr<ui::Label> name_;
};

using SLAddConditionView = TablePageView;

// Picks the devices of a linkage's conditions, the time first, or those of its tasks. It works on a copy of
// the list and hands back all of it at "确定".
class SLAddConditionVC : public ui::KRNavigationController,
                         public ui::TableDataSource,
                         public ui::TableDelegate {
public:
    using RetBlock = std::function<void(const Groups& groups)>;

    SLAddConditionVC(Purpose purpose, Groups selectedEp, RetBlock retBlock);

    void loadView() override;
    void viewDidLoad() override;
    void navRight() override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(devices_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView&, const ui::IndexPath& path) override { edit(devices_[path.row]); }

private:
    ui::TableView& tableView() { return static_cast<SLAddConditionView&>(*view()).tableView(); }
    void epList();  // the rows of all hubs
    void loadEndPoints(const cloud::GatewayBinding& hub, const ui::Waiting& waiting);
    void selectButtonClick(ui::Button& button);
    void edit(const Device& device);

    Purpose purpose_;
    Groups mutableSelectedEp_;
    RetBlock retBlock_;
    Devices devices_;  // only grows
    CommandChoice choice_{*this};
};

}  // namespace linkage
