#pragma once

#include "linkage/ui/pointchoices.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/sheet.h"

namespace linkage {

// The generic editor: the conditions or the commands of one end point, a row for each data point that the
// cloud describes. "确定" answers; the way back doesn't.
class CommonVC : public ui::KRNavigationController, public ui::TableDataSource, public ui::TableDelegate {
public:
    using Complete = std::function<void(const Actions& actions)>;

    CommonVC(const Device& device, Purpose purpose, const Actions& cmdActions, Complete complete);

    void viewDidLoad() override;
    void navRight() override { saveCondition(); }

    int numberOfRowsInSection(ui::TableView&, int) override { return int(choices_.points().size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    void loadDataPoints();
    void describe(const QJsonArray& dpIds);
    void popToSetValue(ui::Button& button);
    void sliderPopup(const PointChoice& point);
    void textFieldPopup(const PointChoice& point);
    void comboxPopup(const PointChoice& point);
    void showPopup(ui::ZuvoDialogBaseView& popup, ui::ZuvoDialogBaseView::CloseBlock take);
    void saveCondition();

    PointChoices choices_;
    Complete complete_;
    std::shared_ptr<ui::TableView> table_;
    bool hasFailed_ = false;  // a description is missing
};

}  // namespace linkage
