#pragma once

#include "devices/base/krdevsettingvc.h"
#include "devices/sensors/gatemagnetismview.h"
#include "screens/zuvomessagevc.h"

namespace devices {

// A door sensor: the door as it stands, and whether its opening is pushed.
class GateMagnetismVC : public KRDevicePage<GateMagnetismView> {
public:
    explicit GateMagnetismVC(Device door);

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

private:
    void noticeOnOff(ui::Button& half);
    void showHistory();
    void showNotices();
    void updateDpCmd(const QJsonObject& command, int dpId) override;
    void deviceStatusFetched(bool online) override { deviceView().setOnline(online); }
    void showWhatIsKnown() override;
    bool saysOffLine() const override { return true; }
    std::shared_ptr<ui::Controller> makeSettingVC() override;

    linkage::NoticeSwitch notices_;
    ui::Rereading rereading_{*this, [this] { notices_.readAgain(rereading_.asked()); },
                             ui::Rereading::LeftToPage};
};

// Its settings. They switch the same rule as the page, so each of the two reads it whenever it appears.
class GMSettingVC : public KRDevSettingVC {
public:
    explicit GMSettingVC(Device door);

    void viewWillAppear(bool animated) override;

private:
    ui::Menu rows() override { return {{modifyRow(), noticeRow()}, {historyRow(), upgradeRow()}}; }
    void history() override;
};

// When the door was opened and shut.
class GMMessageVC : public screens::ZuvoMessageVC {
public:
    explicit GMMessageVC(const Device& door);
};

}  // namespace devices
