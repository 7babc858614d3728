#include "camera/ui/timedpush/krcmtimelistvc.h"

#include "camera/ui/timedpush/krcmtimevc.h"
#include "ui/kit/forms.h"
#include "ui/widgets/loadingview.h"

namespace camera {

KRCMTimeListView::KRCMTimeListView(const QRectF& frame, ui::Controller& page, const devices::Device& device)
    : BookingListView(
          frame, page, device->epId(),
          {.actions = {{linkage::tags::push, {}}}, .limit = 5, .noun = "定时推送"},
          [device](int ruleId) { return std::make_shared<KRCMTimeVC>(device, ruleId); },
          ui::Rereading::LeftToPage)
{
    setBackgroundColor(ui::look::formGround);
    setGrowsWithParent(true);
    tableView().setShowsVerticalScrollIndicator(false);
    dress(emptyPicture(),
          ui::PictureForm{.frame = {width() / 2 - 90, (height() - frame.top()) / 2 - 90, 180, 180},
                          .name = "S【设备控制】定时推送空.png",
                          .hidden = true});
    edited = [] {};  // the page loads whenever it is shown
}

std::shared_ptr<ui::TableViewCell> KRCMTimeListView::cellForRow(ui::TableView& table,
                                                                const ui::IndexPath& path)
{
    const auto cell = std::static_pointer_cast<KRCMTimeListCell>(BookingListView::cellForRow(table, path));
    if (const auto& push = bookingAt(path.row); push.time) {
        cell->whichDayPickLb().setText(push.days + '(' + push.often + ')');
        cell->whichState().setText(push.name);
    } else {
        cell->setSwitchBtnChange({});
    }
    return cell;
}

void KRCMTimeListVC::viewDidLoad()
{
    list_ = view()->add<KRCMTimeListView>(view()->bounds().adjusted(0, barHeight, 0, 0), *this, device_);
    KRNavigationController::viewDidLoad();
    setUpBar("定时推送", Back, Add);
}

void KRCMTimeListVC::viewWillAppear(bool animated)
{
    KRNavigationController::viewWillAppear(animated);
    list_->ruleList(ui::Waiting(*view()).untilAnswered());
}

}  // namespace camera
