#pragma once

#include "devices/base/bookingeditor.h"

namespace devices::air {

class KRAirCleanerTimeView : public screens::SLLinkageTimeView {
public:
    explicit KRAirCleanerTimeView(const QRectF& frame);

    ui::Button& deleteTimeButton() { return *delete_; }

private:
    std::shared_ptr<ui::Button> delete_;
};

// One booking of an air cleaner: at a time of day, on one of the next days or every week, it is switched on,
// perhaps in a mode, or off.
class KRAirCleanerTimeVC : public BookingEditor {
public:
    explicit KRAirCleanerTimeVC(Device cleaner, int ruleId = 0) : BookingEditor(std::move(cleaner), ruleId) {}

    static linkage::BookingKind bookingKind();  // for the list of them

    void loadView() override;
    void viewDidLoad() override;

private:
    KRAirCleanerTimeView& timeView() { return static_cast<KRAirCleanerTimeView&>(*view()); }
    void getNowTime();
    void timePicked(int hour, int minute);
    void chooseDay(int ahead);  // once, so many days after today
    QString cycleText() const;
    void updateData();
    void askCycle();
    void askDays();
    void askAction();
    void takeRule(const linkage::StoredLinkage& stored) override;
    void takeTime(const linkage::CronTime& time);
    void updateAction(const QJsonObject& command);
    std::optional<linkage::BookingDraft> chosenBooking() override;

    linkage::CronTime time_;
    QDate chosenDay_;  // by the user; time_ has tomorrow when it is too late for today
    bool repeats_ = false;
    int actionType_ = 0;  // in the table of actions, from 1; 0 when the stored one is none of them
};

}  // namespace devices::air
