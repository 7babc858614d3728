#include "account/loginpage.h"

#include "cloud/data/error.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "model/userdefault.h"
#include "ui/kit/forms.h"
#include "ui/kit/pages.h"
#include "ui/kit/scrollview.h"
#include "ui/kit/toast.h"

namespace account {

using namespace ui;

namespace {

const model::ZDUserDefault& store()
{
    return model::ZDUserDefault::sharedDefault();
}

}  // namespace

KRLoginVC::KRLoginVC()
    : AccountForm({.title = QStringLiteral("登录"),
                   .inputs = {Input::Phone, Input::Password},
                   .submit = QStringLiteral("登录"),
                   .idle = QStringLiteral("blue"),
                   .ready = QStringLiteral("blue")})
{
}

void KRLoginVC::viewDidLoad()
{
    AccountForm::viewDidLoad();
    // The picture reaches below the bar, and moves with the fields when the keyboard needs their place.
    leftBtn().setHidden(true);
    titleLabel().setHidden(true);
    topBar().setLook(TopBar::Look::Clear);
    content().setFrame(view()->bounds());
    content().setBounces(false);
    content().sendToBack(*content().addPicture({.name = "D【登录】$登录页面背景.png"}));
    const double middle = view()->width() / 2;
    content().addPicture({.frame = {middle - 36, 66, 72, 72}, .name = "login_logo.png"});
    content().addLabel({.frame = {0, 150, 2 * middle, 28},
                        .text = "智能家居",
                        .size = 20,
                        .color = look::white,
                        .align = Qt::AlignCenter});
    register_ = makeLink(QStringLiteral("注册账号"), 20, QStringLiteral("KRRegisterVC"));
    retrieve_ = makeLink(QStringLiteral("忘记密码"), 2 * middle - 110, QStringLiteral("KRRetrievePwdVC"));

    home::KRCommonHandle::sharedClient().closeGatewayTimer();
    field(Input::Phone).setText(store().userName());
}

std::shared_ptr<Button> KRLoginVC::makeLink(const QString& title, double x, const QString& page)
{
    auto link = content().addButton(
        {.frame = {x, bottom() + 8, 90, 36}, .title = title, .size = 14, .color = look::deepBlue});
    link->setContentAlignment((x < 100 ? Qt::AlignLeft : Qt::AlignRight) | Qt::AlignVCenter);
    link->onTap(this, [this, page] { pushPage(makePage(page)); });
    return link;
}

void KRLoginVC::viewDidAppear(bool animated)
{
    AccountForm::viewDidAppear(animated);
    const auto name = store().userName(), password = store().userPassword();
    if (name.isEmpty() || password.isEmpty() || isAsking())
        return;
    field(Input::Phone).setText(name);
    logIn(name, password, true);
}

void KRLoginVC::submit()
{
    logIn(text(Input::Phone), text(Input::Password), false);
}

void KRLoginVC::logIn(const QString& name, const QString& password, bool remembered)
{
    ask([=](auto done) { cloud::ZuvoUserSDK::sharedUserSDK().login(name, password, done); },
        [=, this](const QJsonObject& reply) { loggedIn(name, password, reply); },
        [=](const cloud::Answer& answer) {
            if (remembered && answer.refusesPassword())
                store().setUserInfo(name, QLatin1String(""));
        });
}

void KRLoginVC::loggedIn(const QString& name, const QString& password, const QJsonObject& reply)
{
    const auto token = platform::textOf(reply["user_token"]);
    if (token.isEmpty())
        return cloud::ZuvoError::httpFailureWithInfo(reply);
    store().setUserInfo(name, password);
    store().logIn(token, platform::integerOf(reply["token_expired"]));
    home::KRDataCache::sharedInstance().initCache();
    home::KRCommonHandle::sharedClient().openGatewayTimer();
    if (const auto done = dismissBLock())
        done(true, {});
}

}  // namespace account
