#include "devices/air/aircleanervc.h"

#include "devices/air/aircleanerdialog.h"
#include "devices/air/aircleanersharevc.h"
#include "devices/air/aircleanertimevc.h"
#include "devices/air/filterwarnings.h"
#include "platform/preferences.h"
#include "ui/widgets/loadingview.h"

namespace devices::air {

using ui::ZuvoLoadingView;

void AirCleanerMainViewController::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    auto& page = deviceView();
    page.fakeNavigationBar().titleLabel().setText(QStringLiteral("智能空气净化器"));
    page.setBackgroundColor(ui::look::white);
    page.setIsLightContent(false);

    page.button(Power).onTap(this, [this] { send(Power, {{"power", !state_.isOn()}}); });
    page.button(Mode).onTap(this, &AirCleanerMainViewController::askMode);
    page.button(FanSpeed).onTap(this, &AirCleanerMainViewController::askFanSpeed);
    page.button(UvLamp).onTap(this, [this] { switchOption(UvLamp, "UV", !state_.uv); });
    page.button(Anion).onTap(this, [this] { switchOption(Anion, "anion", !state_.anion); });
    page.chartBtn().onTap(this, &AirCleanerMainViewController::chartBtnAction);

    linkageInfo(device());
    addBookings();
}

void AirCleanerMainViewController::addBookings()
{
    const auto frame = deviceView().listFrame();
    bookings_ = view()->add<BookingListView>(
        frame, *this, device()->epId(), KRAirCleanerTimeVC::bookingKind(),
        [cleaner = device()](int ruleId) { return std::make_shared<KRAirCleanerTimeVC>(cleaner, ruleId); });
    ui::dress(bookings_->emptyPicture(),
              ui::PictureForm{.frame = {frame.width() / 2 - 50, frame.height() / 2 - 50, 100, 100},
                              .name = "K【空气净化器】图标列表空",
                              .hidden = true});
    bookings_->edited = [this] {
        ZuvoLoadingView::showInView(*view(), ZuvoLoadingView::Loading, 20);
        bookings_->ruleList(whileAlive([this](bool) { ZuvoLoadingView::hideInView(*view()); }));
    };
    deviceView().tsBtn().onTap(this, [this] { bookings_->addBooking(); });
    bookings_->ruleList();
}

// What the cleaner tells

void AirCleanerMainViewController::deviceStatusFetched(bool online)
{
    state_.online = online;
    redraw();
}

void AirCleanerMainViewController::updateDpCmd(const QJsonObject& report, int dpId)
{
    const bool wasOn = state_.power.value_or(false);
    state_.take(report, dpId);
    redraw();
    if (!state_.online)  // it seems to be back
        checkDeviceStatus();
    if (dpId == Pm25 && !state_.pmStr.isEmpty())
        platform::preferences().set("pmStr", state_.pmStr);
    // Power and age come in either order.
    if (state_.power == true && state_.filterLife && (dpId == FilterAge || !wasOn))
        warnOfFilter(device()->epId(), *state_.filterLife, isOnTop());
}

// The buttons

void AirCleanerMainViewController::askMode()
{
    ZuvoAirCleanerDialog::present("模式", {"自动", "手动", "睡眠"}, whileAlive([this](int row) {
                                      send(Mode, {{"mode", cleanerModes[row]}});
                                  }));
}

void AirCleanerMainViewController::askFanSpeed()
{
    ZuvoAirCleanerDialog::present("风速", {"1档", "2档", "3档", "4档", "5档"}, whileAlive([this](int row) {
                                      send(FanSpeed, {{"fanspeed", row + 1}});
                                  }));
}

void AirCleanerMainViewController::switchOption(CleanerPoint point, const QString& key, bool wanted)
{
    const QJsonObject command{{key, wanted}};
    const auto release = [=, this] {
        state_.underWay.remove(point);
        redraw();
    };
    const auto taken = [=, this] {
        state_.take(command, point);
        release();
    };
    state_.underWay.insert(point);
    redraw();
    send(point, command, taken, release);
}

void AirCleanerMainViewController::chartBtnAction()
{
    pushPage(std::make_shared<AirCleanerShareViewController>(device(), state_.pmStr,
                                                             state_.power.value_or(false)));
}

}  // namespace devices::air
