#include "screens/openpage.h"

#include "home/device.h"
#include "model/devicetypes.h"

namespace screens {

std::shared_ptr<ui::Controller> pageNamed(const QString& name, const QString& title, const std::any& argument)
{
    const auto page = ui::makePage(name, argument);
    if (!ui::hasPage(name))
        page->setTitle(title);
    return page;
}

std::shared_ptr<ui::Controller> pageOfDevice(const std::shared_ptr<home::KRDeviceInfo>& device, int mode)
{
    // The table of types names them, but the application has no such pages.
    static const QStringList lacking{"YAPurifierVC", "ZKPurifierVC", "EZCameraVC", "CameraSelectVC"};
    const int type = device->epType.toInt();
    if (mode == 0 && model::isShakerEpType(type))
        return pageNamed(QStringLiteral("HotTabShow"), device->alias(), home::Devices{device});
    const auto name = model::devicePageClassNameForEpTypeMode(type, mode);
    const bool isGeneric = name.isEmpty() || lacking.contains(name);
    return pageNamed(isGeneric ? QStringLiteral("KRCommonController") : name, device->alias(), device);
}

}  // namespace screens
