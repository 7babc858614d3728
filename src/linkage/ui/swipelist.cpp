#include "linkage/ui/swipelist.h"

#include "linkage/ui/rows.h"
#include "screens/question.h"

namespace linkage {

using namespace ui;

void SwipeListVC::setUpList(const QString& title, RightStyle right)
{
    setUpBar(title, Back, right);
    table_ = addTable(*view(), barHeight, 60, rgb(0xF8F8F8));
    serve(*table_, this);
}

SwipeButton SwipeListVC::deleteButton()
{
    return {{}, QColor(208, 84, 30), Image::named("F【Ostrel管理】$删除按钮.png")};
}

void SwipeListVC::swipeWillChange(SwipeCell& row, bool open)
{
    if (!open)
        return;
    for (const auto& other : table_->visibleCells())
        if (other.get() != &row)
            static_cast<SwipeCell&>(*other).hideButtons();
}

void SwipeListVC::swipeButtonTapped(SwipeCell& row, int)
{
    if (const auto path = table_->indexPathForCell(row))
        deleteTapped(path->row);
}

void SwipeListVC::askToDelete(const QString& question, platform::Task confirmed)
{
    screens::askWhether(question, whileAlive(std::move(confirmed)));
}

}  // namespace linkage
