#include "adding/gateway/epconfigvc.h"

#include "home/commonhandle.h"
#include "home/notices.h"
#include "linkage/upkeep.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "screens/hubvisit.h"
#include "screens/namelimit.h"
#include "ui/kit/toast.h"

namespace adding {
namespace {

using namespace ui;
using home::KRCommonHandle;
using platform::answered;

constexpr double chooserTop = 233, rowHeight = 46;
constexpr int notInAccount = -2;  // beside the events of a hub

const screens::HubVisit visit{.timeOut = "主机无响应",
                              .asks = {event_status_2},
                              .texts = {{event_hello_refused, "连接失败"},
                                        {event_status_2, "主机拒绝访问"},
                                        {event_endpoint_add_refused, "设备添加失败"},
                                        {notInAccount, "主机配置失败"}},
                              .failure = hubUnreached};

// A device has this long to join. By then the user has been told that the hub is silent, but while the form
// is open a later answer still counts.
constexpr auto joining = 30s;
constexpr home::HubWork add{event_endpoint_added, event_endpoint_add_refused, 5min, screens::workGivenUp};

// Another phone may have taken the hub out of the account; the new end point would then never show. Answers
// what went wrong, or 0.
platform::Flow<int> keepInAccount(std::shared_ptr<Gateway> hub)
{
    const auto [hubs, answer] = co_await answered([](cloud::Found<QList<cloud::GatewayBinding>> done) {
        cloud::ZuvoUserSDK::sharedUserSDK().search_gw(model::ZDUserDefault::sharedDefault().userToken(),
                                                      done);
    });
    if (!hubs)
        co_return notInAccount;
    const auto isThis = [&](const auto& one) {
        return home::isSameId(one.gw_id, hub->gwId) || home::isSameId(one.app_id, hub->gwAppId);
    };
    if (std::ranges::any_of(*hubs, isThis))
        co_return 0;
    if (hub->gwAppId.isEmpty())
        co_return event_connect_failed;
    const auto [ok, its] = co_await answered(
        [&](Binding::Done done) { Binding().send(bindingOf(*hub), done, Binding::Untold); });
    co_return ok ? 0 : notInAccount;
}

}  // namespace

home::Hubs hubsForEndPoints()
{
    for (const auto& heard : KRCommonHandle::broadcastInfo())
        home::identifyHub(heard->gwId, [] {});
    auto hubs = home::ZuvoManager::searchMyZuvoEX();
    hubs.removeIf([](const auto& hub) { return !hub->islocal || hub->gwEnabled(); });
    return hubs;
}

QString nameOf(const home::ZuvoModel& hub)
{
    return hub.alias().isEmpty() ? hub.gwId : hub.alias();
}

// From the tap to the hub's answer.
struct EPConfigVC::Attempt {
    QString gwId;
    std::shared_ptr<home::HubConnection> connection{};  // once the hub is open
    std::optional<platform::Ms> askedAt{};              // once it has been asked
    bool isGivenUp = false;

    void giveUp()
    {
        isGivenUp = true;
        if (askedAt)
            KovraConfigSDK::sharedConfigSDK().disconnectGatewayWithId(gwId);  // ends the request
        else
            connection.reset();
    }
};

void EPConfigVC::viewDidLoad()
{
    ConfigStep::viewDidLoad();
    setNavTitle("设备已识别");
    EPConfigView& page = stepView();
    page.fakeNavigationBar().setRightTitle("添加").onTap(this, &EPConfigVC::addDev);
    page.addLabel({.frame = {20, 70, 100, 30}, .text = "序列号", .size = 13});
    page.addLabel({.frame = {140, 70, 160, 30}, .text = devNumber(), .size = 13, .align = Qt::AlignRight});
    page.addLine({20, 100, 280, 1}, look::rule);
    page.addLabel({.frame = {20, 120, 100, 30}, .text = "自定义设备名称", .size = 13});
    devNameField_ =
        page.addRoundedField({.frame = {20, 150, 280, 35}, .placeholder = "输入设备名称", .padding = 8});
    screens::keepNameLimit(*devNameField_);
    page.addLabel({.frame = {20, 195, 100, 35}, .text = "该设备从属主机", .size = 13});
    zuvoBgButton_ = page.addButton(
        {.frame = {20, 231, 280, 50},
         .background = Image::named("S【设备管理】$归属Ostrel下拉筐.png").stretchable(),
         .pressedBackground = Image::named("S【设备管理】$归属Ostrel下拉筐_h.png").stretchable(),
         .selectedBackground = Image::named("S【设备管理】$归属Ostrel下拉筐up.png").stretchable()});
    zuvoBgButton_->onTap(this, &EPConfigVC::bgButtonClick);
    page.addPicture({.frame = {30, 241, 30, 30}, .name = "S【Ostrel管理】$Ostrel图标.png"});
    identified_ = platform::observe(home::hubPasswordChanged, [this](const auto&) { showGatewayCombox(); });
}

void EPConfigVC::viewWillAppear(bool animated)
{
    ConfigStep::viewWillAppear(animated);
    showGatewayCombox();
    KRCommonHandle::sharedClient().setBlock(this, [this](const auto&) { showGatewayCombox(); });
}

void EPConfigVC::viewWillDisappear(bool)
{
    KRCommonHandle::sharedClient().unSetBlock(this);
    view()->endEditing();
    const auto attempt = attempt_.lock();
    if (!attempt)
        return;
    if (!attempt->askedAt)
        return attempt->giveUp();
    platform::after(nullptr, std::max(0ms, *attempt->askedAt + joining - platform::now()), [left = attempt_] {
        if (const auto attempt = left.lock())
            attempt->giveUp();
    });
}

void EPConfigVC::showGatewayCombox()
{
    const auto hubs = hubsForEndPoints();
    if (hubs.isEmpty())
        return;
    localGwArray_ = hubs;
    QStringList names;
    for (const auto& hub : hubs)
        names += nameOf(*hub);
    if (!combox_) {
        combox_ = view()->add<KRCombox>(QRectF(20, chooserTop, 280, rowHeight));
        combox_->setDelegate(this);
        zuvoBgButton_->setUserInteractionEnabled(false);
    }
    if (names == combox_->levels())
        return;
    const double room = view()->height() - (chooserTop + rowHeight) - 10;  // a longer list scrolls
    combox_->setTableHeight(std::min(rowHeight * double(names.size()), room));
    combox_->setLevels(names);
    if (combox_->isOpen())
        combox_->setOpen(true);  // to its new height
}

// The chooser covers that button as soon as there is a hub.
void EPConfigVC::bgButtonClick()
{
    makeToast("目前没有可用主机");
}

void EPConfigVC::tapAction(bool open)
{
    view()->endEditing();  // the keyboard would cover the list
    zuvoBgButton_->setSelected(open);
}

void EPConfigVC::addDev()
{
    if (ZuvoLoadingView::standingIn(*view()))
        return;  // a second tap: the overlay leaves the top bar free
    view()->endEditing();
    const QString name = devNameField_->text();
    if (name.isEmpty())
        return makeToast("设备名称不能为空");
    if (!selectedZuvo_)
        return makeToast("请选择要添加的主机");
    if (const auto former = attempt_.lock())  // whose overlay has given up
        former->giveUp();
    const QString gwId = selectedZuvo_->gwId;
    const auto work = [=, this, tap = taps_.next()](home::HubDone done) {
        if (tap.expired())  // another came while the hub was slow to take a typed password
            return done({.event = screens::workGivenUp});
        addThrough(gwId, name).then(std::move(done));
    };
    screens::visitHub(*this, gwId, visit, work, [this](const screens::HubOutcome& outcome) {
        if (!outcome.ok)
            return;
        platform::notify(home::deviceAdded);
        exit();
    });
}

// Once the hub has been asked, its answer is awaited for a while even if the page is left: it may have added
// the device.
platform::Flow<home::HubAnswer> EPConfigVC::addThrough(QString gwId, QString name)
{
    const home::HubAnswer givenUp{.event = screens::workGivenUp};
    const auto attempt = std::make_shared<Attempt>(Attempt{gwId});
    attempt_ = attempt;
    auto opened = co_await answered([&](home::HubDone done) { home::openHub(gwId, done); });
    if (attempt->isGivenUp || !isShown())
        co_return givenUp;
    if (!opened.gateway)
        co_return home::HubAnswer{.event = opened.ok ? event_connect_failed : opened.event};
    attempt->connection = std::move(opened.connection);
    const int failure = co_await keepInAccount(opened.gateway);
    if (attempt->isGivenUp)
        co_return givenUp;
    if (failure)
        co_return home::HubAnswer{.event = failure};

    attempt->askedAt = platform::now();
    int refusal = 0;
    const auto ask = [&](KovraConfigSDK& sdk) {
        return refusal = sdk.addEndPointWithId(gwId, devNumber(), name);
    };
    const auto answer =
        co_await answered([&](home::HubDone done) { home::requestHub(add, gwId, ask, done); });
    if (refusal)  // its line has ended while the cloud was asked
        co_return home::HubAnswer{.event = event_closed};
    if (answer.event != event_endpoint_add_refused && answer.event != event_status_2)
        linkage::endPointAdded(devNumber(), gwId);  // perhaps: the answer may have been lost
    co_return attempt->isGivenUp && !answer.ok ? givenUp : answer;
}

}  // namespace adding
