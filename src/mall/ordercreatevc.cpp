#include "mall/ordercreatevc.h"

#include "mall/goodspublic.h"
#include "mall/ordercreateview.h"
#include "mall/payresultvc.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace mall {

using namespace ui;

void KROrderCreateVC::viewDidLoad()
{
    setUp(QStringLiteral("确认订单"));
    Cents listed = 0;
    for (const auto& line : orderArray_)
        listed += line.originalPrice * line.num;
    const Cents total = calculatePay();
    payButton_ =
        addFilling<KROrderCreateView>(*view(), barHeight, 0, orderArray_, total, listed - total)->payButton;
    payButton_->onTap(this, &KROrderCreateVC::payButtonClick);
    payButton_->setNeedsCalmTap();  // it lies where 立即购买 was
}

Cents KROrderCreateVC::calculatePay() const
{
    Cents sum = 0;
    for (const auto& line : orderArray_)
        sum += line.amount();
    return sum;
}

void KROrderCreateVC::payButtonClick()
{
    if (!KRGoodsPublic::isConnectionAvailable())
        return makeToast(QStringLiteral("请检查网络连接"));
    if (orderArray_.isEmpty())
        return makeToast(QStringLiteral("没有订单信息"));
    if (!orderArray_.first().orderId.isEmpty())
        return payHandle();
    if (sending_.isUnderWay())
        return;
    const auto created = [this](const QString& orderId) {
        orderArray_.first().orderId = orderId;
        if (!orderId.isEmpty() && isOnTop())
            payHandle();
    };
    createOrder(orderArray_, sending_.begin(*view()).until(guard(created)), renewal_.has_value());
}

void KROrderCreateVC::payHandle()
{
    auto mallOrder = orderArray_.first();
    mallOrder.total = calculatePay();
    const auto mayBegin = [this, orderId = mallOrder.orderId] {  // the completion keeps the page
        if (isOnTop() && renewal_)
            renewal_->willPay(orderId);
        return isOnTop();
    };
    payButton_->setEnabled(false);
    const auto ended = [this, user = presentUser()](const Payment& payment) {
        if (renewal_)
            renewal_->payResultBlock(payment.outcome, orderArray_.first().orderId);
        if (renewal_ && payment.outcome == Payment::NotPaid)
            orderArray_.first().orderId.clear();  // the renewal deletes that order
        if (user == presentUser())
            paymentEnded(payment);
    };
    KRGoodsPublic::handlePay(mallOrder, guard(ended), mayBegin);
}

void KROrderCreateVC::paymentEnded(const Payment& payment)
{
    auto& stack = JJNavigationController::sharedInstance();
    const bool isPaid = payment.outcome == Payment::Paid;
    payButton_->setEnabled(payment.outcome == Payment::NotBegun || payment.outcome == Payment::NotPaid);
    if (payment.outcome == Payment::NotBegun) {
        if (isOnTop())
            sayRefusal(payment.info);
    } else if (payment.outcome == Payment::Unclear) {
        if (isOnTop())
            stack.popToMyOrderPaid();
        makeToast(QStringLiteral("支付结果尚未确认\n请稍后查看订单，勿重复付款"), ToastPlace::Bottom, 5s);
    } else if (renewal_) {
        if (const auto* services = stack.existViewController(QStringLiteral("MyBillsListVC"));
            services && isOnTop())
            stack.popTo(*services, false);
    } else if (isOnTop()) {
        pushPage(std::make_shared<KRGoodsPayResultVC>(isPaid));
    } else {
        makeToast(isPaid ? QStringLiteral("付款成功") : QStringLiteral("付款失败"));
    }
}

}  // namespace mall
