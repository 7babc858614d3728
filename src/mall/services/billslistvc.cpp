#include "mall/services/billslistvc.h"

#include "mall/goodspublic.h"
#include "mall/goodsshowvc.h"
#include "mall/payment.h"
#include "mall/services/billcell.h"
#include "mall/services/billrenewvc.h"
#include "mall/services/goodsmgrvc.h"
#include "mall/services/screenview.h"
#include "platform/log.h"
#include "ui/kit/pages.h"
#include "ui/kit/toast.h"
#include "ui/kit/touches.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/pages/krwindow.h"

namespace mall {

using namespace ui;

namespace {

// Says so when there is none.
bool hasNetwork()
{
    const bool has = KRGoodsPublic::isConnectionAvailable();
    if (!has)
        makeToast(QStringLiteral("当前没有网络连接哦"));
    return has;
}

void toBuyBtnClick()
{
    JJNavigationController::sharedInstance().popToSeivice();
}

// Such a service has no rule of its own: it lets the user make linkages.
bool isDoItYourself(const QJsonValue& pattern)
{
    constexpr quint32 anyType = 0xFA0A1F01;
    for (const char* list : {"condition", "actions"}) {
        for (const QJsonValue entry : platform::arrayOf(pattern[QLatin1String(list)])) {
            if (quint32(platform::integerOf(entry["epType"])) == anyType)
                return true;
        }
    }
    return false;
}

}  // namespace

void MyBillsListVC::viewDidLoad()
{
    setUp(QStringLiteral("我的服务"));
    const auto table = addTable(*view(), 74);
    table->setRowHeight(MyBillCell::high);
    table->setDataSource(this);
    table->setDelegate(this);
    const auto ask = [this](const cloud::PageInfo& page, cloud::Done done) {
        const auto filter = currentFilter_.isEmpty() ? QString() : platform::textOf(currentFilter_);
        userSDK().bills_list(page, userToken(), filter, std::move(done));
    };
    pager_.emplace(*this, table,
                   Pager::Rules{.ask = ask,
                                .member = "bills_list",
                                .take = std::bind_front(&MyBillsListVC::takeBills, this),
                                .saysEndFrom = 11,
                                .covered = view().get(),
                                .tip = [this] { return tip(); },
                                .emptiedBy = Pager::MissingOrEmptyResult});
    repeatRenewals(whileAlive([this] { pager_->readSoon(); }));
}

void MyBillsListVC::viewWillAppear(bool animated)
{
    MallPage::viewWillAppear(animated);
    if (pager_->needsReading())
        pager_->readSoon();
}

void MyBillsListVC::takeBills(const QJsonArray& entries, bool found)
{
    bills_.clear();
    for (const QJsonValue entry : entries)
        bills_ += Bill::billWithDictionary(entry);
    if (found && !pager_->isOld())
        activated_.clear();
    for (auto& bill : bills_) {
        if (activated_.contains(bill.billingId))
            bill.status = Bill::Activated;
    }
    const bool hasNone = found && bills_.isEmpty() && filterIndex_ == 0;
    if (found)
        setRightBtnStyle(hasNone ? Hidden : Filter);
    if (hasNone && KRGoodsPublic::hasUnsettledPayment())
        makeToast(QStringLiteral("支付结果等待商城确认\n请稍后下拉刷新"));
}

// Who has just paid isn't sent to buy, or he might pay twice.
Pager::Tip MyBillsListVC::tip() const
{
    if (filterIndex_ != 0 || KRGoodsPublic::hasUnsettledPayment())
        return {};
    return {KRDataTipView::Buy, QStringLiteral("还没有购买任何服务哦\n请前去购买吧"), &toBuyBtnClick};
}

void MyBillsListVC::navLeft()
{
    JJNavigationController::sharedInstance().popToMain();
}

void MyBillsListVC::navRight()
{
    if (rightBtnStyle() == Filter)
        showBillsFilters();
}

void MyBillsListVC::showBillsFilters()
{
    auto& window = *KRWindow::sharedWindow();
    const auto chosen = whileAlive([this](int index, const QJsonObject& filter) {
        filterIndex_ = index;
        currentFilter_ = filter;
        pager_->askAnew();
    });
    popupOpened(*window.add<MyGoodsScreenView>(window.bounds(), filterIndex_, chosen));
}

std::shared_ptr<TableViewCell> MyBillsListVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto bill = bills_[path.row];
    const auto cell = table.reusableCell<MyBillCell>("MyGoodsListTVCellid");
    cell->setBill(bill);
    cell->demo = whileAlive([=, this] {
        if (hasNetwork())
            pushPage(std::make_shared<MyGoodsShowVC>(bill.demoPic));
    });
    cell->renewal = whileAlive([=, this] { renew(bill); });
    return cell;
}

void MyBillsListVC::didSelectRow(TableView&, const IndexPath& path)
{
    if (const auto bill = bills_[path.row]; bill.status != Bill::Expired)
        manage(bill);
    else
        makeToast(bill.isFree == 0 ? "服务已过期，请到商城重新应用" : "服务已过期，请点“续费”");
}

void MyBillsListVC::manage(const Bill& bill)
{
    if (!hasNetwork() || sending_.isUnderWay())
        return;
    const auto answered = [=, this](const cloud::Answer& answer) {
        constexpr bool diy = true;
        if (isDoItYourself(answer.json["result"]["template"]))
            return pushPage(makePage(QStringLiteral("SLLinkageListVC"), diy));
        const auto page = std::make_shared<MyGoodsMgrVC>(bill);
        page->setDismissBLock(whileAlive([this, id = bill.billingId](bool done, const std::any&) {
            if (done) {
                activated_ += id;
                pager_->redraw();
            }
            pager_->readSoon();
        }));
        pushPage(page);
    };
    userSDK().goods_info(bill.goodsId, "template", sending_.begin(*view()).until(guard(answered)));
}

// With other services of its kind where the user has any, else by buying.
void MyBillsListVC::renew(const Bill& bill)
{
    if (!hasNetwork() || sending_.isUnderWay())
        return;
    LOG(QStringLiteral("======续费======"));
    const auto listed = [this](const Bill& offered) {
        if (const auto usable = usableBillsWithCurrentBill(offered); !usable.isEmpty())
            pushPage(std::make_shared<KRBillRenewVC>(offered, usable, watcher()));
        else if (isOnTop())
            buyRenewal(*this, offered, watcher());
    };
    listRenewSkusWithBill(bill, sending_.begin(*view()).until(listed));
}

// After a failure the bill comes back with its earlier offer, or none: it can still be merged with others.
void MyBillsListVC::listRenewSkusWithBill(const Bill& bill, const std::function<void(const Bill&)>& done)
{
    const auto answered = [=, this](const cloud::Answer& answer) {
        auto unlisted = bill;
        const auto listed = std::ranges::find(bills_, bill.billingId, &Bill::billingId);
        auto& offered = listed == bills_.end() ? unlisted : *listed;
        if (answer.object())
            offered.offer = Offer::in(answer.json["result"]);
        else
            sayRefusal(answer.json);
        done(offered);
    };
    userSDK().listRenewSkusWithToken(userToken(), bill.goodsId, bill.spu.skuID, bill.serviceType,
                                     guard(answered));
}

QList<Bill> MyBillsListVC::usableBillsWithCurrentBill(const Bill& bill) const
{
    auto usable = bills_;
    usable.removeIf([&](const Bill& other) {
        return other.status != Bill::NotActivated || other.isFree == 0 || !bill.spu.isMatchSPU(other.spu);
    });
    return usable;
}

RenewalWatcher MyBillsListVC::watcher()
{
    return {whileAlive([this] {
                renewing_ = Waiting(*view());
                renewal_ = pager_->write();
            }),
            whileAlive([this](bool billsMayHaveChanged) {
                renewing_.end();
                renewal_.reset();
                if (billsMayHaveChanged)
                    pager_->readSoon();
            })};
}

}  // namespace mall
