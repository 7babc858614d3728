#pragma once

#include "adding/steps/configstep.h"
#include "platform/qrcamera.h"

// The two ways of entering the code on a label: by the camera, or by hand.
namespace adding {

// Whether the phone's system is new enough to read QR codes.
bool systemReadsCodes();

using QRScannView = StepView;
using SNInPutView = StepView;

class CodeStep : public ConfigStep {
protected:
    // A hub's access id is bound at once, an end point's serial goes to the next step; all else is refused.
    // Nothing is taken while a binding waits for its answer.
    void takeCode(const QString& code);
    ui::Button& addSwitchButton(ui::ButtonForm form);  // to the other way

private:
    void leftButtonClick() override { exit(); }
    void bound(bool ok, const cloud::Answer& answer);
};

class QRScannVC : public CodeStep {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool) override { stopAnimating(); }

private:
    void setupCamera();
    void cameraFailed();
    void captureOutput(const QString& code);
    void animation1();
    void stopAnimating();
    void snInput() { subStepNext(); }

    std::unique_ptr<platform::QrCamera> camera_;
    std::shared_ptr<ui::ImageView> preview_, line_;
    QString inSight_;  // a code counts once for as long as it is held before the camera
    platform::TimerId outOfSight_ = 0;
    int num_ = 0;  // steps of the line, down and up again
};

class SNInPutVC : public CodeStep {
public:
    void viewDidLoad() override;
    void viewWillDisappear(bool) override { view()->endEditing(); }

private:
    void nextStep();
    void switchToQRScan();

    std::shared_ptr<ui::TextField> input_sn_;
};

}  // namespace adding
