#pragma once

#include "devices/base/krdevsettingvc.h"
#include "devices/tap/defaultnotice.h"
#include "screens/zuvomessagevc.h"

namespace devices::tap {

// The sensor's taps and battery reports of the last hours.
class PKMessageVC : public screens::ZuvoMessageVC {
public:
    using ZuvoMessageVC::ZuvoMessageVC;
};

// The settings of the tap sensor: whether its taps are pushed, and its low battery.
class PKSettingVC : public KRDevSettingVC {
public:
    explicit PKSettingVC(Device sensor);

    void viewDidLoad() override;

private:
    using Linkages = QList<linkage::StoredLinkage>;

    ui::Menu rows() override;
    void message() override;

    void showLowPower();
    void searchLowPowerStatus() { powerLow_.searchRule(); }
    void readLinkages(cloud::Found<Linkages> done);
    void searchPushStatus();
    void readAgain(std::function<void(bool isCurrent)> done) override;
    void pushSwitch(bool on);
    void changeAlerts(const Linkages& linkages, bool on);
    void setPushBusy(bool busy);

    DefaultNotice powerLow_;
    std::optional<bool> pushOn_;            // nothing: it couldn't be read
    std::shared_ptr<const void> pushWork_;  // they are being read or switched
};

}  // namespace devices::tap
