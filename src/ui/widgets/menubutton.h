#pragma once

#include "ui/kit/button.h"
#include "ui/kit/delegate.h"

namespace ui {

class STMenuButton;

class STMenuButtonDelegate {
public:
    virtual ~STMenuButtonDelegate() = default;
    virtual int numberOfItems() = 0;
    virtual double heightForItemAtIndex(int index) = 0;
    virtual QString titleForItemAtIndex(int index) = 0;
    virtual void didSelectSubItemIndex(STMenuButton& button, int index) = 0;
    virtual void menuDidOpen() = 0;
    virtual void menuDidClose() {}
};

// A button that shows the selected item of a menu. The menu opens above it, turns with it and has its width
// and colour. What the button stands in must let touches through to there: setTouchMargins().
class STMenuButton : public Button {
public:
    explicit STMenuButton(const QRectF& frame = {});

    void setDelegate(Delegate<STMenuButtonDelegate> delegate) { delegate_ = delegate; }
    int selectedIndex() const { return index_; }
    void setSelectedIndex(int index);  // folds the menu; silent
    bool isOpen() const { return menu_ != nullptr; }
    void fold();
    void addToSuperView(View& view) { view.addSubview(shared_from_this()); }

private:
    void buttonClick();
    void open();
    void itemClick(int index);

    Delegate<STMenuButtonDelegate> delegate_;
    std::shared_ptr<View> menu_;
    int index_ = -1;
};

}  // namespace ui
