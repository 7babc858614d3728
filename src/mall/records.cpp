#include "mall/records.h"

#include "mall/goodspublic.h"

namespace mall {
namespace {

// Limited, so that the largest quantity at the largest price leaves room for a sum.
int quantityOf(const OrderSPU& spu)
{
    return int(std::clamp<qint64>(platform::integerOf(spu.num), 0, std::numeric_limits<int>::max()));
}

}  // namespace

Cents centsOf(const QJsonValue& yuan)
{
    constexpr double most = 1e7;  // no product with a quantity overflows
    const double number = platform::numberOf(yuan);
    return std::abs(number) <= most ? std::llround(number * 100) : 0;
}

QString yuanText(Cents amount)
{
    return QString::number(double(amount) / 100, 'f', 2);
}

QString priceText(Cents amount)
{
    return QStringLiteral("￥") + yuanText(amount);
}

platform::Fields<Goods> Goods::fields()
{
    return {{"goodsID", &Goods::goodsID, "id"},
            {"name", &Goods::name},
            {"desc", &Goods::desc, "description"},
            {"originalPrice", &Goods::originalPrice},
            {"currentPrice", &Goods::currentPrice},
            {"unitPrice", &Goods::unitPrice},
            {"sales", &Goods::sales},
            {"isFree", &Goods::isFree},
            {"smallPic", &Goods::smallPic},
            {"slidingPic", &Goods::slidingPic},
            {"detailPic", &Goods::detailPic},
            {"num", &Goods::num},
            {"status", &Goods::status},
            {"chargeMode", &Goods::chargeMode},
            {"techType", &Goods::techType},
            {"createTime", &Goods::createTime},
            {"creater", &Goods::creater},
            {"updateTime", &Goods::updateTime},
            {"updater", &Goods::updater}};
}

ZMallOrder ZMallOrder::of(const SPUModel& choice, int num)
{
    return {.goodsID = choice.goodsId,
            .skuId = choice.skuID,
            .name = choice.goodsName,
            .skuDesc = choice.description(),
            .smallPic = KRGoodsPublic::goodsSmallPicHandle(choice.smallPic),
            .originalPrice = centsOf(choice.originalPrice),
            .currentPrice = centsOf(choice.price),
            .num = num};
}

platform::Fields<MyOrder> MyOrder::fields()
{
    return {{"orderId", &MyOrder::orderId, "id orderId"},
            {"orderCode", &MyOrder::orderCode},
            {"status", &MyOrder::status},
            {"createTime", &MyOrder::createTime},
            {"time", &MyOrder::time},
            {"totalPrice", &MyOrder::totalPrice},
            {"userId", &MyOrder::userId}};
}

MyOrder MyOrder::orderWithDictionary(const QJsonValue& json)
{
    auto order = platform::fromJson<MyOrder>(json);
    bool isNumber = false;
    const double sum = order.totalPrice.toDouble(&isNumber);
    if (isNumber && order.totalPrice.size() > 15)  // the mall's sum has a rounding error: 19.800000000000001
        order.totalPrice = platform::textOf(sum);
    for (const QJsonValue line : platform::arrayOf(json["goodsDetail"]))
        order.spuArray += OrderSPU::spuWithDictionary(line);
    return order;
}

ZMallOrder MyOrder::lineToPay() const
{
    constexpr Cents most = std::numeric_limits<Cents>::max() / 2;
    const auto first = spuArray.value(0);
    auto line = ZMallOrder::of(first, quantityOf(first));
    line.currentPrice = centsOf(first.unitPrice);
    line.orderId = orderId;
    Cents ofLines = 0;
    for (const auto& spu : spuArray)
        ofLines = std::clamp(ofLines + centsOf(spu.unitPrice) * quantityOf(spu), -most, most);
    line.total = totalPrice.isEmpty() ? ofLines : centsOf(totalPrice);
    return line;
}

platform::Fields<Bill> Bill::fields()
{
    return {{"billingId", &Bill::billingId, "id billingId"},
            {"goodsId", &Bill::goodsId},
            {"goodsName", &Bill::goodsName},
            {"serviceType", &Bill::serviceType},
            {"chargeUnit", &Bill::chargeUnit},
            {"userId", &Bill::userId},
            {"status", &Bill::status},
            {"isFree", &Bill::isFree},
            {"remainderNum", &Bill::remainderNum},
            {"totalNum", &Bill::totalNum},
            {"consumNum", &Bill::consumNum},
            {"demoPic", &Bill::demoPic}};
}

Bill Bill::billWithDictionary(const QJsonValue& json)
{
    auto bill = platform::fromJson<Bill>(json);
    bill.spu = BillSPU::spuWithDictionary(json);
    return bill;
}

}  // namespace mall
