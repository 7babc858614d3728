#pragma once

#include "devices/base/krdevicevc.h"
#include "devices/sockets/smartplugview.h"

namespace devices {

// In what the plugs differ.
struct PlugKind {
    int switchPoint;
    const char* switchKey;
    int powerPoint;  // 0 for one that doesn't measure
};

// A plug that only switches, and perhaps tells its power.
class SmartPlugVC : public KRDevicePage<SmartPlugView> {
public:
    SmartPlugVC(Device device, const PlugKind& kind) : KRDevicePage(std::move(device)), kind_(kind) {}

    void viewDidLoad() override;

protected:
    void deviceStatusFetched(bool online) override { deviceView().setIsOffLine(!online); }
    bool saysOffLine() const override { return true; }
    void updateDpCmd(const QJsonObject& value, int dpId) override;

private:
    void powerOnOff();

    PlugKind kind_;
};

using KPLSmartPlugVC = SmartPlugVC;
using KPLSocketVC = SmartPlugVC;

}  // namespace devices
