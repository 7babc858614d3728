#pragma once

#include "mall/mallpage.h"
#include "mall/ordertable.h"
#include "mall/pager.h"
#include "ui/widgets/buttons.h"

namespace mall {

// The user's orders in two lists, paid and unpaid.
class MyOrderListVC : public MallPage, public ui::KRSegmentDelegate {
public:
    explicit MyOrderListVC(bool showOrderPaid = true) : shown_(showOrderPaid ? 0 : 1) {}

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void didSelectAtIndex(ui::KRSegment& segment, int index) override;

private:
    struct List {
        std::shared_ptr<ui::Label> title;
        std::shared_ptr<ui::TableView> table;
        std::optional<OrderTable> rows;
        std::optional<Pager> pager;
        bool isPaid = false;
    };

    void addList(List& list, const QString& states, bool isPaid);
    void showList();
    void payOrder(const MyOrder& order);
    void deleteOrder(List& list, const MyOrder& order);
    static bool mayDelete(const List& list, const QString& orderId);  // says so when not
    void commitDeleteOrder(List& list, const QString& orderId);

    ui::Waiting loading_;  // the first list
    std::array<List, 2> lists_;
    int shown_;
};

}  // namespace mall
