#pragma once

#include "devices/sensors/hotshakerview.h"
#include "devices/sensors/shakerlistener.h"
#include "linkage/noticeswitch.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/rereading.h"

namespace devices {

// A vibration sensor. It is armed while the cloud holds the rules that push its movements and double taps;
// the sensor itself knows nothing of that. Armed or not, the page raises an alarm at what it reports.
class HotShakerVC : public ui::KRNavigationController, public ShakerListener {
public:
    // Where it stands: as a main page, above the security centre, or as the first tab of a device's pages.
    enum Type { Main = 0, InCentre = 1, Tab = 2 };
    static constexpr int movePoint = 1, doubleTapPoint = 3;

    HotShakerVC(Device shaker, Type type);

    HotShakerView& shakerView() { return static_cast<HotShakerView&>(*view()); }
    void kickquilt();

    void loadView() override;
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    void navLeft() override;
    void navRight() override { popover(); }
    void touchesBegan(ui::Touch& touch) override;

private:
    void noticeOnOff(ui::Button& switcher);
    void popover() { popView_->setHidden(!popView_->isHidden()); }
    void showDefence();
    void readStatus();
    void didSubscribeNotify() override;
    void shakerDidReport(const QJsonObject& report) override;
    void shakerAlert();
    bool hasLeft() const;
    void modify();
    void deviceAliasChanged(const platform::Notice& notice);

    Type type_;
    linkage::NoticeSwitch defence_;
    ui::Rereading rereading_{*this, [this] { defence_.readAgain(rereading_.asked()); }};
    ui::Rereading status_{*this, [this] { readStatus(); }};
    std::shared_ptr<ui::View> popView_;
    std::shared_ptr<ShakerResetView> resetView_;
    platform::Registration renamed_;
};

// Opens the general guide to adding a device, above the tabs.
void addDevice();

}  // namespace devices
