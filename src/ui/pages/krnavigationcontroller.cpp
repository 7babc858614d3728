#include "ui/pages/krnavigationcontroller.h"

#include "ui/kit/navigationcontroller.h"

namespace ui {

using Sign = TopBar::Sign;

void KRNavigationController::viewDidLoad()
{
    bar_ = view()->add<TopBar>(QRectF(0, 0, view()->width(), barHeight));
    content_ = std::make_shared<View>(QRectF(0, 20, bar_->width(), 44));
    bar_->insertAbove(content_, bar_->titleBgView());
    titleLabel().setText(title());
    leftBtn().onTap(this, &KRNavigationController::navLeft);
    bar_->setRightSign(Sign::None).onTap(this, &KRNavigationController::navRight);
    bar_->layoutIfNeeded();
}

void KRNavigationController::viewWillAppear(bool)
{
    showStatusBar();
}

// The application has one status bar; each page that chose a look brings it back with itself.
void KRNavigationController::showStatusBar()
{
    if (auto* window = Window::key(); window && hasChosenLook_)
        window->setStatusBar(bar_->statusBar());
}

void KRNavigationController::setLook(TopBar::Look look)
{
    bar_->setLook(look);
    hasChosenLook_ = true;
    if (isShown())
        showStatusBar();
}

void KRNavigationController::setUpBar(const QString& title, LeftStyle left, RightStyle right)
{
    setIsLightContent(true);
    titleLabel().setText(title);
    setLeftBtnStyle(left);
    setRightBtnStyle(right);
}

void KRNavigationController::setLeftBtnStyle(LeftStyle style)
{
    leftStyle_ = style;
    bar_->setLeftSign(style == Back ? Sign::Back : style == Logo ? Sign::Logo : Sign::None);
}

void KRNavigationController::setRightBtnStyle(RightStyle style)
{
    static const QHash<RightStyle, Sign> signs = {
        {More, Sign::More}, {Add, Sign::Add}, {Share, Sign::Share}, {Filter, Sign::Filter}};
    rightStyle_ = style;
    bar_->setRightSign(signs.value(style, Sign::None)).setHidden(style == Hidden);
}

void KRNavigationController::addSubView(const std::shared_ptr<View>& page)
{
    page->setFrame(page->frame().translated(0, barHeight - 2));  // the bar covers the two points
    if (page->frame().bottom() >= view()->height())
        page->setGrowsWithParent(true);
    view()->insertBelow(page, *bar_);
}

void KRNavigationController::navLeft()
{
    if (auto* stack = navigationController())
        stack->pop();
}

}  // namespace ui
