#include "devices/base/krdeviceview.h"

#include "ui/kit/colors.h"

namespace devices {

KRDeviceView::KRDeviceView(const QRectF& frame) : KRFakeNavigationView(frame)
{
    setBackgroundColor(ui::rgb(0xf8f8f8));
    fakeNavigationBar().setRightSign(ui::TopBar::Sign::More);
}

}  // namespace devices
