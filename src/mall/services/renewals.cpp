#include "mall/services/renewals.h"

#include "linkage/upkeep.h"
#include "mall/dialogs.h"
#include "mall/goodspublic.h"
#include "mall/ordercreatevc.h"
#include "ui/kit/toast.h"

namespace mall {
namespace {

using KRGoodsPublic::openRenewals;

struct Renewal {
    QString user, orderId, billId;

    bool isOpen() const { return openRenewals().entry({user, orderId}).isObject(); }
    bool isPaid() const { return openRenewals().entry({user, orderId})["isPaid"].toBool(); }
    void keep(bool isPaid) const
    {
        openRenewals().setEntry({user, orderId}, QJsonObject{{"billId", billId}, {"isPaid", isPaid}});
    }
    void forget() const { openRenewals().setEntry({user, orderId}, QJsonValue::Undefined); }
};

enum class Result { Renewed, GivenUp, Open };

// One call at a time for an order: who comes second is told what the first finds out. Only a refusal of an
// order that the mall lists as paid is final: else it may not have heard of the money yet.
void renewBill(const Renewal& renewal, bool mayGiveUp, std::function<void(Result)> done)
{
    static std::map<QString, std::vector<std::function<void(Result)>>> waiting;
    if (renewal.user != presentUser())
        return done(Result::Open);
    waiting[renewal.orderId].push_back(std::move(done));
    if (waiting[renewal.orderId].size() > 1)
        return;
    userSDK().renewGoodsWithUserToken(
        userToken(), renewal.billId, {}, renewal.orderId, [=](const cloud::Answer& answer) {
            const auto result = answer.isConfirmed()                     ? Result::Renewed
                                : mayGiveUp && answer.isRefusedForGood() ? Result::GivenUp
                                                                         : Result::Open;
            if (result != Result::Open)
                renewal.forget();
            const auto callers = waiting.extract(renewal.orderId);
            for (const auto& caller : callers.mapped())
                caller(result);
            if (renewal.user != presentUser())
                return;
            linkage::serviceRenewed(renewal.billId);
            if (result == Result::Renewed)
                ui::makeToast(QStringLiteral("续费成功"));
            else if (result == Result::GivenUp)  // or an earlier call was carried out and its answer lost
                ui::makeToast(QStringLiteral("续费订单已付款，请核对剩余天数\n订单见“我的订单”的已支付"),
                              ui::ToastPlace::Bottom, std::chrono::seconds(5));
        });
}

void wasPaid(const Renewal& renewal, const RenewalWatcher& watcher)
{
    if (!renewal.isOpen())  // it was found among the paid orders meanwhile
        return watcher.ended(true);
    renewal.keep(true);
    watcher.waits();
    renewBill(renewal, false, [=](Result result) {
        watcher.ended(true);
        if (result == Result::Open && renewal.user == presentUser())
            ui::makeToast(QStringLiteral("已付款，续费尚未确认\n再次打开我的服务时将自动重试"));
    });
}

// Of a renewal that was not paid.
void commitDeleteOrder(const Renewal& renewal, const RenewalWatcher& watcher)
{
    renewal.forget();
    if (renewal.user != presentUser())
        return;
    watcher.waits();
    userSDK().order_delete(userToken(), {renewal.orderId}, [=](const cloud::Answer&) {
        watcher.ended(false);  // an order that is left over can be deleted in the list of orders
        ui::makeToast(QStringLiteral("支付失败，请重新进行续费"));
    });
}

KROrderCreateVC::Renewal renewalOf(const QString& billId, const RenewalWatcher& watcher)
{
    const auto user = presentUser();
    const auto ended = [=](Payment::Outcome outcome, const QString& orderId) {
        const Renewal renewal{user, orderId, billId};
        if (outcome == Payment::Paid)
            wasPaid(renewal, watcher);
        else if (outcome == Payment::NotPaid)
            commitDeleteOrder(renewal, watcher);
        else if (outcome == Payment::NotBegun)
            renewal.forget();
    };
    return {[=](const QString& orderId) { Renewal{user, orderId, billId}.keep(false); }, ended};
}

void createOrderWithNum(int num, const BillSPU& chosen, const KROrderCreateVC::Renewal& renewal,
                        ui::Controller& from)
{
    if (const auto line = ZMallOrder::of(chosen, num); canBeOrdered(line))
        from.pushPage(std::make_shared<KROrderCreateVC>(QList{line}, renewal));
}

// Looks through the user's orders, from this page on. Nothing is told when the cloud doesn't say.
void findOrder(const Renewal& renewal, int page,
               const std::function<void(const std::optional<MyOrder>&)>& found)
{
    constexpr int pageSize = 10, mostPages = 100;
    userSDK().order_list({page, pageSize}, userToken(), {}, [=](const cloud::Answer& answer) {
        const auto orders = answer.json["result"]["orders_list"];
        if (!answer.isAccepted() || answer.isStored || !orders.isArray() || renewal.user != presentUser())
            return;
        for (const QJsonValue entry : orders.toArray()) {
            if (const auto order = MyOrder::orderWithDictionary(entry); order.orderId == renewal.orderId)
                return found(order);
        }
        if (orders.toArray().size() < pageSize)
            found({});
        else if (page < mostPages)
            findOrder(renewal, page + 1, found);
    });
}

}  // namespace

void buyRenewal(ui::Controller& from, const Bill& bill, const RenewalWatcher& watcher)
{
    KRGoodsPublic::showSPU(bill, from.whileAlive([=, &from](const BillSPU& chosen, int quantity) {
        createOrderWithNum(quantity, chosen, renewalOf(bill.billingId, watcher), from);
    }));
}

void repeatRenewals(const platform::Task& billsMayHaveChanged, bool mayGiveUp)
{
    const auto user = presentUser();
    const auto open = openRenewals().entry({user}).toObject();
    for (const auto& orderId : open.keys()) {
        const Renewal renewal{user, orderId, open[orderId]["billId"].toString()};
        findOrder(renewal, 1, [=](const std::optional<MyOrder>& order) {
            if (order && order->isPaid() && renewal.isOpen()) {
                renewBill(renewal, mayGiveUp, [=](Result result) {
                    if (result != Result::Open)
                        billsMayHaveChanged();
                });
            } else if (!order && !renewal.isPaid()) {
                renewal.forget();
            }
        });
    }
}

}  // namespace mall
