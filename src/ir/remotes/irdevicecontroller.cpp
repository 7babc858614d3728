#include "ir/remotes/irdevicecontroller.h"

#include "cloud/data/error.h"
#include "gateway/parser/protocol.h"
#include "home/commonhandle.h"
#include "home/route.h"
#include "ir/library/codepackages.h"
#include "model/codes.h"
#include "model/devicetypes.h"
#include "platform/json.h"
#include "platform/log.h"
#include "ui/kit/forms.h"
#include "ui/kit/pages.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/topbar.h"

namespace ir {

using namespace ui;

namespace {

constexpr int codePoint = 1;  // the transmitter's data point for codes

}  // namespace

void transmit(const home::KRDeviceInfo& transmitter, const QByteArray& code, cloud::Done done)
{
    const auto url = home::KRCommonHandle::localUrlWithGwId(transmitter.gwId);
    cloud::ZuvoDataSDK::sharedDataSDK().publishDatapoint(transmitter.appId, transmitter.epId(), codePoint,
                                                         {.data = code, .url = url}, std::move(done));
}

bool belongsTo(const Action& action, const ElecDeivce& remote)
{
    const auto desc = platform::parseJson(action.desc);
    const auto named = virtualRemoteOf(action);
    return named && named->type == remote.type && named->brand == remote.brand &&
           named->protocol == remote.protocol && platform::integerOf(desc["elecid"]) == remote.uniqueId;
}

std::optional<ElecDeivce> virtualRemoteOf(const Action& action)
{
    const auto desc = platform::parseJson(action.desc);
    if (!desc.isObject())
        return {};
    return ElecDeivce{.type = platform::textOf(desc["type"]),
                      .brand = platform::textOf(desc["brand"]),
                      .protocol = platform::textOf(desc["protocol"]),
                      .epid = action.dest.ep_id,
                      .uniqueId = int(platform::integerOf(desc["elecid"])),
                      .isVirtual = true};
}

void returnToTransmitter(Controller& from)
{
    auto& stack = JJNavigationController::sharedInstance();
    const auto* transmitter = stack.existViewController("IRSensorVC");
    if (transmitter && from.isOnTop())
        stack.popTo(*transmitter);
    else
        from.popPage();
}

// IRDeviceView

IRDeviceView::IRDeviceView(const QRectF& frame) : KRDeviceView(frame)
{
    body = add<View>(QRectF(0, 0, width(), 568));
    sendToBack(*body);
    topBoard = body->addPicture({.frame = {15, 70, width() - 30, body->height() - 120},
                                 .name = "S【设备控制】$电视摇控器背板上.png",
                                 .mode = ContentMode::Stretch});
    topBoard->setUserInteractionEnabled(true);
    bottomBoard = body->addPicture({.frame = {15, body->height() - 50, width() - 30, 50},
                                    .name = "S【设备控制】$电视摇控器背板下.png",
                                    .mode = ContentMode::Stretch});
    pullBtn = addKey(*topBoard, {topBoard->width() / 2 - 26.8, 419, 53.6, 28.8});
    pullBtn->setImage(Image::named("S【设备控制】$电视摇控器滑动按钮.png"));
    pullBtn->setImage(Image::named("S【设备控制】$电视摇控器滑动按钮_h.png"), State::Highlighted);
}

void IRDeviceView::layoutSubviews()
{
    KRDeviceView::layoutSubviews();
    const double scale = std::min(1.0, (height() - TopBar::high) / (body->height() - TopBar::high));
    body->setTransform(QTransform::fromScale(scale, scale));
    body->setCenter({width() / 2, (height() + TopBar::high * (1 - scale)) / 2});
}

IRDeviceView::Key IRDeviceView::addKey(View& board, const QRectF& frame, const QString& caption)
{
    if (!caption.isEmpty())
        addCaption(board, frame, caption);
    auto key = board.add<StatusButton>(frame);
    key->setTouchMargins({0, 0, 0, caption.isEmpty() ? 0.0 : 17.0});
    return key;
}

IRDeviceView::Key IRDeviceView::addPowerKey(View& board, const QRectF& frame, const QString& caption)
{
    auto key = addKey(board, frame, caption);
    key->setBackgroundImage(Image::named("S【设备控制】空调-开关关.png"));
    key->setBackgroundImage(Image::named("S【设备控制】空调-开关关按下.png"), State::Highlighted);
    key->setBackgroundImage(Image::named("S【设备控制】空调-开关开.png"), State::Selected);
    key->setBackgroundImage(Image::named("S【设备控制】空调-开关开按下.png"),
                            State::Selected | State::Highlighted);
    return key;
}

std::shared_ptr<Label> IRDeviceView::addCaption(View& board, const QRectF& below, const QString& text)
{
    return board.addLabel({.frame = {below.x(), below.bottom() + 1, below.width(), 16},
                           .text = text,
                           .size = 11,
                           .color = look::pale,
                           .align = Qt::AlignCenter});
}

// IRDeviceController

std::shared_ptr<IRDeviceController> IRDeviceController::pageOf(const Remote& remote)
{
    const auto name = model::irPageClassNameForKind(kindNumber(remote.elecDevice.type));
    return name.isEmpty() ? nullptr : std::dynamic_pointer_cast<IRDeviceController>(makePage(name, remote));
}

void IRDeviceController::setCmdAction(Action action)
{
    if (action.dest.ep_id.isEmpty())
        action.dest = {deviceInfo()->appId, deviceInfo()->epId(), codePoint};
    cmdAction_ = std::move(action);
}

void IRDeviceController::loadView()
{
    setView(std::make_shared<IRDeviceView>(wholeScreen()));
}

void IRDeviceController::viewDidLoad()
{
    auto& page = static_cast<IRDeviceView&>(*view());
    const auto& remote = elecDevice();
    LOG("self.elecDevice.name:" + remote.name);
    page.setIsLightContent(true);
    page.fakeNavigationBar().titleLabel().setText(remote.name.isEmpty() ? remote.brand + remote.type
                                                                        : remote.name);
    page.fakeNavigationBar().leftButton().onTap(this, &IRDeviceController::goBack);
    page.rightBtn().setHidden(true);
    page.pullBtn->onTap(this, &IRDeviceController::pullToShowInnerBoard);
}

void IRDeviceController::goBack()
{
    returnToTransmitter(*this);
}

QByteArray IRDeviceController::codeOf(const parser::command& command) const
{
    const auto folder = CodePackage::control(elecDevice().protocol).folder();
    return parser::protocol_parse_command(folder, command).value_or(QByteArray());
}

void IRDeviceController::publish(const QByteArray& code, std::function<void(bool)> answered) const
{
    if (code.isEmpty())
        return makeToast(QStringLiteral("没有对应的红外码"));
    if (!controlMode())
        return;
    const auto done = [answered = std::move(answered)](const cloud::Answer& answer) {
        if (!answer.ok)
            cloud::ZuvoError::httpFailureWithInfo(answer.json);
        if (answered)
            answered(answer.ok || answer.mayYetBeDone);
    };
    home::routeByHttp(*deviceInfo(), codePoint, {.data = code}, done);
}

QJsonObject IRDeviceController::recordedKeys() const
{
    return cmdAction_ ? platform::objectOf(platform::parseJson(cmdAction_->desc)["cmd"]) : QJsonObject();
}

void IRDeviceController::record(const QJsonObject& keys, const QByteArray& code)
{
    const auto& remote = elecDevice();
    cmdAction_->desc = QString::fromUtf8(platform::writeJson(QJsonObject{{"type", remote.type},
                                                                         {"brand", remote.brand},
                                                                         {"protocol", remote.protocol},
                                                                         {"elecid", remote.uniqueId},
                                                                         {"cmd", keys}}));
    cmdAction_->cmd = model::KRBase64::encodeBase64Data(code);
    if (code.isEmpty() && !keys.isEmpty())  // the keys that are lit aren't what will be sent
        return makeToast(QStringLiteral("没有对应的红外码，动作未更改"));
    if (completion)
        completion(code.isEmpty() ? std::nullopt : cmdAction_);
}

}  // namespace ir
