#include "adding/gateway/codesteps.h"

#include "cloud/user/account.h"
#include "platform/phone.h"
#include "ui/kit/toast.h"
#include "ui/widgets/geometry.h"

#include <QRegularExpression>

namespace adding {

using namespace ui;

bool systemReadsCodes()
{
    static const QRegularExpression number(R"(^\d+(\.\d+)?)");
    const auto version = number.match(platform::phone().info().systemVersion);
    return !version.hasMatch() || version.captured().toDouble() >= 7.1;  // a desktop may have no number
}

void CodeStep::takeCode(const QString& code)
{
    constexpr int accessIdLength = 32;
    static const QRegularExpression serial(R"(\A([a-fA-F0-9]{12}|[a-fA-F0-9]{16})\z)");
    const auto flow = configMgr();
    if (!flow || flow->binding().isUnderWay())
        return;
    if (code.size() == accessIdLength)
        flow->binding().send({code}, guard([this](bool ok, const auto& answer) { bound(ok, answer); }));
    else if (serial.match(code).hasMatch())
        stepNext(code);
    else
        makeToast("设备序列号格式错误");
}

void CodeStep::bound(bool ok, const cloud::Answer& answer)
{
    if (!ok)
        return cloud::say(isTaken(answer) ? alreadyAdded() : QStringLiteral("主机添加失败"), answer);
    makeToast("主机添加成功");
    exit();
}

Button& CodeStep::addSwitchButton(ButtonForm form)
{
    form.frame = {20, view()->height() - 70, 280, 50};
    form.fill = view()->backgroundColor();
    form.radius = 5;
    const auto button = view()->addButton(form);
    button->setStaysAtBottom(true);
    return *button;
}

// By the camera

void QRScannVC::viewDidLoad()
{
    CodeStep::viewDidLoad();
    setNavTitle("步骤1-扫描二维码");
    QRScannView& page = stepView();
    page.setBackgroundColor(QColor(7, 31, 40));
    preview_ = page.addPicture({.frame = {55, 95, 210, 210}, .mode = ContentMode::Fill});
    preview_->setClipsToBounds(true);
    page.addPicture({.frame = {10, 50, 300, 300}, .name = "扫描1.png"});
    line_ = page.addPicture({.frame = {20, 100, 280, 44}, .name = "扫描2.png"});
    auto& changeMethod = addSwitchButton({.title = "通过序列号添加", .border = QColor(15, 99, 151)});
    changeMethod.onTap(this, &QRScannVC::snInput);
}

void QRScannVC::viewWillAppear(bool animated)
{
    CodeStep::viewWillAppear(animated);
    setupCamera();
}

void QRScannVC::viewDidAppear(bool)
{
    if (camera_)
        platform::every(this, 20ms, [this] { animation1(); });
    else
        platform::post(this, [this] { cameraFailed(); });
}

void QRScannVC::setupCamera()
{
    camera_ = platform::QrCamera::open({
        .picture = [this](const QImage& picture) { preview_->setImage(Image(picture)); },
        .code = whileAlive([this](const QString& code) { captureOutput(code); }),
        .failed = whileAlive([this] { cameraFailed(); }),
    });
}

void QRScannVC::cameraFailed()
{
    if (!isOnTop())
        return;
    makeToast("暂无法使用二维码添加，请通过序列号添加");
    snInput();
}

void QRScannVC::captureOutput(const QString& code)
{
    const auto flow = configMgr();
    if (code != inSight_ && (!flow || flow->binding().isUnderWay()))
        return;  // a new code has to wait for the answer
    platform::cancel(outOfSight_);
    outOfSight_ = platform::after(this, 2s, [this] { inSight_.clear(); });
    if (std::exchange(inSight_, code) != code)
        takeCode(code);
}

void QRScannVC::animation1()
{
    constexpr int stepsDown = 90;
    num_ = (num_ + 1) % (2 * stepsDown);
    setTop(*line_, 100 + 2 * (stepsDown - std::abs(stepsDown - num_)));
}

void QRScannVC::stopAnimating()
{
    platform::cancelAll(this);
    camera_.reset();
    preview_->setImage({});
    inSight_.clear();
}

// By hand

void SNInPutVC::viewDidLoad()
{
    CodeStep::viewDidLoad();
    setNavTitle("步骤1-输入序列号");
    SNInPutView& page = stepView();
    page.fakeNavigationBar().setRightTitle("下一步").onTap(this, &SNInPutVC::nextStep);
    input_sn_ = page.addRoundedField({.frame = {20, 83, 280, 45},
                                      .placeholder = "输入设备序列号",
                                      .keyboard = KeyboardKind::Ascii,
                                      .padding = 15});
    auto& btn_QRScann =
        addSwitchButton({.title = "通过二维码添加", .color = look::softText, .border = look::pale});
    btn_QRScann.onTap(this, &SNInPutVC::switchToQRScan);
}

void SNInPutVC::nextStep()
{
    if (input_sn_->text().isEmpty())
        return makeToast("设备序列号不能为空");
    takeCode(input_sn_->text());
}

void SNInPutVC::switchToQRScan()
{
    systemReadsCodes() ? subStepPrevious() : makeToast("您的系统版本过低，目前尚未支持");
}

}  // namespace adding
