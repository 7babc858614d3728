#include "mall/goodsinfovc.h"

#include "mall/dialogs.h"
#include "mall/goodspublic.h"
#include "mall/ordercreatevc.h"
#include "ui/kit/pages.h"

namespace mall {

using namespace ui;

void KRGoodsInfoVC::viewDidLoad()
{
    setUp(QStringLiteral("服务详情"));
    info_ = addFilling<KRGoodsInfoView>(*view(), barHeight, 50);
    btn_submit_ =
        addBottomBar(*view(), 50, look::white)
            ->addButton({.frame = {0, 0, wide, 50}, .title = "立即购买", .size = 18, .fill = rgb(0xFC5120)});
    btn_submit_->onTap(this, &KRGoodsInfoVC::submit);
    getGoodsInfo();
}

void KRGoodsInfoVC::getGoodsInfo()
{
    const auto answered = [this](const cloud::Answer& answer) {
        if (answer.object() && answer.json["result"]["good"].isObject())
            takeGoods(answer.json["result"].toObject());
        else
            sayRefusal(answer.json);
    };
    userSDK().goods_info(goods_.goodsID, "template", waitInTime(*view()).until(guard(answered)));
}

void KRGoodsInfoVC::takeGoods(const QJsonObject& result)
{
    auto good = platform::joined(result["good"].toObject(), {{"id", goods_.goodsID}});
    for (const QString member : {"sku", "skuShow", "isFree"}) {  // these stand in the goods, or beside them
        if (const QJsonValue own = good[member]; own.isNull() || own.isUndefined() || own == QJsonArray())
            good[member] = result[member];
    }
    goods_ = platform::fromJson<GoodsDetail>(good);
    offer_ = Offer::in(good);
    const auto soldAs = offer_.skuRuleArray.value(0).goodsId;
    selectedSPU_ = {.goodsId = soldAs.isEmpty() ? goods_.goodsID : soldAs,
                    .goodsName = goods_.name,
                    .originalPrice = goods_.originalPrice,
                    .smallPic = goods_.smallPic};
    info_->showPictures(goods_);
    btn_submit_->setTitle(goods_.isFree == 0 ? "应用服务" : "立即购买");
    updateSPUWithDetails(offer_.firstChoice());
    info_->spuShowView->recognise<TapGesture>(whileAlive([this](Gesture&) { setUpSPU(); }));
}

void KRGoodsInfoVC::setUpSPU()
{
    const KRGoodsInfoDialog::Start start{.offer = offer_,
                                         .refData = selectedSPU_.spuItems,
                                         .quantity = buyNum_,
                                         .isFree = goods_.isFree == 0,
                                         .smallImageUrl = KRGoodsPublic::goodsSmallPicHandle(goods_.smallPic),
                                         .price = priceText(centsOf(goods_.currentPrice))};
    const auto answered = whileAlive([this](bool buyNow, int quantity, const Options& choice) {
        buyNum_ = quantity;
        updateSPUWithDetails(choice);
        if (buyNow)
            submit();
    });
    std::make_shared<KRGoodsInfoDialog>(start, answered)->showInWindow();
}

void KRGoodsInfoVC::updateSPUWithDetails(const Options& choice)
{
    offer_.choose(choice, selectedSPU_);
    if (!offer_.skuRuleArray.isEmpty())
        goods_.currentPrice = selectedSPU_.price;
    info_->spuView->setGoodsDetail(goods_);
    info_->spuShowView->setSpuItems(choice);
}

void KRGoodsInfoVC::submit()
{
    const auto line = ZMallOrder::of(selectedSPU_, buyNum_);
    if (!canBeOrdered(line))
        return;
    if (goods_.isFree == 0)
        placeOrder(line);
    else
        pushPage(std::make_shared<KROrderCreateVC>(QList{line}));
}

void KRGoodsInfoVC::placeOrder(const ZMallOrder& line)
{
    if (sending_.isUnderWay())
        return;
    const auto created = [this](const QString& orderId) {
        if (!orderId.isEmpty())
            pushPage(makePage(QStringLiteral("MyBillsListVC")));
    };
    createOrder({line}, sending_.begin(*view()).until(guard(created)));
}

}  // namespace mall
