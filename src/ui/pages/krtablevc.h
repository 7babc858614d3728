#pragma once

#include "platform/json.h"
#include "ui/kit/tableview.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/tips.h"

namespace ui {

// Base of the pages that show one or two lists, each with a notice in its place while it is empty.
class KRTableVC : public KRNavigationController, public TableDataSource, public TableDelegate {
public:
    // What a list shows: the rows, what is said when there are none, and how to read them again.
    struct List {
        std::shared_ptr<TableView> tableView;
        std::vector<std::any> dataSource;
        KRDataTipView::Style tipViewType = KRDataTipView::Unset;
        QString tipTitle;
        platform::Task tipBLock;
        bool isCurrent = true;  // else the rows are from earlier, or couldn't be read
        platform::Task retry;
    };

    void viewDidLoad() override;

    List& list() { return lists_[0]; }
    List& list2() { return lists_[1]; }
    void setDataSource(std::vector<std::any> rows) { show(lists_[0], std::move(rows)); }
    void setDataSource2(std::vector<std::any> rows) { show(lists_[1], std::move(rows)); }

    // Clears the notices; answers whether there is a network, and says so when there is none.
    virtual bool refresh() { return begin(lists_[0]); }
    virtual bool refresh2() { return begin(lists_[1]); }

private:
    static void show(List& list, std::vector<std::any> rows);
    static bool begin(List& list);

    List lists_[2];
};

}  // namespace ui
