#include "simulator/peers/mall.h"

#include "platform/json.h"
#include "platform/timeofday.h"
#include "simulator/network.h"
#include "simulator/peers/cloudapi.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

constexpr int daysBought = 30;

QString pictureOf(const QString& name)
{
    return QStringLiteral("https://%1:8443/pictures/%2.jpg").arg(cloudAddress, name);
}

// Every way to choose one option of each group, with its price.
QJsonArray combinationsOf(const QString& goodsId, const QJsonObject& groups)
{
    std::vector<std::pair<int, QJsonArray>> combinations{{0, {}}};
    for (auto group = groups.begin(); group != groups.end(); ++group) {
        std::vector<std::pair<int, QJsonArray>> longer;
        const auto options = group.value().toObject();
        for (const auto& [price, chosen] : combinations)
            for (auto option = options.begin(); option != options.end(); ++option) {
                auto more = chosen;
                more.append(
                    QJsonObject{{"name", group.key()}, {"value", option.key()}, {"caption", option.key()}});
                longer.emplace_back(price + option.value().toInt(), more);
            }
        combinations = std::move(longer);
    }
    QJsonArray list;
    for (const auto& [price, chosen] : combinations)
        list.append(
            QJsonObject{{"id", QStringLiteral("%1%2").arg(goodsId).arg(list.size(), 2, 10, QChar('0'))},
                        {"goodsId", goodsId},
                        {"price", price},
                        {"skuDetail", chosen}});
    return list;
}

QJsonArray groupsShown(const QString& goodsId, const QJsonObject& groups)
{
    QJsonArray list;
    for (auto group = groups.begin(); group != groups.end(); ++group) {
        QJsonArray options;
        for (const auto& option : group.value().toObject().keys())
            options.append(QJsonObject{
                {"name", option},
                {"value", QJsonObject{{"caption", option}, {"picture", ""}, {"description", option}}}});
        list.append(QJsonObject{
            {"goodsId", goodsId}, {"name", group.key()}, {"caption", group.key()}, {"value", options}});
    }
    return list;
}

QJsonObject completed(QJsonObject goods)
{
    const auto id = goods["id"].toString();
    auto groups = goods["options"].toObject();
    if (groups.isEmpty())
        groups["服务时长"] = QJsonObject{{"一个月", goods["currentPrice"]}};
    goods.remove("options");
    const QJsonObject picture{{"url", pictureOf("goods" + id)}};
    const auto pictureText = QString::fromUtf8(platform::writeJson(picture));
    goods["smallPic"] = pictureText;
    goods["slidingPic"] = QJsonArray{picture, QJsonObject{{"url", pictureOf("view" + id)}}};
    goods["detailPic"] = QJsonArray{QJsonObject{{"url", pictureOf("detail" + id)}, {"pixel", "320*240"}}};
    goods["demoPic"] = QJsonArray{pictureOf("demo" + id)};
    goods["sku"] = combinationsOf(id, groups);
    goods["skuShow"] = groupsShown(id, groups);
    goods["num"] = 1000;
    goods["status"] = 1;
    goods["chargeMode"] = 1;
    goods["unitPrice"] = goods["currentPrice"];
    return goods;
}

}  // namespace

Mall::Mall(Simulator& home)
{
    const auto furnished = dataObject("mall.json");
    for (const QJsonValue goods : furnished["goods"].toArray())
        goods_.append(completed(goods.toObject()));
    const auto owner = dataObject("home.json")["user"].toObject()["phone"].toString();
    for (const QJsonValue order : furnished["orders"].toArray()) {
        const auto goods = goodsWithId(order["goods"].toString());
        const auto sku = goods["sku"][order["sku"].toInt()];
        const int id =
            buy(owner, {QJsonObject{{"goods_id", goods["id"]}, {"sku_id", sku["id"]}, {"num", "1"}}});
        if (order["paid"].toBool() && orders[id].members["status"] == unpaid)
            pay(orders[id]);
    }
    home.control().onLater("payOrder", [this](const QJsonObject& call, const Control::Answer& answer) {
        const auto order = orders.find(int(platform::integerOf(call["order"])));
        if (order == orders.end())
            return answer.fault("There is no such order");
        pay(order->second);
        answer(true);
    });
}

QJsonObject Mall::goodsWithId(const QString& id) const
{
    for (const QJsonValue goods : goods_)
        if (goods["id"] == id)
            return goods.toObject();
    throw Refusal{50101, QStringLiteral("商品不存在")};
}

int Mall::buy(const QString& owner, const QJsonArray& lines)
{
    QJsonArray details;
    double total = 0;
    for (const QJsonValue line : lines) {
        const auto goods = goodsWithId(platform::textOf(line["goods_id"]));
        const auto offers = goods["sku"].toArray();
        const auto offer = std::find_if(offers.begin(), offers.end(), [&](const QJsonValue one) {
            return one["id"] == platform::textOf(line["sku_id"]);
        });
        const auto number = platform::integerOf(line["num"]);
        if (offer == offers.end() || number < 1)
            throw Refusal{50102, QStringLiteral("商品规格不存在")};
        const auto price = (*offer).toObject()["price"].toDouble();
        total += price * double(number);
        details.append(QJsonObject{{"goodsId", goods["id"]},
                                   {"goodsName", goods["name"]},
                                   {"num", QString::number(number)},
                                   {"price", QString::number(price * double(number))},
                                   {"unitPrice", QString::number(price)},
                                   {"smallPic", goods["smallPic"]},
                                   {"demoPic", goods["demoPic"]},
                                   {"chargeMode", "1"},
                                   {"skuId", (*offer).toObject()["id"]},
                                   {"skuDetail", (*offer).toObject()["skuDetail"]}});
    }
    if (details.isEmpty())
        throw Refusal{50103, QStringLiteral("订单为空")};
    const int id = ++lastId_;
    const auto now = platform::timeOfDay();
    orders[id] = {owner, QJsonObject{{"id", QString::number(id)},
                                     {"orderCode", now.toString("yyyyMMdd") + QString::number(id)},
                                     {"status", unpaid},
                                     {"createTime", now.toString("yyyy-MM-dd HH:mm:ss")},
                                     {"time", now.toString("yyyy-MM-dd")},
                                     {"totalPrice", QString::number(total)},
                                     {"userId", owner},
                                     {"goodsDetail", details}}};
    if (total == 0)
        pay(orders[id]);
    return id;
}

void Mall::pay(Possession& order)
{
    if (order.members["status"] != unpaid)
        throw Refusal{50104, QStringLiteral("订单已支付")};
    order.members["status"] = paid;
    for (const QJsonValue line : order.members["goodsDetail"].toArray())
        addBill(order, line.toObject());
}

void Mall::addBill(const Possession& order, const QJsonObject& line)
{
    const auto goods = goodsWithId(line["goodsId"].toString());
    const int days = daysBought * int(platform::integerOf(line["num"]));
    const int id = ++lastId_;
    bills[id] = {order.owner, QJsonObject{{"id", QString::number(id)},
                                          {"goodsId", goods["id"]},
                                          {"goodsName", goods["name"]},
                                          {"status", notActivated},
                                          {"isFree", goods["isFree"]},
                                          {"remainderNum", days},
                                          {"totalNum", days},
                                          {"consumNum", 0},
                                          {"chargeUnit", "天"},
                                          {"userId", order.owner.toDouble()},
                                          {"serviceType", goods["serviceType"]},
                                          {"demoPic", goods["demoPic"]},
                                          {"orderId", order.members["id"]},
                                          {"originalPrice", goods["originalPrice"]},
                                          {"price", line["unitPrice"]},
                                          {"smallPic", goods["smallPic"]},
                                          {"skuId", line["skuId"]},
                                          {"skuDetail", line["skuDetail"]}}};
}

}  // namespace simulator
