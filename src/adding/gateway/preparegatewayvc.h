#pragma once

#include "adding/steps/binding.h"
#include "home/zuvomanager.h"
#include "screens/hubform.h"
#include "ui/kit/controller.h"
#include "ui/kit/tableview.h"

namespace adding {

// No page of the application opens this: found hubs are offered by hubsheet.h.
// Lists all hubs of the home network for a user who has just logged in, and binds the one that is tapped.
class PrepareGatewayVC : public ui::Controller, public ui::TableDataSource, public ui::TableDelegate {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(currentData_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    void setCurrentData(const home::Broadcasts& hubs);
    void scanButtonClick();
    void bind(const std::shared_ptr<Gateway>& gateway, bool isNewPwd);

    std::shared_ptr<ui::TableView> table_;
    std::shared_ptr<ui::ImageView> rotateImageView_;
    home::Broadcasts currentData_;
    Binding binding_;
};

// Gives a hub that was just bound a name and an access password of its own.
class PrepareGatewayAddVC : public ui::Controller {
public:
    explicit PrepareGatewayAddVC(const Gateway& gateway) : gateway_(gateway) {}

    void loadView() override;
    void viewDidLoad() override;
    void viewWillAppear(bool) override { form().fakeNavigationBar().setIsLightContent(true); }

private:
    screens::PrepareGatewayAddView& form() { return static_cast<screens::PrepareGatewayAddView&>(*view()); }
    void clickNextButton();

    Gateway gateway_;
};

}  // namespace adding
