#include "devices/lighting/zsswitchvc.h"

#include "platform/log.h"

namespace devices {

using namespace std::chrono_literals;

void ZSSwitchVC::viewDidLoad()
{
    KRDeviceVC::viewDidLoad();
    for (int dpId = 1; auto* gang = deviceView().gang(dpId); ++dpId)
        gang->onTap(this, &ZSSwitchVC::switchClick);
}

void ZSSwitchVC::dataPointsFetched(const QJsonArray& dataPoints)
{
    deviceView().setDpList(dataPoints);
}

void ZSSwitchVC::switchClick(ui::Button& button)
{
    button.disableFor(500ms);
    send(button.tag(), {{"sw", !button.wasSelected()}});
}

void ZSSwitchVC::updateDpCmd(const QJsonObject& command, int dpId)
{
    LOG("cmd:" + QString::fromUtf8(platform::writeJson(command)));
    LOG("dpId:" + QString::number(dpId));
    if (auto* gang = deviceView().gang(dpId))
        gang->setSelected(platform::boolOf(command["sw"]));
}

}  // namespace devices
