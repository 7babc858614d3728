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

constexpr double chooserTop = 233, rowHeight = 46;
constexpr int notInAccount = -2;  // beside the events of a hub

const screens::HubVisit visit{.timeOut = "主机无响应",
                              .asks = {event_status_2},
                              .texts = {{event_hello_refused, "连接失败"},
                                        {event_status_2, "主机拒绝访问"},
                                        {event_endpoint_add_refused, "设备添加失败"},
                                        {notInAccount, "主机配置失败"}},
                              .failure = hubUnreached};

// A device has this long to join. A form that still stands takes a later answer too; by then the user has
// been told that the hub is silent.
constexpr auto joining = 30s;
constexpr home::HubWork add{event_endpoint_added, event_endpoint_add_refused, 5min, screens::workGivenUp};

// Another phone may have taken the hub out of the account; the new end point would then never show. Answers
// what went wrong, or 0.
void keepInAccount(const Gateway& hub, std::function<void(int failure)> done)
{
    const auto found = [=](const std::optional<QList<cloud::GatewayBinding>>& hubs, const cloud::Answer&) {
        if (!hubs)
            return done(notInAccount);
        const auto isThis = [&](const auto& one) {
            return home::isSameId(one.gw_id, hub.gwId) || home::isSameId(one.app_id, hub.gwAppId);
        };
        if (std::ranges::any_of(*hubs, isThis))
            return done(0);
        if (hub.gwAppId.isEmpty())
            return done(event_connect_failed);
        Binding().send(
            bindingOf(hub), [=](bool ok, const auto&) { done(ok ? 0 : notInAccount); }, Binding::Untold);
    };
    cloud::ZuvoUserSDK::sharedUserSDK().search_gw(model::ZDUserDefault::sharedDefault().userToken(), found);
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
    waiting_.reset();
    if (giveUpAnswer_)
        platform::after(nullptr, std::max(0ms, askedAt_ + joining - platform::now()), giveUpAnswer_);
    view()->endEditing();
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
    waiting_.reset();  // of an attempt whose overlay has given up
    if (const auto giveUp = std::exchange(giveUpAnswer_, nullptr))
        giveUp();
    const QString gwId = selectedZuvo_->gwId;
    const auto work = [=, this](home::HubDone done) { addThrough(gwId, name, std::move(done)); };
    screens::visitHub(*this, gwId, visit, work, [this](const screens::HubOutcome& outcome) {
        if (!outcome.ok)
            return;
        platform::notify(home::deviceAdded);
        exit();
    });
}

// Once the hub has been asked, its answer is awaited for a while also when the page is left: it may have
// added it.
void EPConfigVC::addThrough(const QString& gwId, const QString& name, home::HubDone done)
{
    const auto isAsked = std::make_shared<bool>(false);
    const auto ask = [=, eui = devNumber()](KovraConfigSDK& sdk) {
        const int refusal = sdk.addEndPointWithId(gwId, eui, name);
        *isAsked = refusal == 0;
        return refusal;
    };
    home::openHub(
        gwId, guard([=, this](const home::HubAnswer& opened) {
            if (!isShown())
                return done({.event = screens::workGivenUp});
            if (!opened.gateway)
                return done({.event = opened.ok ? event_connect_failed : opened.event});
            waiting_ = opened.connection;
            keepInAccount(*opened.gateway, guard([=, this, open = std::weak_ptr(waiting_)](int failure) {
                if (open.expired())
                    return done({.event = screens::workGivenUp});
                const auto connection = std::exchange(waiting_, nullptr);
                const auto end = [=](const home::HubAnswer& answer) {
                    connection->close();
                    done(answer);
                };
                const auto isGivenUp = std::make_shared<bool>(false);
                giveUpAnswer_ = [gwId, request = std::weak_ptr(isGivenUp)] {
                    if (const auto isUnderWay = request.lock()) {
                        *isUnderWay = true;
                        KovraConfigSDK::sharedConfigSDK().disconnectGatewayWithId(gwId);
                    }
                };
                const auto asked = [=, eui = devNumber()](const home::HubAnswer& answer) {
                    if (!*isAsked)  // its line has ended while the cloud was asked
                        return end({.event = event_closed});
                    if (answer.event != event_endpoint_add_refused && answer.event != event_status_2)
                        linkage::endPointAdded(eui, gwId);  // perhaps: the answer may have been lost
                    end(*isGivenUp && !answer.ok ? home::HubAnswer{.event = screens::workGivenUp} : answer);
                };
                if (failure)
                    return end({.event = failure});
                askedAt_ = platform::now();
                home::requestHub(add, gwId, ask, asked);
            }));
        }));
}

}  // namespace adding
