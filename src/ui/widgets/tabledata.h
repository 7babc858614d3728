#pragma once

#include "model/sparserows.h"
#include "ui/kit/tableview.h"

#include <map>

namespace ui {

// The rows of a table, filled in any order. An empty row is a Row() like that of a place never filled; with
// pointers that is none.
template <class Row>
class JJTableData {
public:
    // The sections that ever got a row, whatever their numbers.
    int numberOfSections() const { return int(sections_.size()); }
    int numberOfRowsInSection(int section) const
    {
        const auto found = sections_.find(section);
        return found == sections_.end() ? 0 : int(found->second.count());
    }
    Row objectAtIndexPath(const IndexPath& path) const
    {
        return path.row >= 0 && path.row < numberOfRowsInSection(path.section)
                   ? sections_.at(path.section).objectAtIndex(path.row).value_or(Row())
                   : Row();
    }
    // Fills an empty place, or else pushes in before the row that is there.
    void setObject(const Row& object, const IndexPath& path)
    {
        if (path.row >= 0)
            sections_[path.section].insertObject(object, path.row);
    }

private:
    std::map<int, model::JJArray<Row>> sections_;
};

}  // namespace ui
