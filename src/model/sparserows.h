// No page of the application uses this: only ui/widgets/tabledata.h does.
#pragma once

#include <QList>
#include <QMap>

#include <algorithm>
#include <optional>

namespace model {

// Rows that may be filled in any order. Those not filled yet are empty, but count.
template <class Row>
class JJArray {
public:
    qsizetype count() const { return collection_.size(); }
    const std::optional<Row>& objectAtIndex(qsizetype index) const { return collection_[index]; }
    void addObject(const Row& row) { collection_.append(row); }
    void removeObject(const Row& row) { collection_.removeAll(std::optional(row)); }
    void extentToCount(qsizetype count) { collection_.resize(std::max(count, collection_.size())); }

    // Fills an empty place. At a filled one it inserts before the row that is there, and drops the last place
    // if that is empty.
    void inserObject(const Row& row, qsizetype index)
    {
        extentToCount(index + 1);
        if (!collection_[index]) {
            collection_[index] = row;
            return;
        }
        collection_.insert(index, row);
        if (!collection_.last())
            collection_.removeLast();
    }

private:
    QList<std::optional<Row>> collection_;
};

// Such rows under keys: the sections of a table, for instance.
template <class Key, class Row>
class JJDictionary {
public:
    void setObject(const Row& row, const Key& key, qsizetype index)
    {
        collection_[key].inserObject(row, index);
    }
    // Nothing for an empty place, and for one that doesn't exist.
    std::optional<Row> objectForKey(const Key& key, qsizetype index) const
    {
        return index >= 0 && index < countForKey(key) ? collection_.find(key)->objectAtIndex(index)
                                                      : std::nullopt;
    }
    qsizetype countForKey(const Key& key) const { return collection_.value(key).count(); }
    QList<Key> allKeys() const { return collection_.keys(); }

private:
    QMap<Key, JJArray<Row>> collection_;
};

}  // namespace model
