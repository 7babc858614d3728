#include "account/loginpage.h"

#include "cloud/data/error.h"
#include "cloud/data/sdkcache.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "model/userdefault.h"
#include "platform/phone.h"
#include "ui/kit/busysign.h"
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
    showRemembered();
    tries_.isBusy = [this] { return isAsking() || trying_.isUnderWay(); };
}

// After a registration the field takes the new phone number. Otherwise what was typed stays.
void KRLoginVC::showRemembered()
{
    const auto name = store().userName();
    if (std::exchange(remembered_, name) == name)
        return;
    field(Input::Phone).setText(name);
    isOver_ = false;
}

// While the user types, the page doesn't try by itself. A minute after his last key, or after he has tapped a
// field, he may have put the phone away: it tries again.
void KRLoginVC::noteTyping()
{
    use_ = tries_.write();
    platform::cancel(pause_);
    pause_ = platform::after(this, 1min, [this] { use_.reset(); });
}

// A touch on the password isn't yet typing: the try that is under way may still let the user in.
void KRLoginVC::didBeginEditing(TextField& begun)
{
    if (!trying_.isUnderWay() || &begun != &field(Input::Password))
        noteTyping();
}

bool KRLoginVC::shouldChange(TextField& field, int start, int length, const QString& replacement)
{
    noteTyping();
    return AccountForm::shouldChange(field, start, length, replacement);
}

std::shared_ptr<Button> KRLoginVC::makeLink(const QString& title, double x, const QString& page)
{
    auto link = content().addButton(
        {.frame = {x, bottom() + 8, 90, 36}, .title = title, .size = 14, .color = look::deepBlue});
    link->setContentAlignment((x < 100 ? Qt::AlignLeft : Qt::AlignRight) | Qt::AlignVCenter);
    link->onTap(this, [this, page] {
        const auto form = makePage(page);
        // After a reset or a registration, what was typed here before is wrong: the password, and perhaps the
        // number.
        form->setDismissBLock(whileAlive([this](bool, const std::any&) {
            field(Input::Password).setText({});
            remembered_.clear();
        }));
        pushPage(form);
    });
    return link;
}

void KRLoginVC::viewDidAppear(bool animated)
{
    AccountForm::viewDidAppear(animated);
    use_.reset();
    toldFailure_ = false;
    showRemembered();
    if (tries_.isBusy())
        tries_.readSoon();
    else
        tryRemembered();  // without a network, too, so that the user hears why he isn't in
}

void KRLoginVC::viewWillDisappear(bool animated)
{
    AccountForm::viewWillDisappear(animated);
    platform::cancel(pause_);
    use_ = tries_.write();
}

void KRLoginVC::tryRemembered()
{
    const auto name = store().userName(), password = store().userPassword();
    if (name.isEmpty() || password.isEmpty() || text(Input::Phone) != name || isOver_)
        return;
    showBusy(submitButton(), true);
    const auto undisturbed =
        guard(tries_.next(), [=, this](const cloud::Answer& answer) { answered(name, password, answer); });
    const auto done = guard([=, this](const cloud::Answer& answer) {
        showBusy(submitButton(), false);
        undisturbed(answer);
    });
    cloud::ZuvoUserSDK::sharedUserSDK().login(name, password, trying_.begin().until(done));
}

void KRLoginVC::answered(const QString& name, const QString& password, const cloud::Answer& answer)
{
    // A login that is valid for no time, or for so little that it counts as run out from the beginning, has
    // failed: once taken, it would end at once, and the next login page would try again without a pause.
    constexpr int shortestValidity = 60;  // seconds
    const bool isValid = !platform::textOf(answer.json["user_token"]).isEmpty() &&
                         platform::integerOf(answer.json["token_expired"]) > shortestValidity;
    if (answer.isAccepted() && isValid)
        return loggedIn(name, password, answer.json.toObject());
    const bool isRefused = answer.refusesPassword();
    if (isRefused) {
        store().setUserInfo(name, QLatin1String(""));
        platform::phone().push->setAlias({});
    }
    // A user who has typed a password would take this message for the answer to that.
    if (text(Input::Password).isEmpty() && (!std::exchange(toldFailure_, true) || isRefused))
        cloud::ZuvoError::httpFailureWithInfo(answer.json);
    tries_.ended(false);
}

void KRLoginVC::submit()
{
    const auto name = text(Input::Phone), password = text(Input::Password);
    ask([=](auto done) { cloud::ZuvoUserSDK::sharedUserSDK().login(name, password, done); },
        [=, this](const QJsonObject& reply) { loggedIn(name, password, reply); },
        [this, own = tries_.write()](const cloud::Answer& answer) { isOver_ = answer.refusesPassword(); });
}

void KRLoginVC::loggedIn(const QString& name, const QString& password, const QJsonObject& reply)
{
    const auto token = platform::textOf(reply["user_token"]);
    if (token.isEmpty())
        return cloud::ZuvoError::httpFailureWithInfo(reply);
    isOver_ = true;
    cloud::ZuvoSdkCache::clearReplies();  // so a late refusal for the ended login doesn't end this one
    store().setUserInfo(name, password);
    store().logIn(token, platform::integerOf(reply["token_expired"]));
    home::KRDataCache::sharedInstance().initCache();
    home::KRCommonHandle::sharedClient().openGatewayTimer();
    if (const auto done = dismissBLock())
        done(true, {});
}

}  // namespace account
