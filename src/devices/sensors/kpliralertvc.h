#pragma once

#include "devices/sensors/alarmviews.h"

namespace devices {

class KPLIRView : public KRDeviceView {
public:
    explicit KPLIRView(const QRectF& frame);

    AlarmSign& security() { return *security_; }
    HistoryPanel& historyBoard() { return *history_; }
    void setIsPowerlow(bool low) { lowPowerAlertView_->setHidden(!low); }
    void setIsTamperring(bool open) { tamperAlertView_->setHidden(!open); }

private:
    std::shared_ptr<ui::View> addBadge(double x, const char* picture, const QString& text);

    std::shared_ptr<AlarmSign> security_;
    std::shared_ptr<ui::View> lowPowerAlertView_, tamperAlertView_;
    std::shared_ptr<HistoryPanel> history_;
};

// The battery alarms for movement, smoke and gas. They differ only in what their alarm pushes.
class KPLIRAlertVC : public AlarmPage<KRDevicePage<KPLIRView>> {
public:
    // "%1" in the push stands for the device's name.
    KPLIRAlertVC(Device sensor, QString alarmPush)
        : AlarmPage(std::move(sensor)), alarmPush_(std::move(alarmPush))
    {
    }

    void viewDidLoad() override;

private:
    void updateDpCmd(const QJsonObject& command, int dpId) override;
    bool hasToggles() const override { return false; }
    std::shared_ptr<ui::Controller> makeSettingVC() override;

    QString alarmPush_;
};
using KPLSmogAlarmVC = KPLIRAlertVC;
using KPLGasAlarmVC = KPLIRAlertVC;

}  // namespace devices
