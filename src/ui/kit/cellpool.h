#pragma once

#include "ui/kit/view.h"

#include <memory>
#include <vector>

namespace ui {

// Cells that have left a list or a grid and wait to be filled anew. They stay in the tree until the list
// knows whether it needs them again.
template <class Cell>
class CellPool {
public:
    // First those that have just left, in their order: after a reload each place gets its own cell back, and
    // the finger that is on it.
    std::shared_ptr<Cell> take(const QString& identifier)
    {
        auto found = std::ranges::find_if(waiting_, [&](const auto& cell) {
            return cell->reuseIdentifier() == identifier && std::ranges::count(leaving_, cell);
        });
        if (found == waiting_.end())
            found = std::ranges::find(waiting_, identifier, &Cell::reuseIdentifier);
        if (found == waiting_.end())
            return nullptr;
        auto cell = *found;
        waiting_.erase(found);
        cell->prepareForReuse();
        return cell;
    }
    // The same, or else a new one.
    template <class Wanted, class... Arguments>
    std::shared_ptr<Wanted> takeOrMake(const QString& identifier, Arguments&&... arguments)
    {
        if (auto cell = std::dynamic_pointer_cast<Wanted>(take(identifier)))
            return cell;
        auto cell = std::make_shared<Wanted>(std::forward<Arguments>(arguments)...);
        cell->setReuseIdentifier(identifier);
        return cell;
    }
    void give(const std::shared_ptr<Cell>& cell)
    {
        if (!cell->reuseIdentifier().isEmpty())
            waiting_.push_back(cell);
        leaving_.push_back(cell);
    }
    // For a cell that the data source has kept, and shows again without take().
    void forget(const std::shared_ptr<Cell>& cell) { std::erase(waiting_, cell); }

    // Takes what is not shown any more out of its view and keeps some of it.
    void tidy(size_t keep, const std::function<bool(const std::shared_ptr<Cell>&)>& isShown)
    {
        for (const auto& cell : std::exchange(leaving_, {})) {
            if (!isShown(cell))
                cell->removeFromSuperview();
        }
        if (waiting_.size() > keep)
            waiting_.erase(waiting_.begin(), waiting_.end() - long(keep));
    }

private:
    std::vector<std::shared_ptr<Cell>> waiting_, leaving_;
};

}  // namespace ui
