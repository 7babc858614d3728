#pragma once

#include "ui/kit/button.h"
#include "ui/kit/delegate.h"

namespace ui {

// What a drawer can hold.
class DrawerContent : public View {
public:
    using View::View;
    virtual Button& powerButton() = 0;  // selected while the power is on
    virtual ImageView& powerImageView() = 0;
    virtual ImageView& upTipImageView() = 0;  // points the way that the drawer can go
};

class ButtonLongPressDelegate {
public:
    virtual ~ButtonLongPressDelegate() = default;
    virtual void buttonIsLongPress(bool) {}
};

// A panel at the lower edge that is pulled up and falls into its upper or lower place. While it is down, its
// power button tells short presses from long ones.
class ZKDrawerView : public View {
public:
    enum State { Up = 0, Down = 1 };

    ZKDrawerView(const std::shared_ptr<DrawerContent>& content, double screenHeight);

    State drawState() const { return state_; }
    QPointF upPoint() const { return up_; }
    QPointF downPoint() const { return down_; }
    void hideDrawerView() { settle(Down); }
    // For an owner whose own recogniser takes the press: the power button is put out of use, and the
    // recogniser reports no more.
    void longPressGestureUpdated(Gesture& gesture);
    void setLongPressDelegate(Delegate<ButtonLongPressDelegate> delegate) { longPressDelegate_ = delegate; }

private:
    void handlePan(Gesture& gesture);
    void settle(State state);
    void transformArrow(State state);
    void setPowerReady(bool ready);
    void showPower(bool pressed);
    void powerImageViewNormal() { showPower(false); }
    void powerButtonClickDown();
    void powerButtonClickUp();
    void openLongPressTimer();
    void closeLongPressTimer() { platform::cancel(timer_); }
    void longPressClick();

    std::shared_ptr<DrawerContent> content_;
    Delegate<ButtonLongPressDelegate> longPressDelegate_;
    QPointF up_, down_;
    platform::TimerId timer_ = 0;
    State state_ = Down;
};

}  // namespace ui
