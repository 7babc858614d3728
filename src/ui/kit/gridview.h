#pragma once

#include "ui/kit/button.h"
#include "ui/kit/cellpool.h"
#include "ui/kit/scrollview.h"

#include <map>
#include <optional>

namespace ui {

class GridView;

// One item of a grid. What it shows is added to its content view.
class GridCell : public View {
public:
    explicit GridCell(const QString& reuseIdentifier = {});

    View& contentView() { return *content_; }
    const QString& reuseIdentifier() const { return identifier_; }
    void setReuseIdentifier(const QString& identifier) { identifier_ = identifier; }
    virtual void prepareForReuse() { setDeleteBadge({}); }

    // A cell with a badge can be deleted while the grid is edited.
    void setDeleteBadge(const Image& image, QPointF offset = {});
    // Whether a long press on this cell may start editing, and whether it shows its badge then.
    bool allowsEditing() const { return allowsEditing_; }
    void setAllowsEditing(bool allows) { allowsEditing_ = allows; }

    void layoutSubviews() override;

private:
    friend class GridView;
    void showBadge(bool shown, bool animated);

    QString identifier_;
    std::shared_ptr<View> content_;
    std::shared_ptr<Button> badge_;
    bool allowsEditing_ = true;
};

// What a grid shows. It is only asked about items that it says it has at that moment.
class GridDataSource {
public:
    virtual ~GridDataSource() = default;
    virtual int numberOfItems(GridView&) { return 0; }
    virtual QSizeF sizeForItem(GridView& grid, int index);
    virtual std::shared_ptr<GridCell> cellForItem(GridView&, int /*index*/) { return nullptr; }
};

class GridDelegate : public virtual ScrollDelegate {
public:
    virtual void didTapItem(GridView&, int /*index*/) {}
    virtual void didTapEmptySpace(GridView&) {}
    virtual void didChangeEditing(GridView&, bool /*editing*/) {}
    // A tap on an item's delete badge: if mayDeleteItem() allows it, deleteItem() deletes the item and tells
    // the grid.
    virtual bool mayDeleteItem(GridView&, int /*index*/) { return true; }
    virtual void deleteItem(GridView&, int /*index*/) {}
};

// Items side by side. Only those in sight have a view.
class GridView : public ScrollView {
public:
    enum class Arrangement {
        Rows,   // from left to right, scrolled down
        Pages,  // each filled row by row, turned to the left
        Line    // one row of items, each with a width of its own
    };

    explicit GridView(const QRectF& frame = {}, Arrangement arrangement = Arrangement::Rows);

    void setDataSource(Delegate<GridDataSource> source);
    void setDelegate(Delegate<GridDelegate> delegate);

    void setArrangement(Arrangement arrangement);
    QSizeF itemSize() const { return itemSize_; }
    void setItemSize(QSizeF size) { change(itemSize_, size); }  // unless the source says another
    void setSpacing(double spacing) { change(spacing_, spacing); }
    void setEdgeInsets(const QMarginsF& insets) { change(edges_, insets); }  // at least: centring adds
    void setCentered(bool centered) { change(centered_, centered); }         // or from the left
    int columns() const { return columns_; }

    std::shared_ptr<GridCell> dequeueReusableCell(const QString& identifier)
    {
        return pool_.take(identifier);
    }
    template <class Cell = GridCell, class... Arguments>
    std::shared_ptr<Cell> reusableCell(const QString& identifier, Arguments&&... arguments)
    {
        return pool_.template takeOrMake<Cell>(identifier, std::forward<Arguments>(arguments)...);
    }

    void reloadData();
    // After the source has changed: the item fades out and the others close up.
    void removeItem(int index, bool animated = true);
    int numberOfItems() const { return int(frames_.size()); }
    int numberOfPages() const;
    QRectF rectForItem(int index) const;
    std::shared_ptr<GridCell> cellForItem(int index);  // none when it is out of sight
    std::optional<int> indexForCell(const View& view) const;
    std::optional<int> indexForItemAtPoint(QPointF point) const;

    // Editing starts by a long press when that is allowed, or from here.
    void setAllowsEditing(bool allows) { allowsEditing_ = allows; }
    bool isEditing() const { return editing_; }
    void setEditing(bool editing, bool animated = true);

    void layoutSubviews() override;

protected:
    void boundsChanged(const QRectF& old) override;

private:
    friend class GridCell;
    template <class T>
    void change(T& value, const T& to)
    {
        value = to;
        measured_ = false;
        setNeedsLayout();
    }
    void measure();
    void arrange(const std::vector<QSizeF>& sizes);
    void showCells();
    void showCell(int index);
    bool sourceHas(int index) const;
    void tapped(const Gesture& tap);
    void pressed(const Gesture& press);
    void deleteTapped(const GridCell& cell);

    Delegate<GridDataSource> source_;
    Delegate<GridDelegate> delegate_;
    Arrangement arrangement_;
    QSizeF itemSize_{60, 60};
    QMarginsF edges_;
    std::vector<QRectF> frames_;
    std::map<int, std::shared_ptr<GridCell>> cells_;
    CellPool<GridCell> pool_;
    double spacing_ = 0;
    int columns_ = 1;
    bool centered_ = false;
    bool allowsEditing_ = false;
    bool editing_ = false;
    bool measured_ = false;
    bool busy_ = false;  // the source is being asked
};

}  // namespace ui
