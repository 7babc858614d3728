#pragma once

#include "ui/kit/delegate.h"
#include "ui/kit/rowswipe.h"
#include "ui/kit/tablecell.h"

namespace ui {

class SwipeCell;

// Hears a swipeable row. Who wants only one row open hides the buttons of the last one.
class SwipeCellDelegate {
public:
    virtual ~SwipeCellDelegate() = default;
    virtual void swipeWillChange(SwipeCell&, bool /*open*/) {}
    virtual void swipeButtonTapped(SwipeCell&, int /*index*/) {}
};

// A row with buttons at its right end, uncovered by dragging it to the left. A tap on the open row closes it.
class SwipeCell : public TableViewCell {
public:
    explicit SwipeCell(Style style = Style::Default, const QString& reuseIdentifier = {});

    void setSwipeDelegate(Delegate<SwipeCellDelegate> delegate) { delegate_ = delegate; }
    // Set when the row is filled.
    void setRightButtons(std::vector<SwipeButton> buttons) { swipe_.setButtons(std::move(buttons)); }
    bool isOpen() const { return swipe_.isOpen(); }
    void showButtons(bool animated = true) { swipe_.setOpen(true, animated); }
    void hideButtons(bool animated = true) { swipe_.setOpen(false, animated); }

    void prepareForReuse() override { setRightButtons({}); }
    std::shared_ptr<View> hitTest(QPointF point) override;
    void touchesBegan(Touch& touch) override;
    void layoutSubviews() override;

private:
    Delegate<SwipeCellDelegate> delegate_;
    RowSwipe swipe_{*this};
    std::shared_ptr<PanGesture> pan_;
};

}  // namespace ui
