#pragma once

#include "mall/records.h"
#include "ui/kit/tableview.h"

namespace mall {

// Draws a list of orders, a section for each: number and time, the goods, the total and the buttons.
class OrderTable : public platform::Owner, public ui::TableDataSource, public ui::TableDelegate {
public:
    // What the buttons do. Without `pay` the orders are shown as paid ones.
    struct Actions {
        std::function<void(const OrderSPU&)> demo;
        std::function<void(const MyOrder&)> remove;
        std::function<void(const MyOrder&)> pay{};
    };

    explicit OrderTable(Actions actions) : actions_(std::move(actions)) {}

    QList<MyOrder> list_order;

    int numberOfSections(ui::TableView&) override { return int(list_order.size()); }
    int numberOfRowsInSection(ui::TableView&, int section) override;
    double heightForRow(ui::TableView&, const ui::IndexPath& path) override;
    double heightForHeader(ui::TableView&, int) override { return 40; }
    double heightForFooter(ui::TableView&, int) override { return 50; }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    std::shared_ptr<ui::View> viewForHeader(ui::TableView&, int section) override;
    std::shared_ptr<ui::View> viewForFooter(ui::TableView&, int section) override;

private:
    bool isTotal(const ui::IndexPath& path) const
    {
        return path.row >= list_order[path.section].spuArray.size();
    }

    Actions actions_;
};
using PaidOrderDelegate = OrderTable;
using UnPaidOrderDelegate = OrderTable;

}  // namespace mall
