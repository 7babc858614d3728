#pragma once

#include "linkage/rulelist.h"
#include "linkage/ui/swipelist.h"
#include "screens/rulereading.h"

namespace linkage {

// A linkage's name and its switch.
class SLLinkageListCell : public ui::SwipeCell {
public:
    SLLinkageListCell();

    ui::Label& nameLabel() { return *name_; }
    ui::Button& powerButton() { return *power_; }
    ui::ImageView& linkIcon() { return *icon_; }  // without a picture
    void layoutSubviews() override;

private:
    std::shared_ptr<ui::ImageView> icon_;
    std::shared_ptr<ui::Label> name_;
    std::shared_ptr<ui::Button> power_;
};

// The list, and a picture for when it is empty.
class SLLinkageListView : public SwipeListView {
public:
    explicit SLLinkageListView(const QRectF& frame);

    ui::ImageView& emptyImageView() { return *empty_; }
    void layoutSubviews() override { empty_->setCenter(bounds().center()); }

private:
    std::shared_ptr<ui::ImageView> empty_;
};

// The user's linkages, to be switched and deleted. Only with "do it yourself" are they made and edited here.
class SLLinkageListVC : public SwipeListVC {
public:
    explicit SLLinkageListVC(bool diy = false);

    void loadView() override { setView(std::make_shared<SLLinkageListView>(wholeScreen())); }
    void viewDidLoad() override;
    void navRight() override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(linkages_.rules().size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView&, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    void update() override { ruleList(); }
    void ruleList();
    void powerOn(ui::Button& button);
    void deleteTapped(int row) override;
    void remove(int ruleId);

    bool diy_;
    RuleList linkages_;
    screens::RuleReading reading_{*this, linkages_, ui::Rereading::LeftToPage};
};

}  // namespace linkage
