#include "devices/sockets/smartplugvc.h"

#include "model/reading.h"

namespace devices {

void SmartPlugVC::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    view()->setBackgroundColor(ui::look::formGround);
    setDataPoints(kind_.powerPoint ? QJsonArray{kind_.powerPoint, kind_.switchPoint}
                                   : QJsonArray{kind_.switchPoint});
    deviceView().power().setHidden(!kind_.powerPoint);
    deviceView().switchBtn().onTap(this, &SmartPlugVC::powerOnOff);
}

void SmartPlugVC::updateDpCmd(const QJsonObject& value, int dpId)
{
    if (dpId == kind_.switchPoint) {
        deviceView().setPowerOn(platform::boolOf(value[kind_.switchKey]));
    } else if (dpId == kind_.powerPoint && value.contains("power")) {
        const auto watts = value["power"];
        deviceView().power().setText(model::readingText(platform::numberOf(watts) < 0 ? 0 : watts) + 'w');
    }
}

void SmartPlugVC::powerOnOff()
{
    send(kind_.switchPoint, {{kind_.switchKey, !deviceView().switchBtn().wasSelected()}});
}

}  // namespace devices
