#pragma once

#include "ui/kit/button.h"
#include "ui/kit/controller.h"
#include "ui/kit/window.h"

namespace ui {

// Base of the pages with a top bar of their own: a button on each side and the title between. A page builds
// its view first (loadView); the bar comes on top of it.
class KRNavigationController : public Controller {
public:
    static constexpr double barHeight = 64;

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    // The bar without the status area; pages may add their own controls.
    View& barContentView() { return *content_; }
    Button& leftBtn() { return *left_; }
    Button& rightBtn() { return *right_; }
    Label& titleLabel() { return *titleLabel_; }

    enum LeftStyle { Back = 0, Logo = 1 };
    enum RightStyle { More = 0, Add = 1, Text = 2, Share = 3, Filter = 4, Hidden = 6 };
    int leftBtnStyle() const { return leftStyle_; }
    void setLeftBtnStyle(int style);
    int rightBtnStyle() const { return rightStyle_; }
    void setRightBtnStyle(int style);
    // A light bar with dark text, or a blue one with white text.
    void setIsLightContent(bool light);
    // 2 and 3: the patterns of a resting and of an armed alarm.
    void setBarStyle(int style);

    // Puts a view below the bar; its frame counts from the bar's lower edge.
    void addSubView(const std::shared_ptr<View>& view);

    virtual void navLeft();
    virtual void navRight() {}

private:
    void setLook(const Image& picture, const QColor& color, const QColor& text, Window::StatusBar statusBar);
    void showStatusBar();
    void showLeft();
    void showRight();
    void leftTapped() { navLeft(); }
    void rightTapped() { navRight(); }

    std::shared_ptr<View> bar_, content_;
    std::shared_ptr<ImageView> background_;
    std::shared_ptr<Button> left_, right_;
    std::shared_ptr<Label> titleLabel_;
    std::optional<Window::StatusBar> statusBar_;
    int leftStyle_ = -1, rightStyle_ = -1;
    bool white_ = false;  // what stands on the bar
    bool patterned_ = false;
};

}  // namespace ui
