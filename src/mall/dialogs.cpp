#include "mall/dialogs.h"

#include "mall/goodspublic.h"
#include "mall/goodsrow.h"
#include "mall/mallpage.h"
#include "ui/pages/krwindow.h"

namespace mall {

using namespace ui;

namespace {

constexpr double groupHeight = KRGoodsInfoDialogCell::high;

double optionsHeight()
{
    return (Sheet::screen().height() <= 480 ? 2 : 3) * groupHeight;
}

}  // namespace

// MallSheet

MallSheet::MallSheet(const QColor& color, double height) : Sheet(screen(), color), height_(height)
{
    setDimming(0.5);
    popUpBgView().setCornerRadius(0);
    popUpBgView().setBorder(0, {});
}

void MallSheet::showInWindow()
{
    show(*KRWindow::sharedWindow(), false);
}

// MyGoodsActiveView

MyGoodsActiveView::MyGoodsActiveView(const Texts& texts, Block block)
    : MallSheet(look::white, 165), block_(std::move(block))
{
    auto& activeView = popUpBgView();
    activeView.addLabel(
        {.frame = {0, 0, wide, 45}, .text = texts.title, .color = Qt::black, .align = Qt::AlignCenter});
    activeView
        .addLabel({.frame = {0, 45, wide, 70},
                   .text = texts.content,
                   .size = 13,
                   .color = look::captionText,
                   .align = Qt::AlignCenter,
                   .lines = 0,
                   .spacing = 5,
                   .fill = look::rowGround})
        ->setBorder(1, look::listLine);
    activeView.addLine({wide / 2 - 1, 115, 1, 50}, look::listLine);
    const QRectF left(0, 115, wide / 2 - 1, 50);
    const auto cancelBtn =
        activeView.addButton({.frame = left, .title = "取消", .size = 18, .color = look::otherAnswer});
    const auto confirmBtn = activeView.addButton({.frame = left.translated(wide / 2, 0),
                                                  .title = texts.sureTitle,
                                                  .size = 18,
                                                  .color = rgb(0x009EED)});
    cancelBtn->onTap(this, &MyGoodsActiveView::cancelBtnClick);
    confirmBtn->onTap(this, &MyGoodsActiveView::confirmBtnClick);
}

void MyGoodsActiveView::answer(bool confirmed)
{
    if (fadeOut() && block_)
        block_(confirmed);
}

void MyGoodsActiveView::ask(const Texts& texts, Block block)
{
    std::make_shared<MyGoodsActiveView>(texts, std::move(block))->showInWindow();
}

// The options

KRGoodsInfoDialogCVCell::KRGoodsInfoDialogCVCell(double left, const QString& billContent)
{
    const double across = std::min(130.0, std::ceil(textSize(billContent, font(13)).width())) + 10;
    dress(*this, ButtonForm{.frame = {left, 3, across, 30},
                            .title = billContent,
                            .size = 13,
                            .color = Qt::black,
                            .selectedColor = look::white,
                            .radius = 4});
    titleLabel().setShrinksToFit();
}

void KRGoodsInfoDialogCVCell::setChosen(bool chosen)
{
    setSelected(chosen);
    setBackgroundColor(chosen ? look::choice : look::plain);
}

KRGoodsInfoDialogCell::KRGoodsInfoDialogCell(double top, const SKUShow& group, Options& before,
                                             platform::Task block)
    : View({0, top, wide, high}), options_(group.spuItems)
{
    addLine({25, 0, wide - 50, 1}, look::listLine);
    addLabel({.frame = {25, 14, wide - 50, 20},
              .text = group.caption.isEmpty() ? "服务类型" : group.caption,
              .color = Qt::black});
    billContentCV_ = add<ScrollView>(QRectF(25, 46, wide - 50, 36));
    billContentCV_->setShowsHorizontalScrollIndicator(false);
    prepareData(block);

    const auto isSame = [](const SPUItem& one, const SPUItem& other) {  // a group may have no caption
        return one.value == other.value && one.caption == other.caption;
    };
    int index = -1;
    if (const auto old = std::ranges::find_first_of(before, options_, isSame); old != before.end()) {
        index = int(std::ranges::find_if(options_, std::bind_front(isSame, *old)) - options_.begin());
        before.erase(old);  // another group may offer the same
    }
    highlight(index);
    if (rowIndex_ >= 0)
        billContentCV_->scrollToRect(chips_[size_t(rowIndex_)]->frame(), false);
}

void KRGoodsInfoDialogCell::prepareData(const platform::Task& block)
{
    constexpr double gap = 10;
    double x = 0;
    for (const auto& option : options_) {
        const auto chip = billContentCV_->add<KRGoodsInfoDialogCVCell>(x, option.value);
        chip->onTap(this, [this, block, index = int(chips_.size())] {
            highlight(index);
            block();
        });
        chips_.push_back(chip);
        x += chip->width() + gap;
    }
    billContentCV_->setContentSize({x - gap, billContentCV_->height()});
}

void KRGoodsInfoDialogCell::highlight(int index)
{
    rowIndex_ = index;
    for (int i = 0; const auto& chip : chips_)
        chip->setChosen(i++ == index);
}

std::optional<SPUItem> KRGoodsInfoDialogCell::chosen() const
{
    return rowIndex_ < 0 ? std::nullopt : std::optional(options_[rowIndex_]);
}

// KRGoodsInfoDialog

KRGoodsInfoDialog::KRGoodsInfoDialog(const Start& start, Block block)
    : MallSheet(look::mallGround, optionsHeight() + 163),
      offer_(start.offer),
      block_(std::move(block)),
      quantity_(start.quantity)
{
    auto& goodsInfoView = popUpBgView();
    const auto goodsImg = addGoodsPicture(goodsInfoView, {wide / 2 - 36, -36, 72, 72}, 8);
    loadGoodsPicture(*goodsImg, start.smallImageUrl);
    goodsPrice_ = goodsInfoView.addLabel({.frame = {0, 40, wide, 20},
                                          .text = start.price,
                                          .size = 16,
                                          .color = look::choice,
                                          .align = Qt::AlignCenter});

    const auto goodsTv = goodsInfoView.add<ScrollView>(QRectF(0, 68, wide, optionsHeight()));
    auto before = start.refData;
    for (const auto& group : offer_.skuShowArray) {
        groups_.push_back(goodsTv->add<KRGoodsInfoDialogCell>(double(groups_.size()) * groupHeight, group,
                                                              before, [this] { updateSKUWithSPU(); }));
    }
    goodsTv->setContentSize({wide, double(groups_.size()) * groupHeight});
    if (start.price.isEmpty())
        updateSKUWithSPU();

    addStepper(goodsTv->frame().bottom());
    const auto buyBtn = goodsInfoView.addButton({.frame = {0, panelHeight() - 50, wide, 50},
                                                 .title = start.isFree ? "应用服务" : "立即购买",
                                                 .size = 18,
                                                 .fill = look::choice});
    buyBtn->onTap(this, [this] { dismissSelf(true); });
}

void KRGoodsInfoDialog::addStepper(double top)
{
    auto& goodsInfoView = popUpBgView();
    const double x = wide - 140, y = top + 8;
    goodsInfoView.addLine({25, top, wide - 50, 1}, look::listLine);
    goodsInfoView.addLabel({.frame = {25, y, 100, 30}, .text = "购买数量", .color = Qt::black});
    minusBtn_ = goodsInfoView.addButton(
        {.frame = {x, y, 30, 30}, .picture = "F【服务购买】按钮减少", .disabled = "mall_minus_off"});
    billNumLb_ = goodsInfoView.addLabel({.frame = {x + 30, y, 40, 30},
                                         .text = QString::number(quantity_),
                                         .size = 20,
                                         .color = look::idle,
                                         .align = Qt::AlignCenter,
                                         .shrinks = true});
    minusBtn_->onTap(this, [this] { step(-1); });
    const auto plusBtn =
        goodsInfoView.addButton({.frame = {x + 70, y, 30, 30}, .picture = "F【服务购买】按钮增加"});
    plusBtn->onTap(this, [this] { step(1); });
}

void KRGoodsInfoDialog::updateSKUWithSPU()
{
    if (const auto sold = offer_.combinationOf(choice()))
        goodsPrice_->setText("￥" + sold->price);
}

void KRGoodsInfoDialog::step(int by)
{
    minusBtn_->setEnabled(quantity_ + by >= 1);
    quantity_ = std::max(1, quantity_ + by);
    billNumLb_->setText(QString::number(quantity_));
}

Options KRGoodsInfoDialog::choice() const
{
    Options chosen;
    for (const auto& group : groups_) {
        if (const auto option = group->chosen())
            chosen += *option;
    }
    return chosen;
}

void KRGoodsInfoDialog::dismissSelf(bool confirmed)
{
    if (!fadeOut())
        return;
    platform::after(this, 200ms, [this] { block_(false, quantity_, choice()); });
    if (confirmed)
        block_(true, quantity_, choice());
}

void KRGoodsPublic::showSPU(const Bill& bill, std::function<void(const BillSPU&, int)> confirmed)
{
    const KRGoodsInfoDialog::Start start{.offer = bill.offer,
                                         .refData = bill.spu.spuItems,
                                         .isFree = bill.isFree == 0,
                                         .smallImageUrl = goodsSmallPicHandle(bill.spu.smallPic)};
    const auto answered = [=](bool isConfirmed, int quantity, const Options& choice) {
        if (!isConfirmed)
            return;
        auto chosen = bill.spu;
        bill.offer.choose(choice, chosen);
        confirmed(chosen, quantity);
    };
    std::make_shared<KRGoodsInfoDialog>(start, answered)->showInWindow();
}

}  // namespace mall
