#pragma once

#include <QList>

#include <optional>

namespace model {

// Rows that may be filled in any order. Those not filled yet are empty, but count.
template <class Row>
class JJArray {
public:
    qsizetype count() const { return rows_.size(); }
    const std::optional<Row>& objectAtIndex(qsizetype index) const { return rows_[index]; }
    void addObject(const Row& row) { rows_.append(row); }
    void removeObject(const Row& row) { rows_.removeAll(std::optional(row)); }

    // Fills an empty place. A row that stands there moves back with all after it, into the last place when
    // that is empty.
    void insertObject(const Row& row, qsizetype index)
    {
        if (index >= rows_.size())
            rows_.resize(index + 1);
        if (!rows_[index]) {
            rows_[index] = row;
            return;
        }
        rows_.insert(index, row);
        if (!rows_.last())
            rows_.removeLast();
    }

private:
    QList<std::optional<Row>> rows_;
};

}  // namespace model
