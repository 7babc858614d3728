#pragma once

#include "devices/air/aircleanerview.h"
#include "devices/base/bookinglistview.h"

namespace devices::air {

// The page of the air cleaner: its state and buttons, its bookings, and the warnings about its filter.
class AirCleanerMainViewController : public KRDevicePage<AirCleanerView> {
public:
    using KRDevicePage::KRDevicePage;

    void viewDidLoad() override;

protected:
    void deviceStatusFetched(bool online) override;
    bool saysOffLine() const override { return true; }
    void updateDpCmd(const QJsonObject& report, int dpId) override;

private:
    void addBookings();
    void redraw() { deviceView().redraw(state_); }
    void acControlBtnAction(CleanerPoint point);
    void selectedCell(int rowIndex);  // of the modes
    void selectedFanspeedCell(int rowIndex);
    void switchOption(CleanerPoint point, const QString& key, bool openOrclose);
    void tsBtnAction() { bookings_->addBooking(); }
    void chartBtnAction();

    CleanerState state_;
    std::shared_ptr<BookingListView> bookings_;
};

}  // namespace devices::air
