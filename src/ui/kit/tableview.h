#pragma once

#include "ui/kit/cellpool.h"
#include "ui/kit/look.h"
#include "ui/kit/scrollview.h"
#include "ui/kit/tablecell.h"

#include <map>
#include <optional>

namespace ui {

class RowSwipe;
class TableView;

struct IndexPath {
    int section = 0;
    int row = 0;
    friend auto operator<=>(const IndexPath&, const IndexPath&) = default;
};

// What a table shows. It is only asked about sections and rows that it says it has at that moment.
class TableDataSource {
public:
    virtual ~TableDataSource() = default;
    virtual int numberOfSections(TableView&) { return 1; }
    virtual int numberOfRowsInSection(TableView&, int /*section*/) { return 0; }
    virtual std::shared_ptr<TableViewCell> cellForRow(TableView&, const IndexPath&) { return nullptr; }
    virtual QString titleForHeader(TableView&, int /*section*/) { return {}; }
    virtual QString titleForFooter(TableView&, int /*section*/) { return {}; }
    // Rows that can be edited show a delete button when they are swiped to the left.
    virtual bool canEditRow(TableView&, const IndexPath&) { return false; }
    virtual void commitDelete(TableView&, const IndexPath&) {}
};

// How a table looks and what happens on it; every operation may be left out.
class TableDelegate : public virtual ScrollDelegate {
public:
    virtual double heightForRow(TableView& table, const IndexPath&);
    virtual double heightForHeader(TableView& table, int section);
    virtual double heightForFooter(TableView& table, int section);
    virtual std::shared_ptr<View> viewForHeader(TableView&, int /*section*/) { return nullptr; }
    virtual std::shared_ptr<View> viewForFooter(TableView&, int /*section*/) { return nullptr; }
    virtual void willDisplayCell(TableView&, TableViewCell&, const IndexPath&) {}
    virtual void didSelectRow(TableView&, const IndexPath&) {}
    virtual void didDeselectRow(TableView&, const IndexPath&) {}
    virtual QString titleForDeleteButton(TableView&, const IndexPath&) { return QStringLiteral("删除"); }
};

// Rows in sections. Only the rows in sight have a view; a row that leaves is filled anew for another place.
class TableView : public ScrollView {
public:
    enum class Style { Plain, Grouped };  // plain headers stay in sight while their rows pass
    enum class Position { None, Top, Middle, Bottom };

    explicit TableView(const QRectF& frame = {}, Style style = Style::Plain);
    ~TableView() override;

    void setDataSource(Delegate<TableDataSource> source);
    void setDelegate(Delegate<TableDelegate> delegate);

    double rowHeight() const { return rowHeight_; }
    void setRowHeight(double height);
    // Negative heights follow the title or the view of a section.
    double sectionHeaderHeight() const { return headerHeight_; }
    void setSectionHeaderHeight(double height);
    double sectionFooterHeight() const { return footerHeight_; }
    void setSectionFooterHeight(double height);
    // An invalid or clear colour draws no lines.
    void setSeparatorColor(const QColor& color);
    void setSeparatorInset(double left, double right = 0);
    bool allowsSelection() const { return allowsSelection_; }
    void setAllowsSelection(bool allows) { allowsSelection_ = allows; }

    // A row that has left and can be filled anew; none when there is none of that kind.
    std::shared_ptr<TableViewCell> dequeueReusableCell(const QString& identifier)
    {
        return pool_.take(identifier);
    }
    // The same, or else a new one.
    template <class Cell = TableViewCell, class... Arguments>
    std::shared_ptr<Cell> reusableCell(const QString& identifier, Arguments&&... arguments)
    {
        return pool_.template takeOrMake<Cell>(identifier, std::forward<Arguments>(arguments)...);
    }

    void reloadData();
    void reloadSections(const std::vector<int>& sections);
    void reloadRow(const IndexPath& path);
    // After the source has changed: rows fade in or out and the others close up.
    void insertRows(const std::vector<IndexPath>& paths, bool animated = true);
    void deleteRows(const std::vector<IndexPath>& paths, bool animated = true);
    void insertRow(const IndexPath& path) { insertRows({path}); }
    void deleteRow(const IndexPath& path) { deleteRows({path}); }

    int numberOfSections() const { return int(sections_.size()); }
    int numberOfRows(int section) const;
    QRectF rectForRow(const IndexPath& path) const;
    // The row's view, or none when it is out of sight.
    std::shared_ptr<TableViewCell> cellForRow(const IndexPath& path);
    std::vector<std::shared_ptr<TableViewCell>> visibleCells();
    // The row in which a view (a cell or a button in it) stands.
    std::optional<IndexPath> indexPathForCell(const View& view) const;
    std::optional<IndexPath> indexPathForRowAtPoint(QPointF point) const;
    void scrollToRow(const IndexPath& path, Position position = Position::None, bool animated = true);

    const std::optional<IndexPath>& indexPathForSelectedRow() const { return selected_; }
    void selectRow(const IndexPath& path, bool animated = false, Position position = Position::None);
    void deselectRow(const IndexPath& path, bool animated = true);
    bool hasOpenRow() const override;  // one is swiped open, or is being swiped
    // Slides an open delete button away.
    void closeSwipe(bool animated = true);

    std::shared_ptr<View> hitTest(QPointF point) override;
    void touchesBegan(Touch& touch) override;
    void layoutSubviews() override;

protected:
    void boundsChanged(const QRectF& old) override;

private:
    friend class TableViewCell;
    struct Section {
        double top = 0;            // of its header
        double bottom = 0;         // of its footer
        std::vector<double> rows;  // tops of the rows, and the bottom of the last
        std::shared_ptr<View> header, footer;
        int count() const { return int(rows.size()) - 1; }
    };
    struct Change {
        std::vector<IndexPath> removed, inserted;
        std::optional<IndexPath> moved(IndexPath path) const;
    };

    bool sourceHas(const IndexPath& path) const;
    bool has(const IndexPath& path) const;
    void measure();
    void measureSection(int index, double& y);
    double edgeHeight(int index, bool header);
    std::shared_ptr<View> edgeView(int index, bool header);
    void dropEdges(Section& section);
    void showEdges();
    void showEdge(int index, bool header, double y, double height, const QRectF& seen);
    void showRows();
    QRectF seen() const;
    void showRow(const IndexPath& path);
    std::shared_ptr<TableViewCell> makeCell(const IndexPath& path);
    void recycle(const std::shared_ptr<TableViewCell>& cell);
    bool isShown(const std::shared_ptr<TableViewCell>& cell) const;
    void reload(const std::function<bool(const IndexPath&)>& which);
    void sourceHasChanged();
    void apply(const Change& change, bool animated);
    void tapped(TableViewCell& cell);
    bool beginSwipe(const Gesture& pan);
    void deleteTapped();

    Delegate<TableDataSource> source_;
    Delegate<TableDelegate> delegate_;
    Style style_;
    std::vector<Section> sections_;
    std::map<IndexPath, std::shared_ptr<TableViewCell>> cells_;
    CellPool<TableViewCell> pool_;
    std::optional<IndexPath> selected_;
    std::shared_ptr<PanGesture> swipePan_;
    std::shared_ptr<TableViewCell> swipeCell_;
    std::shared_ptr<RowSwipe> swipe_;
    QColor separatorColor_ = look::track;
    double separatorLeft_ = 15, separatorRight_ = 0;
    double rowHeight_ = 44;
    double headerHeight_ = -1, footerHeight_ = -1;
    const Change* change_ = nullptr;  // while rows come and go
    double closingUp_ = 0;            // how far the rows below move up by that
    bool allowsSelection_ = true;
    bool measured_ = false;
    bool busy_ = false;    // the source is being asked
    bool frozen_ = false;  // the source has changed already, the rows follow at once
};

}  // namespace ui
