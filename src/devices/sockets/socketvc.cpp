#include "devices/sockets/socketvc.h"

#include "cloud/data/error.h"
#include "devices/sockets/socketsettingvc.h"
#include "devices/sockets/socketsharevc.h"
#include "ui/kit/forms.h"

namespace devices {

using namespace std::chrono_literals;
using enum MeteringSocketView::Reading;

namespace {

constexpr double dangerousLeakage = 0.005;  // amperes

}  // namespace

void MeteringSocketVC::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    auto& page = deviceView();
    bar()->titleLabel().setText(QStringLiteral("凯普乐智能插座"));
    page.setBackgroundColor(ui::look::white);
    page.switchBtn().onTap(this, &MeteringSocketVC::switchBtnAction);
    page.restBtn().onTap(this, &MeteringSocketVC::resetBtnAction);
    page.shareBtn().onTap(this, &MeteringSocketVC::shareBtnAction);
    page.timingBtn().onTap(this, &MeteringSocketVC::timingBtnAction);
    offLine();
    addBookings();
}

void MeteringSocketVC::addBookings()
{
    const BookedSwitch relay{.switchTitle = QStringLiteral("插座开关"),
                             .dpId = brand_.relay.dpId,
                             .onCmd = {{brand_.relay.key, true}},
                             .offCmd = {{brand_.relay.key, false}}};
    bookings_ = view()->add<BookingTable>(deviceView().roomBelow(), *this, device(), relay,
                                          QStringList{linkage::tags::automatic, linkage::tags::sleep});
    bookings_->setGrowsWithParent(true);
    auto& empty = bookings_->emptyPicture();
    const double high = std::min(70.0, bookings_->height() - 10);
    ui::dress(empty,
              ui::PictureForm{.frame = {0, 0, high * 6 / 7, high}, .name = "K【凯普乐插座】图示列表为空"});
    empty.setCenter(bookings_->bounds().center());
    empty.setHidden(false);
    bookings_->ruleList();
}

void MeteringSocketVC::viewWillAppear(bool animated)
{
    KRDevicePage::viewWillAppear(animated);
    hasToldFailure_ = false;
    platform::cancel(myTimer_);
    if (!brand_.measuring.dpId)
        return;
    myTimer_ = platform::every(this, 5s, [this] { updateKPLInfo(); });
    if (knownPower_)  // else it is asked as soon as that is known
        updateKPLInfo();
}

void MeteringSocketVC::viewDidDisappear(bool animated)
{
    KRDevicePage::viewDidDisappear(animated);
    platform::cancel(myTimer_);
}

std::shared_ptr<ui::Controller> MeteringSocketVC::makeSettingVC()
{
    return std::make_shared<SocketSettingVC>(device(), brand_);
}

// On line and off line

// Only a change counts: the readings choose a better picture than this.
void MeteringSocketVC::deviceStatusFetched(bool online)
{
    const bool wasOnLine = std::exchange(checkOnline_, online);
    if (!online)
        offLine();
    else if (!wasOnLine)
        onLine();
}

void MeteringSocketVC::onLine()
{
    showLeakOr(brand_.pictures.idle);
    deviceView().setSwitchShown(true);
}

void MeteringSocketVC::offLine()
{
    auto& page = deviceView();
    showLeakOr(brand_.pictures.offLine);
    page.setSwitchShown(false);
    page.setSinceReset({});
    for (const auto reading : {Energy, Current, Voltage, Power})
        page.setReading(reading, {});
}

// Readings

void MeteringSocketVC::updateDpCmd(const QJsonObject& value, int dpId)
{
    const auto is = [dpId](const SocketPoint& point) { return point.dpId != 0 && point.dpId == dpId; };
    const auto measured = [&value](const SocketPoint& point) {
        return double(point.raw(value)) / point.perUnit;
    };
    auto& page = deviceView();
    if (is(brand_.relay)) {
        showRelay(platform::boolOf(value[brand_.relay.key]));
        // After a change, a socket that tells its current only when it is asked has told that of before.
        const bool isToBeAsked = brand_.measuring.dpId && std::exchange(knownPower_, power_) != power_;
        if (!isToBeAsked)
            showLoad();
        else if (platform::isWaiting(myTimer_))
            updateKPLInfo();
    } else if (is(brand_.energy)) {
        showEnergy(brand_.energy.raw(value));
    } else if (is(brand_.voltage)) {
        curVoltageNum_ = measured(brand_.voltage);
        page.setReading(Voltage, curVoltageNum_, brand_.voltage.decimals);
        showPowerFigure();
    } else if (is(brand_.current)) {
        curCurrentNum_ = measured(brand_.current);
        page.setReading(Current, curCurrentNum_);
        showLoad();
        showPowerFigure();
    } else if (is(brand_.power)) {
        page.setReading(Power, measured(brand_.power));
    } else if (is(brand_.leakage)) {
        leakageNum_ = measured(brand_.leakage);
        power_ || !leaks() || page.warnsOfLeakage() ? showLoad() : page.setPicture(brand_.pictures.off);
    }
}

// The values come in any order, and while the socket is off the leakage's own raises no warning: it only
// keeps one that stands.
void MeteringSocketVC::lastDataFetched(int, int)
{
    if (leaks())
        showLoad();
}

void MeteringSocketVC::showRelay(bool on)
{
    power_ = on;
    deviceView().switchBtn().setSelected(on);
    deviceView().setPicture(on ? brand_.pictures.idle : brand_.pictures.off);
}

// The warning stays until another value ends it.
void MeteringSocketVC::showLeakOr(const char* picture)
{
    if (leaks())
        return showLoad();
    deviceView().setLeakage({});
    deviceView().setPicture(picture);
}

bool MeteringSocketVC::leaks() const
{
    return leakageNum_ >= dangerousLeakage;
}

void MeteringSocketVC::showLoad()
{
    const auto& pictures = brand_.pictures;
    deviceView().setLeakage(leaks() ? std::optional(leakageNum_ * 1000) : std::nullopt);
    deviceView().setPicture(leaks()              ? pictures.leaking
                            : !power_            ? pictures.off
                            : curCurrentNum_ > 0 ? pictures.loaded
                                                 : pictures.idle);
}

void MeteringSocketVC::showEnergy(qint64 counter)
{
    energyCounter_ = counter;
    const QString socket = device()->epId();
    if (counterAtReset_(socket) == 0 && counter > 0) {
        // Former versions kept the sockets of both brands together, and before that one number for all of the
        // brand.
        const auto together = model::PreferenceById<qint64>(kplSocket.resetKey)(socket);
        const auto former = together > 0 ? together : platform::preferences().integer(counterAtReset_.key());
        const bool isReset = !counterAtReset_.entry({socket}).isUndefined();  // before its first reading came
        countFrom(isReset || former <= 0 ? counter : std::min(former, counter));
    }
    const double used = double(counter) - double(counterAtReset_(socket));
    const double hisElectricNum = double(counter) / brand_.energy.perUnit;
    const double lastRestNum = used / brand_.energy.perUnit;
    deviceView().setReading(Energy, hisElectricNum);
    deviceView().setSinceReset(std::max(0.0, lastRestNum));
}

void MeteringSocketVC::countFrom(qint64 counter)
{
    counterAtReset_.set(counter, device()->epId());
}

void MeteringSocketVC::showPowerFigure()
{
    if (brand_.power.dpId)
        return;
    const double relPowerNum = curVoltageNum_ * curCurrentNum_ / 1000;
    deviceView().setReading(Power, relPowerNum != 0 ? std::optional(relPowerNum) : std::nullopt);
}

// What the user does, and what the page does by itself

void MeteringSocketVC::switchBtnAction(ui::Button& button)
{
    const bool openOrclose = !button.wasSelected();
    const QJsonObject command{{brand_.relay.key, openOrclose}};
    send(brand_.relay.dpId, command, [=, this] {
        if (power_ != openOrclose)  // else the socket's reports were quicker, and they tell more
            showAsDone(brand_.relay.dpId, command);
    });
}

void MeteringSocketVC::resetBtnAction()
{
    countFrom(energyCounter_);
    deviceView().setSinceReset(0);
}

void MeteringSocketVC::shareBtnAction()
{
    pushPage(std::make_shared<SocketShareVC>(device(), brand_));
}

// Asks the socket for its readings, which come as reports.
void MeteringSocketVC::updateKPLInfo()
{
    if (isAsleep()) {
        hasToldFailure_ = true;  // the first requests after the sleep may come too early
        return;
    }
    device()->dpid = brand_.measuring.dpId;
    device()->dpCommand = QString::fromUtf8(platform::writeJson(QJsonObject{{brand_.measuring.key, true}}));
    publishDatapoint([this](const cloud::Answer& answer) {
        if (!answer.ok && checkOnline_ && !std::exchange(hasToldFailure_, true))
            cloud::ZuvoError::httpFailureWithInfo(answer.json);
    });
}

}  // namespace devices
