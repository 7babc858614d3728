#include "mall/dialogs.h"

#include "mall/goodspublic.h"
#include "mall/goodsrow.h"
#include "mall/mallpage.h"
#include "ui/kit/scrollview.h"
#include "ui/pages/krwindow.h"

namespace mall {

using namespace ui;

namespace {

constexpr double groupHeight = 96;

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

MyGoodsActiveView::MyGoodsActiveView(const Texts& texts, Block block) : MallSheet(look::white, 165)
{
    auto& panel = popUpBgView();
    panel.addLabel(
        {.frame = {0, 0, wide, 45}, .text = texts.title, .color = colors::black, .align = Qt::AlignCenter});
    panel
        .addLabel({.frame = {0, 45, wide, 70},
                   .text = texts.content,
                   .size = 13,
                   .color = rgb(0x666666),
                   .align = Qt::AlignCenter,
                   .lines = 0,
                   .spacing = 5,
                   .fill = colors::row})
        ->setBorder(1, colors::line);
    panel.addLine({wide / 2 - 1, 115, 1, 50}, colors::line);
    const auto addAnswer = [&](bool confirms, const QString& title, const QColor& color) {
        const QRectF frame(confirms ? wide / 2 : 0, 115, wide / 2 - 1, 50);
        panel.addButton({.frame = frame, .title = title, .size = 18, .color = color})->onTap(this, [=, this] {
            if (fadeOut() && block)
                block(confirms);
        });
    };
    addAnswer(false, QStringLiteral("取消"), rgb(0x999999));
    addAnswer(true, texts.sureTitle, rgb(0x009EED));
}

void MyGoodsActiveView::ask(const Texts& texts, Block block)
{
    std::make_shared<MyGoodsActiveView>(texts, std::move(block))->showInWindow();
}

// KRGoodsInfoDialog

KRGoodsInfoDialog::KRGoodsInfoDialog(const Start& start, Block block)
    : MallSheet(colors::ground, optionsHeight() + 163),
      offer_(start.offer),
      block_(std::move(block)),
      quantity_(start.quantity)
{
    auto& panel = popUpBgView();
    loadGoodsPicture(*addGoodsPicture(panel, {wide / 2 - 36, -36, 72, 72}, 8), start.smallImageUrl);
    price_ = panel.addLabel({.frame = {0, 40, wide, 20},
                             .text = start.price,
                             .size = 16,
                             .color = colors::accent,
                             .align = Qt::AlignCenter});

    const auto list = panel.add<ScrollView>(QRectF(0, 68, wide, optionsHeight()));
    for (const auto& group : offer_.groups)
        addGroup(*list, group, start.refData);
    list->setContentSize({wide, double(groups_.size()) * groupHeight});

    addStepper(list->frame().bottom());
    panel
        .addButton({.frame = {0, panelHeight() - 50, wide, 50},
                    .title = start.isFree ? "应用服务" : "立即购买",
                    .size = 18,
                    .fill = colors::accent})
        ->onTap(this, [this] { close(true); });
}

void KRGoodsInfoDialog::addGroup(View& list, const SKUShow& shown, const Options& refData)
{
    const auto number = groups_.size();
    const double top = double(number) * groupHeight;
    auto& group = groups_.emplace_back(Group{shown.spuItems});
    list.addLine({25, top, wide - 50, 1}, colors::line);
    list.addLabel({.frame = {25, top + 14, wide - 50, 20}, .text = shown.caption, .color = colors::black});
    const auto strip = list.add<ScrollView>(QRectF(25, top + 46, wide - 50, 36));
    strip->setShowsHorizontalScrollIndicator(false);

    double x = 0;
    for (const auto& option : group.options) {
        const double width = std::min(130.0, std::ceil(textSize(option.value, font(13)).width())) + 10;
        const auto chip = strip->addButton({.frame = {x, 3, width, 30},
                                            .title = option.value,
                                            .size = 13,
                                            .color = colors::black,
                                            .selectedColor = look::white,
                                            .radius = 4});
        chip->titleLabel().setShrinksToFit();
        chip->onTap(this, [this, number, index = int(group.chips.size())] {
            highlight(groups_[number], index);
            showPrice();
        });
        group.chips.push_back(chip);
        x += width + 10;
    }
    strip->setContentSize({x - 10, strip->height()});

    const auto before = std::ranges::find_if(group.options, [&](const SPUItem& option) {
        return std::ranges::any_of(refData, std::bind_front(&SPUItem::isEqualTo, option));
    });
    highlight(group, before == group.options.end() ? -1 : int(before - group.options.begin()));
    if (group.chosen >= 0)
        strip->scrollToRect(group.chips[size_t(group.chosen)]->frame(), false);
}

void KRGoodsInfoDialog::addStepper(double top)
{
    auto& panel = popUpBgView();
    const double x = wide - 140, y = top + 8;
    panel.addLine({25, top, wide - 50, 1}, colors::line);
    panel.addLabel({.frame = {25, y, 100, 30}, .text = "购买数量", .color = colors::black});
    minus_ = panel.addButton(
        {.frame = {x, y, 30, 30}, .picture = "F【服务购买】按钮减少", .disabled = "mall_minus_off"});
    count_ = panel.addLabel({.frame = {x + 30, y, 40, 30},
                             .text = QString::number(quantity_),
                             .size = 20,
                             .color = colors::gray,
                             .align = Qt::AlignCenter,
                             .shrinks = true});
    minus_->onTap(this, [this] { step(-1); });
    panel.addButton({.frame = {x + 70, y, 30, 30}, .picture = "F【服务购买】按钮增加"})->onTap(this, [this] {
        step(1);
    });
}

void KRGoodsInfoDialog::highlight(Group& group, int index)
{
    group.chosen = index;
    for (int i = 0; const auto& chip : group.chips) {
        chip->setSelected(i++ == index);
        chip->setBackgroundColor(chip->isSelected() ? colors::accent : rgb(0xE6E6E6));
    }
}

void KRGoodsInfoDialog::showPrice()
{
    if (const auto sold = offer_.combinationOf(choice()))
        price_->setText("￥" + sold->price);
}

void KRGoodsInfoDialog::step(int by)
{
    minus_->setEnabled(quantity_ + by >= 1);
    quantity_ = std::max(1, quantity_ + by);
    count_->setText(QString::number(quantity_));
}

Options KRGoodsInfoDialog::choice() const
{
    Options chosen;
    for (const auto& group : groups_) {
        if (group.chosen >= 0)
            chosen += group.options[group.chosen];
    }
    return chosen;
}

void KRGoodsInfoDialog::close(bool confirmed)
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
                                         .smallImageUrl = goodsSmallPicHandle(bill.spu.smallPic),
                                         .price = bill.spu.price};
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
