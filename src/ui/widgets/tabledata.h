// No page of the application uses this: pages keep the rows of their tables in lists of their own.
#pragma once

#include "model/sparserows.h"
#include "ui/kit/tableview.h"

namespace ui {

// The rows of a table, filled in any order. A place that was never filled reads as Row(), which is null for
// pointers.
template <class Row>
class JJTableData {
public:
    // The sections that ever got a row, whatever their numbers.
    int numberOfSections() const { return int(sections_.allKeys().size()); }
    int numberOfRowsInSection(int section) const { return int(sections_.countForKey(section)); }
    Row objectAtIndexPath(const IndexPath& path) const
    {
        return sections_.objectForKey(path.section, path.row).value_or(Row());
    }
    // Fills an empty place, or else pushes in before the row that is there.
    void setObject(const Row& object, const IndexPath& path)
    {
        if (path.row >= 0)
            sections_.setObject(object, path.section, path.row);
    }

private:
    model::JJDictionary<int, Row> sections_;
};

}  // namespace ui
