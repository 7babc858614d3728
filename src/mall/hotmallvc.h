#pragma once

#include "home/device.h"
#include "mall/mallpage.h"
#include "ui/kit/webview.h"

namespace mall {

// All below the top bar. The loading overlay covers only this: a shop that goes on loading must leave the way
// back free.
class HotMallView : public ui::View {
public:
    explicit HotMallView(const QRectF& frame) : View(frame), webView(addFilling<ui::WebView>(*this, 0, 0)) {}

    const std::shared_ptr<ui::WebView> webView;
};

// The maker's shop on an outside marketplace. Its basket and login last as long as the visit, and nothing of
// that is kept.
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
    void addDevice();

    std::shared_ptr<HotMallView> shop_;
    ui::Waiting loading_;
};

}  // namespace mall
