#include "ir/add/irdevicescanvc.h"

#include "cloud/data/error.h"
#include "gateway/parser/protocol.h"
#include "ir/library/codepackages.h"
#include "ir/remotes/irdevicecontroller.h"
#include "platform/files.h"
#include "platform/phone.h"
#include "ui/kit/toast.h"
#include "ui/widgets/geometry.h"

namespace ir {

using namespace ui;

namespace {

constexpr QPointF middle(160, 183);  // of the circles
constexpr int secondsForATurn = 5;
constexpr int successesNeeded = 3;
constexpr auto lastFading = 800ms;

QRectF around(double size)
{
    return {middle - QPointF(size, size) / 2, QSizeF(size, size)};
}

void fadeIn(View& view, Ms time)
{
    view.setHidden(false);
    view.setAlpha(0);
    animate(time, [&] { view.setAlpha(1); });
}

}  // namespace

// IRDeviceScanView

IRDeviceScanView::IRDeviceScanView(const QRectF& frame) : View(frame)
{
    stepTitleLabel_ = addLabel({.frame = {60, 55, 200, 80},
                                .text = "第一步",
                                .size = 25,
                                .color = look::white,
                                .align = Qt::AlignCenter});
    rings_ = {addCircle(46, "ir_device_add_scan_inner_0.png", false),
              addCircle(68, "ir_device_add_scan_out_1.png", true),
              addCircle(90, "ir_device_add_scan_out_1.png", true)};
    rotateImageView_ = addCircle(130, "ir_device_add_scan_rotate.png", true);
    nextButton = addButton({.frame = around(120), .pressed = "ir_device_add_scan_bling.png"});
    leftArrowImageView_ =
        addPicture({.frame = {60, 168, 26, 30}, .name = "ir_device_add_scan_right_arrow.png"});
    rightArrowImageView_ =
        addPicture({.frame = {width() - 86, 168, 26, 30}, .name = "ir_device_add_scan_left_arrow.png"});
    tipTextView_ = addLabel(
        {.text = "1、将智能感应器正面对准设备；\n2、点击上方圆圈发送红外指令；\n3、选择设备的响应结果。",
         .size = 14,
         .color = look::white,
         .lines = 0,
         .spacing = 6});
    noResponseButton = addAnswer("无响应", "noresponse");
    sureButton = addAnswer("成功", "sure");
    wave_ = std::make_shared<WaveView>(QRectF(middle, QSizeF(58, 58)), *this);
    wave_->disableUserInteraction();
}

// In a low window the answers move up, out from under the toast that follows each of them.
void IRDeviceScanView::layoutSubviews()
{
    constexpr double belowCircles = 248;
    const double answers = std::min(388.0, height() - 152);
    tipTextView_->setFrame(50, belowCircles, width() - 100, std::min(120.0, answers - belowCircles));
    noResponseButton->setFrame(25, answers, 120, 50);
    sureButton->setFrame(175, answers, 120, 50);
}

std::shared_ptr<ImageView> IRDeviceScanView::addCircle(double size, const char* picture, bool hidden)
{
    return addPicture({.frame = around(size), .name = picture, .hidden = hidden});
}

std::shared_ptr<Button> IRDeviceScanView::addAnswer(const char* title, const QString& picture)
{
    auto button = addButton({.title = title,
                             .size = 17,
                             .background = QStringLiteral("ir_device_add_scan_%1.png").arg(picture),
                             .pressedBackground = QStringLiteral("if_device_add_scan_%1_h.png").arg(picture),
                             .hidden = true});
    button->setTitleColor(look::pale, State::Highlighted);
    return button;
}

void IRDeviceScanView::showInvitation(bool shown)
{
    if (nextButton->isHidden() != shown)
        return;
    nextButton->setHidden(!shown);
    leftArrowImageView_->setHidden(!shown);
    rightArrowImageView_->setHidden(!shown);
    shown ? wave_->waveEffect() : wave_->cancelWaveEffect();
}

void IRDeviceScanView::showStepTwo()
{
    showInvitation(false);
    wave_->removeWaveView();
    stepTitleLabel_->setText("第二步");
    rings_.front()->setImage(Image::named("ir_device_add_scan_out_1.png"));
    showRings(0);
    rotateImageView_->setHidden(false);
    startRotate(secondsForATurn);
    fadeIn(*noResponseButton, 500ms);
    fadeIn(*sureButton, 500ms);
}

void IRDeviceScanView::showRings(int count, Ms fading)
{
    for (int i = 0; const auto& ring : rings_)
        ring->setHidden(i++ >= count);
    if (fading > 0ms)
        fadeIn(*rings_[size_t(count - 1)], fading);
}

void IRDeviceScanView::startRotate(int seconds)
{
    rotate360DegreeWithTime(*rotateImageView_, seconds);
}

void IRDeviceScanView::stopRotate()
{
    stopRotating(*rotateImageView_);
}

void IRDeviceScanView::setAnswersEnabled(bool enabled)
{
    for (const auto& answer : {noResponseButton, sureButton}) {
        answer->setEnabled(enabled);
        answer->setAlpha(enabled ? 1 : look::disabledOpacity);
    }
}

// IRDeviceScanVC

void IRDeviceScanVC::viewDidLoad()
{
    steps_ = view()->add<IRDeviceScanView>(view()->bounds());
    steps_->setGrowsWithParent(true);
    view()->bringToFront(*bar());
    auto& circle = *steps_->nextButton;
    circle.on(Event::Down, this, &IRDeviceScanVC::nextButtonDown);
    for (const auto slipped : {Event::DragOutside, Event::UpOutside, Event::Cancel})
        circle.on(slipped, this, &IRDeviceScanVC::nextButtonCancel);
    circle.onTap(this, &IRDeviceScanVC::nextButtonClick);
    steps_->sureButton->onTap(this, &IRDeviceScanVC::sureButtonClick);
    steps_->noResponseButton->onTap(this, &IRDeviceScanVC::noResponseButtonClick);

    currentData_ = ZuvoIRProtocol::protocolsWithType(type_.type_value, brand_.brand_value);
    if (!currentData_.isEmpty())
        sendIRData();
}

void IRDeviceScanVC::viewDidAppear(bool animated)
{
    IRCodeSetPage::viewDidAppear(animated);
    if (currentData_.isEmpty())
        platform::post(this, [this] { giveUp(); });
    else if (steps_->sureButton->isEnabled() && !platform::isWaiting(repetition_))  // it was covered
        sendIRData();
}

void IRDeviceScanVC::viewWillDisappear(bool animated)
{
    IRCodeSetPage::viewWillDisappear(animated);
    platform::cancel(repetition_);
}

// Sends the candidate's code now, and again every two seconds, but not while nobody can answer.
void IRDeviceScanVC::sendIRData()
{
    platform::cancel(repetition_);
    repetition_ = platform::after(this, 2s, [this] { sendIRData(); });
    if (!platform::phone().isInBackground())
        protocolType() == TestCode ? sendScanCommand() : sendConfirmCommand();
}

// Who isn't told of a failure would take it for a code set that doesn't fit.
void IRDeviceScanVC::sendFile(const QString& name)
{
    const auto codes = CodePackage::scan();
    const auto file = "protocol/" +
                      IRDeviceAddPublic::protocolCodePacakge(currentData_[sendIndex_].protocols_uri) + '/' +
                      name;
    if (!codes.isWhole(file))
        return fetchCodes();
    const auto done = [this](const cloud::Answer& answer) {
        if (!answer.isAccepted() && isOnTop() && !std::exchange(toldFailure_, true))
            cloud::ZuvoError::httpFailureWithInfo(answer.json);
    };
    const auto path = platform::insideFolder(codes.folder(), file);
    transmit(*device(), parser::protocol_read_file(path).value_or(QByteArray()), guard(done));
}

// Without the codes there is nothing to try, so a failure closes the page.
void IRDeviceScanVC::fetchCodes()
{
    if (fetching_.isUnderWay())
        return;
    const auto waiting = fetching_.begin(
        *view(), {.seconds = 40, .timeOut = "下载红外扫描协议超时", .saysOnlyWhileSeen = true});
    CodePackage::scan().fetch(waiting.until(guard([this](const cloud::Answer& answer) {
        if (!isOnTop())
            return;
        if (answer.ok)
            return sendIRData();
        cloud::ZuvoError::httpFailureWithInfo(answer.json);
        popPage();
    })));
}

void IRDeviceScanVC::sureButtonClick()
{
    ++successes_;
    toldFailure_ = false;
    steps_->showRings(successes_, successes_ < successesNeeded ? 500ms : lastFading);
    steps_->sureButton->setTag(steps_->sureButton->tag() + 1);  // with a new tag, a double tap counts once
    if (successes_ == 1) {
        sendIRData();
        makeToast(*view(), QStringLiteral("30%适配成功，发送第二组红外码"));
    } else if (successes_ == 2) {
        makeToast(*view(), QStringLiteral("60%适配成功，发送第三组红外码"));
    } else {
        steps_->setAnswersEnabled(false);
        platform::after(this, lastFading, [this] { accept(); });
    }
}

void IRDeviceScanVC::noResponseButtonClick()
{
    successes_ = 0;
    toldFailure_ = false;
    steps_->showRings(0);
    steps_->stopRotate();
    steps_->startRotate(secondsForATurn);
    if (sendIndex_ + 1 >= currentData_.size())
        return giveUp();
    ++sendIndex_;
    sendIRData();
    steps_->noResponseButton->disableFor(500ms);  // the user hasn't seen yet what the new code does
    makeToast(*view(), QStringLiteral("适配失败，正在尝试下一组红外码"));
}

void IRDeviceScanVC::accept()
{
    if (addRemote(currentData_[sendIndex_].protocols_uri, {}, QStringLiteral("完美适配")))
        return;
    steps_->showRings(--successes_);  // one more success tries again
    steps_->setAnswersEnabled(true);
}

void IRDeviceScanVC::giveUp()
{
    steps_->setAnswersEnabled(false);
    pushPage(std::make_shared<IRDeviceAddTipVC>(device(), std::nullopt));
}

}  // namespace ir
