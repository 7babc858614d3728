#pragma once

#include "adding/steps/wifientry.h"
#include "gateway/models.h"
#include "model/devicetypes.h"
#include "ui/widgets/waitsheets.h"

namespace adding {

using CCConfigCameraView = StepView;

// Tells cameras that have no cable the home's Wi-Fi. It only sends: nothing is looked for or bound.
class CCConfigCameraVC : public ui::Controller {
public:
    // The types of camera, by how they listen. Nothing is sent to any other.
    static constexpr int byHandOver = model::cameraType, byMulticast = model::liveCameraType;

    explicit CCConfigCameraVC(int type) : type_(type) {}

    void loadView() override { setView(std::make_shared<CCConfigCameraView>(wholeScreen())); }
    void viewDidLoad() override;
    void viewWillAppear(bool) override { bar().setIsLightContent(true); }
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

private:
    CCConfigCameraView& form() { return static_cast<CCConfigCameraView&>(*view()); }
    ui::KRFakeNavigationBar& bar() { return form().fakeNavigationBar(); }
    void addFields();
    void showCurrentWifi();  // another name that was typed stays until the phone joins another Wi-Fi
    void showPwdButtonClick(ui::Button& box);
    void sureButtonClick();
    void handOver(const WifiEntry& wifi);
    void searchHac(const Params& params, int event);
    void multicast(const WifiEntry& wifi);
    void stopSending();

    int type_;
    std::shared_ptr<ui::TextField> ssidTF_, pwdTF_;
    std::shared_ptr<ui::ZuvoCountBaseView> waitingView_;  // while something is sent
    provisioning::Transmitter transmitter_{provisioning::Transmitter::Camera};
    platform::Registration network_;
    QString shownWifi_;  // the last Wi-Fi that the phone was seen on
    int confirmations_ = 0;
};

}  // namespace adding
