#pragma once

#include "devices/tap/pktappublic.h"
#include "ui/kit/forms.h"
#include "ui/kit/tableview.h"

namespace devices::tap {

inline constexpr double rowHeight = 60;

void dressAsSwitch(ui::Button& button);  // selected is on

// The page of one number of taps: what the user does with the sensor, a switch, and what happens then.
// It is as high as the screen, though its last 94 points lie behind the main page's edge.
class PKTapView : public ui::ScrollView {
public:
    PKTapView(const QRectF& frame, int taps);

    ui::Button& enableButton() { return *enableButton_; }
    ui::Button& editButton() { return *editButton_; }
    ui::Button& noDataButton() { return *noDataButton_; }
    ui::TableView& tableView() { return *tableView_; }

    void noData(bool isEmpty);  // the large button in the place of the switch's row and the list
    void setRows(int count);    // makes room for them and shows them anew

    void layoutSubviews() override;

private:
    void addHeader(int taps);
    void addSwitchRow(bool isEditable);

    std::shared_ptr<View> nextHeadView_;
    std::shared_ptr<ui::Button> enableButton_, editButton_, noDataButton_;
    std::shared_ptr<ui::TableView> tableView_;
    int rows_ = 0;
};
using PKTwTapView = PKTapView;
using PKThrTapView = PKTapView;
using PKFouTapView = PKTapView;
using PKFivTapView = PKTapView;
using PKSixTapView = PKTapView;

// A device that the taps act on: its icon, its name and what it does.
class PKTapCell : public ui::TableViewCell {
public:
    PKTapCell();

    ui::ImageView& epImageView() { return *epImageView_; }
    ui::Label& epNameLabel() { return *epNameLabel_; }
    ui::Label& actionLabel() { return *actionLabel_; }

    // The actions of one end point. For four and six taps it puts them into words itself.
    void setActionInfo(const Devices& actionInfo, int tapType);

    void prepareForReuse() override { filling_.drop(); }
    void layoutSubviews() override;

private:
    void askName(const home::EPDevice& device);

    std::shared_ptr<ui::ImageView> epImageView_;
    std::shared_ptr<ui::Label> epNameLabel_, actionLabel_;
    platform::Newest filling_;
};

// A device that the user has yet to buy. The whole row takes the touch.
class PKTapFakeDataCell : public PKTapCell {
public:
    PKTapFakeDataCell();
    void layoutSubviews() override;

private:
    std::shared_ptr<ui::Button> buyButton_;
};

}  // namespace devices::tap
