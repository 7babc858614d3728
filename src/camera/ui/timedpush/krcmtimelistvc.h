#pragma once

#include "devices/base/bookinglistview.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/cells.h"

namespace camera {

using KRCMTimeListCell = ui::AirCleanerTimeTableViewCell;

// Its rows tell a push's name in the place of an action.
class KRCMTimeListView : public devices::BookingListView {
public:
    KRCMTimeListView(const QRectF& frame, ui::Controller& page, const devices::Device& device);

    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
};

// The times at which the cloud reminds the user of a camera, at most five.
class KRCMTimeListVC : public ui::KRNavigationController {
public:
    explicit KRCMTimeListVC(devices::Device device) : device_(std::move(device)) {}

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void navRight() override { list_->addBooking(); }

private:
    devices::Device device_;
    std::shared_ptr<KRCMTimeListView> list_;
};

}  // namespace camera
