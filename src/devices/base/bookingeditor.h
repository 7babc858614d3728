#pragma once

#include "devices/base/krdevicevc.h"
#include "linkage/bookings.h"
#include "screens/timeviews.h"
#include "ui/widgets/loadingview.h"

namespace devices {

// Hidden, along the bottom of an editor's view.
std::shared_ptr<ui::Button> addDeleteTimeButton(ui::View& page, const QString& title = "删除此预约");

// A stored period can't be changed by these editors: its wheels only show it.
void showFixedPeriod(screens::SLLinkageTimeView& page, const linkage::CronTime& period);

// Base of the pages that make, change or delete one booking. It reads the stored one, saves, deletes, asks
// before the user gives up, and leaves by itself when it is done. Its view is an SLLinkageTimeView.
class BookingEditor : public ui::Controller {
public:
    using RetBlock = std::function<void(int ruleId)>;

    bool isEdit() const { return ruleId_ != 0; }
    // Called once the booking is saved or deleted. Also when the user leaves after an attempt: the cloud may
    // have done it, even if no reply has come.
    void refresh(RetBlock block) { retBlock_ = std::move(block); }

    void viewWillAppear(bool animated) override;

protected:
    // Without the id of a rule it is a new booking.
    BookingEditor(Device device, int ruleId) : device_(std::move(device)), ruleId_(ruleId) {}

    // For viewDidLoad(): wires the bar and the button, and begins to read.
    void setUp(const QString& title, ui::Button& deleteButton);
    virtual void takeRule(const linkage::StoredLinkage& stored) = 0;
    // What is to be saved, without its ids. If something is wrong with it, this tells the user and answers
    // nothing.
    virtual std::optional<linkage::BookingDraft> chosenBooking() = 0;

private:
    ui::KRFakeNavigationBar& bar();
    void ruleDetailInfo();
    void rightButtonClick();
    void deleteTimeButtonClick();
    void leftButtonClick();
    void continueAddKR();  // the user gives up
    void finish(int ruleId);

    Device device_;
    int ruleId_;
    std::optional<linkage::StoredLinkage> stored_;
    RetBlock retBlock_;
    ui::SingleWait request_;
    std::weak_ptr<ui::View> question_;  // whether the user gives up
    bool hasWritten_ = false;
};

}  // namespace devices
