#include "support/application.h"

#include "allpages.h"
#include "app/pushhandler.h"
#include "cloud/data/datasdk.h"
#include "cloud/data/sdkcache.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "model/userdefault.h"
#include "platform/http.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/reset.h"
#include "platform/settings.h"
#include "screens/openpage.h"
#include "support/answers.h"
#include "support/folder.h"
#include "ui/kit/keyboard.h"
#include "ui/kit/label.h"
#include "ui/kit/scrollview.h"
#include "ui/kit/textfield.h"
#include "ui/kit/textview.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/pages/krwindow.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>

namespace testing_support {
namespace {

constexpr auto sliding = 500ms;

const model::ZDUserDefault& store()
{
    return model::ZDUserDefault::sharedDefault();
}

class FixedLine : public platform::PhoneNetwork {
public:
    explicit FixedLine(platform::Reachability now) : now_(now) {}
    platform::Reachability reachability() const override { return now_; }

private:
    platform::Reachability now_;
};

void collect(ui::View& view, QList<ui::View*>& shown)
{
    if (view.isHidden() || view.alpha() < 0.01)
        return;
    shown += &view;
    for (const auto& child : view.subviews())
        collect(*child, shown);
}

QString textOf(const ui::View& view)
{
    if (const auto* label = dynamic_cast<const ui::Label*>(&view))
        return label->text();
    if (const auto* text = dynamic_cast<const ui::TextView*>(&view))
        return text->text();
    const auto* field = dynamic_cast<const ui::TextField*>(&view);
    if (!field)
        return {};
    return field->text().isEmpty()      ? field->placeholder()
           : field->isSecureTextEntry() ? QString()
                                        : field->text();
}

void scrollTo(const ui::View& view)
{
    for (auto* above = view.superview(); above; above = above->superview()) {
        auto* list = dynamic_cast<ui::ScrollView*>(above);
        const auto place = view.convertTo(*above, view.bounds());
        if (list && !list->bounds().contains(place.center()))
            list->scrollToRect(place, false);
    }
}

}  // namespace

struct ApplicationTest::State : platform::Owner, cloud::KRNotifyCallbackDelegate {
    void didReceiveNotifyMessageAtPointPath(const QString& path, std::optional<int>, const QString& command,
                                            const QString&) override
    {
        auto& value = reported[path.section('/', 1).toLower()];
        value = platform::joined(value, platform::parseJson(command).toObject());
    }
    void didSubscribeNotify() override { isSubscribed = true; }

    OwnDocuments documents;
    QHash<QString, QJsonObject> reported;  // by "end point/data point"
    QStringList toasts;
    platform::Registration toast = platform::observe(ui::toastShown, [this](const platform::Notice& notice) {
        toasts += std::any_cast<QString>(notice.object);
    });
    bool isStarted = false, isSignedIn = false, isSubscribed = false, isAway = false;
};

ApplicationTest::ApplicationTest() : state_(std::make_unique<State>()), screen(ui::KRWindow::sharedWindow())
{
    platform::resetAll();  // of tests without this fixture, which may also have left a toast on its way
    wait(0ms);
    toasts();
    registerAllPages();
    screen.window().setRootController(ui::JJNavigationController::shared());
    cloud::ZuvoDataSDK::sharedDataSDK().setNotifyDelegate(state_.get());
}

ApplicationTest::~ApplicationTest()
{
    store().logOut();
    home.kill();
    stop();
    screen.window().setRootController(nullptr);  // another test may show the stack in a window of its own
    screen.window().setFrame(0, 0, 320, 568);
    platform::phone() = platform::Phone();
    platform::loadSettings();
    platform::changeSetting("desk", {});  // no test reaches the home of a running ./run
}

// Starting

// Leaves of the application what the end of its process would.
void ApplicationTest::stop()
{
    const auto closePages = [this] {
        screen.window().cancelTouches();
        screen.window().showOnlyRootPage();
        stack().setAccepts({});
        stack().setViewControllers({std::make_shared<ui::Controller>()});
    };
    auto& lan = ::home::KRCommonHandle::sharedClient();
    auto& hubs = KovraConfigSDK::sharedConfigSDK();
    closePages();
    lan.closeGatewayTimer();
    lan.setRootView(nullptr);
    cloud::ZuvoDataSDK::sharedDataSDK().closeNotify();
    wait(2min);  // whatever is under way runs out
    closePages();
    platform::resetAll();
    app::PushHandler::sharedHandler().sessionEnded();
    ::home::KRDataCache::sharedInstance().clear();
    cloud::ZuvoDataSDK::sharedDataSDK().closeNotify();
    hubs.terminateGateway();
    wait(10s);
    hubs.searchClearGateway();
    ui::setKeyboardHeight(-1);
    if (store().userToken().isEmpty())
        cloud::ZuvoSdkCache::clearReplies();
    state_->toasts.clear();
    state_->isStarted = state_->isSubscribed = false;
}

void ApplicationTest::logIn(const QString& phone, const QString& password)
{
    const auto& sdk = cloud::ZuvoUserSDK::sharedUserSDK();
    const auto reply = answerTo([&](auto done) { sdk.login(phone, password, done); }).json;
    store().setUserInfo(phone, password);
    store().logIn(reply["user_token"].toString(), platform::integerOf(reply["token_expired"]));
    EXPECT_TRUE(store().isLoggedIn());
}

void ApplicationTest::start(const QVariantMap& options)
{
    static bool launched = false;  // the phone is watched from the first launch on
    if (std::exchange(launched, true))
        platform::notify({.name = platform::phonenotice::didLaunch, .object = {}, .info = options});
    else
        app::launch(options);
    state_->isStarted = true;
    wait(sliding);
}

void ApplicationTest::startSignedIn()
{
    if (!store().isLoggedIn())
        logIn();
    state_->isSignedIn = true;
    start();
    settle();
    if (!::home::KRDataCache::sharedInstance().gateway_list().isEmpty())
        EXPECT_TRUE(until([this] { return state_->isSubscribed; })) << "the broker doesn't answer";
    if (!state_->isAway) {
        hear(hub);
        hear(otherHub);
    }
    wait(sliding);
    settle();
}

void ApplicationTest::startAtHome()
{
    goAway(false);
    startSignedIn();
}

void ApplicationTest::startAway()
{
    goAway();
    startSignedIn();
}

void ApplicationTest::restart()
{
    settle();
    store().synchronize();
    stop();
    platform::preferences().reload();
    model::STDBUtil::closeDB();
    registerAllPages();
    state_->isSignedIn&& store().isLoggedIn() ? startSignedIn() : start();
}

void ApplicationTest::goAway(bool away)
{
    home.call("goAway", {{"away", away}});
    state_->isAway = away;
    if (away) {
        EXPECT_TRUE(until([] { return KovraConfigSDK::sharedConfigSDK().getBroadcasts().isEmpty(); }));
    } else if (state_->isStarted) {
        hear(hub);
        hear(otherHub);
    }
}

void ApplicationTest::hear(const QString& gwId)
{
    auto& hubs = KovraConfigSDK::sharedConfigSDK();
    hubs.searchGateway();
    home.call("announceHubs");
    EXPECT_TRUE(until([&] { return hubs.getBroadcastWithId(gwId) != nullptr; })) << qPrintable(gwId);
}

void ApplicationTest::follow(const QStringList& accessIds)
{
    state_->isSubscribed = false;
    cloud::ZuvoDataSDK::sharedDataSDK().subscribeNotifyTopics(accessIds, true, {});
    EXPECT_TRUE(until([this] { return state_->isSubscribed; }));
}

void ApplicationTest::setReachability(platform::Reachability now)
{
    platform::phone().network = std::make_unique<FixedLine>(now);
    platform::notify(platform::phonenotice::reachabilityChanged);
}

// Pages

ui::Controller& ApplicationTest::openDevice(const QString& name)
{
    auto& page = openPage(screens::pageOfDevice(device(name)));
    wait(sliding);
    settle();
    return page;
}

ui::Controller& ApplicationTest::openPage(const QString& name, const std::any& argument)
{
    if (!state_->isStarted)
        startAtHome();
    return openPage(ui::makePage(name, argument));
}

ui::Controller& ApplicationTest::openPage(const std::shared_ptr<ui::Controller>& page)
{
    if (!state_->isStarted)
        startAtHome();
    stack().push(page);
    wait(sliding);
    settle();
    return *page;
}

ui::JJNavigationController& ApplicationTest::stack()
{
    return ui::JJNavigationController::sharedInstance();
}

ui::Controller& ApplicationTest::visiblePage()
{
    return *stack().visibleViewController();
}

QString ApplicationTest::pageName()
{
    return visiblePage().className();
}

// Touching

void ApplicationTest::tap(const QString& text)
{
    ASSERT_TRUE(sees([&] { return screen.find(text) != nullptr; }))
        << "nothing to tap reads " << qPrintable(text) << " among " << qPrintable(texts().join('|'));
    tap(*screen.find(text));
}

void ApplicationTest::tap(const ui::View& view)
{
    screen.window().layoutIfNeeded();
    scrollTo(view);
    screen.tap(view);
    wait(sliding);
}

void ApplicationTest::tapBack()
{
    screen.tap(QPointF(22, 42));
    wait(sliding);
}

void ApplicationTest::tapRight()
{
    screen.tap(QPointF(294, 42));
    wait(sliding);
}

void ApplicationTest::fill(const QString& placeholder, const QString& text)
{
    const auto fields = all<ui::TextField>();
    const auto field =
        std::ranges::find(fields.rbegin(), fields.rend(), placeholder, &ui::TextField::placeholder);
    ASSERT_NE(field, fields.rend()) << "no field asks for " << qPrintable(placeholder);
    fill(**field, text);
}

void ApplicationTest::fill(const ui::View& field, const QString& text)
{
    tap(field);
    screen.key(Qt::Key_A, Qt::ControlModifier);
    screen.key(Qt::Key_Backspace);
    screen.type(text);
}

// Reading

bool ApplicationTest::sees(const std::function<bool()>& condition)
{
    // However often the loop turns, the clock must not run away from the peers.
    QElapsedTimer step;
    step.start();
    const auto turn = [&] {
        if (step.elapsed() >= 4) {
            wait(10ms);
            step.restart();
        }
        return condition();
    };
    const auto begin = platform::now();
    bool holds = until(turn);
    while (!holds && platform::now() - begin < 12s)  // on a busy machine little time has passed by then
        holds = until(turn);
    return holds;
}

bool ApplicationTest::reads(const QString& part)
{
    const bool found = sees([&] { return shows(part); });
    if (!found)
        qInfo("The screen reads: %s", qUtf8Printable(texts().join('|')));
    return found;
}

bool ApplicationTest::shows(const QString& part)
{
    return !texts().filter(part).isEmpty();
}

QList<ui::View*> ApplicationTest::shownViews()
{
    screen.window().layoutIfNeeded();
    QList<ui::View*> shown;
    collect(screen.window(), shown);
    return shown;
}

QStringList ApplicationTest::texts()
{
    QStringList texts;
    for (const auto* view : shownViews())
        texts += textOf(*view);
    texts.removeAll(QString());
    return texts;
}

bool ApplicationTest::toasted(const QString& part)
{
    auto& toasts = state_->toasts;
    const bool found = sees([&] { return !toasts.filter(part).isEmpty(); });
    if (found)
        toasts.removeOne(toasts.filter(part).first());
    else
        qInfo("The toasts were: %s", qUtf8Printable(toasts.join('|')));
    return found;
}

QStringList ApplicationTest::toasts()
{
    return std::exchange(state_->toasts, {});
}

void ApplicationTest::settle()
{
    const auto isQuiet = [this] { return wait(0ms), platform::requestsUnderWay() == 0; };
    until([&] { return isQuiet() && isQuiet(); });  // the last answer may set off more in the next turn
}

void ApplicationTest::picture(const QString& name)
{
    wait(sliding);
    screen.save(name);
}

// Devices

ApplicationTest::Device ApplicationTest::device(const QString& name)
{
    const auto& devices = ::home::KRDataCache::sharedInstance().endpoint_all();
    if (!state_->isStarted && devices.isEmpty())
        startAtHome();
    for (const auto& device : devices) {
        if (device->alias() == name || ::home::isSameId(device->epId(), name))
            return device;
    }
    throw std::runtime_error("The user has no device " + name.toStdString());
}

QJsonObject ApplicationTest::addressOf(const QString& name)
{
    const auto found = device(name);
    return {{"accessId", found->appId}, {"endPoint", found->epId()}};
}

QJsonValue ApplicationTest::valueOf(const QString& name, int dpId)
{
    return home.call("value", platform::joined(addressOf(name), {{"point", dpId}}));
}

bool ApplicationTest::becomes(const QString& name, int dpId, const QJsonObject& fields)
{
    QJsonObject value;
    const bool has = sees([&] {
        value = valueOf(name, dpId).toObject();
        return platform::joined(value, fields) == value;
    });
    if (!has) {
        qInfo("The value is: %s", platform::writeJson(value).constData());
        return false;
    }
    // If its report came after the answers to the next two commands, the page would show the old value once
    // more. There is none while the broker is cut off.
    const auto point = device(name)->epId().toLower() + '/' + QString::number(dpId);
    const QDeadlineTimer patience(state_->isSubscribed ? 1s : 0s);
    until([&] {
        const auto reported = state_->reported.value(point);
        return platform::joined(reported, fields) == reported || patience.hasExpired();
    });
    wait(0ms);
    return true;
}

void ApplicationTest::change(const QString& name, int dpId, const QJsonObject& fields)
{
    home.call("change", platform::joined(addressOf(name), {{"point", dpId}, {"value", fields}}));
}

void ApplicationTest::setOnline(const QString& name, bool online)
{
    home.call("setOnline", platform::joined(addressOf(name), {{"online", online}}));
}

int ApplicationTest::timesAsked(const QString& path)
{
    const auto requests = home.call("requests").toArray();
    return int(std::ranges::count_if(
        requests, [&](const QJsonValue& request) { return request["path"].toString().endsWith(path); }));
}

}  // namespace testing_support
