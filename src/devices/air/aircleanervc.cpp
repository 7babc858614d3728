#include "devices/air/aircleanervc.h"

#include "devices/air/aircleanerdialog.h"
#include "devices/air/aircleanersharevc.h"
#include "devices/air/aircleanertimevc.h"
#include "devices/air/filterwarnings.h"
#include "platform/preferences.h"
#include "ui/widgets/loadingview.h"

namespace devices::air {

void AirCleanerMainViewController::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    auto& page = deviceView();
    page.fakeNavigationBar().titleLabel().setText(QStringLiteral("智能空气净化器"));
    page.setBackgroundColor(ui::look::white);
    page.setIsLightContent(false);

    for (const auto point : {Power, Mode, FanSpeed, UvLamp, Anion})
        page.button(point).onTap(this, [=, this] { acControlBtnAction(point); });
    page.tsBtn().onTap(this, &AirCleanerMainViewController::tsBtnAction);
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
    bookings_->setGrowsWithParent(true);
    auto& clockImg = bookings_->emptyPicture();
    ui::dress(clockImg, ui::PictureForm{.frame = {frame.width() / 2 - 50, frame.height() / 2 - 50, 100, 100},
                                        .name = "K【空气净化器】图标列表空",
                                        .hidden = true});
    bookings_->edited = [this] {
        bookings_->ruleList(ui::Waiting(*view(), {.seconds = 20}).untilAnswered());
    };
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
    if (isCurrent(dpId))
        state_.online = true;  // the cleaner has reported, whatever the cloud said last
    state_.take(report, dpId);
    redraw();
    if (dpId == Pm25 && !state_.pmStr.isEmpty())
        platform::preferences().set("pmStr", state_.pmStr);
    // Power and age come in either order.
    if (state_.power == true && state_.agePer && (dpId == FilterAge || !wasOn))
        warnOfFilter(device()->epId(), *state_.agePer, isOnTop());
}

// The buttons

void AirCleanerMainViewController::acControlBtnAction(CleanerPoint point)
{
    auto& button = deviceView().button(point);
    // What is chosen in a dialog is sent in the name of the button that opened it.
    const auto chosen = [&](void (AirCleanerMainViewController::*choose)(int)) {
        return whileAlive([=, this, &button](int row) { button.act([=, this] { (this->*choose)(row); }); });
    };
    switch (point) {
        case Mode:
            return ZuvoAirCleanerDialog::present("模式", {"自动", "手动", "睡眠"},
                                                 chosen(&AirCleanerMainViewController::selectedCell));
        case FanSpeed:
            return ZuvoAirCleanerDialog::present("风速", {"1档", "2档", "3档", "4档", "5档"},
                                                 chosen(&AirCleanerMainViewController::selectedFanspeedCell));
        case UvLamp:
            return switchOption(UvLamp, "UV", !button.wasSelected());
        case Anion:
            return switchOption(Anion, "anion", !button.wasSelected());
        default:
            return send(Power, {{"power", !button.wasSelected()}});
    }
}

void AirCleanerMainViewController::selectedCell(int rowIndex)
{
    send(Mode, {{"mode", cleanerModes[rowIndex]}});
}

void AirCleanerMainViewController::selectedFanspeedCell(int rowIndex)
{
    send(FanSpeed, {{"fanspeed", rowIndex + 1}});
}

void AirCleanerMainViewController::switchOption(CleanerPoint point, const QString& key, bool openOrclose)
{
    const QJsonObject command{{key, openOrclose}};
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
