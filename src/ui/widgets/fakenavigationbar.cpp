#include "ui/widgets/fakenavigationbar.h"

namespace ui {

KRFakeNavigationBar::KRFakeNavigationBar(const QRectF& frame) : TopBar(frame)
{
    setLeftSign(Sign::Back);
}

void KRFakeNavigationBar::setIsLightContent(bool light)
{
    lightContent_ = light;
    setLook(light ? Look::Light : Look::Blue);
    if (auto* window = Window::key())
        window->setStatusBar(statusBar());
}

void KRFakeNavigationBar::setBarStyle(Style style)
{
    style_ = style;
    if (style != Style::Transparent)
        return;
    setLook(Look::Clear);
    if (rightButton())
        setRightSign(Sign::More);
}

KRFakeNavigationView::KRFakeNavigationView(const QRectF& frame) : View(frame)
{
    bar_ = add<KRFakeNavigationBar>();
    bar_->leftButton().on(Event::UpInside, this, &KRFakeNavigationView::leftButtonClicked);
}

void KRFakeNavigationView::layoutSubviews()
{
    bar_->setFrame(0, 0, width(), barHeight);
}

void KRFakeNavigationView::leftButtonClicked()
{
    if (auto* delegate = delegate_.get())
        delegate->fakeNavigationViewDidClickLeftButton();
}

}  // namespace ui
