#pragma once

#include "ui/kit/controller.h"
#include "ui/widgets/topbar.h"

namespace ui {

// Base of the pages with a top bar of their own: a button on each side and the title between. A page builds
// its view first (loadView); the bar comes on top of it.
class KRNavigationController : public Controller {
public:
    static constexpr double barHeight = TopBar::high;

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    TopBar& topBar() { return *bar_; }
    // The bar without the status area; pages may add their own controls.
    View& barContentView() { return *content_; }
    Button& leftBtn() { return bar_->leftButton(); }
    Button& rightBtn() { return *bar_->rightButton(); }
    Label& titleLabel() { return bar_->titleLabel(); }

    enum LeftStyle { NoLeft = -1, Back = 0, Logo = 1 };
    enum RightStyle { NoRight = -1, More = 0, Add = 1, Text = 2, Share = 3, Filter = 4, Hidden = 6 };
    enum BarStyle { Resting = 2, Armed = 3 };  // the patterns of an alarm
    LeftStyle leftBtnStyle() const { return leftStyle_; }
    void setLeftBtnStyle(LeftStyle style);
    RightStyle rightBtnStyle() const { return rightStyle_; }
    void setRightBtnStyle(RightStyle style);
    // A light bar with dark text, or a blue one with white text.
    void setIsLightContent(bool light) { setLook(light ? TopBar::Look::Light : TopBar::Look::Blue); }
    void setBarStyle(BarStyle style)
    {
        setLook(style == Armed ? TopBar::Look::Armed : TopBar::Look::Resting);
    }
    // The usual bar in one call: light, with a title and the way back.
    void setUpBar(const QString& title, LeftStyle left = Back, RightStyle right = NoRight);

    // Puts a view below the bar; its frame counts from the bar's lower edge.
    void addSubView(const std::shared_ptr<View>& view);

    virtual void navLeft();
    virtual void navRight() {}

private:
    void setLook(TopBar::Look look);
    void showStatusBar();

    std::shared_ptr<TopBar> bar_;
    std::shared_ptr<View> content_;
    LeftStyle leftStyle_ = NoLeft;
    RightStyle rightStyle_ = NoRight;
    bool hasChosenLook_ = false;
};

}  // namespace ui
