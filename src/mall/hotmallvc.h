#pragma once

#include "home/device.h"
#include "mall/mallpage.h"
#include "ui/kit/webview.h"

namespace mall {

using HotMallView = ui::WebView;

// The maker's shop on an outside marketplace. Nothing of a visit is kept.
class HotMallVC : public MallPage {
public:
    using Argument = std::pair<std::shared_ptr<home::KRDeviceInfo>, int>;  // a device and the type
    static constexpr int tabType = 2;  // with the way back; the others offer to add a device

    explicit HotMallVC(const Argument& argument) : device(argument.first), type(argument.second) {}

    const std::shared_ptr<home::KRDeviceInfo> device;
    const int type;

    void viewDidLoad() override;
    void navLeft() override;
    void navRight() override;

private:
    void finishLoading();
    void addDevice();

    std::shared_ptr<HotMallView> web_;
};

}  // namespace mall
