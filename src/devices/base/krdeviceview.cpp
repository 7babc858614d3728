#include "devices/base/krdeviceview.h"

namespace devices {

KRDeviceView::KRDeviceView(const QRectF& frame) : KRFakeNavigationView(frame)
{
    setBackgroundColor(ui::look::formGround);
    fakeNavigationBar().setRightSign(ui::TopBar::Sign::More);
}

}  // namespace devices
