#include "simulator/peers/mall.h"

#include "platform/json.h"
#include "platform/timeofday.h"
#include "simulator/network.h"
#include "simulator/peers/cloudapi.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

const QString term = QStringLiteral("服务时长");

// A caption, and the options with what each adds to the price.
using Groups = std::vector<std::pair<QString, QJsonArray>>;

QJsonObject pictureOf(const QString& goodsId, const char* frame, const char* pixel)
{
    const auto url = QStringLiteral("https://%1:8443/pictures/%2/%3.png").arg(cloudAddress, goodsId, frame);
    return {{"url", url}, {"pixel", pixel}};
}

// Every way to choose one option of each group, with its price. Services of any term can be merged.
QJsonArray combinationsOf(const QString& goodsId, const Groups& groups)
{
    std::vector<std::pair<double, QJsonArray>> combinations{{0, {}}};
    for (const auto& [caption, options] : groups) {
        std::vector<std::pair<double, QJsonArray>> longer;
        for (const auto& [price, chosen] : combinations)
            for (const QJsonValue option : options) {
                const QJsonObject entry{{"name", caption},
                                        {"value", option[0]},
                                        {"caption", option[0]},
                                        {"sku_type", int(caption == term)}};
                longer.emplace_back(price + option[1].toDouble(), chosen + entry);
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

QJsonArray groupsShown(const QString& goodsId, const Groups& groups)
{
    QJsonArray list;
    for (const auto& [caption, options] : groups) {
        QJsonArray shown;
        for (const QJsonValue option : options)
            shown.append(QJsonObject{
                {"name", option[0]},
                {"value", QJsonObject{{"caption", option[0]}, {"picture", ""}, {"description", option[0]}}}});
        list.append(
            QJsonObject{{"goodsId", goodsId}, {"name", caption}, {"caption", caption}, {"value", shown}});
    }
    return list;
}

// The data file has "when": [type, point, method, value] and "then": [type, point, command].
QJsonObject templateOf(const QJsonObject& goods)
{
    const auto when = goods["when"], then = goods["then"];
    const QJsonObject condition{{"epType", platform::textOf(when[0])},
                                {"dpInfoId", when[1]},
                                {"method", when[2]},
                                {"value", when[3]}};
    QJsonObject action{{"epType", QString::number(then[0].toInt())},
                       {"dpInfoId", then[1].toInt()},
                       {"cmd", then[2].toObject()},
                       {"alertJson", QJsonObject{{"message", goods["message"]}}}};
    return {{"templateId", QString::number(goods["id"].toString().toInt() % 100)},
            {"goodsId", goods["id"]},
            {"triggerMode", "ET"},
            {"condition", QJsonArray{condition}},
            {"actions", QJsonArray{action}}};
}

// As the mall tells of them. Goods without terms are free for a year.
QJsonObject completed(const QJsonObject& entry)
{
    const auto id = entry["id"].toString();
    const bool isCharged = entry.contains("terms");
    Groups groups{
        {term, isCharged ? entry["terms"].toArray() : QJsonArray{QJsonValue(QJsonArray{"一年", 0})}}};
    if (entry.contains("kinds"))
        groups.emplace(groups.begin(), QStringLiteral("服务类型"), entry["kinds"].toArray());
    const auto combinations = combinationsOf(id, groups);
    QJsonObject goods{
        {"isFree", int(isCharged)},
        {"originalPrice", entry["originalPrice"].toDouble()},
        {"currentPrice", combinations[0]["price"]},
        {"unitPrice", combinations[0]["price"]},
        {"smallPic", platform::textOf(pictureOf(id, "icon", "240*240"))},
        {"slidingPic", QJsonArray{pictureOf(id, "banner", "960*540"), pictureOf(id, "steps", "960*540")}},
        {"detailPic", QJsonArray{pictureOf(id, "detail", "960*780"), pictureOf(id, "steps", "960*540")}},
        {"demoPic", QJsonArray{pictureOf(id, "demo", "750*1500")}},
        {"sku", combinations},
        {"skuShow", groupsShown(id, groups)},
        {"template", templateOf(entry)},
        {"num", 1000},
        {"status", 1},
        {"chargeMode", 1}};
    for (const QString member : {"id", "name", "description", "sales", "serviceType"})
        goods[member] = entry[member];
    return goods;
}

int daysOf(const QJsonArray& chosen)
{
    static const QMap<QString, int> days{{"一个月", 30}, {"一季度", 90}, {"一年", 365}};
    return days.value(chosen.last()["value"].toString());
}

}  // namespace

Mall::Mall(Simulator& home)
{
    const auto furnished = dataObject("mall.json");
    for (const QJsonValue goods : furnished["goods"].toArray())
        goods_.append(completed(goods.toObject()));
    for (const QJsonValue order : furnished["orders"].toArray())
        furnish(order);

    const auto on = [&](const QString& name, std::function<QJsonValue(const QJsonObject&)> act) {
        home.control().onLater(name, [=](const QJsonObject& call, const Control::Answer& answer) {
            try {
                answer(act(call));
            } catch (const Refusal& refusal) {
                answer.fault(refusal.text);
            }
        });
    };
    on("order", [this](const QJsonObject& call) { return QString::number(furnish(call)); });
    const auto onOrder = [&](const QString& name, std::function<void(int id, Possession&)> act) {
        on(name, [this, act = std::move(act)](const QJsonObject& call) {
            const auto order = orders.find(int(platform::integerOf(call["order"])));
            if (order == orders.end())
                throw Refusal{0, "There is no such order"};
            act(order->first, order->second);
            return true;
        });
    };
    onOrder("payOrder", [this](int, Possession& order) { pay(order); });
    onOrder("deleteOrder", [this](int id, Possession&) { orders.erase(id); });
    on("mall", [this](const QJsonObject&) {
        const auto summary = [](const std::map<int, Possession>& all, const QStringList& members) {
            QJsonArray list;
            for (const auto& [id, possession] : all) {
                QJsonObject entry;
                for (const auto& member : members)
                    entry[member] = possession.members[member];
                list.append(entry);
            }
            return list;
        };
        return QJsonObject{{"orders", summary(orders, {"id", "status", "totalPrice"})},
                           {"bills", summary(bills, {"id", "goodsName", "status", "remainderNum"})}};
    });
}

// An order of the known user: "goods" (one, or a list), the number of their "sku", and whether it is "paid".
int Mall::furnish(const QJsonValue& order)
{
    QJsonArray lines;
    for (const QJsonValue id :
         order["goods"].isArray() ? order["goods"].toArray() : QJsonArray{order["goods"]}) {
        const auto goods = goodsWithId(platform::textOf(id));
        lines += QJsonObject{
            {"goods_id", goods["id"]}, {"sku_id", goods["sku"][order["sku"].toInt()]["id"]}, {"num", "1"}};
    }
    const int id = buy(dataObject("home.json")["user"].toObject()["phone"].toString(), lines);
    if (order["paid"].toBool() && orders[id].members["status"] == unpaid)
        pay(orders[id]);
    return id;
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
                                     {"time", now.toString("yyyy-MM-dd HH:mm")},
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
    const int days = daysOf(line["skuDetail"].toArray()) * int(platform::integerOf(line["num"]));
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
