#include "screens/hubform.h"

#include "cloud/data/datasdk.h"
#include "gateway/protocol/localctr.h"
#include "model/devicetypes.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"

namespace screens {

using namespace ui;

PrepareGatewayAddView::PrepareGatewayAddView(const QRectF& frame) : KRFakeNavigationView(frame)
{
    fakeNavigationBar().titleLabel().setText(QStringLiteral("主机添加"));
    setBackgroundColor(look::formGround);
    picture_ = addPicture({.frame = {130, 70, 60, 60}, .name = "S【Ostrel管理】$Ostrel图标大.png"});
    addPicture({.frame = {130, 105, 25, 25}, .name = "S【Ostrel管理】$Ostrel图标信号背景.png"})
        ->addPicture({.frame = {2.5, 2.5, 20, 20}, .name = "wire_online.png"});
    name_ = addField({.frame = {20, 145, 280, 40}, .placeholder = "编辑主机名称", .clears = true});
    password_ = addField(
        {.frame = {20, 195, 280, 40}, .placeholder = "主机访问密码", .secure = true, .clears = true});
    for (const auto& field : {name_, password_}) {
        field->setBackground(Image::named("C【初始引导】$弹出框输入框.png").stretchable());
        field->setLeftPadding(10);
    }
    showPassword_ =
        addButton({.frame = {12, 235, 40, 40}, .picture = "选中3.png", .selected = "选中3_h.png"});
    showPassword_->setTouchMargins({0, 0, 110, 0});  // its name, too
    showPassword_->onTap(this, &PrepareGatewayAddView::showPwdButtonClick);
    addLabel({.frame = {50, 235, 200, 40}, .text = "显示主机访问密码", .size = 10});
    addLabel({.frame = {20, 275, 280, formBottom - 275},
              .text = "每台主机拥有独立的访问密码，请妥善管理您的主机访问密码，其他用户可通过访问密码关联此主"
                      "机，管理与其连接的电器。",
              .size = 10,
              .align = Qt::AlignLeft | Qt::AlignTop,
              .lines = 0});
}

void PrepareGatewayAddView::setGwAbility(int ability)
{
    ability_ = ability;
    picture_->setImage(Image::named(model::hubPictureName(ability)));
}

void PrepareGatewayAddView::loadStatus(const QString& accessId)
{
    cloud::ZuvoDataSDK::sharedDataSDK().getDeviceStatus(
        accessId, guard([this](const cloud::Answer& answer) {
            if (!answer.object())
                return;
            setSignal(int(platform::integerOf(answer.json["signal"])));
            setGwAbility(int(platform::integerOf(answer.json["ability"])));
        }));
}

bool PrepareGatewayAddView::isPasswordTooLong()
{
    const bool isTooLong = password_->text().toUtf8().size() > longest_new_key;
    if (isTooLong)
        makeToast(*this, QStringLiteral("输入的密码过长"));
    return isTooLong;
}

void PrepareGatewayAddView::showPwdButtonClick()
{
    showPassword_->setSelected(!showPassword_->isSelected());
    password_->setSecureTextEntry(!showPassword_->isSelected());
}

}  // namespace screens
