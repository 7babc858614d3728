#include "linkage/ui/swipelist.h"

#include "screens/question.h"
#include "ui/widgets/topbar.h"

namespace linkage {

using namespace ui;

SwipeListView::SwipeListView(const QRectF& frame) : TablePageView(frame, TopBar::high, 60, look::formGround)
{
}

void SwipeListVC::setUpList(const QString& title, RightStyle right)
{
    setUpBar(title, Back, right);
    serve(tableView(), this);
}

void SwipeListVC::viewWillAppear(bool animated)
{
    KRNavigationController::viewWillAppear(animated);
    update();
}

void SwipeListVC::openEditor(const std::shared_ptr<NamedEditorVC>& editor)
{
    closeRows();  // else the list wouldn't show what is saved there
    editor->savedLate = whileAlive([this] { update(); });
    pushPage(editor);
}

void SwipeListVC::swipeWillChange(SwipeCell& row, bool open)
{
    if (open)
        closeRows(&row);
}

void SwipeListVC::closeRows(const SwipeCell* except)
{
    for (const auto& row : tableView().visibleCells())
        if (row.get() != except)
            static_cast<SwipeCell&>(*row).hideButtons();
}

void SwipeListVC::swipeButtonTapped(SwipeCell& row, int)
{
    if (const auto path = tableView().indexPathForCell(row))
        deleteTapped(path->row);
}

void SwipeListVC::askToDelete(const QString& question, const platform::Task& confirmed)
{
    screens::askWhether(question, whileAlive([=, this] {
                            closeRows();  // while one is open, nothing is read
                            confirmed();
                        }));
}

}  // namespace linkage
