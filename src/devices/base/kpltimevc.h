#pragma once

#include "devices/base/bookingeditor.h"
#include "devices/base/kpltimeview.h"

namespace devices {

// What the bookings of a kind of device switch.
struct BookedSwitch {
    QString switchTitle{};  // of the row that says on or off
    int dpId = 1;
    QJsonObject onCmd{}, offCmd{};
    bool isOnlyTiming = false;  // there are no count-downs
};

// Makes, changes or deletes one booking: the cloud switches the device at a time of day, once or on days of
// the week, or after a count-down.
class KPLTimeVC : public BookingEditor {
public:
    // Without the id of a rule it is a new booking.
    KPLTimeVC(Device device, BookedSwitch booked, int ruleId = 0);

    void loadView() override;
    void viewDidLoad() override;

private:
    KPLTimeView& timeView() { return static_cast<KPLTimeView&>(*view()); }
    void setIsTiming(bool isTiming);  // begins the time anew
    void timingButtonClick() { changeKind(true); }
    void delayTimeButtonClick() { changeKind(false); }
    void changeKind(bool isTiming);
    void getNowTime();
    void setTime(int hour, int minute);
    void updateData();
    QString powerShown() const;
    void askRepeat();
    void exeCycleHandle(const linkage::Week& week);
    void askPower();

    void takeRule(const linkage::StoredLinkage& stored) override;
    void takeTime(const linkage::CronTime& time);
    linkage::CronTime chosenTime();
    std::optional<linkage::BookingDraft> chosenBooking() override;

    BookedSwitch booked_;
    linkage::CronTime time_;  // of a count-down, hour and minute are its length
    linkage::TimeSection timeSection_ = linkage::TimePoint;  // only a stored booking can be a period
    std::optional<linkage::Week> weekData_;
    std::optional<bool> switchesOn_;
};

using PCTimeVC = KPLTimeVC;

}  // namespace devices
