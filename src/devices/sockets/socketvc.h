#pragma once

#include "devices/base/bookingtable.h"
#include "devices/sockets/socketbrand.h"
#include "devices/sockets/socketview.h"
#include "model/preference.h"

namespace devices {

// A Wi-Fi socket that switches a load and meters it, with its bookings.
class MeteringSocketVC : public KRDevicePage<MeteringSocketView> {
public:
    MeteringSocketVC(Device device, const SocketBrand& brand) : KRDevicePage(std::move(device)), brand_(brand)
    {
    }

    BookingTable& bookings() { return *bookings_; }

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;

protected:
    void deviceStatusFetched(bool online) override;
    bool saysOffLine() const override { return !leaks(); }  // else the page warns of the leak
    void updateDpCmd(const QJsonObject& value, int dpId) override;
    void lastDataFetched(int, int) override;
    std::shared_ptr<ui::Controller> makeSettingVC() override;

private:
    void addBookings();
    void onLine();
    void offLine();
    void showRelay(bool on);
    void showLoad();
    void showLeakOr(const char* picture);
    bool leaks() const;
    void showEnergy(qint64 counter);
    void countFrom(qint64 counter);
    void showPowerFigure();
    void switchBtnAction(ui::Button& button);
    void resetBtnAction();
    void shareBtnAction();
    void timingBtnAction() { bookings_->addBooking(); }
    void updateKPLInfo();

    const SocketBrand& brand_;
    const model::PreferenceById<qint64> counterAtReset_{brand_.resetKey};
    std::shared_ptr<BookingTable> bookings_;
    bool checkOnline_ = false;
    bool power_ = false;                                             // the relay
    std::optional<bool> knownPower_;                                 // the same, once it has been told
    qint64 energyCounter_ = 0;                                       // of all energy, as the socket tells it
    double curVoltageNum_ = 0, curCurrentNum_ = 0, leakageNum_ = 0;  // V, mA and A
    platform::TimerId myTimer_ = 0;
    bool hasToldFailure_ = false;  // of a request for readings, since the page appeared
};

using KPLWifiSocketVC = MeteringSocketVC;
using PCSocketVC = MeteringSocketVC;

}  // namespace devices
