#pragma once

#include "devices/air/airstationview.h"
#include "devices/base/krdevsettingvc.h"
#include "ui/kit/refresh.h"

namespace devices::air {

// The page of the air station. It only shows: a pull fetches nothing, and waits for the next value.
class AirStationVC : public KRDevicePage<AirStationView>,
                     public ui::ScrollDelegate,
                     public ui::KRRefreshHeaderDelegate {
public:
    using KRDevicePage::KRDevicePage;

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void refresh();                      // turns every tile back to its text
    void loadChartByDayWithDpid(int) {}  // there are no charts

    void didScroll(ui::ScrollView& scroll) override;
    void didEndDragging(ui::ScrollView& scroll, bool willDecelerate) override;
    void pullRefreshTableHeaderDidTriggerRefresh(ui::KRRefreshHeaderView& header) override;

protected:
    void deviceStatusFetched(bool online) override;
    bool saysOffLine() const override { return true; }
    void updateDpCmd(const QJsonObject& report, int dpId) override;
    bool hasToggles() const override { return false; }
    std::shared_ptr<ui::Controller> makeSettingVC() override;

private:
    void doneLoadingTableViewData();

    std::shared_ptr<ui::KRRefreshHeaderView> refreshHeaderView_;
    platform::TimerId givingUp_ = 0;
};

// Its settings. The two alerts can't be had.
class ASSettingVC : public KRDevSettingVC {
public:
    using KRDevSettingVC::KRDevSettingVC;

protected:
    ui::Menu rows() override;
};

}  // namespace devices::air
