#pragma once

#include "ui/widgets/fakenavigationbar.h"

namespace devices {

// The view of a device page: a top bar with the way back, the device's name and its settings.
class KRDeviceView : public ui::KRFakeNavigationView {
public:
    explicit KRDeviceView(const QRectF& frame = {});

    ui::Button& rightBtn() { return *fakeNavigationBar().rightButton(); }
    // Dark on a light bar, or else white on blue.
    bool isLightContent() { return fakeNavigationBar().isLightContent(); }
    void setIsLightContent(bool light) { fakeNavigationBar().setIsLightContent(light); }
};

}  // namespace devices
