#pragma once

#include "devices/base/krdevicevc.h"

namespace devices {

// A heater. It has no controls, and no type of device opens it.
class HeaterVC : public KRDeviceVC {
public:
    using KRDeviceVC::KRDeviceVC;

    void viewDidLoad() override
    {
        KRDeviceVC::viewDidLoad();
        setDataPoints({});
    }
};

}  // namespace devices
