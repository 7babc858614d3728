#pragma once

#include "mall/goodsrow.h"
#include "mall/records.h"

// What the page that confirms an order shows.
namespace mall {

// One line of the order.
class KROrderGoodsCell : public GoodsRow {
public:
    KROrderGoodsCell(double top, const ZMallOrder& line);
};

// The total, below the lines.
class KROrderTableTailView : public ui::View {
public:
    KROrderTableTailView(double top, Cents totalFee);
};

class KRPayTableHeader : public ui::View {
public:
    explicit KRPayTableHeader(double top);
};

// There is only one way to pay, so it is always the chosen one.
class KRPayWayCell : public ui::View {
public:
    explicit KRPayWayCell(double top);
};

// The lines as a slip that is torn off at both ends, the way to pay, and the bar with the button.
class KROrderCreateView : public ui::View {
public:
    KROrderCreateView(const QRectF& frame, const QList<ZMallOrder>& lines, Cents payNum, Cents cutDownNum);

    std::shared_ptr<ui::Button> payButton;

private:
    void addPayBar(Cents payNum, Cents cutDownNum);
};

}  // namespace mall
