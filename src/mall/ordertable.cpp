#include "mall/ordertable.h"

#include "mall/goodspublic.h"
#include "mall/goodsrow.h"
#include "mall/mallpage.h"
#include "ui/widgets/cells.h"

namespace mall {

using namespace ui;

namespace {

void showTotal(Label& label, const QString& indent, const MyOrder& order)
{
    const QString words = indent + "合计 ";
    label.setText(words + "￥" + order.totalPrice);
    label.setTextColor(colors::red, int(words.size()), -1);
}

class MyOrderCell : public JJTableViewCell {
public:
    MyOrderCell() : goods(contentView().add<GoodsRow>(GoodsRow::OrderList))
    {
        setSelectionStyle(Selection::None);
        contentView()
            .addButton({.frame = {wide - 73, 19, 48, 32},
                        .title = "演示",
                        .size = 13,
                        .color = colors::blue,
                        .background = "F【服务购买】按钮演示.png",
                        .pressedBackground = "F【服务购买】按钮演示_h.png"})
            ->onTap(this, [this] { showDemo(); });
    }

    const std::shared_ptr<GoodsRow> goods;
    platform::Task showDemo;
};

class MyOrderTotalCell : public JJTableViewCell {
public:
    MyOrderTotalCell()
        : total(contentView().addLabel({.frame = {wide - 150, 12, 140, 20},
                                        .size = 12,
                                        .color = colors::black,
                                        .align = Qt::AlignRight}))
    {
        setSelectionStyle(Selection::None);
    }

    const std::shared_ptr<Label> total;
};

}  // namespace

int OrderTable::numberOfRowsInSection(TableView&, int section)
{
    return int(orders[section].spuArray.size()) + (actions_.pay ? 1 : 0);
}

double OrderTable::heightForRow(TableView&, const IndexPath& path)
{
    return isTotal(path) ? 44 : GoodsRow::high;
}

std::shared_ptr<TableViewCell> OrderTable::cellForRow(TableView& table, const IndexPath& path)
{
    const auto& order = orders[path.section];
    if (isTotal(path)) {
        const auto cell = table.reusableCell<MyOrderTotalCell>("MyOrderTotalCell");
        cell->setRow(path.row);
        showTotal(*cell->total, {}, order);
        return cell;
    }
    const auto spu = order.spuArray[path.row];
    const auto cell = table.reusableCell<MyOrderCell>("MyOrderCell");
    cell->setRow(path.row);
    cell->goods->show({KRGoodsPublic::goodsSmallPicHandle(spu.smallPic), spu.goodsName, spu.description(),
                       spu.unitPrice, spu.num});
    cell->showDemo = platform::whileAlive(this, [=, this] { actions_.demo(spu); });
    return cell;
}

std::shared_ptr<View> OrderTable::viewForHeader(TableView&, int section)
{
    const auto& order = orders[section];
    const auto head = std::make_shared<View>(QRectF(0, 0, wide, 40));
    head->setBackgroundColor(look::white);
    if (section == 0)
        head->addLine({0, 0, wide, 1}, colors::line);
    head->addLabel({.frame = {10, 10, 160, 20},
                    .text = "订单编号:" + order.orderCode,
                    .size = 10,
                    .color = colors::black,
                    .shrinks = true});
    head->addLabel({.frame = {wide - 130, 10, 120, 20},
                    .text = order.time,
                    .size = 10,
                    .color = colors::black,
                    .align = Qt::AlignRight});
    return head;
}

// White fields on grey, which shows as the lines between and below them.
std::shared_ptr<View> OrderTable::viewForFooter(TableView&, int section)
{
    const auto order = orders[section];
    const auto foot = std::make_shared<View>(QRectF(0, 0, wide, 50));
    const auto bar = foot->addView({.frame = {0, 0, wide, 40}, .fill = colors::line});
    const double middle = (actions_.pay ? 0.5 : 0.7) * wide;
    const QRectF left(0, 0, middle - 0.5, 39), right(middle + 0.5, 0, wide - middle - 0.5, 39);
    const auto addButton = [&](const QRectF& frame, const char* title, const QColor& color,
                               const auto& action) {
        bar->addButton({.frame = frame, .title = title, .size = 16, .color = color, .fill = look::white})
            ->onTap(this, [=] { action(order); });
    };
    addButton(actions_.pay ? left : right, "删除", colors::black, actions_.remove);
    if (actions_.pay)
        addButton(right, "支付", colors::blue, actions_.pay);
    else
        showTotal(*bar->addLabel({.frame = left, .size = 16, .color = colors::black, .fill = look::white}),
                  "  ", order);
    return foot;
}

}  // namespace mall
