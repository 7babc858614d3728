#pragma once

#include "adding/steps/flows.h"
#include "ui/kit/tableview.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/buttons.h"

namespace adding {

// The kinds of device that can be added, under five tabs; a row begins the flow of its kind. The rows come
// from the resources "DeviceGroup" and, for a user without a hub, "DeviceGroupGw": five arrays, whose
// entries are {"type code": "label"}.
class KRGuidVC : public ui::KRNavigationController,
                 public ui::TableDataSource,
                 public ui::TableDelegate,
                 public ui::KRGroupButtonDelegate {
public:
    // In the guide to the first hub, most flows end at the supperViewController and not here.
    explicit KRGuidVC(bool isGatewayGuid = true) : isGatewayGuid_(isGatewayGuid) {}

    void viewDidLoad() override;
    void navLeft() override;

    void didSelectButton(ui::GuideTitleBar&, ui::Button& tab) override { showGroup(tab.tag() - 1); }
    int numberOfRowsInSection(ui::TableView&, int) override { return int(singleDataArray_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

protected:
    ui::TableView& tableView() { return *table_; }

private:
    struct Row {
        int type;
        QString label;
    };

    void initGroup();
    void showGroup(int index);
    void add(int type);

    bool isGatewayGuid_;
    QJsonArray dataArray_;
    std::vector<Row> singleDataArray_;
    std::shared_ptr<ui::TableView> table_;
};

// The same list with the button that adds all new end points of a hub in one go.
class KROneKeyVC : public KRGuidVC {
public:
    explicit KROneKeyVC(bool isGatewayGuid = false) : KRGuidVC(isGatewayGuid) {}
    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

private:
    void autoBtnClick();
};

// Greets a user who has no hub yet, and leads to the list.
class KRGuideHelloVC : public ui::Controller {
public:
    void loadView() override;

private:
    void beginButtonClick();
};

}  // namespace adding
