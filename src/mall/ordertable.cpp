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
    label.setTextColor(Qt::red, int(words.size()), -1);
}

class MyOrderCell : public JJTableViewCell {
public:
    MyOrderCell() : goods(contentView().add<GoodsRow>(GoodsRow::OrderList))
    {
        setSelectionStyle(Selection::None);
        const auto demoBtn = contentView().addButton({.frame = {wide - 73, 19, 48, 32},
                                                      .title = "演示",
                                                      .size = 13,
                                                      .color = look::paying,
                                                      .background = "F【服务购买】按钮演示.png",
                                                      .pressedBackground = "F【服务购买】按钮演示_h.png"});
        // A copy, since the list may give the row another one while this runs.
        demoBtn->onTap(this, [this] { std::invoke(platform::Task(showDemo)); });
    }

    const std::shared_ptr<GoodsRow> goods;
    platform::Task showDemo;
};

class MyOrderTotalCell : public JJTableViewCell {
public:
    MyOrderTotalCell()
        : rightLabel(contentView().addLabel(
              {.frame = {wide - 150, 12, 140, 20}, .size = 12, .color = Qt::black, .align = Qt::AlignRight}))
    {
        setSelectionStyle(Selection::None);
    }

    const std::shared_ptr<Label> rightLabel;
};

class MyOrderCellHeadView : public View {
public:
    MyOrderCellHeadView(const MyOrder& order, int section) : View({0, 0, wide, 40})
    {
        setBackgroundColor(look::white);
        if (section == 0)
            addLine({0, 0, wide, 1}, look::listLine);
        addLabel({.frame = {10, 10, 160, 20},
                  .text = "订单编号:" + order.orderCode,
                  .size = 10,
                  .color = Qt::black,
                  .shrinks = true});
        addLabel({.frame = {wide - 130, 10, 120, 20},
                  .text = order.time,
                  .size = 10,
                  .color = Qt::black,
                  .align = Qt::AlignRight});
    }
};

// Two white fields on grey, which shows as the lines between and below them.
class OrderFooter : public View {
protected:
    explicit OrderFooter(double middle)
        : View({0, 0, wide, 50}),
          left_(0, 0, middle - 0.5, 39),
          right_(middle + 0.5, 0, wide - middle - 0.5, 39)
    {
        addView({.frame = {0, 0, wide, 40}, .fill = look::listLine});
    }
    void addAction(const QRectF& frame, const char* title, const QColor& color, const platform::Task& action)
    {
        addButton({.frame = frame, .title = title, .size = 16, .color = color, .fill = look::white})
            ->onTap(this, action);
    }

    const QRectF left_, right_;
};

struct MyOrderCellFootView : OrderFooter {
    MyOrderCellFootView(const platform::Task& leftBtnAction, const platform::Task& rightBtnAction)
        : OrderFooter(0.5 * wide)
    {
        addAction(left_, "删除", Qt::black, leftBtnAction);
        addAction(right_, "支付", look::paying, rightBtnAction);
    }
};

struct PaidOrderFooterView : OrderFooter {
    PaidOrderFooterView(const MyOrder& order, const platform::Task& remove) : OrderFooter(0.7 * wide)
    {
        const auto lbl_text = addLabel({.frame = left_, .size = 16, .color = Qt::black, .fill = look::white});
        showTotal(*lbl_text, "  ", order);
        addAction(right_, "删除", Qt::black, remove);
    }
};

}  // namespace

int OrderTable::numberOfRowsInSection(TableView&, int section)
{
    return int(list_order[section].spuArray.size()) + (actions_.pay ? 1 : 0);
}

double OrderTable::heightForRow(TableView&, const IndexPath& path)
{
    return isTotal(path) ? 44 : GoodsRow::high;
}

std::shared_ptr<TableViewCell> OrderTable::cellForRow(TableView& table, const IndexPath& path)
{
    const auto& order = list_order[path.section];
    if (isTotal(path)) {
        const auto cell = table.reusableCell<MyOrderTotalCell>("MyOrderTotalCell");
        cell->setRow(path.row);
        showTotal(*cell->rightLabel, {}, order);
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
    return std::make_shared<MyOrderCellHeadView>(list_order[section], section);
}

std::shared_ptr<View> OrderTable::viewForFooter(TableView&, int section)
{
    const auto order = list_order[section];
    const auto remove = platform::whileAlive(this, [=, this] { actions_.remove(order); });
    if (!actions_.pay)
        return std::make_shared<PaidOrderFooterView>(order, remove);
    return std::make_shared<MyOrderCellFootView>(
        remove, platform::whileAlive(this, [=, this] { actions_.pay(order); }));
}

}  // namespace mall
