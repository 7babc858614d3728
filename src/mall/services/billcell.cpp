#include "mall/services/billcell.h"

#include "mall/goodspublic.h"
#include "mall/goodsrow.h"
#include "mall/mallpage.h"

namespace mall {

using namespace ui;

namespace {
constexpr double barHeight = 35;
}

MyBillCell::MyBillCell()
{
    const QColor edge = rgb(0xD4D4D4);
    setSelectionStyle(Selection::None);
    auto& row = contentView();
    row.setBackgroundColor(look::rowGround);
    row.addLine({0, 0, wide, 1}, look::listLine);
    goodsImg_ = addGoodsPicture(row, {5, 5, 60, 60});
    goodsName_ = row.addLabel({.frame = {75, 7, 160, 21}, .color = Qt::black, .shrinks = true});
    goodsState_ = row.addLabel({.frame = {75, 42, 55, 21}, .color = look::aside});
    goodsDay_ = row.addLabel({.frame = {135, 42, 100, 21}, .color = look::choice, .shrinks = true});
    activeBtn_ = row.addLabel({.frame = {wide - 80, 17, 60, 36},
                               .color = look::white,
                               .align = Qt::AlignCenter,
                               .fill = look::paying,
                               .radius = 4});
    goodsStyleLb_ = row.addLabel(
        {.frame = {wide - 80, 25, 60, 21}, .text = "失效", .color = look::aside, .align = Qt::AlignRight});
    freeGoodsImg_ = addFreeMark(row);

    const auto btnView =
        row.addView({.frame = {-1, 70, wide + 2, barHeight}, .fill = look::white, .border = edge});
    demoBtn_ = btnView->addButton({.title = "演示", .color = Qt::black});
    line2_0_ = btnView->addLine({wide / 2, 0, 1, barHeight}, edge);
    renewalBtn_ = btnView->addButton(
        {.frame = {wide / 2 + 1, 0, wide / 2, barHeight}, .title = "续费", .color = look::paying});
    // Copies, since the list may give the row others while these run.
    demoBtn_->onTap(this, [this] { std::invoke(platform::Task(demo)); });
    renewalBtn_->onTap(this, [this] { std::invoke(platform::Task(renewal)); });
    const auto tailButton = row.add<Control>(QRectF(0, 105, wide, 20));  // the gap opens nothing
    tailButton->setBackgroundColor(look::mallGround);
}

void MyBillCell::setBill(const Bill& bill)
{
    const bool isActive = bill.status == Bill::Activated, isExpired = bill.status == Bill::Expired;
    loadGoodsPicture(*goodsImg_, KRGoodsPublic::goodsSmallPicHandle(bill.spu.smallPic));
    goodsName_->setText(bill.goodsName);
    goodsState_->setText(isActive ? "已激活" : isExpired ? "已过期" : "未激活");
    goodsDay_->setText(isActive ? QStringLiteral("还剩%1天").arg(std::max(0, bill.remainderNum)) : QString());
    activeBtn_->setText(isActive ? "编辑" : "激活");
    activeBtn_->setHidden(isExpired);
    goodsStyleLb_->setHidden(!isExpired);
    freeGoodsImg_->setHidden(bill.isFree != 0);
    setButtonStyle(bill.isFree != 0 && (isActive || isExpired) ? DemoAndRenewal : DemoAlone);
}

void MyBillCell::setButtonStyle(ButtonStyle style)
{
    const bool renews = style == DemoAndRenewal;
    demoBtn_->setFrame(1, 0, renews ? wide / 2 - 1 : wide, barHeight);
    line2_0_->setHidden(!renews);
    renewalBtn_->setHidden(!renews);
}

}  // namespace mall
