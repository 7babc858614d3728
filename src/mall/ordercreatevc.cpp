#include "mall/ordercreatevc.h"

#include "mall/goodspublic.h"
#include "mall/goodsrow.h"
#include "mall/payresultvc.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace mall {

using namespace ui;

namespace {

void addTeeth(View& slip, double y, const char* picture)
{
    slip.addPicture({.frame = {0, y, wide, 8}, .name = picture, .mode = ContentMode::Stretch})
        ->setBackgroundColor(colors::ground);
}

}  // namespace

void KROrderCreateVC::viewDidLoad()
{
    setUp(QStringLiteral("确认订单"));
    addPayWays(addGoods(70) + 10);
    addPayBar();
}

// The lines and their total, as a slip that is torn off at both ends. Answers where it ends.
double KROrderCreateVC::addGoods(double top)
{
    const double rows = double(std::max<qsizetype>(1, orderArray_.size())) * GoodsRow::high;
    const auto slip = view()->addView({.frame = {0, top, wide, rows + 44}, .fill = colors::row});
    addTeeth(*slip, 0, "F【服务购买】锯齿上.png");
    for (int row = 0; const auto& line : orderArray_) {
        const auto goods = slip->add<GoodsRow>(GoodsRow::Confirmation);
        goods->setFrame(goods->frame().translated(0, GoodsRow::high * row++));
        goods->show({line.smallPic, line.name, line.skuDesc, priceText(line.currentPrice),
                     QString::number(line.num)});
    }
    const auto tail = slip->addView({.frame = {0, rows, wide, 44}, .fill = look::white});
    tail->addLine({0, 1, wide, 1}, rgb(0xCCCCCC));
    tail->addLabel({.frame = {wide - 105, 5, 35, 30},
                    .text = "合计",
                    .size = 12,
                    .color = colors::black,
                    .align = Qt::AlignRight});
    tail->addLabel({.frame = {wide - 70, 5, 60, 30},
                    .text = priceText(total()),
                    .size = 12,
                    .color = colors::price,
                    .align = Qt::AlignRight,
                    .shrinks = true});
    addTeeth(*tail, 36, "F【服务购买】锯齿下.png");
    return slip->frame().bottom();
}

// There is only one, so it is always the chosen one.
void KROrderCreateVC::addPayWays(double top)
{
    const auto head = view()->addView({.frame = {0, top, wide, 30}, .fill = colors::row});
    head->addLabel(
        {.frame = {15, 5, 100, 20}, .text = "请选择付款方式", .size = 12, .color = colors::darkGray});
    const auto way = view()->addView({.frame = {0, top + 30, wide, 44}, .fill = look::white});
    way->addLine({0, 0, wide, 1}, rgb(0xCCCCCC));
    way->addPicture({.frame = {10, 9, 70, 26}, .name = "F【服务购买】 图标支付宝.png"});
    way->addLabel({.frame = {44, 9, 100, 26}, .text = "支付宝", .size = 14});
    addChoiceMark(*way, {wide - 44, 0, 44, 44})->setSelected(true);
}

void KROrderCreateVC::addPayBar()
{
    Cents listed = 0;
    for (const auto& line : orderArray_)
        listed += line.originalPrice * line.num;
    const auto saving = QStringLiteral("为您节省%1元").arg(yuanText(std::max<Cents>(0, listed - total())));

    const auto bar = addBottomBar(55, colors::row);
    bar->addLabel({.frame = {5, 5, 40, 20}, .text = "需支付", .size = 12, .color = colors::black});
    bar->addLabel(
        {.frame = {50, 3, 160, 25}, .text = priceText(total()), .size = 17, .color = colors::price});
    bar->addLabel({.frame = {5, 30, 200, 20}, .text = saving, .size = 11, .color = colors::darkGray});
    payButton_ = bar->addButton(
        {.frame = {wide - 100, 0, 100, 55}, .title = "付款", .size = 18, .fill = colors::price});
    payButton_->onTap(this, &KROrderCreateVC::payButtonClick);
}

Cents KROrderCreateVC::total() const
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
    if (!beginSending())
        return;
    createOrder(orderArray_, guard([this](const QString& orderId) {
                    endSending();
                    orderArray_.first().orderId = orderId;
                    if (!orderId.isEmpty() && isOnTop())
                        payHandle();
                }));
}

void KROrderCreateVC::payHandle()
{
    auto order = orderArray_.first();
    order.total = total();
    const auto mayBegin = [this, orderId = order.orderId] {  // the completion keeps the page
        if (isOnTop() && renewal_)
            renewal_->willPay(orderId);
        return isOnTop();
    };
    payButton_->setEnabled(false);
    KRGoodsPublic::handlePay(order, guard([this](const Payment& payment) { paymentEnded(payment); }),
                             mayBegin);
}

void KROrderCreateVC::paymentEnded(const Payment& payment)
{
    auto& stack = JJNavigationController::sharedInstance();
    const bool isPaid = payment.outcome == Payment::Paid;
    payButton_->setEnabled(payment.outcome == Payment::NotBegun || payment.outcome == Payment::NotPaid);
    if (renewal_)
        renewal_->payResultBlock(payment.outcome, orderArray_.first().orderId);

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
