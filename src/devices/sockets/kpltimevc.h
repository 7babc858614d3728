#pragma once

#include "devices/base/krdevicevc.h"
#include "devices/sockets/kpltimeview.h"
#include "linkage/rules.h"

namespace devices {

// What the bookings of a kind of device switch.
struct BookedSwitch {
    QString switchTitle{};  // of the row that says on or off
    int dpId = 1;
    QJsonObject onCmd{}, offCmd{};
    bool isOnlyTiming = false;  // there are no count-downs
};

// Makes, changes or deletes one booking: the cloud switches the device at a time of day, once or on days of
// the week, or after a count-down. It leaves by itself when it is done.
class KPLTimeVC : public ui::Controller {
public:
    using RetBlock = std::function<void(int ruleId)>;

    // Without the id of a rule it is a new booking.
    KPLTimeVC(Device device, BookedSwitch booked, int ruleId = 0);

    bool isEdit() const { return ruleId_ != 0; }
    void refresh(RetBlock block) { retBlock_ = std::move(block); }  // called once it is saved or deleted

    void loadView() override;
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

private:
    KPLTimeView& timeView() { return static_cast<KPLTimeView&>(*view()); }
    void setIsTiming(bool isTiming);  // begins the time anew
    void setTime(int hour, int minute);
    void updateData();
    QString powerShown() const;
    void askRepeat();
    void askPower();

    void ruleDetailInfo();
    void takeRule(const linkage::StoredLinkage& stored);
    void takeTime(const linkage::CronTime& time);
    linkage::CronTime chosenTime();
    void rightButtonClick();
    void deleteTimeButtonClick();
    void leftButtonClick();
    bool beginRequest();  // unless one is under way
    void endRequest();
    void finish(int ruleId);

    Device device_;
    BookedSwitch booked_;
    int ruleId_;
    std::optional<int> modeId_;  // once the stored booking is here
    RetBlock retBlock_;
    linkage::CronTime time_;  // of a count-down, hour and minute are its length
    std::optional<linkage::Week> weekData_;
    std::optional<bool> switchesOn_;
    bool isBusy_ = false;
};

using PCTimeVC = KPLTimeVC;

}  // namespace devices
