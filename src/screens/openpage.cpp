#include "screens/openpage.h"

#include "home/device.h"
#include "model/devicetypes.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace screens {

std::shared_ptr<ui::Controller> pageOfDevice(const std::shared_ptr<home::KRDeviceInfo>& device, int mode)
{
    // The table of types names them, but the application has no such pages.
    static const QStringList lacking{"YAPurifierVC", "ZKPurifierVC", "EZCameraVC", "CameraSelectVC"};
    const int type = device->epType.toInt();
    if (mode == 0 && model::isShakerEpType(type))
        return ui::makePage(QStringLiteral("HotTabShow"), home::Devices{device});
    const auto name = model::devicePageClassNameForEpTypeMode(type, mode);
    const bool isGeneric = name.isEmpty() || lacking.contains(name);
    return ui::makePage(isGeneric ? QStringLiteral("KRCommonController") : name, device);
}

void openAddingList()
{
    constexpr bool isGatewayGuid = false;
    ui::JJNavigationController::sharedInstance().push(
        ui::makePage(QStringLiteral("KROneKeyVC"), isGatewayGuid));
}

}  // namespace screens
