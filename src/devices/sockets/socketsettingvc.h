#pragma once

#include "devices/base/krdevsettingvc.h"
#include "devices/sockets/socketbrand.h"

namespace devices {

// Yuan a kWh for all sockets, as the user typed it. While there is none, the usual one is stored.
QString electricityPrice();

// The settings of a metering socket, with the price of electricity.
class SocketSettingVC : public KRDevSettingVC {
public:
    SocketSettingVC(Device device, const SocketBrand& brand)
        : KRDevSettingVC(std::move(device)), brand_(brand)
    {
    }

    void viewDidLoad() override;

protected:
    ui::Menu rows() override;

private:
    void setElectricityPrice();

    const SocketBrand& brand_;
};

using KPLWifiSocketSettingVC = SocketSettingVC;
using PCSocketSettingVC = SocketSettingVC;

}  // namespace devices
