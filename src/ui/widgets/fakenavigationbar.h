#pragma once

#include "ui/kit/delegate.h"
#include "ui/widgets/topbar.h"

namespace ui {

// The top bar that a page's view brings along, with the way back.
class KRFakeNavigationBar : public TopBar {
public:
    enum class Style { Plain, Transparent };

    explicit KRFakeNavigationBar(const QRectF& frame = {});

    // Dark on a light bar, or else white on blue. The status bar goes with it.
    bool isLightContent() const { return lightContent_; }
    void setIsLightContent(bool light);
    // A transparent bar has a white title, and "more" on its right button. Plain changes nothing.
    Style barStyle() const { return style_; }
    void setBarStyle(Style style);

private:
    Style style_ = Style::Plain;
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
    static constexpr double barHeight = TopBar::high;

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
