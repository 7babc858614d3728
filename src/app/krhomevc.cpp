#include "app/krhomevc.h"

#include "app/pushhandler.h"
#include "cloud/data/datasdk.h"
#include "cloud/data/error.h"
#include "home/notices.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "screens/callmode.h"
#include "screens/openpage.h"
#include "screens/zuvoreachability.h"
#include "ui/kit/activity.h"
#include "ui/kit/look.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/readingnotice.h"
#include "ui/widgets/tips.h"

#include <QGuiApplication>

namespace app {

using namespace std::chrono_literals;
using home::KRDataCache;

namespace {

constexpr double gap = 12, edge = 13;  // three tiles fill the width
constexpr double modesHeight = 90;
constexpr double tabBarHeight = 52;  // it lies over the page

const model::ZDUserDefault& store()
{
    return model::ZDUserDefault::sharedDefault();
}

// Several notices may tell of one change.
const struct {
    const char* name;
    bool changesHubs;
} changes[] = {
    {home::hubAdded, true},     {home::hubDeleted, true},     {home::hubPasswordChanged, true},
    {home::deviceAdded, false}, {home::deviceDeleted, false}, {home::deviceRenamed, false},
};

}  // namespace

KRHomeVC::KRHomeVC()
{
    setTitle(QStringLiteral("首页"));
}

void KRHomeVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpBar(title(), NoLeft, Add);
    const double width = view()->width();
    view()->setBackgroundColor(ui::look::ground);
    modes_ = std::make_shared<ModeRow>(QRectF(0, 2, width, modesHeight),
                                       [this](const model::KRMode& mode) { callMode(mode); });
    addSubView(modes_);
    grid_ = std::make_shared<ui::GridView>(
        QRectF(0, 2 + modesHeight, width, view()->height() - barHeight - modesHeight - tabBarHeight));
    grid_->setGrowsWithParent(true);
    grid_->setItemSize(DeviceTile::size);
    grid_->setSpacing(gap);
    grid_->setEdgeInsets(QMarginsF(edge, gap, edge, gap));
    grid_->setAlwaysBounceVertical(true);
    grid_->setDataSource(this);
    grid_->setDelegate(this);
    refresh_ = grid_->add<ui::RefreshHeader>([this] { pulled(); });
    addSubView(grid_);
    activity_ = view()->add<ui::ActivitySign>(QRectF(width / 2 - 14, view()->height() / 2, 28, 28));
    followNotices();
    showState();
}

void KRHomeVC::followNotices()
{
    for (const auto& change : changes) {
        notices_.push_back(platform::observe(change.name, [this, hubs = change.changesHubs](const auto&) {
            hubsChanged_ |= hubs;
            loadSoon();
            lookAgain(2s);
        }));
    }
    notices_.push_back(platform::observe(screens::netWorkChanged, [this](const auto&) {
        if (devicesAreOld_ && !isShown())
            loadSoon();
    }));
    notices_.push_back(
        platform::observe(home::changeUnclear, [this](const auto&) { devicesRereading_.readSoon(500ms); }));
    notices_.push_back(platform::observe(home::modesDefault, [this](const auto&) { loadModes(); }));
    notices_.push_back(store().modeCalledForUser.observe([this] { showCurrentMode(); }));
    // Nobody tells when a hub or a device goes off line or comes back.
    devicesRereading_.readEachMinute();
    modesRereading_.readEachMinute();
}

// A hub needs a moment to tell the cloud of a change, and the cloud tells nobody.
void KRHomeVC::lookAgain(platform::Ms pause)
{
    platform::cancel(lookAgain_);
    lookAgain_ = platform::after(this, pause, [=, this] {
        if (!devicesAreOld_)  // else it is read again in any case
            devicesRereading_.readSoon();
        if (pause < 32s)
            lookAgain(2 * pause);
    });
}

void KRHomeVC::viewWillAppear(bool animated)
{
    KRNavigationController::viewWillAppear(animated);
    grid_->reloadData();  // a device's page may have found it off line
    showCurrentMode();    // another user may have logged in
    loadModes();
}

void KRHomeVC::navRight()
{
    const bool isGateway = false;  // the guide for devices, not the one for hubs
    pushPage(ui::makePage(QStringLiteral("KROneKeyVC"), isGateway));
}

// Hubs and devices

void KRHomeVC::reload(Loaded done)
{
    if (done)
        waiting_.push_back(std::move(done));
    hubsChanged_ = true;
    load();
}

// Also while this page is covered, since other pages need the hubs' topics.
void KRHomeVC::loadSoon()
{
    if (!platform::isWaiting(soon_))
        soon_ = platform::after(this, 500ms, [this] { load(); });
}

void KRHomeVC::load()
{
    if (store().userToken().isEmpty())
        return;
    if (loading_) {
        again_ = true;
        return;
    }
    loading_ = true;
    showState();
    KRDataCache::sharedInstance().endpoint_all(
        guard(session_.current(),
              [this, hubsChanged = std::exchange(hubsChanged_, false), done = std::exchange(waiting_, {}),
               ended = devicesRereading_.asked()](const auto& devices, const cloud::Answer& answer) {
                  show(devices, answer, hubsChanged);
                  ended(!devicesAreOld_);
                  for (const auto& tell : done)
                      tell(devices && !answer.isStored);
                  if (loaded)
                      loaded();
                  if (std::exchange(again_, false))
                      load();
              }));
}

// A session begins with a load of its own. Until that has ended there is nothing to repeat.
void KRHomeVC::loadAgain()
{
    if (wasLoaded_)
        load();
}

void KRHomeVC::show(const std::optional<home::Devices>& devices, const cloud::Answer& answer,
                    bool hubsChanged)
{
    loading_ = false;
    const bool isFirst = !std::exchange(wasLoaded_, true);
    devicesAreOld_ = !devices || answer.isStored;
    if (devices) {
        devices_ = *devices;
        grid_->reloadData();
        subscribe(hubsChanged);
        PushHandler::sharedHandler().devicesLoaded(!answer.isStored);
        if (answer.isStored && refresh_->isRefreshing())
            ui::makeToast(QStringLiteral("连不上服务器，显示的是上次的内容"));
    } else {
        hubsChanged_ |= hubsChanged;
        // When the user hasn't asked for the load, the notice over the devices says enough.
        if (isFirst || refresh_->isRefreshing())
            cloud::ZuvoError::httpFailureWithInfo(answer.json);
    }
    refresh_->endRefreshing();
    showState();
}

void KRHomeVC::subscribe(bool anew)
{
    QStringList topics;
    for (const auto& hub : KRDataCache::sharedInstance().gateway_list())
        topics.append(hub->appId);
    cloud::ZuvoDataSDK::sharedDataSDK().subscribeNotifyTopics(topics, anew && !topics.isEmpty());
}

void KRHomeVC::clear()
{
    session_.drop();
    platform::cancelAll(this);
    wasLoaded_ = loading_ = again_ = devicesAreOld_ = modesAreOld_ = false;
    hubsChanged_ = true;
    waiting_.clear();
    devices_.clear();
    if (!isViewLoaded())
        return;
    ui::ZuvoLoadingView::hideInView(*view());
    modes_->setModes({});
    grid_->reloadData();
    refresh_->endRefreshing();
    showState();
}

void KRHomeVC::showState()
{
    ui::KRDataTipView::hideInView(*grid_);
    const bool isEmpty = devices_.isEmpty();
    const bool isAwaited = loading_ && !isUpToDate();  // else nothing changes until the answer is there
    if (isEmpty && isAwaited && !refresh_->isRefreshing())
        activity_->startAnimating();
    else
        activity_->stopAnimating();
    const bool isOffline = screens::ZuvoReachability::ZuvoreachabilityForInternetConnection() == 0;
    // A home that couldn't be loaded isn't an empty one.
    if (isEmpty && !isAwaited && !store().userToken().isEmpty() && (isOffline || !devicesAreOld_))
        ui::KRDataTipView::showInView(*grid_,
                                      isOffline ? ui::KRDataTipView::NoNetwork : ui::KRDataTipView::NoData);
    ui::ReadingNotice::update(*grid_, !isOld(), [this] { refresh_->beginRefreshing(); });
}

void KRHomeVC::pulled()
{
    home::ZuvoManager::searchLocalZuvo([](const auto&) {});  // who wants to know hears it from the search
    loadModes();
    reload();
}

void KRHomeVC::didTapItem(ui::GridView&, int index)
{
    pushPage(screens::pageOfDevice(devices_[index]));
}

std::shared_ptr<ui::GridCell> KRHomeVC::cellForItem(ui::GridView& grid, int index)
{
    auto cell = grid.reusableCell<DeviceTile>(QStringLiteral("device"));
    cell->show(*devices_[index]);
    return cell;
}

// Modes

void KRHomeVC::loadModes()
{
    if (store().userToken().isEmpty())
        return;
    const auto take = [this](const auto& modes, const cloud::Answer& answer) {
        if (modes)
            modes_->setModes(*modes);
        modesAreOld_ = !modes || answer.isStored;
        showState();
        modesRereading_.ended(!modesAreOld_);
    };
    KRDataCache::sharedInstance().modesNamed(guard(session_.current(), guard(modesRereading_.next(), take)));
}

void KRHomeVC::showCurrentMode()
{
    modes_->setCurrent(store().modeCalledForUser(store().userName()));
}

void KRHomeVC::callMode(const model::KRMode& mode)
{
    screens::callMode(*this, mode, [this, modeId = mode.modeId](bool ok) {
        if (ok)
            store().modeCalledForUser.set(modeId, store().userName());
        else
            loadModes();  // it may be gone
    });
}

}  // namespace app
