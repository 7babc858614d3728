#include "devices/appliances/sweeprobottimevc.h"

#include "ui/kit/forms.h"
#include "ui/widgets/loadingview.h"

namespace devices {

using namespace ui;

void SweepRobotTimeVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpBar("预约", Back, Add);
    view()->setBackgroundColor(look::mallGround);

    constexpr double top = 84;
    const double width = view()->width(), height = view()->height();
    const BookedSwitch booked{.switchTitle = "开关",
                              .dpId = 1,
                              .onCmd = {{"set_state", 2}},
                              .offCmd = {{"set_state", 1}},
                              .isOnlyTiming = true};
    table_ = view()->add<BookingTable>(QRectF(0, top, width, height - top), *this, device_, booked);
    table_->setGrowsWithParent(true);
    auto& clockImg = table_->emptyPicture();
    dress(clockImg, PictureForm{.frame = {0, 0, 150, 111}, .name = "robot_no_bookings", .hidden = true});
    clockImg.setCenter({width / 2, (height - barHeight) / 2 - top});
    table_->edited = [this] { table_->ruleList(Waiting(*view(), {.seconds = 20}).untilAnswered()); };
    table_->ruleList();
}

}  // namespace devices
