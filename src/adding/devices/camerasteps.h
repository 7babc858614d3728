#pragma once

#include "adding/steps/configstep.h"

namespace adding {

// Wi-Fi or cable? Either flow ends at this page's supperViewController.
class KRCamNetChooseVC : public ui::Controller {
public:
    void loadView() override;

private:
    void addChoice(double top, const QString& picture, const QString& title, Flow flow);
};

// The end of the flow of a camera on a cable.
class KRCamConfigSuccessVC : public ConfigStep {
public:
    void viewDidLoad() override;

private:
    void leftButtonClick() override { exit(); }
};

}  // namespace adding
