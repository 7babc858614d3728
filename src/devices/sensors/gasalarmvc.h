#pragma once

#include "devices/base/controlpage.h"
#include "devices/sensors/alarmviews.h"

namespace devices {

class GasAlarmView : public KRDeviceView {
public:
    explicit GasAlarmView(const QRectF& frame);

    std::shared_ptr<AlarmSign> alarmIcon;
    std::shared_ptr<ui::Button> openButton, closeButton;
    std::shared_ptr<HistoryPanel> messageView;

private:
    std::shared_ptr<ui::Button> addValveButton(double y, const QString& title, const QString& picture);
};

// A gas detector with the valve that it drives. Its "alarm" is true while all is well.
class GasAlarmVC : public AlarmPage<ControlPage<GasAlarmView>> {
public:
    using AlarmPage::AlarmPage;

    void viewDidLoad() override;

private:
    void showWhatIsKnown() override;
    bool hasToggles() const override { return false; }  // the valve can be shut at once, on any line
    std::shared_ptr<ui::Controller> makeSettingVC() override;
};

}  // namespace devices
