#pragma once

#include "ui/widgets/fakenavigationbar.h"

namespace devices {

// The view of a device page: a top bar with the way back, the device's name and its settings.
class KRDeviceView : public ui::KRFakeNavigationView {
public:
    explicit KRDeviceView(const QRectF& frame = {});

    ui::Button& rightBtn() { return *rightBtn_; }
    // Dark on a light bar, or else white on blue.
    bool isLightContent() const { return lightContent_; }
    void setIsLightContent(bool light);

private:
    std::shared_ptr<ui::Button> rightBtn_;
    bool lightContent_ = false;
};

}  // namespace devices
