#pragma once

#include "adding/steps/findingstep.h"
#include "ui/kit/tableview.h"

namespace adding {

using GWListView = StepView;

class GWListCell : public ui::TableViewCell {
public:
    GWListCell();

    std::shared_ptr<ui::ImageView> cameraImageView;
    std::shared_ptr<ui::Label> titleLabel;
};

// Lets the user choose among the home::Broadcasts that the step below has found, and keeps them up to date.
class FoundListStep : public FindingStep, public ui::TableDataSource, public ui::TableDelegate {
public:
    void viewWillAppear(bool animated) override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(gwArray_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

protected:
    using FindingStep::FindingStep;

    ui::TableView& addTable(const QRectF& frame);
    virtual void dressCell(GWListCell& cell) = 0;  // a new one
    void searchAgain();
    void leftButtonClick() override { subStepPrevious(); }

private:
    void found(const home::Broadcasts& candidates) override;
    void foundOwn(const Broadcast& device) override;

    std::shared_ptr<ui::TableView> tableView_;
    home::Broadcasts gwArray_;
};

// The list of Wi-Fi devices.
class GWListVC : public FoundListStep {
public:
    explicit GWListVC(const QString& picture) : FoundListStep(AnyDevice), picture_(picture) {}
    void viewDidLoad() override;

private:
    void dressCell(GWListCell& cell) override;
    void refreshButtonClick(ui::Button& button);

    QString picture_;
    platform::TimerId turning_ = 0;
};

}  // namespace adding
