#pragma once

#include "devices/base/krdevicevc.h"
#include "devices/tap/pktapbasevc.h"
#include "ui/kit/pagedots.h"

namespace devices::tap {

// Pages side by side, and a dot for each.
class PKMainView : public KRDeviceView, public ui::ScrollDelegate {
public:
    explicit PKMainView(const QRectF& frame);

    ui::ScrollView& scrollView() { return *scrollView_; }
    ui::PageDots& pageControl() { return *pageControl_; }
    void addPage(const std::shared_ptr<View>& page);

    void layoutSubviews() override;
    void didScroll(ui::ScrollView&) override;

private:
    void turnToDot();

    std::shared_ptr<ui::ScrollView> scrollView_;
    std::shared_ptr<ui::PageDots> pageControl_;
};

// The tap sensor: a page each for two to six taps. It warns of a low battery.
class PKMainVC : public KRDevicePage<PKMainView> {
public:
    using KRDevicePage::KRDevicePage;

    void viewDidLoad() override;

private:
    void updateDpCmd(const QJsonObject& value, int dpId) override;
    std::shared_ptr<ui::Controller> makeSettingVC() override;
    void initTapVC();
    void showPowerLow();

    bool isShowPowerLow_ = false;
};

}  // namespace devices::tap
