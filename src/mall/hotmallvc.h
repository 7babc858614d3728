#pragma once

#include "home/device.h"
#include "mall/mallpage.h"
#include "ui/kit/webview.h"

namespace mall {

// The maker's shop on an outside marketplace. Nothing of a visit is kept.
class HotMallVC : public MallPage {
public:
    using Argument = std::pair<std::shared_ptr<home::KRDeviceInfo>, int>;  // a device and the type
    static constexpr int tabType = 2;  // with the way back; the others offer to add a device

    explicit HotMallVC(const Argument& argument) : device(argument.first), type(argument.second) {}

    const std::shared_ptr<home::KRDeviceInfo> device;
    const int type;

    ui::WebView& webView() { return *web_; }
    void viewDidLoad() override;
    void navLeft() override;
    void navRight() override;

private:
    void finishLoading();

    std::shared_ptr<ui::WebView> web_;
};

}  // namespace mall
