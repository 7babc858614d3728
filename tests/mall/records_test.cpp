#include "mall/goodspublic.h"

#include <gtest/gtest.h>

using namespace mall;

namespace {

QJsonValue json(const char* text)
{
    return platform::parseJson(QByteArray(text));
}

}  // namespace

TEST(MallRecords, ReadPicturesInEveryForm)
{
    using namespace KRGoodsPublic;
    EXPECT_EQ(goodsSmallPicHandle(R"({"url":"a"})"), "a");
    EXPECT_EQ(goodsSmallPicHandle(json(R"({"url":"a"})")), "a");
    for (const auto& none : {QJsonValue(7), QJsonValue("{"), QJsonValue(R"([{"url":"a"}])"), json("{}")})
        EXPECT_EQ(goodsSmallPicHandle(none), "");
    EXPECT_EQ(goodsPicHandle(R"([{"url":"a"}, "b", {"url":"c"}])").join(' '), "a c");
    EXPECT_EQ(pictureHeight(json(R"({"pixel":"750*1334"})"), 375), 667);
    for (const char* pixel : {"", "750", "0*10", "a*b", "1*2*3", "10*-1"})
        EXPECT_FALSE(pictureHeight(QJsonObject{{"pixel", pixel}}, 320)) << pixel;
}

TEST(MallRecords, FindTheCombinationOfAChoice)
{
    const auto offer = Offer::in(json(R"({
        "skuShow": [
            {"caption": "时长", "value": [{"name": "m", "value": {"caption": "月"}}, {"name": "y", "value": {"caption": "年"}}]},
            {"caption": "空", "value": []},
            {"caption": "画质", "value": [{"name": "s", "value": {"caption": "标清"}}, {"name": "h", "value": {"caption": "高清"}}]}],
        "sku": [{"id": 1, "price": 19.9, "skuDetail": [{"caption": "h"}, {"caption": "y"}]},
                {"id": 2, "price": "5.00", "skuDetail": [{"caption": "m"}, {"caption": "h"}]},
                {"id": 3, "price": 7, "skuDetail": [{"caption": "m"}, {"caption": "h"}]}]})"));
    const auto month = offer.skuShowArray[0].spuItems[0], plain = offer.skuShowArray[2].spuItems[0],
               fine = offer.skuShowArray[2].spuItems[1];
    const auto chosen = [&](const Options& choice) {
        SPUModel spu{.skuID = "old", .price = "1"};
        offer.choose(choice, spu);
        return (spu.description() + '|' + spu.skuID + '|' + spu.price).toStdString();
    };
    EXPECT_EQ(chosen({month, fine}), "月,高清|2|5.00");
    EXPECT_EQ(chosen({month, plain}), "月,标清||");
    EXPECT_EQ(chosen({fine}), "高清||");
    EXPECT_EQ(chosen(offer.firstChoice()), "年,高清|1|19.9");  // the first options aren't sold together
}

TEST(MallRecords, MatchServicesByTheOthersOptions)
{
    const auto spu = [](const char* details) {
        return BillSPU::spuWithDictionary(QJsonObject{{"skuDetail", json(details)}});
    };
    const auto month = spu(R"([{"name": "时长", "value": "月"}, {"name": "画质", "value": "高清"}])");
    const auto anyTerm =
        spu(R"([{"name": "时长", "value": "年", "sku_type": "1"}, {"name": "画质", "value": "高清"}])");
    EXPECT_TRUE(month.isMatchSPU(anyTerm));
    EXPECT_FALSE(anyTerm.isMatchSPU(month));
    EXPECT_FALSE(month.isMatchSPU(spu(R"([{"name": "时长", "value": "年", "sku_type": 2}])")));
    EXPECT_FALSE(month.isMatchSPU(spu("[]")));
}

TEST(MallRecords, ReckonInCentsAndPayTheWholeOrder)
{
    EXPECT_EQ(yuanText(centsOf(0.1) * 3), "0.30");
    EXPECT_EQ(yuanText(centsOf("19.99") * 100001), "1999019.99");
    auto order =
        MyOrder::orderWithDictionary(json(R"({"id": 5, "orderId": 6, "totalPrice": 25, "goodsDetail": [
        {"unitPrice": "9.9", "num": 2}, {"unitPrice": 6, "num": "1"}]})"));
    EXPECT_EQ(order.lineToPay().orderId, "5");
    EXPECT_EQ(order.lineToPay().amount(), 2500);
    order.totalPrice.clear();
    EXPECT_EQ(order.lineToPay().amount(), 2580);
    for (const auto& [told, shown] :
         {std::pair(R"("29.700000000000003")", "29.7"), {R"("29.70")", "29.70"}}) {
        const auto sum = json(QByteArray(R"({"totalPrice": )") + told + "}");
        EXPECT_EQ(MyOrder::orderWithDictionary(sum).totalPrice, shown);
    }
    order.spuArray.fill(order.spuArray.first(), 20);
    for (auto& line : order.spuArray)
        std::tie(line.unitPrice, line.num) = std::pair("1e7", "9999999999");
    EXPECT_GT(order.lineToPay().amount(), Cents(4e18)) << "no overflow";
    EXPECT_GT(order.lineToPay().num, 1e9);
}
