// Linked to the application's own main: tells of its first picture, or, with AWAITS_DEVICES, of the first one
// that shows the devices on the home page.
#include "benches/athome.h"
#include "painted.h"

namespace {

void watch()
{
    const bool awaitsDevices = !qEnvironmentVariableIsEmpty("AWAITS_DEVICES");
    static const bench::Painted painted(*qApp, [=] { return !awaitsDevices || bench::isHomeShown(); });
}

}  // namespace

Q_COREAPP_STARTUP_FUNCTION(watch)
