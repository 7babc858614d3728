#pragma once

#include "ir/add/addpage.h"
#include "ui/widgets/waveview.h"

namespace ir {

// The two steps of a scan: a circle that asks to be pressed, then a ring for each code that has worked.
class IRDeviceScanView : public ui::View {
public:
    explicit IRDeviceScanView(const QRectF& frame);

    void layoutSubviews() override;
    void showInvitation(bool shown);
    void showStepTwo();
    void showRings(int count, ui::Ms fading = {});  // the outermost of them fades in
    void startRotate(int seconds);
    void stopRotate();
    void setAnswersEnabled(bool enabled);

    std::shared_ptr<ui::Button> nextButton, noResponseButton, sureButton;

private:
    std::shared_ptr<ui::ImageView> addCircle(double size, const char* picture, bool hidden);
    std::shared_ptr<ui::Button> addAnswer(const char* title, const QString& picture);

    std::shared_ptr<ui::Label> stepTitleLabel_, tipTextView_;
    std::shared_ptr<ui::ImageView> leftArrowImageView_, rightArrowImageView_, rotateImageView_;
    std::array<std::shared_ptr<ui::ImageView>, 3> rings_;  // from the inner one
    std::shared_ptr<ui::WaveView> wave_;
};

// Finds the code set of an appliance by trying those of its brand in turn, while the user watches whether it
// responds. Three successes in a row decide.
class IRDeviceScanVC : public IRCodeSetPage {
public:
    using IRCodeSetPage::IRCodeSetPage;

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

private:
    enum ProtocolType { TestCode, ConfirmationCode };

    ProtocolType protocolType() const { return successes_ == 0 ? TestCode : ConfirmationCode; }
    void sendIRData();
    void sendScanCommand() { sendFile("Test.bin"); }
    void sendConfirmCommand() { sendFile("Confirm.bin"); }
    void sendFile(const QString& name);
    void fetchCodes();
    void nextButtonDown() { steps_->showInvitation(false); }
    void nextButtonCancel() { steps_->showInvitation(true); }
    void nextButtonClick() { steps_->showStepTwo(); }
    void sureButtonClick();
    void noResponseButtonClick();
    void accept();
    void giveUp();

    std::shared_ptr<IRDeviceScanView> steps_;
    QList<ZuvoIRProtocol> currentData_;
    int sendIndex_ = 0;
    int successes_ = 0;  // of the candidate at sendIndex_
    platform::TimerId repetition_ = 0;
    bool toldFailure_ = false;  // of the sendings since the last answer of the user
    ui::SingleWait fetching_;
};

}  // namespace ir
