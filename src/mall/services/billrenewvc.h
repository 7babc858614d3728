#pragma once

#include "mall/mallpage.h"
#include "mall/services/renewals.h"

namespace mall {

// Renews a service with others of its kind that the user has already, or leads on to buying.
class KRBillRenewVC : public MallPage, public ui::TableDataSource, public ui::TableDelegate {
public:
    KRBillRenewVC(Bill currentBill, QList<Bill> billsArray, RenewalWatcher watcher)
        : currentBill_(std::move(currentBill)),
          usableBills_(std::move(billsArray)),
          watcher_(std::move(watcher))
    {
    }

    void viewDidLoad() override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(usableBills_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    bool compareBill(const Bill& bill) const { return selectedBills_.contains(bill.billingId); }
    void renewButtonClick();
    void payButtonClick() { buyRenewal(*this, currentBill_, watcher_); }

    Bill currentBill_;
    QList<Bill> usableBills_;
    RenewalWatcher watcher_;
    QStringList selectedBills_;  // their ids, in the order in which they were ticked
};

}  // namespace mall
