#include "platform/json.h"
#include "simulator/peers/accounts.h"
#include "simulator/peers/household.h"
#include "simulator/peers/mall.h"
#include "simulator/peers/payment.h"
#include "simulator/peers/servicerules.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

const CloudReply done(QJsonObject{{"error_code", 0}, {"result", QJsonObject()}});

CloudReply result(const QJsonValue& value)
{
    return QJsonObject{{"error_code", 0}, {"result", value}};
}

// Members of a filter hold the wanted values, joined by commas.
bool passes(const QJsonObject& entry, const QJsonObject& filter)
{
    for (auto member = filter.begin(); member != filter.end(); ++member)
        if (!platform::textOf(member.value()).split(',').contains(platform::textOf(entry[member.key()])))
            return false;
    return true;
}

// What passes the filter, the newest first, and of that the wanted page.
std::pair<int, QJsonArray> pageOf(const QJsonArray& all, const CloudRequest& request)
{
    const auto filter = request.has("filter") ? request.json("filter").toObject() : QJsonObject();
    const auto page = request.json("page");
    const auto size = platform::integerOf(page["pageSize"]);
    const auto first = size * (platform::integerOf(page["currentPage"]) - 1);
    int count = 0;
    QJsonArray shown;
    for (const QJsonValue entry : all) {
        if (!passes(entry.toObject(), filter))
            continue;
        if (count >= first && count < first + size)
            shown.append(entry);
        ++count;
    }
    return {count, shown};
}

// The mall: goods, orders, payments, bought services and the rules that these run.
class MallService : public Peer {
public:
    explicit MallService(Simulator& home)
        : api_(home.shared<CloudApi>()),
          accounts_(home.shared<Accounts>()),
          household_(home.shared<Household>()),
          mall_(home.shared<Mall>()),
          keys_(home.shared<PaymentKeys>()),
          rules_(home.shared<ServiceRules>())
    {
        addGoods();
        addOrders();
        addPayments();
        addBills();
        addRules();
    }

private:
    using Possessions = std::map<int, Possession>;

    void on(const QString& path, CloudApi::Operation operation, CloudApi::Place place = CloudApi::Form)
    {
        api_.on("/v1.0.0" + path, place, std::move(operation));
    }

    Possession& find(Possessions& possessions, const QJsonValue& id, const CloudRequest& request)
    {
        const auto found = possessions.find(int(platform::integerOf(id)));
        if (found == possessions.end() || found->second.owner != accounts_.ofRequest(request).phone)
            throw Refusal{50105, QStringLiteral("记录不存在")};
        return found->second;
    }

    QJsonArray listOf(const Possessions& possessions, const CloudRequest& request)
    {
        const auto owner = accounts_.ofRequest(request).phone;
        QJsonArray list;
        for (const auto& [id, possession] : possessions)
            if (possession.owner == owner)
                list.prepend(possession.members);
        return list;
    }

    void addGoods()
    {
        on("/goods/list_goods", [this](const CloudRequest& request) {
            const auto [count, page] = pageOf(mall_.goods(), request);
            return result(QJsonObject{{"total_count", count}, {"list_goods", page}});
        });
        on("/goods/get_goods", [this](const CloudRequest& request) {
            auto goods = mall_.goodsWithId(request["goods_id"]);
            const auto pattern = goods.take("template");
            QJsonObject found{{"good", goods}};
            for (const auto* member : {"sku", "skuShow", "isFree"})
                found[QLatin1String(member)] = goods[QLatin1String(member)];
            if (request["query_type"] == "template")
                found["template"] = pattern;
            return result(found);
        });
        on("/goods/buy_goods", [this](const CloudRequest& request) {
            const auto lines = request.json("goods_list")["goods_list"].toArray();
            const int id = mall_.buy(accounts_.ofRequest(request).phone, lines);
            return result(QJsonObject{{"orderId", QString::number(id)}});
        });
    }

    void addOrders()
    {
        on("/orders/list_orders", [this](const CloudRequest& request) {
            const auto [count, page] = pageOf(listOf(mall_.orders, request), request);
            return result(QJsonObject{{"total_count", count}, {"orders_list", page}});
        });
        on(
            "/orders/delete_orders",
            [this](const CloudRequest& request) {
                const auto orders = request.json("orders").toArray();
                for (const QJsonValue order : orders)
                    find(mall_.orders, order["order_id"], request);
                for (const QJsonValue order : orders)
                    mall_.orders.erase(int(platform::integerOf(order["order_id"])));
                return done;
            },
            CloudApi::PostedQuery);
    }

    void addPayments()
    {
        on("/pays/signature", [this](const CloudRequest& request) {
            accounts_.ofRequest(request);
            const auto signature = keys_.shop.sign(request["content"].toUtf8());
            return result(QJsonObject{{"signature", QString::fromLatin1(signature)}});
        });
        on("/pays/get_public_key", [this](const CloudRequest& request) {
            accounts_.ofRequest(request);
            QJsonArray keys;
            for (const auto& type : request["pay_type"].split(','))
                if (type == "1" || type == "2")
                    keys.append(QJsonObject{
                        {"payType", type.toInt()},
                        {"publicKey", QString::fromLatin1(keys_.services[type.toInt()].publicKey())}});
            return result(keys);
        });
    }

    void addBills()
    {
        on("/bills/list_bills", [this](const CloudRequest& request) {
            const auto [count, page] = pageOf(listOf(mall_.bills, request), request);
            return result(QJsonObject{{"total_count", count}, {"bills_list", page}});
        });
        on("/skus/list_renew_skus", [this](const CloudRequest& request) {
            accounts_.ofRequest(request);
            const auto goods = mall_.goodsWithId(request["goods_id"]);
            return result(QJsonObject{{"sku", goods["sku"]}, {"skuShow", goods["skuShow"]}});
        });
        on("/pays/renew", [this](const CloudRequest& request) {
            renew(request);
            return done;
        });
    }

    // The days of the other services, or of those that the order has bought, go over to the renewed one.
    void renew(const CloudRequest& request)
    {
        auto& renewed = find(mall_.bills, request["billingId"], request);
        QStringList used = request["billingIds"].split(',', Qt::SkipEmptyParts);
        if (request.has("orderId")) {
            if (find(mall_.orders, request["orderId"], request).members["status"] == unpaid)
                throw Refusal{50106, QStringLiteral("订单未支付")};
            for (const auto& [id, bill] : mall_.bills)
                if (bill.members["orderId"] == request["orderId"])
                    used << QString::number(id);
        }
        if (used.isEmpty() || used.contains(request["billingId"]))
            throw Refusal{50107, QStringLiteral("没有可用于续费的服务")};
        for (const auto& id : used) {
            const auto& bill = find(mall_.bills, id, request).members;
            if (bill["goodsId"] != renewed.members["goodsId"] || bill["status"] != notActivated)
                throw Refusal{50109, QStringLiteral("该服务不能用于续费")};
        }
        if (renewed.members["status"] == expired)
            renewed.members["status"] = activated;
        for (const auto& id : used) {
            for (const auto* days : {"remainderNum", "totalNum"}) {
                const QLatin1String member(days);
                renewed.members[member] =
                    renewed.members[member].toInt() + mall_.bills[id.toInt()].members[member].toInt();
            }
            mall_.bills.erase(id.toInt());
        }
    }

    void addRules()
    {
        const auto keep = [this](const CloudRequest& request) {
            auto& bill = find(mall_.bills, request["billing_id"], request);
            if (bill.members["status"] == expired)
                throw Refusal{50110, QStringLiteral("服务已过期")};
            rules_.keep(request["billing_id"].toInt(),
                        named(request.json("line_config")["line_config"].toObject()));
            bill.members["status"] = activated;
            return done;
        };
        on("/linkage/build_rule", keep);
        on("/linkage/update_rule", keep);
        on(
            "/linkage/query_rule",
            [this](const CloudRequest& request) {
                find(mall_.bills, request["billing_id"], request);
                const auto rule = rules_.configOf(request["billing_id"].toInt());
                if (rule.isEmpty())
                    throw Refusal{50108, QStringLiteral("服务未激活")};
                return result(QJsonObject{{"line_config", named(rule)}});
            },
            CloudApi::PostedQuery);
    }

    // With the devices' names and types; one that is gone keeps those it had.
    QJsonObject named(QJsonObject rule)
    {
        for (const QString list : {"condition", "actions"})
            rule[list] = named(rule[list].toArray());
        return rule;
    }

    QJsonArray named(const QJsonArray& entries)
    {
        QJsonArray list;
        for (const QJsonValue entry : entries) {
            auto device = entry.toObject();
            auto* hub = household_.hubWithAccessId(device["access_id"].toString());
            if (const auto* endPoint = hub ? hub->endPoint(device["ep_id"].toString()) : nullptr) {
                device["alias"] = endPoint->alias;
                device["ep_type"] = endPoint->type;
            }
            list.append(device);
        }
        return list;
    }

    CloudApi& api_;
    Accounts& accounts_;
    Household& household_;
    Mall& mall_;
    PaymentKeys& keys_;
    ServiceRules& rules_;
};

const AddPeer<MallService> service;

}  // namespace

}  // namespace simulator
