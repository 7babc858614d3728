#include "adding/gateway/hubsheet.h"

#include "adding/steps/configstep.h"
#include "cloud/data/error.h"
#include "home/commonhandle.h"
#include "model/duringlogin.h"
#include "platform/notifications.h"
#include "screens/hubvisit.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"
#include "ui/kit/touches.h"
#include "ui/kit/window.h"

namespace adding {
namespace {

using namespace ui;

const QColor ruleColor = rgb(0xD2D2D2);

// The hubs that the user has turned down since the login, in lower case.
QSet<QString>& turnedDown()
{
    static model::DuringLogin<QSet<QString>> hubs;
    return *hubs;
}

}  // namespace

ZuvoGateWayCell::ZuvoGateWayCell()
{
    setBackgroundColor(Qt::transparent);
    setClipsToBounds(true);
    icon_ = addPicture({.frame = {25, 12, 20, 20}});
    titleLabel_ = addLabel({.frame = {50, 2, 200, 40}, .size = 14, .color = Qt::black, .shrinks = true});
}

void ZuvoGateWayCell::fill(const QString& icon, const QString& title, const QString& ground)
{
    const auto picture = [](const QString& name) {
        return std::make_shared<ImageView>(QRectF(), Image::named(name));
    };
    icon_->setImage(Image::named(icon));
    titleLabel_->setText(title);
    setBackgroundView(picture(ground + ".png"));
    setSelectedBackgroundView(picture(ground + "_h.png"));
}

QString nameOf(const Broadcast& hub)
{
    return hub.gwAlias.isEmpty() ? hub.gwId : hub.gwAlias;
}

HubSheet::HubSheet(const QRectF& frame, const QColor& panelColor, TableView::Style style)
    : Sheet(frame, panelColor, Touch::Phase::Began)
{
    setDimming(0.2);
    auto& panel = popUpBgView();
    panel.setBorder(1, look::offerGround);
    title_ = panel.addLabel({.frame = {10, 0, 300, 30}, .size = 14});
    table_ = panel.add<TableView>(QRectF(), style);
    table_->setBackgroundColor(look::foundGround);
    table_->setSeparatorColor({});
    table_->setShowsVerticalScrollIndicator(false);
    table_->setDataSource(this);
    table_->setDelegate(this);
    panel.addLine({0, 30, 320, 1}, ruleColor);
}

void HubSheet::open(View& host, platform::Task finishBlock)
{
    finishBlock_ = std::move(finishBlock);
    isOpen_ = true;
    show(host, true);
}

void HubSheet::closeButtonClick()
{
    isOpen_ = false;
    if (fadeOut() && finishBlock_)
        std::exchange(finishBlock_, nullptr)();
}

// Each search leads here. Rows that are drawn anew lose the touch that is on them.
void HubSheet::setBcArray(const home::Broadcasts& hubs)
{
    const auto isSameRow = [](const auto& one, const auto& other) {
        return one->gwId == other->gwId && one->gwAlias == other->gwAlias;
    };
    if (std::ranges::is_permutation(hubs, bcArray_, isSameRow))
        return;
    bcArray_ = hubs;
    setNeedsLayout();
    table_->reloadData();
    popupOpened(*this);  // another hub may lie under a finger that is on its way
}

void HubSheet::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    if (binding_.isUnderWay())
        return;
    const auto hub = bcArray_[path.row];
    const screens::HubVisit how{.timeOut = hubTimedOut, .hubName = hub->gwAlias, .failure = hubUnreached};
    const auto work = [hub](home::HubDone done) { openNewHub(hub->gwId, std::move(done)); };
    screens::visitHub(*this, hub->gwId, how, work, [=, this](const screens::HubOutcome& outcome) {
        if (!outcome.ok)
            return ended(outcome.cancelled ? Result::Cancelled : Result::Failed, hub);
        if (!isOpen_ || !window())
            return;
        if (home::ownHub(hub->gwId))
            return foundOwn(hub);
        reached(*outcome.gateway);
        outcome.connection->close();
        bind(hub, *outcome.gateway);
    });
}

void HubSheet::foundOwn(const std::shared_ptr<Broadcast>& hub)
{
    makeToast(alreadyAdded());
    ended(Result::Bound, hub);
    setBcArray(withoutHub(bcArray_, hub->gwId));
}

void HubSheet::bind(const std::shared_ptr<Broadcast>& hub, const Gateway& gateway)
{
    const Waiting waiting(*this, {.seconds = 30, .timeOut = hubTimedOut});
    setBcArray(withoutHub(bcArray_, hub->gwId));
    const auto answered = [=, this](bool ok, const cloud::Answer& answer) {
        closeView();
        if (!ok)
            cloud::ZuvoError::httpFailureWithInfo(answer.json);
        ended(ok ? Result::Bound : Result::Failed, hub);
        if (ok)
            tellHubAdded(hub->gwId);
    };
    binding_.send(bindingOf(gateway), waiting.until(guard(answered)), Binding::Untold);
}

// The popup of found hubs

void ZuvoGateWayView::offer(View& host, home::Broadcasts heard)
{
    const auto& lan = home::KRCommonHandle::sharedClient();
    if (!lan.hasHeardAll() && existInView(host))
        return;  // the Wi-Fi was gone, perhaps only for a moment
    heard.removeIf(
        [](const auto& hub) { return isJustBound(hub->gwId) || isAnothers(hub->gwId, platform::now()); });
    const bool isNew = std::ranges::any_of(
        heard, [](const auto& hub) { return !turnedDown().contains(hub->gwId.toLower()); });
    const bool isHomePage = &host == lan.rootView().get();
    showInView(host, isNew || !isHomePage ? heard : home::Broadcasts());
}

void ZuvoGateWayView::showInView(View& host, const home::Broadcasts& data, platform::Task finishBlock)
{
    if (const auto shown = existInView(host))
        return shown->setBcArray(data);
    if (data.isEmpty())
        return;
    const auto popup = std::make_shared<ZuvoGateWayView>(host.bounds());
    popup->setBcArray(data);
    popup->open(host, std::move(finishBlock));
}

void ZuvoGateWayView::showViewWithData(const home::Broadcasts& data, platform::Task finishBlock)
{
    showInView(*Window::key(), data, std::move(finishBlock));
}

void ZuvoGateWayView::hideInView(View& host)
{
    if (const auto shown = existInView(host))
        shown->closeView();
}

void ZuvoGateWayView::hideView()
{
    hideInView(*Window::key());
}

ZuvoGateWayView::ZuvoGateWayView(const QRectF& frame)
    : HubSheet(frame, look::offerGround, TableView::Style::Plain)
{
    titleLabel().setText("发现已配置设备");
    titleLabel().setAlignment(Qt::AlignCenter);
    foot_ = popUpBgView().addView({});
    const auto ignoreButton =
        foot_->addButton({.frame = {0, 0, 320, 50}, .title = "暂不添加", .size = 16, .color = Qt::black});
    ignoreButton->onTap(this, &ZuvoGateWayView::ignoreButtonClick);
    foot_->addLine({0, 0, 320, 1}, ruleColor);
}

double ZuvoGateWayView::panelHeight() const
{
    return std::clamp(44.0 * double(bcArray().size()) + 80, 130.0, 200.0);
}

void ZuvoGateWayView::layoutSubviews()
{
    HubSheet::layoutSubviews();
    const double high = popUpBgView().height();
    tableView().setFrame(0, 30, 320, high - 80);
    foot_->setFrame(0, high - 50, 320, 50);
}

void ZuvoGateWayView::setBcArray(const home::Broadcasts& hubs)
{
    HubSheet::setBcArray(hubs);
    if (hubs.isEmpty())
        closeView();
}

std::shared_ptr<TableViewCell> ZuvoGateWayView::cellForRow(TableView& table, const IndexPath& path)
{
    const auto cell = table.reusableCell<ZuvoGateWayCell>("ZuvoGateWayCell");
    cell->fill("标题栏添加按钮.png", "添加 " + nameOf(*bcArray()[path.row]), "zuvo_gateway_bg");
    return cell;
}

void ZuvoGateWayView::ended(Result result, const std::shared_ptr<Broadcast>& hub)
{
    postNotify(result == Result::Bound, result == Result::Cancelled ? bcArray() : home::Broadcasts{hub});
}

void ZuvoGateWayView::closeButtonClick()
{
    for (const auto& hub : home::KRCommonHandle::broadcastInfo()) {
        if (isAnothers(hub->gwId, platform::now()))  // it isn't shown for now, and would come back by itself
            turnedDown() += hub->gwId.toLower();
    }
    for (const auto& hub : bcArray())
        turnedDown() += hub->gwId.toLower();
    HubSheet::closeButtonClick();
}

void ZuvoGateWayView::ignoreButtonClick()
{
    postNotify(false, bcArray());
    closeButtonClick();
}

void ZuvoGateWayView::postNotify(bool added, const home::Broadcasts& hubs)
{
    platform::notify({.name = addGateway, .object = hubs, .info = {{"addstatus", added}}, .sender = this});
}

}  // namespace adding
