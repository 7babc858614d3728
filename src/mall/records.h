#pragma once

#include "mall/spu.h"

// Goods, orders and bought services as the mall's pages hand them to each other. None is stored.
namespace mall {

// Money is reckoned in whole cents.
using Cents = qint64;
Cents centsOf(const QJsonValue& yuan);
QString yuanText(Cents amount);   // 19.80
QString priceText(Cents amount);  // ￥19.80

struct Goods {
    QString goodsID{}, name{}, desc{};
    QString originalPrice{}, currentPrice{}, unitPrice{}, sales{};
    int isFree = 1;  // 0 marks free goods
    QJsonValue smallPic{}, slidingPic{}, detailPic{};
    QString num{}, status{}, chargeMode{}, techType{}, createTime{}, creater{}, updateTime{}, updater{};

    static platform::Fields<Goods> fields();
};
using GoodsSummary = Goods;
using GoodsDetail = Goods;

// A line of what is about to be ordered or paid.
struct ZMallOrder {
    QString goodsID{}, skuId{};
    QString name{}, skuDesc{}, smallPic{};
    Cents originalPrice = 0, currentPrice = 0;  // of one
    int num = 0;
    QString orderId{};             // once the cloud has the order
    std::optional<Cents> total{};  // of the whole order, which may have further lines

    static ZMallOrder of(const SPUModel& choice, int num);
    Cents amount() const { return total.value_or(currentPrice * num); }
};

struct MyOrder {
    QString orderId{}, orderCode{}, createTime{}, time{}, totalPrice{}, userId{};
    int status = 0;
    QList<OrderSPU> spuArray{};

    static platform::Fields<MyOrder> fields();
    static MyOrder orderWithDictionary(const QJsonValue& json);

    bool isPaid() const { return status >= 3 && status <= 5; }
    ZMallOrder lineToPay() const;  // its first line, for the price of all
};

// A bought service.
struct Bill {
    enum Status { NotActivated = 1, Activated = 2, Expired = 3 };

    QString billingId{}, goodsId{}, goodsName{}, serviceType{}, chargeUnit{}, userId{};
    int status = 0;
    int isFree = 0;        // 0 marks a free one
    int remainderNum = 0;  // days
    int totalNum = 0, consumNum = 0;
    QJsonValue demoPic{};
    BillSPU spu{};
    Offer offer{};  // for its renewal, once that has been asked for

    static platform::Fields<Bill> fields();
    static Bill billWithDictionary(const QJsonValue& json);
};

}  // namespace mall
