#pragma once

#include "ui/kit/button.h"
#include "ui/kit/tableview.h"

namespace ui {

class KRCombox;

// Hears what happens to a combo box; both operations may be left out.
class KRComBoxDelegate {
public:
    virtual ~KRComBoxDelegate() = default;
    virtual void selectAtIndex(int /*index*/, KRCombox&) {}
    virtual void tapAction(bool /*open*/) {}
};

// A box that shows the chosen level. A tap drops the list of all levels below it, over whatever stands there.
class KRCombox : public View, public TableDataSource, public TableDelegate {
public:
    explicit KRCombox(const QRectF& frame, double listHeight = 150);

    void setDelegate(Delegate<KRComBoxDelegate> delegate) { delegate_ = delegate; }

    const QStringList& levels() const { return levels_; }
    // The list gets no higher than its rows. When that makes it lower, the box starts anew: closed, without a
    // title until a level is chosen.
    void setLevels(const QStringList& levels);
    int levelIndex() const { return index_; }
    void setLevelIndex(int index);  // nothing for an index without a level
    bool isOpen() const { return open_; }
    void setOpen(bool open);
    double tableHeight() const { return tableHeight_; }
    void setTableHeight(double height) { tableHeight_ = height; }
    // Opens or shuts it as a tap does.
    void tapAction();
    void reloadData() { table_->reloadData(); }
    void deSelectedRow();

    int numberOfRowsInSection(TableView&, int) override { return int(levels_.size()); }
    double heightForRow(TableView&, const IndexPath&) override { return boxHeight_; }
    std::shared_ptr<TableViewCell> cellForRow(TableView& table, const IndexPath& path) override;
    void didSelectRow(TableView& table, const IndexPath& path) override;

    void layoutSubviews() override;

private:
    double openHeight() const;
    void show(bool open);

    Delegate<KRComBoxDelegate> delegate_;
    std::shared_ptr<Button> box_;
    std::shared_ptr<Label> title_;
    std::shared_ptr<ImageView> arrow_;
    std::shared_ptr<TableView> table_;
    QStringList levels_;
    double boxHeight_;
    double tableHeight_;
    int index_ = 0;
    bool open_ = false;
};

}  // namespace ui
