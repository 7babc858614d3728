#pragma once

#include "ui/kit/button.h"
#include "ui/kit/delegate.h"

namespace ui {

// The top bar that each page draws itself: the way back, the title, and perhaps one more button.
class KRFakeNavigationBar : public View {
public:
    explicit KRFakeNavigationBar(const QRectF& frame = {});

    ImageView& titleBgView() { return *background_; }
    Button& leftButton() { return *left_; }
    Label& titleLabel() { return *title_; }
    const std::shared_ptr<Button>& rightButton() const { return right_; }
    // Replaces the one that is there; nothing removes it.
    void addRightButton(const std::shared_ptr<Button>& button);

    // Dark on a light bar, or else white on blue. The status bar goes with it.
    bool isLightContent() const { return lightContent_; }
    void setIsLightContent(bool light);
    // 1 makes the bar transparent, with white text; nothing else has a meaning.
    int barStyle() const { return style_; }
    void setBarStyle(int style);

    void layoutSubviews() override;

private:
    std::shared_ptr<ImageView> background_;
    std::shared_ptr<Button> left_, right_;
    std::shared_ptr<Label> title_;
    int style_ = 0;
    bool lightContent_ = false;
};

class KRFakeNavigationViewDelegate {
public:
    virtual ~KRFakeNavigationViewDelegate() = default;
    virtual void fakeNavigationViewDidClickLeftButton() {}
};

// The view of a page, with its bar in the upper 64 points. A page may hear of the way back as the delegate,
// or listen to the bar's left button itself.
class KRFakeNavigationView : public View {
public:
    static constexpr double barHeight = 64;

    explicit KRFakeNavigationView(const QRectF& frame = {});

    KRFakeNavigationBar& fakeNavigationBar() { return *bar_; }
    void setDelegate(Delegate<KRFakeNavigationViewDelegate> delegate) { delegate_ = delegate; }

    // Whoever overrides it calls it first.
    void layoutSubviews() override;

private:
    void leftButtonClicked();

    std::shared_ptr<KRFakeNavigationBar> bar_;
    Delegate<KRFakeNavigationViewDelegate> delegate_;
};

}  // namespace ui
