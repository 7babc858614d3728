#include "account/accountpages.h"

#include "account/loginpage.h"
#include "account/mysetting.h"
#include "model/userdefault.h"
#include "ui/kit/pages.h"
#include "ui/kit/toast.h"

namespace account {
namespace {

const auto gray = QStringLiteral("gray"), green = QStringLiteral("green");

const model::ZDUserDefault& store()
{
    return model::ZDUserDefault::sharedDefault();
}

const cloud::ZuvoUserSDK& sdk()
{
    return cloud::ZuvoUserSDK::sharedUserSDK();
}

}  // namespace

KRRegisterVC::KRRegisterVC()
    : AccountForm({QStringLiteral("注册"),
                   {Input::Phone, Input::Code, Input::Password},
                   QStringLiteral("注册"),
                   gray,
                   green})
{
}

void KRRegisterVC::submit()
{
    const auto phone = text(Input::Phone), password = text(Input::Password);
    ask([&, code = text(Input::Code)](auto done) { sdk().reg(phone, code, password, done); },
        [=, this](const QJsonObject&) {
            if (!navigationController())
                return;  // the user has gone back, and may have logged in as somebody else
            store().setUserInfo(phone, password);
            if (const auto done = dismissBLock())
                done(true, {});
            popPage();
        });
}

KRRetrievePwdVC::KRRetrievePwdVC()
    : AccountForm({QStringLiteral("找回密码"),
                   {Input::Phone, Input::Code, Input::NewPassword},
                   QStringLiteral("重设密码"),
                   gray,
                   green})
{
}

void KRRetrievePwdVC::submit()
{
    ask(
        [this](auto done) {
            sdk().reset_user_passwd(text(Input::Phone), text(Input::Code), text(Input::NewPassword), done);
        },
        [this](const QJsonObject&) {
            ui::makeToast(QStringLiteral("密码已重设，请登录"));
            if (!navigationController())
                return;
            store().setUserInfo(text(Input::Phone), QLatin1String(""));
            if (const auto done = dismissBLock())
                done(true, {});
            popPage();
        });
}

KRModifyPwdVC::KRModifyPwdVC()
    : AccountForm({QStringLiteral("修改密码"),
                   {Input::OldPassword, Input::NewPassword},
                   QStringLiteral("完成"),
                   gray,
                   green})
{
}

void KRModifyPwdVC::submit()
{
    const auto name = store().userName(), password = text(Input::NewPassword);
    ask([&](auto done) { sdk().update_passwd(name, text(Input::OldPassword), password, done); },
        [=, this](const QJsonObject&) {
            // The session may have ended meanwhile, or be another user's.
            if (store().userName() == name && !store().userToken().isEmpty())
                store().setUserInfo(name, password);
            ui::makeToast(QStringLiteral("密码已修改"));
            popPage();
            removeFromParent();  // also from below a camera's page, where 完成 would fail
        });
}

void registerPages()
{
    ui::registerPages<KRLoginVC, KRRegisterVC, KRRetrievePwdVC, KRModifyPwdVC, MYSettingVC>();
}

}  // namespace account
