#pragma once

#include "adding/steps/configstep.h"

namespace adding {

using KRCamNetChooseView = StepView;
using KRCamConfigSuccessView = StepView;

// Wi-Fi or cable? Either flow ends at this page's supperViewController.
class KRCamNetChooseVC : public ui::Controller {
public:
    void loadView() override;

private:
    ui::Button& addChoice(double top, const QString& picture, const QString& title);
    void wifiButtonClick() { begin(Flow::CameraConfigMgr); }
    void lanButtonClick() { begin(Flow::KRCamLanConfigMgr); }
    void begin(Flow flow);
};

// The end of the flow of a camera on a cable.
class KRCamConfigSuccessVC : public ConfigStep {
public:
    void viewDidLoad() override;

private:
    void leftButtonClick() override { nextBtnClick(); }
    void nextBtnClick() { exit(); }
};

}  // namespace adding
