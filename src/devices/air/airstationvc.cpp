#include "devices/air/airstationvc.h"

#include "ui/kit/colors.h"

namespace devices::air {

using namespace std::chrono_literals;

void AirStationVC::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    auto& page = deviceView();
    page.setIsLightContent(false);
    page.fakeNavigationBar().titleBgView().setImage(ui::Image::filled(ui::rgb(0x041b5c)));
    page.scrollView().setDelegate(this);
    refreshHeaderView_ = page.scrollView().add<ui::KRRefreshHeaderView>(QRectF(0, -40, page.width(), 80));
    refreshHeaderView_->setDelegate(this);
    refreshHeaderView_->imageView().setImage(ui::Image::named("as_refresh.png"));
}

void AirStationVC::viewDidAppear(bool animated)
{
    KRDevicePage::viewDidAppear(animated);
    doneLoadingTableViewData();
}

void AirStationVC::deviceStatusFetched(bool online)
{
    for (const auto& tile : deviceView().tiles())
        online ? tile->textView().online() : tile->textView().offline();
}

void AirStationVC::updateDpCmd(const QJsonObject& report, int dpId)
{
    deviceView().updateDpCmd(report, dpId);
    doneLoadingTableViewData();
}

std::shared_ptr<ui::Controller> AirStationVC::makeSettingVC()
{
    return std::make_shared<ASSettingVC>(device());
}

// The pull

void AirStationVC::didScroll(ui::ScrollView& scroll)
{
    refreshHeaderView_->pullRefreshScrollViewDidScroll(scroll);
}

void AirStationVC::didEndDragging(ui::ScrollView& scroll, bool)
{
    refreshHeaderView_->pullRefreshScrollViewDidEndDragging(scroll);
}

void AirStationVC::refresh()
{
    for (const auto& tile : deviceView().tiles())
        tile->slideToLeft();
}

void AirStationVC::pullRefreshTableHeaderDidTriggerRefresh(ui::KRRefreshHeaderView&)
{
    refresh();
    platform::cancel(givingUp_);
    givingUp_ = platform::after(this, 30s, [this] { doneLoadingTableViewData(); });
}

void AirStationVC::doneLoadingTableViewData()
{
    refreshHeaderView_->pullRefreshScrollViewDataSourceDidFinishedLoading(deviceView().scrollView());
}

ui::Menu ASSettingVC::rows()
{
    // Nothing would ring, and a switch that is on would promise it.
    const auto alert = [](const char* title) {
        return ui::MenuRow{.title = title, .subtitle = "暂不支持", .toggled = [](bool) {}, .enabled = false};
    };
    return {{modifyRow(), alert("pm2.5污染警报"), alert("vol浓度污染警报")}};
}

}  // namespace devices::air
