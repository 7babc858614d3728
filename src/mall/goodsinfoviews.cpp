#include "mall/goodsinfoviews.h"

#include "mall/goodspublic.h"
#include "mall/goodsrow.h"
#include "mall/mallpage.h"
#include "ui/kit/imageloader.h"
#include "ui/widgets/styles.h"

namespace mall {

using namespace ui;

namespace {
constexpr double detailsTop = 36;  // below the title and its red line
}

void showFigures(const Goods& goods, Label& price, Label& listPrice, Label& sales)
{
    price.setText("现价:" + yuanText(centsOf(goods.currentPrice)));
    setStrikethroughText(listPrice, "原价:" + yuanText(centsOf(goods.originalPrice)));
    sales.setText("已售:" + QString::number(platform::integerOf(goods.sales)));
}

// GoodsSlidView

GoodsSlidView::GoodsSlidView(const QRectF& frame) : View(frame)
{
    scrollView_ = add<ScrollView>(bounds());
    scrollView_->setPagingEnabled(true);
    scrollView_->setShowsHorizontalScrollIndicator(false);
    scrollView_->setDelegate(this);
    pageCtl_ = add<PageDots>(QRectF((width() - 50) / 2, height() - 20, 50, 10));
    pageCtl_->setCurrentColor(rgb(0x3A9CE2));
    pageCtl_->setOtherColor(look::idle);
    pageCtl_->setUserInteractionEnabled(false);
}

void GoodsSlidView::setUrlArray(const QStringList& urlArray)
{
    closeTimer();
    scrollView_->removeAllSubviews();
    pageCtl_->setNumberOfPages(int(urlArray.size()));
    if (urlArray.isEmpty())
        return;
    const auto pages = loopMode ? urlArray.last(1) + urlArray + urlArray.first(1) : urlArray;
    double x = 0;
    for (const auto& address : pages) {
        const auto page = scrollView_->addPicture({.frame = bounds().translated(x, 0)});
        page->setBackgroundColor(look::white);
        loadImage(*page, address, Image::named("F【服务购买】占位符22.png"));
        x += width();
    }
    scrollView_->setContentSize({x, height()});
    scrollToPage(loopMode ? 1 : 0, false);
    currentPage_ = 0;  // so in a loop the first picture, which may still be loading, stays for two turns
    if (autoRoll)
        openTimer();
}

void GoodsSlidView::openTimer()
{
    closeTimer();
    rollTimer_ = platform::every(this, 3500ms, [this] { rollImage(); });
}

void GoodsSlidView::rollImage()
{
    if (scrollView_->isMovedByUser())
        return;
    const int pages = pageCtl_->numberOfPages() + (loopMode ? 2 : 0);
    scrollToPage((currentPage_ + 1) % pages, true);
}

void GoodsSlidView::cameToRest()
{
    const int pictures = pageCtl_->numberOfPages();
    const int page = qRound(scrollView_->contentOffset().x() / width());
    if (pictures > 0)
        scrollToPage(loopMode ? (page + pictures - 1) % pictures + 1 : page, false);
}

void GoodsSlidView::scrollToPage(int page, bool animated)
{
    currentPage_ = page;
    pageCtl_->setCurrentPage(loopMode ? page - 1 : page);
    scrollView_->setContentOffset({page * width(), 0}, animated);
}

// The parts below it

FramedView::FramedView(const QRectF& frame)
    : View(frame),
      content_(addView({.frame = bounds().adjusted(0, 1, 0, -1), .fill = look::white, .clips = true}))
{
    setBackgroundColor(rgb(0xDEDEDE));
    content_->setGrowsWithParent(true);
}

GoodsSkuView::GoodsSkuView(const QRectF& frame) : FramedView(frame)
{
    const double foot = content_->height() - 35, side = 0.7 * height();
    lbl_title_ =
        content_->addLabel({.frame = {10, 10, 220, 25}, .size = 16, .color = Qt::black, .shrinks = true});
    lbl_price_ = content_->addLabel({.frame = {10, 36, 180, 25}, .size = 16, .color = Qt::red});
    lbl_oriPrice_ =
        content_->addLabel({.frame = {10, foot, 80, 30}, .size = 12, .color = look::aside, .shrinks = true});
    lbl_sale_ = content_->addLabel({.frame = {130, foot, 80, 30}, .size = 12, .color = look::aside});
    picture_ = addGoodsPicture(*content_, {width() - 12 - side, 12, side, side});
    picture_->setImage({});
}

void GoodsSkuView::setGoodsDetail(const GoodsDetail& goods)
{
    lbl_title_->setText(goods.name);
    showFigures(goods, *lbl_price_, *lbl_oriPrice_, *lbl_sale_);
    loadGoodsPicture(*picture_, KRGoodsPublic::goodsSmallPicHandle(goods.smallPic));
}

SPUShowView::SPUShowView(const QRectF& frame) : FramedView(frame)
{
    const double middle = content_->height() / 2;
    lbl_spu_ = content_->addLabel(
        {.frame = {10, middle - 15, 260, 30}, .size = 14, .color = look::detail, .shrinks = true});
    content_->addPicture(
        {.frame = {width() - 38, middle - 14, 28, 28}, .name = "F【服务购买】按钮下一步.png"});
}

void SPUShowView::setSpuItems(const Options& options)
{
    lbl_spu_->setText(options.isEmpty() ? QString("已选")
                                        : "已选:" + SPUModel{.spuItems = options}.description());
}

GoodsDetailView::GoodsDetailView(const QRectF& frame) : FramedView(frame)
{
    content_->addLabel(
        {.frame = {0, 0, width(), 35}, .text = "商品详情", .color = Qt::black, .align = Qt::AlignCenter});
    content_->addLine({0, 35, width(), 1}, Qt::red);
}

void GoodsDetailView::setUrlArray(const QJsonValue& pictures)
{
    double y = detailsTop;
    for (const QJsonValue picture : platform::arrayOf(pictures)) {
        const auto high = pictureHeight(picture, width());
        if (!high)
            break;
        loadImage(*content_->addPicture({.frame = {0, y, width(), *high}}), picture["url"].toString(),
                  Image::named("F【服务购买】占位符2.png"));
        y += *high;
    }
    setFrame(QRectF(frame().topLeft(), QSizeF(width(), y + 2)));
}

KRGoodsInfoView::KRGoodsInfoView(const QRectF& frame) : ScrollView(frame)
{
    setBackgroundColor(look::mallGround);
    setShowsVerticalScrollIndicator(false);
    slidView = add<GoodsSlidView>(QRectF(0, 0, wide, 0.56 * wide));
    spuView = add<GoodsSkuView>(QRectF(0, slidView->frame().bottom(), wide, wide / 4 + 10));
    spuShowView = add<SPUShowView>(QRectF(0, spuView->frame().bottom() + 10, wide, 50));
    goodsDetailView =
        add<GoodsDetailView>(QRectF(0, spuShowView->frame().bottom() + 10, wide, detailsTop + 2));
}

void KRGoodsInfoView::showPictures(const GoodsDetail& goods)
{
    slidView->setUrlArray(KRGoodsPublic::goodsPicHandle(goods.slidingPic));
    goodsDetailView->setUrlArray(goods.detailPic);
    setContentSize({wide, goodsDetailView->frame().bottom()});
}

}  // namespace mall
