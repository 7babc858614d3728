#pragma once

#include "devices/base/krdevicevc.h"
#include "devices/lighting/curtainview.h"
#include "devices/lighting/jlmcurtainview.h"
#include "ui/kit/gesture.h"

namespace devices {

// A curtain motor that tells how far it is open. The picture shows only what it has told; dragging a half
// sends it to another opening.
class JLMCurtainVC : public KRDevicePage<JLMCurtainView>, public JLMSliderDelegate {
public:
    using KRDevicePage::KRDevicePage;

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void goBack() override;
    void sliderDidSlideTolevel(JLMSlider& slider, int level) override;

protected:
    void updateDpCmd(const QJsonObject& command, int dpId) override;
    bool hasToggles() const override { return false; }
    std::shared_ptr<ui::Controller> makeSettingVC() override;

private:
    void natureStatus();
    void refreshLastData();
    void lastDataFetchedForDataPoint(int dpId, const QJsonObject& value) override;
    void showOpening(int percent);
    void tryOpenCurtain();
    void tryStopCurtain();
    void tryCloseCurtain();
    void tryMove(CurtainMove move, JLMButton& button, platform::Ms rest);
    void leftDrag(ui::Gesture& pan);
    void rightDrag(ui::Gesture& pan);
    void drag(ui::PanGesture& pan, ui::View& other, double opensTowards);
    void setLocation(int percent);
    void adjustSpeed(int speed);
    void viewDisable(JLMSlider& slider);
    void viewEnable(JLMSlider& slider);

    std::optional<int> setLoc_;  // the opening that the motor has told last
    bool explainsTravel_ = false;
    platform::TimerId sliderRest_ = 0;
    bool isDragged_ = false;
};

}  // namespace devices
