#pragma once

#include "mall/mallpage.h"
#include "mall/pager.h"
#include "mall/services/renewals.h"

#include <QSet>

namespace mall {

// The services that the user has bought, and where each is activated, changed and renewed.
class MyBillsListVC : public MallPage, public ui::TableDataSource, public ui::TableDelegate {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void navLeft() override;
    void navRight() override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(bills_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    void takeBills(const QJsonArray& entries, bool found);
    Pager::Tip tip() const;
    void showBillsFilters();

    void manage(const Bill& bill);
    void renew(const Bill& bill);
    void listRenewSkusWithBill(const Bill& bill, const std::function<void(const Bill&)>& done);
    QList<Bill> usableBillsWithCurrentBill(const Bill& bill) const;
    RenewalWatcher watcher();

    ui::Waiting renewing_;
    std::shared_ptr<const void> renewal_;  // keeps the list from being read during a renewal
    QList<Bill> bills_;
    QSet<QString> activated_;  // since the bills were last read
    std::optional<Pager> pager_;
    int filterIndex_ = 0;
    QJsonObject currentFilter_;
};
using BillsTableDelegate = MyBillsListVC;

}  // namespace mall
