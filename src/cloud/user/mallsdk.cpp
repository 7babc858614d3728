#include "cloud/user/operations.h"
#include "cloud/user/reading.h"

// The part of ZuvoUserSDK for the mall: goods, orders, bought services and payments.
namespace cloud {
namespace {

QJsonObject pageOf(const PageInfo& page)
{
    return {{"currentPage", QString::number(page.currentPage)}, {"pageSize", QString::number(page.pageSize)}};
}

}  // namespace

platform::Fields<ZMallOrderInfo> ZMallOrderInfo::fields()
{
    return {{"goodsId", &ZMallOrderInfo::goodsId, "goods_id"},
            {"goodsNum", &ZMallOrderInfo::goodsNum, "num"},
            {"goodsPrice", &ZMallOrderInfo::goodsPrice, "price"},
            {"skuId", &ZMallOrderInfo::skuId, "sku_id"}};
}

void ZuvoUserSDK::order_list(const PageInfo& page, const QString& token, const QString& filter, Done done,
                             const QString& sort, const QString& fields) const
{
    send(operations::order_list,
         {pageOf(page), token, unlessEmpty(filter), unlessEmpty(sort), unlessEmpty(fields)}, std::move(done));
}

void ZuvoUserSDK::order_delete(const QString& token, const QStringList& orderIds, Done done) const
{
    send(operations::order_delete, {token, idList("order_id", orderIds)}, std::move(done));
}

void ZuvoUserSDK::goods_list(const PageInfo& page, Done done, const QString& filter, const QString& sort,
                             const QString& fields) const
{
    send(operations::goods_list, {pageOf(page), unlessEmpty(filter), unlessEmpty(sort), unlessEmpty(fields)},
         std::move(done));
}

void ZuvoUserSDK::goods_info(const QString& goodsId, const QString& queryType, Done done) const
{
    send(operations::goods_info, {goodsId, unlessEmpty(queryType)}, std::move(done));
}

void ZuvoUserSDK::buy_goods(const QString& token, const QList<ZMallOrderInfo>& goodsList, Done done) const
{
    QJsonArray lines;
    for (const auto& line : goodsList)
        lines += platform::toJson(line);
    send(operations::buy_goods, {token, QJsonObject{{"goods_list", lines}}}, std::move(done));
}

void ZuvoUserSDK::query_rule(const QString& token, const QString& billingId, Done done) const
{
    send(operations::service_query_rule, {token, billingId}, std::move(done));
}

void ZuvoUserSDK::build_rule(const QString& token, const QString& templateId, const QString& lineConfig,
                             const QString& billingId, Done done) const
{
    send(operations::service_build_rule, {token, templateId, lineConfig, billingId}, std::move(done));
}

void ZuvoUserSDK::update_rule(const QString& token, const QString& templateId, const QString& lineConfig,
                              const QString& billingId, Done done) const
{
    send(operations::service_update_rule, {token, templateId, lineConfig, billingId}, std::move(done));
}

void ZuvoUserSDK::pay_signature(const QString& token, const QString& payType, const QString& content,
                                Done done) const
{
    send(operations::pay_signature, {token, payType, content}, std::move(done));
}

void ZuvoUserSDK::payPublicKeyWithToken(const QString& token, const QString& payType, Done done) const
{
    send(operations::payPublicKey, {token, payType}, std::move(done));
}

void ZuvoUserSDK::bills_list(const PageInfo& page, const QString& token, const QString& filter, Done done,
                             const QString& sort, const QString& fields) const
{
    send(operations::bills_list,
         {pageOf(page), token, unlessEmpty(filter), unlessEmpty(sort), unlessEmpty(fields)}, std::move(done));
}

void ZuvoUserSDK::renewGoodsWithUserToken(const QString& token, const QString& billId,
                                          const std::optional<QStringList>& usedBills, const QString& orderId,
                                          Done done) const
{
    // An empty list is sent, too, and an order counts only without a list.
    const auto bills = usedBills ? Value("" + usedBills->join(',')) : Value();
    send(operations::renewGoods, {token, billId, bills, usedBills ? Value() : Value(orderId)},
         std::move(done));
}

void ZuvoUserSDK::listRenewSkusWithToken(const QString& token, const QString& goodsId, const QString& skuId,
                                         const QString& serviceType, Done done) const
{
    send(operations::listRenewSkus, {token, goodsId, skuId, serviceType}, std::move(done));
}

}  // namespace cloud
