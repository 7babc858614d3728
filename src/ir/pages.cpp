#include "ir/pages.h"

#include "ir/irsensorvc.h"
#include "ir/remotes/irairconditionervc.h"
#include "ir/remotes/irtelevisionvc.h"
#include "ui/kit/pages.h"

namespace ir {

void registerPages()
{
    using Remote = IRDeviceController::Remote;
    ui::registerPagesWith<Device, IRSensorVC>();
    ui::registerPagesWith<Remote, IRTelevisionVC, IRAirConditionerVC>();
    ui::registerPageWith<Remote>(
        "IRSetTopBoxVC", [](const Remote& remote) { return std::make_shared<IRSetTopBoxVC>(remote); });
}

}  // namespace ir
