#pragma once

#include "devices/sockets/bookingtable.h"
#include "devices/sockets/socketbrand.h"
#include "devices/sockets/socketview.h"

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
    void updateDpCmd(const QJsonObject& value, int dpId) override;
    std::shared_ptr<ui::Controller> makeSettingVC() override;

private:
    void addBookings();
    void onLine();
    void offLine();
    void showRelay(bool on);
    void showLoad();
    void showEnergy(qint64 counter);
    void showPowerFigure();
    void switchBtnAction();
    void restBtnAction();
    void shareBtnAction();
    void updateKPLInfo();

    const SocketBrand& brand_;
    std::shared_ptr<BookingTable> bookings_;
    bool isOnLine_ = false;
    bool power_ = false;  // the relay
    qint64 counter_ = 0;  // of all energy, as the socket tells it
    double volts_ = 0, milliamperes_ = 0, leakage_ = 0;
    platform::TimerId measuring_ = 0;
    bool toldMeasuringFailure_ = false;
};

using KPLWifiSocketVC = MeteringSocketVC;
using PCSocketVC = MeteringSocketVC;

}  // namespace devices
