#include "mall/ordercreateview.h"

#include "mall/mallpage.h"

namespace mall {

using namespace ui;

namespace {

void addTeeth(View& slip, double y, const char* picture)
{
    slip.addPicture({.frame = {0, y, wide, 8}, .name = picture, .mode = ContentMode::Stretch})
        ->setBackgroundColor(look::mallGround);
}

}  // namespace

KROrderGoodsCell::KROrderGoodsCell(double top, const ZMallOrder& line) : GoodsRow(Confirmation)
{
    setFrame(0, top, wide, high);
    setBackgroundColor(look::rowGround);
    show({line.smallPic, line.name, line.skuDesc, priceText(line.currentPrice), QString::number(line.num)});
}

KROrderTableTailView::KROrderTableTailView(double top, Cents totalFee) : View({0, top, wide, 44})
{
    setBackgroundColor(look::white);
    addLine({0, 1, wide, 1}, rgb(0xCCCCCC));
    addLabel({.frame = {wide - 105, 5, 35, 30},
              .text = "合计",
              .size = 12,
              .color = Qt::black,
              .align = Qt::AlignRight});
    addLabel({.frame = {wide - 70, 5, 60, 30},
              .text = priceText(totalFee),
              .size = 12,
              .color = look::price,
              .align = Qt::AlignRight,
              .shrinks = true});
    addTeeth(*this, 36, "F【服务购买】锯齿下.png");
}

KRPayTableHeader::KRPayTableHeader(double top) : View({0, top, wide, 30})
{
    setBackgroundColor(look::rowGround);
    addLabel({.frame = {15, 5, 100, 20}, .text = "请选择付款方式", .size = 12, .color = look::detail});
}

KRPayWayCell::KRPayWayCell(double top) : View({0, top, wide, 44})
{
    setBackgroundColor(look::white);
    addLine({0, 0, wide, 1}, rgb(0xCCCCCC));
    addPicture({.frame = {10, 9, 70, 26}, .name = "F【服务购买】 图标支付宝.png"});
    addLabel({.frame = {44, 9, 100, 26}, .text = "支付宝", .size = 14});
    addChoiceMark(*this, {wide - 44, 0, 44, 44})->setSelected(true);
}

KROrderCreateView::KROrderCreateView(const QRectF& frame, const QList<ZMallOrder>& lines, Cents payNum,
                                     Cents cutDownNum)
    : View(frame)
{
    constexpr double slipTop = 6;
    double y = slipTop;
    for (const auto& line : lines)
        y = add<KROrderGoodsCell>(y, line)->frame().bottom();
    addTeeth(*this, slipTop, "F【服务购买】锯齿上.png");
    y = add<KROrderTableTailView>(y, payNum)->frame().bottom();
    y = add<KRPayTableHeader>(y + 10)->frame().bottom();
    add<KRPayWayCell>(y);
    addPayBar(payNum, cutDownNum);
}

void KROrderCreateView::addPayBar(Cents payNum, Cents cutDownNum)
{
    const auto saving = QStringLiteral("为您节省%1元").arg(yuanText(std::max<Cents>(0, cutDownNum)));
    const auto payBgView = addBottomBar(*this, 55, look::rowGround);
    payBgView->addLabel({.frame = {5, 5, 40, 20}, .text = "需支付", .size = 12, .color = Qt::black});
    payBgView->addLabel(
        {.frame = {50, 3, 160, 25}, .text = priceText(payNum), .size = 17, .color = look::price});
    payBgView->addLabel({.frame = {5, 30, 200, 20}, .text = saving, .size = 11, .color = look::detail});
    payButton = payBgView->addButton(
        {.frame = {wide - 100, 0, 100, 55}, .title = "付款", .size = 18, .fill = look::price});
}

}  // namespace mall
