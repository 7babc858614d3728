#pragma once

#include "devices/appliances/sweeprobotview.h"

namespace devices {

// The sweeping robot: its modes, steering by hand, and the way to its bookings.
class SweepRobotVC : public ControlPage<SweepRobotView> {
public:
    using ControlPage::ControlPage;

    void viewDidLoad() override;

private:
    void deviceStatusFetched(bool online) override;
    bool saysOffLine() const override { return true; }
    void showWhatIsKnown() override { deviceView().syncLb->setHidden(isMarked()); }
    void wsState(qint64 state);
    void clockAction();
    void sliderValueChanged();
    void showArea(qint64 code);

    QString workState_;  // as last reported
    bool checkOnline_ = true;
    qint64 area_ = 0;  // the code that was last reported or taken
};

}  // namespace devices
