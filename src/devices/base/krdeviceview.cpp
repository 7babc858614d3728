#include "devices/base/krdeviceview.h"

namespace devices {
namespace {

ui::Image more(bool light)
{
    return ui::Image::named(light ? QStringLiteral("更多按钮.png")
                                  : QStringLiteral("S【设备管理】$更多按钮白色.png"));
}

}  // namespace

KRDeviceView::KRDeviceView(const QRectF& frame)
    : KRFakeNavigationView(frame), rightBtn_(std::make_shared<ui::Button>())
{
    setBackgroundColor(QColor(0xf8, 0xf8, 0xf8));
    rightBtn_->setImage(more(true));
    fakeNavigationBar().addRightButton(rightBtn_);
}

void KRDeviceView::setIsLightContent(bool light)
{
    lightContent_ = light;
    fakeNavigationBar().setIsLightContent(light);
    rightBtn_->setImage(more(light));
}

}  // namespace devices
