#pragma once

#include "ui/kit/button.h"
#include "ui/kit/tableview.h"

#include <any>

namespace ui {

// A label whose text stands at the top, in the middle or at the bottom.
class JJLabel : public Label {
public:
    explicit JJLabel(const QRectF& frame = {}, const QString& text = {}) : Label(frame, text) {}
    void setVerticalAlignment(Qt::Alignment place)
    {
        setAlignment((alignment() & Qt::AlignHorizontal_Mask) | place);
    }
};

// A row on a grey ground that shows as thin lines above and below its content.
class LinedCell : public TableViewCell {
public:
    explicit LinedCell(const QString& reuseIdentifier = {});
    void layoutSubviews() override;

protected:
    virtual double lineAbove() const { return 0; }
    virtual double lineBelow() const { return 0; }
};

// One of several rows: the first has a line above it too.
class JJTableViewCell : public LinedCell {
public:
    using LinedCell::LinedCell;

    int row() const { return indexPath_ ? indexPath_->row : row_; }
    void setRow(int row);
    const std::optional<IndexPath>& indexPath() const { return indexPath_; }
    void setIndexPath(const IndexPath& path);  // wins over the row
    // What a row tells its page.
    using Block = std::function<void(int, const std::any&)>;
    const Block& block() const { return block_; }
    void setBlock(Block block) { block_ = std::move(block); }

protected:
    double lineAbove() const override { return row() == 0 ? 1 : 0; }
    double lineBelow() const override { return 1; }

private:
    std::optional<IndexPath> indexPath_;
    Block block_;
    int row_ = 0;
};

// The first and the last row of a section.
class JJTableHeadView : public LinedCell {
public:
    using LinedCell::LinedCell;
    int section = 0;

protected:
    double lineAbove() const override { return 1; }
};
class JJTableFooterView : public LinedCell {
public:
    using LinedCell::LinedCell;
    int section = 0;

protected:
    double lineBelow() const override { return 1; }
};

// A title with a switch that turns over at a tap.
class TitleSwitchCell : public TableViewCell {
public:
    explicit TitleSwitchCell(const QString& reuseIdentifier = {});

    Label& lbl_title() { return *title_; }
    bool swOn() const { return switch_->isSelected(); }
    void setSwOn(bool on) { switch_->setSelected(on); }
    void setBlock(std::function<void(bool on)> block) { block_ = std::move(block); }

    void layoutSubviews() override;

private:
    std::shared_ptr<Label> title_;
    std::shared_ptr<Button> switch_;
    std::function<void(bool)> block_;
};

// A booked time: when, on which days, and what happens then. Its switch only tells of the tap; the page turns
// it over when the booking has been changed.
class AirCleanerTimeTableViewCell : public TableViewCell {
public:
    static constexpr double high = 60;

    explicit AirCleanerTimeTableViewCell(const QString& reuseIdentifier = {});

    Label& timeHourLb() { return *time_; }
    Label& timemanLb() { return *noon_; }
    Label& whichDayPickLb() { return *days_; }
    Label& whichState() { return *state_; }
    Button& switchBtn() { return *switch_; }
    int row() const { return row_; }
    void setRow(int row) { row_ = row; }
    void setSwitchBtnChange(std::function<void(int row)> change) { change_ = std::move(change); }

    void layoutSubviews() override;

private:
    std::shared_ptr<Label> time_, noon_, days_, state_;
    std::shared_ptr<Button> switch_;
    std::shared_ptr<View> divider_, line_;
    std::function<void(int)> change_;
    int row_ = 0;
};

}  // namespace ui
