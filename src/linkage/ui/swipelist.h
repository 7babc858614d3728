#pragma once

#include "linkage/ui/namededitor.h"
#include "linkage/ui/rows.h"
#include "screens/deletebutton.h"
#include "ui/kit/swipecell.h"

namespace linkage {

class SwipeListView : public TablePageView {
public:
    explicit SwipeListView(const QRectF& frame);
};

// A page with a list whose rows are deleted by a swipe. Only one row is open at a time.
class SwipeListVC : public ui::KRNavigationController,
                    public ui::TableDataSource,
                    public ui::TableDelegate,
                    public ui::SwipeCellDelegate {
public:
    void loadView() override { setView(std::make_shared<SwipeListView>(wholeScreen())); }
    void viewWillAppear(bool animated) override;
    void swipeWillChange(ui::SwipeCell& row, bool open) override;
    void swipeButtonTapped(ui::SwipeCell& row, int button) override;

protected:
    void setUpList(const QString& title, RightStyle right);
    ui::TableView& tableView() { return static_cast<SwipeListView&>(*view()).tableView(); }
    virtual void update() = 0;  // reads the list
    void openEditor(const std::shared_ptr<NamedEditorVC>& editor);

    template <class Cell>
    std::shared_ptr<Cell> rowWith(const QString& identifier, const ui::SwipeButton& button)
    {
        auto row = tableView().reusableCell<Cell>(identifier);
        row->setSwipeDelegate(this);
        row->setRightButtons({button});
        return row;
    }

    virtual void deleteTapped(int row) = 0;
    // The list may change while the question stands: name the record by its id.
    void askToDelete(const QString& question, const platform::Task& confirmed);

    void closeRows(const ui::SwipeCell* except = nullptr);
};

}  // namespace linkage
