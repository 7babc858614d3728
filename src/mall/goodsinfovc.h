#pragma once

#include "mall/goodsinfoviews.h"
#include "mall/mallpage.h"

namespace mall {

// One of the goods, where every purchase begins. What is free is ordered at once.
class KRGoodsInfoVC : public MallPage {
public:
    explicit KRGoodsInfoVC(const QString& goodsID) : goods_{.goodsID = goodsID} {}

    KRGoodsInfoView& infoView() { return *info_; }
    void viewDidLoad() override;

private:
    void getGoodsInfo();
    void takeGoods(const QJsonObject& result);
    void setUpSPU();
    void updateSPUWithDetails(const Options& choice);
    void submit();
    void placeOrder(const ZMallOrder& line);

    GoodsDetail goods_;
    Offer offer_;
    OrderSPU selectedSPU_;
    int buyNum_ = 1;
    std::shared_ptr<KRGoodsInfoView> info_;
    std::shared_ptr<ui::Button> btn_submit_;
};

}  // namespace mall
