#include "mall/orderlistvc.h"

#include "mall/dialogs.h"
#include "mall/goodspublic.h"
#include "mall/goodsshowvc.h"
#include "mall/ordercreatevc.h"
#include "ui/kit/toast.h"

namespace mall {

using namespace ui;

void MyOrderListVC::viewDidLoad()
{
    setUp(QStringLiteral("我的订单"));
    const auto segment = view()->add<KRSegment>(QRectF((wide - 180) / 2, 74, 180, 28));
    segment->setImages(
        {Image::named("F【服务购买】按钮已支付.png"), Image::named("F【服务购买】按钮未支付.png")});
    segment->setHImages(
        {Image::named("F【服务购买】按钮已支付_h.png"), Image::named("F【服务购买】按钮未支付_h.png")});
    segment->setSelectIndex(shown_);
    segment->setDelegate(this);
    lists_[0].title =
        segment->addLabel({.frame = {0, 0, 90, 28}, .text = "已支付", .size = 14, .align = Qt::AlignCenter});
    lists_[1].title =
        segment->addLabel({.frame = {90, 0, 90, 28}, .text = "未支付", .size = 14, .align = Qt::AlignCenter});
    addList(lists_[0], QStringLiteral("3,4,5"), true);
    addList(lists_[1], QStringLiteral("1"), false);
    showList();
    loading_ = Waiting(*view());
}

void MyOrderListVC::addList(List& list, const QString& states, bool isPaid)
{
    OrderTable::Actions actions{
        .demo = [this](const OrderSPU& spu) { pushPage(std::make_shared<MyGoodsShowVC>(spu.demoPic)); },
        .remove = [this, &list](const MyOrder& order) { deleteOrder(list, order); }};
    list.isPaid = isPaid;
    if (!isPaid)
        actions.pay = [this](const MyOrder& order) { payOrder(order); };
    list.rows.emplace(actions);
    list.table = addTable(*view(), 112, 0, TableView::Style::Grouped);
    list.table->setDataSource(&*list.rows);
    list.table->setDelegate(&*list.rows);

    const auto ask = [=](const cloud::PageInfo& page, cloud::Done done) {
        userSDK().order_list(page, userToken(), platform::textOf(QJsonObject{{"status", states}}),
                             std::move(done));
    };
    const auto take = [this, &list](const QJsonArray& entries, bool) {
        loading_.end();
        list.rows->list_order.clear();
        for (const QJsonValue entry : entries)
            list.rows->list_order += MyOrder::orderWithDictionary(entry);
    };
    const Pager::Tip empty{.title = isPaid ? "已支付订单为空" : "未支付订单为空"};
    list.pager.emplace(*this, list.table,
                       Pager::Rules{.ask = ask,
                                    .member = "orders_list",
                                    .take = take,
                                    .tip = [=] { return empty; },
                                    .emptiedBy = Pager::MissingResult});
}

// An order may have been paid meanwhile, which changes both lists.
void MyOrderListVC::viewWillAppear(bool animated)
{
    MallPage::viewWillAppear(animated);
    for (auto& list : lists_)
        list.pager->readSoon();
}

void MyOrderListVC::didSelectAtIndex(KRSegment&, int index)
{
    shown_ = index;
    showList();
    lists_[size_t(index)].pager->tableWasShown();
}

void MyOrderListVC::showList()
{
    for (int index = 0; auto& list : lists_) {
        const bool isShown = index++ == shown_;
        list.table->setHidden(!isShown);
        list.title->setTextColor(isShown ? look::white : look::blue);
    }
}

void MyOrderListVC::payOrder(const MyOrder& order)
{
    pushPage(std::make_shared<KROrderCreateVC>(QList{order.lineToPay()}));
}

bool MyOrderListVC::mayDelete(const List& list, const QString& orderId)
{
    const auto why = KRGoodsPublic::whyToKeep(orderId, list.isPaid);
    if (!why.isEmpty())
        makeToast(why);
    return why.isEmpty();
}

void MyOrderListVC::deleteOrder(List& list, const MyOrder& order)
{
    if (!mayDelete(list, order.orderId))
        return;
    MyGoodsActiveView::ask({"删除", "是否删除当前订单?", "确定"},
                           whileAlive([=, this, &list](bool confirmed) {
                               if (confirmed)
                                   commitDeleteOrder(list, order.orderId);
                           }));
}

void MyOrderListVC::commitDeleteOrder(List& list, const QString& orderId)
{
    if (!mayDelete(list, orderId) || sending_.isUnderWay())  // it may have been paid since the question
        return;
    const auto answered = [=, &list, write = list.pager->write()](const cloud::Answer& answer) {
        if (!answer.isConfirmed()) {
            list.pager->readSoon();  // it may have gone all the same, or before
            return sayRefusal(answer.json);
        }
        list.pager->removeIf(
            [&](const QJsonValue& entry) { return MyOrder::orderWithDictionary(entry).orderId == orderId; });
        makeToast(QStringLiteral("删除成功!"));
    };
    userSDK().order_delete(userToken(), {orderId}, sending_.begin(*view()).until(guard(answered)));
}

}  // namespace mall
