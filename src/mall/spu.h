#pragma once

#include "platform/fields.h"

#include <optional>

// Goods come with groups of options. A choice of one option in each group (an SPU) names the combination that
// is sold (an SKU), with its price.
namespace mall {

// An option of a group, of a choice, or of a combination.
struct SPUItem {
    QString name{};     // its code; orders and bills don't tell it
    QString value{};    // as the user reads it
    QString caption{};  // of its group
    int skuType = 0;    // 1: any counterpart will do when services are merged
    QString picture{}, desc{};

    static SPUItem itemWithDic(const QJsonValue& json);  // of an order or a bill
    bool isEqualTo(const SPUItem& other) const;
    bool matchSKUItem(const SPUItem& entry) const { return !name.isEmpty() && name == entry.name; }
};
using SKUItem = SPUItem;
using Options = QList<SPUItem>;

struct SKUShow {
    QString goodsID{}, name{}, caption{};
    Options spuItems{};

    static SKUShow showWithDictionary(const QJsonValue& json);
};

struct GoodsSKU {
    QString goodsId{}, price{}, skuID{};
    QList<SKUItem> skuItems{};

    static GoodsSKU skuWithDictionary(const QJsonValue& json);
};

// What was chosen: on a page, in a line of an order, or for a bought service.
struct SPUModel {
    QString skuID{}, goodsId{}, goodsName{}, billsID{}, orderID{};
    QString price{}, unitPrice{}, originalPrice{}, num{}, isFree{}, chargeMode{};
    QJsonValue smallPic{}, demoPic{};
    Options spuItems{};

    static platform::Fields<SPUModel> fields();
    static SPUModel spuWithDictionary(const QJsonValue& json);

    bool matchSKU(const GoodsSKU& sku) const;
    bool isMatchSPU(const SPUModel& other) const;  // whether the other service can be merged into this one
    QString description() const;                   // the options, with commas between
};
using OrderSPU = SPUModel;
using BillSPU = SPUModel;

// The groups of options of some goods, and the combinations in which they are sold.
struct Offer {
    QList<SKUShow> skuShowArray{};
    QList<GoodsSKU> skuRuleArray{};

    static Offer in(const QJsonValue& holder);  // of "sku" and "skuShow"

    std::optional<GoodsSKU> combinationOf(const Options& choice) const;
    // The first option of each group; where that isn't sold, the options of the first combination.
    Options firstChoice() const;
    // The choice with its price and id, which are empty when it isn't sold.
    void choose(const Options& choice, SPUModel& spu) const;
};

}  // namespace mall
