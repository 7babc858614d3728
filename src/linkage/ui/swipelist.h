#pragma once

#include "ui/kit/swipecell.h"
#include "ui/kit/tableview.h"
#include "ui/pages/krnavigationcontroller.h"

namespace linkage {

// A page with a list whose rows are deleted by a swipe. Only one row is open at a time.
class SwipeListVC : public ui::KRNavigationController,
                    public ui::TableDataSource,
                    public ui::TableDelegate,
                    public ui::SwipeCellDelegate {
public:
    void swipeWillChange(ui::SwipeCell& row, bool open) override;
    void swipeButtonTapped(ui::SwipeCell& row, int button) override;

protected:
    void setUpList(const QString& title, RightStyle right);
    ui::TableView& tableView() { return *table_; }

    static ui::SwipeButton deleteButton();
    template <class Cell>
    std::shared_ptr<Cell> rowWith(const QString& identifier, const ui::SwipeButton& button)
    {
        auto row = table_->reusableCell<Cell>(identifier);
        row->setSwipeDelegate(this);
        row->setRightButtons({button});
        return row;
    }

    virtual void deleteTapped(int row) = 0;
    // The list may change while the question stands: name the record by its id.
    void askToDelete(const QString& question, platform::Task confirmed);

private:
    std::shared_ptr<ui::TableView> table_;
};

}  // namespace linkage
