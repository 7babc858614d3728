#include "mall/spu.h"

namespace mall {

using platform::textOf;

namespace {

template <class Make>
auto listOf(const QJsonValue& json, Make make)
{
    QList<decltype(make(json))> list;
    for (const QJsonValue entry : platform::arrayOf(json))
        list += make(entry);
    return list;
}

}  // namespace

SPUItem SPUItem::itemWithDic(const QJsonValue& json)
{
    return {.value = textOf(json["value"]),
            .caption = textOf(json["name"]),
            .skuType = int(platform::integerOf(json["sku_type"]))};
}

bool SPUItem::isEqualTo(const SPUItem& other) const
{
    return !value.isEmpty() && !caption.isEmpty() && value == other.value && caption == other.caption;
}

SKUShow SKUShow::showWithDictionary(const QJsonValue& json)
{
    const auto caption = textOf(json["caption"]);
    const auto option = [&](const QJsonValue& entry) {
        const auto shown = entry["value"];
        return SPUItem{.name = textOf(entry["name"]),
                       .value = textOf(shown["caption"]),
                       .caption = caption,
                       .picture = textOf(shown["picture"]),
                       .desc = textOf(shown["description"])};
    };
    return {textOf(json["goodsId"]), textOf(json["name"]), caption, listOf(json["value"], option)};
}

GoodsSKU GoodsSKU::skuWithDictionary(const QJsonValue& json)
{
    const auto entry = [](const QJsonValue& detail) {  // the cloud's "caption" is the code here
        return SKUItem{textOf(detail["caption"]), textOf(detail["value"]), textOf(detail["name"])};
    };
    return {textOf(json["goodsId"]), textOf(json["price"]), textOf(json["id"]),
            listOf(json["skuDetail"], entry)};
}

platform::Fields<SPUModel> SPUModel::fields()
{
    using S = SPUModel;
    return {{"skuID", &S::skuID, "skuId"},
            {"goodsId", &S::goodsId},
            {"goodsName", &S::goodsName},
            {"billsID", &S::billsID, "id"},
            {"orderID", &S::orderID, "orderId"},
            {"price", &S::price},
            {"unitPrice", &S::unitPrice},
            {"originalPrice", &S::originalPrice},
            {"num", &S::num},
            {"isFree", &S::isFree},
            {"chargeMode", &S::chargeMode},
            {"smallPic", &S::smallPic},
            {"demoPic", &S::demoPic}};
}

SPUModel SPUModel::spuWithDictionary(const QJsonValue& json)
{
    auto spu = platform::fromJson<SPUModel>(json);
    spu.spuItems = listOf(json["skuDetail"], &SPUItem::itemWithDic);
    return spu;
}

bool SPUModel::matchSKU(const GoodsSKU& sku) const
{
    return sku.skuItems.size() == spuItems.size() &&
           std::ranges::all_of(spuItems, [&](const SPUItem& option) {
               return std::ranges::any_of(sku.skuItems, std::bind_front(&SPUItem::matchSKUItem, option));
           });
}

bool SPUModel::isMatchSPU(const SPUModel& other) const
{
    return !other.spuItems.isEmpty() && std::ranges::all_of(other.spuItems, [&](const SPUItem& option) {
        return option.skuType == 1 ||
               std::ranges::any_of(spuItems, std::bind_front(&SPUItem::isEqualTo, option));
    });
}

QString SPUModel::description() const
{
    QStringList values;
    for (const auto& option : spuItems)
        values += option.value;
    return values.join(',');
}

Offer Offer::in(const QJsonValue& holder)
{
    return {listOf(holder["skuShow"], &SKUShow::showWithDictionary),
            listOf(holder["sku"], &GoodsSKU::skuWithDictionary)};
}

std::optional<GoodsSKU> Offer::combinationOf(const Options& choice) const
{
    const SPUModel chosen{.spuItems = choice};
    const auto found = std::ranges::find_if(skuRuleArray, std::bind_front(&SPUModel::matchSKU, chosen));
    return found == skuRuleArray.end() ? std::nullopt : std::optional(*found);
}

Options Offer::firstChoice() const
{
    if (skuRuleArray.isEmpty())
        return {};
    Options choice;
    for (const auto& group : skuShowArray)
        choice += group.spuItems.mid(0, 1);
    if (combinationOf(choice))
        return choice;

    // In the order and the words of the groups; what no group shows stays as the combination names it.
    auto entries = skuRuleArray.first().skuItems;
    choice.clear();
    for (const auto& group : skuShowArray) {
        for (const auto& option : group.spuItems) {
            const auto entry = std::ranges::find_if(entries, std::bind_front(&SPUItem::matchSKUItem, option));
            if (entry != entries.end()) {
                choice += option;
                entries.erase(entry);
                break;
            }
        }
    }
    return choice + entries;
}

void Offer::choose(const Options& choice, SPUModel& spu) const
{
    const auto sold = combinationOf(choice).value_or(GoodsSKU());
    spu.spuItems = choice;
    spu.price = sold.price;
    spu.skuID = sold.skuID;
}

}  // namespace mall
