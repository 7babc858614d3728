#pragma once

#include "mall/records.h"
#include "ui/kit/forms.h"
#include "ui/kit/pagedots.h"
#include "ui/kit/scrollview.h"

// The parts of the page that shows one of the goods.
namespace mall {

// The selling price, the list price struck through, and how many were sold.
void showFigures(const Goods& goods, ui::Label& price, ui::Label& listPrice, ui::Label& sales);

// Pictures side by side that roll on by themselves. In a loop the last one also stands before the first, and
// the first after the last.
class GoodsSlidView : public ui::View, public ui::ScrollDelegate {
public:
    explicit GoodsSlidView(const QRectF& frame);

    bool loopMode = true;
    bool autoRoll = true;

    void setUrlArray(const QStringList& urlArray);
    void scrollToPage(int page, bool animated = true);  // in a loop the pictures stand on the pages from 1
    int shownPicture() const { return pageCtl_->currentPage(); }

    void didEndDecelerating(ui::ScrollView&) override { cameToRest(); }
    void didEndScrollingAnimation(ui::ScrollView&) override { cameToRest(); }

private:
    void openTimer();
    void closeTimer() { platform::cancel(rollTimer_); }
    void rollImage();
    void cameToRest();

    std::shared_ptr<ui::ScrollView> scrollView_;
    std::shared_ptr<ui::PageDots> pageCtl_;
    int currentPage_ = 0;
    platform::TimerId rollTimer_ = 0;
};

// White between two grey lines.
class FramedView : public ui::View {
public:
    explicit FramedView(const QRectF& frame);

protected:
    const std::shared_ptr<ui::View> content_;
};

// Name, prices and small picture.
class GoodsSkuView : public FramedView {
public:
    explicit GoodsSkuView(const QRectF& frame);
    void setGoodsDetail(const GoodsDetail& goods);

private:
    std::shared_ptr<ui::Label> lbl_title_, lbl_price_, lbl_oriPrice_, lbl_sale_;
    std::shared_ptr<ui::ImageView> picture_;
};

// The chosen options.
class SPUShowView : public FramedView {
public:
    explicit SPUShowView(const QRectF& frame);
    void setSpuItems(const Options& options);

private:
    std::shared_ptr<ui::Label> lbl_spu_;
};

// The pictures that describe the goods, one below the other; it grows with them.
class GoodsDetailView : public FramedView {
public:
    explicit GoodsDetailView(const QRectF& frame);
    void setUrlArray(const QJsonValue& pictures);
};

// All of them, from top to bottom.
class KRGoodsInfoView : public ui::ScrollView {
public:
    explicit KRGoodsInfoView(const QRectF& frame);
    void showPictures(const GoodsDetail& goods);

    std::shared_ptr<GoodsSlidView> slidView;
    std::shared_ptr<GoodsSkuView> spuView;
    std::shared_ptr<SPUShowView> spuShowView;
    std::shared_ptr<GoodsDetailView> goodsDetailView;
};

}  // namespace mall
