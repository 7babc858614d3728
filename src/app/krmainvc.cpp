#include "app/krmainvc.h"

#include "app/applaunchmgr.h"
#include "app/krhomevc.h"
#include "app/krminevc.h"
#include "cloud/data/datasdk.h"
#include "cloud/data/error.h"
#include "cloud/data/sdkcache.h"
#include "home/badge.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "home/session.h"
#include "linkage/upkeep.h"
#include "mall/services/renewals.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/reset.h"
#include "ui/kit/pages.h"
#include "ui/kit/toast.h"
#include "ui/kit/touches.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/pages/krwindow.h"

namespace app {
namespace {

constexpr int homeTab = 0, mineTab = 2;
constexpr double barHeight = 52;

const model::ZDUserDefault& store()
{
    return model::ZDUserDefault::sharedDefault();
}

}  // namespace

const std::shared_ptr<KRMainVC>& KRMainVC::shared()
{
    static std::shared_ptr<KRMainVC> instance = [] {
        platform::atReset([] {
            home::setSessionEnd({});
            cloud::setLoginRenewal({});
            home::Badge::getUpgradeNum({});
            instance.reset();
        });
        return nullptr;
    }();
    if (!instance)
        instance = std::make_shared<KRMainVC>();
    return instance;
}

KRMainVC::KRMainVC() : home_(std::make_shared<KRHomeVC>()), mine_(std::make_shared<KRMineVC>())
{
    const QStringList titles{"首页", "商城", "我的"}, pictures{"home", "mall", "mine"};
    setViewControllers({home_, ui::makePage(QStringLiteral("KRGoodslistVC")), mine_});
    for (int i = 0; i < titles.size(); ++i) {
        auto& item = *tabBar().items()[size_t(i)];
        item.setTitle(titles[i]);
        item.setImages(ui::Image::named(pictures[i] + "_h.png"), ui::Image::named(pictures[i] + ".png"));
    }
    tabBar().setHeight(barHeight);
    setBarCoversPages(true);

    home_->loaded = [this] { greetNewUser(); };
    home::setSessionEnd([this](bool forced) { endSession(forced); });
    cloud::setLoginRenewal([this](const QString& token, const platform::Task& ended) {
        if (token.isEmpty())
            return false;
        if (token != formerToken_)
            return token == store().userToken() && store().hasRunOut() && renewLogin(ended);
        ended();
        return true;
    });
    tokenInvalid_ = platform::observe(cloud::tokenInvalid, [this](const auto&) { loginEnded(); });
}

void KRMainVC::setSelectedIndex(int index)
{
    KRPageTabBarController::setSelectedIndex(index);
    // Hubs that were found are offered on the home page only.
    home::KRCommonHandle::sharedClient().setRootView(
        selectedIndex() == homeTab ? std::shared_ptr<ui::View>(ui::KRWindow::sharedWindow()) : nullptr);
    platform::post(this, [this] { greetNewUser(); });
}

void KRMainVC::viewWillAppear(bool animated)
{
    KRPageTabBarController::viewWillAppear(animated);
    showUpgrades(home::Badge::getUpgradeNum());
    home::Badge::getUpgradeNum(whileAlive([this](int number) { showUpgrades(number); }));
}

void KRMainVC::showUpgrades(int number)
{
    tabBar().items()[mineTab]->setBadge(number);
}

void KRMainVC::viewDidAppear(bool animated)
{
    KRPageTabBarController::viewDidAppear(animated);
    if (store().userToken().isEmpty())  // it was still sliding into view when the login ended
        return;
    if (!std::exchange(inSession_, true))
        beginSession();
    else
        platform::post(this, [this] { greetNewUser(); });
}

void KRMainVC::beginSession()
{
    setSelectedIndex(homeTab);
    platform::phone().push->setAlias(store().userName());
    mayBeNew_ = true;
    home_->reload([this](bool) { firstLoadEnded(); });
}

// As soon as it is known that there is no hub, and the home page is seen.
void KRMainVC::greetNewUser()
{
    auto& stack = ui::JJNavigationController::sharedInstance();
    if (!mayBeNew_ || !home_->isUpToDate())
        return;
    mayBeNew_ = home::KRDataCache::sharedInstance().gateway_list().isEmpty();
    if (!mayBeNew_ || selectedIndex() != homeTab || stack.visibleViewController() != this)
        return;
    mayBeNew_ = false;
    const auto guide = ui::makePage(QStringLiteral("KRGuideHelloVC"));
    guide->setSupperViewController(shared());
    stack.push(guide, false);
    ui::popupOpened(*guide->view());  // it comes by itself
}

void KRMainVC::firstLoadEnded()
{
    home::KRDataCache::sharedInstance().linkageNamed(
        guard([this](const auto&, const auto&) { mine_->recount(); }));
    linkage::beginUpkeep();
    constexpr bool mayGiveUp = false;
    mall::repeatRenewals([] {}, mayGiveUp);
}

void KRMainVC::loginEnded()
{
    if (store().userToken().isEmpty() || renewLogin({}))  // several late answers may say so
        return;
    const bool hasRunOut = store().hasRunOut();
    store().userToken.set(QLatin1String(""));
    // Whoever reports the ended login may show a text right after, which would replace ours.
    platform::post(this, [=, this] {
        if (!hasRunOut)
            return home::endSession(true);
        ui::hideToast();
        leave();  // the login page still knows the password and logs in by itself
    });
}

// Who is on another page may be making something that isn't stored yet.
bool KRMainVC::isCovered() const
{
    return ui::JJNavigationController::sharedInstance().visibleViewController() != this;
}

// Logs the user in again while he goes on where he is. False when the login page has to do it, or when he has
// logged in on another phone.
bool KRMainVC::renewLogin(const platform::Task& ended)
{
    if (!renewal_.isUnderWay()) {
        const auto name = store().userName(), password = store().userPassword();
        const bool mayStay = isCovered() && !password.isEmpty();
        if (store().hasRunOut() ? !mayStay : !cloud::ZuvoUserSDK::hasEndedOwnLogin(name))
            return false;
        const auto done = [this, former = store().userToken()](const cloud::Answer& answer) {
            renewed(former, answer);
            for (const auto& next : std::exchange(refused_, {}))
                next();
        };
        cloud::ZuvoUserSDK::sharedUserSDK().login(name, password, renewal_.begin().until(guard(done)));
    }
    if (ended)
        refused_.push_back(ended);
    return true;
}

void KRMainVC::renewed(const QString& former, const cloud::Answer& answer)
{
    if (store().userToken() != former)  // he has logged out
        return;
    const auto token = answer.isAccepted() ? platform::textOf(answer.json["user_token"]) : QString();
    if (token.isEmpty() && store().hasRunOut() && !answer.refusesPassword() && isCovered())
        return;                           // the next request tries it again
    cloud::ZuvoSdkCache::clearReplies();  // so a late refusal for the ended login doesn't end the new one
    if (!token.isEmpty()) {
        if (token != former)  // else each refusal of it would count as one of the former login
            formerToken_ = former;
        return store().logIn(token, platform::integerOf(answer.json["token_expired"]));
    }
    store().userToken.set(QLatin1String(""));
    platform::post(this, [this] { leave(); });  // work in this turn is still for the ended login
}

void KRMainVC::endSession(bool forced)
{
    store().logOut();
    leave();
    if (forced)
        ui::makeToast(QStringLiteral("账号在别处登录\n本机不再收到报警"), ui::ToastPlace::Bottom,
                      std::chrono::seconds(5));
}

void KRMainVC::leave()
{
    inSession_ = false;
    formerToken_.clear();
    home::KRCommonHandle::sharedClient().setRootView(nullptr);
    home::KRDataCache::sharedInstance().clear();
    cloud::ZuvoSdkCache::clearReplies();
    home_->clear();
    mine_->recount();
    ui::KRWindow::sharedWindow()->showOnlyRootPage();
    APPLaunchMgr::sharedInstance().start();
    cloud::ZuvoDataSDK::sharedDataSDK().closeNotify();
}

}  // namespace app
