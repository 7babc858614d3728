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
    row.setBackgroundColor(colors::row);
    row.addLine({0, 0, wide, 1}, colors::line);
    picture_ = addGoodsPicture(row, {5, 5, 60, 60});
    name_ = row.addLabel({.frame = {75, 7, 160, 21}, .color = colors::black, .shrinks = true});
    state_ = row.addLabel({.frame = {75, 42, 55, 21}, .color = colors::lightGray});
    days_ = row.addLabel({.frame = {135, 42, 100, 21}, .color = colors::accent, .shrinks = true});
    badge_ = row.addLabel({.frame = {wide - 80, 17, 60, 36},
                           .color = look::white,
                           .align = Qt::AlignCenter,
                           .fill = colors::blue,
                           .radius = 4});
    lapsed_ = row.addLabel({.frame = {wide - 80, 25, 60, 21},
                            .text = "失效",
                            .color = colors::lightGray,
                            .align = Qt::AlignRight});
    freeMark_ = addFreeMark(row);

    const auto bar =
        row.addView({.frame = {-1, 70, wide + 2, barHeight}, .fill = look::white, .border = edge});
    demo_ = bar->addButton({.title = "演示", .color = colors::black});
    divider_ = bar->addLine({wide / 2, 0, 1, barHeight}, edge);
    renewal_ = bar->addButton(
        {.frame = {wide / 2 + 1, 0, wide / 2, barHeight}, .title = "续费", .color = colors::blue});
    demo_->onTap(this, [this] { demo(); });
    renewal_->onTap(this, [this] { renewal(); });
    row.add<Control>(QRectF(0, 105, wide, 20))->setBackgroundColor(colors::ground);  // the gap opens nothing
}

void MyBillCell::setBill(const Bill& bill)
{
    const bool isActive = bill.status == Bill::Activated, isExpired = bill.status == Bill::Expired;
    const bool renews = bill.isFree != 0 && (isActive || isExpired);
    loadGoodsPicture(*picture_, KRGoodsPublic::goodsSmallPicHandle(bill.spu.smallPic));
    name_->setText(bill.goodsName);
    state_->setText(isActive ? "已激活" : isExpired ? "已过期" : "未激活");
    days_->setText(isActive ? QStringLiteral("还剩%1天").arg(std::max(0, bill.remainderNum)) : QString());
    badge_->setText(isActive ? "编辑" : "激活");
    badge_->setHidden(isExpired);
    lapsed_->setHidden(!isExpired);
    freeMark_->setHidden(bill.isFree != 0);
    demo_->setFrame(1, 0, renews ? wide / 2 - 1 : wide, barHeight);
    divider_->setHidden(!renews);
    renewal_->setHidden(!renews);
}

}  // namespace mall
