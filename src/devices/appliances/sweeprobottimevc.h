#pragma once

#include "devices/base/bookingtable.h"
#include "ui/pages/krnavigationcontroller.h"

namespace devices {

// The times at which the cloud starts and stops the robot.
class SweepRobotTimeVC : public ui::KRNavigationController {
public:
    explicit SweepRobotTimeVC(Device robot) : device_(std::move(robot)) {}

    BookingTable& clockTb() { return *table_; }

    void viewDidLoad() override;
    void navRight() override { table_->addBooking(); }

private:
    Device device_;
    std::shared_ptr<BookingTable> table_;
};

// The sockets' editor, here for times of day alone.
using SRTimeVC = KPLTimeVC;

}  // namespace devices
