#include "ui/widgets/fakenavigationbar.h"

#include "ui/kit/look.h"
#include "ui/kit/window.h"

namespace ui {
namespace {

Image lightBar()
{
    return Image::named(QStringLiteral("nav_bg.png"));
}

Image darkArrow()
{
    return Image::named(QStringLiteral("按钮返回.png"));
}

Image whiteArrow()
{
    return Image::named(QStringLiteral("title_back.png"));
}

}  // namespace

KRFakeNavigationBar::KRFakeNavigationBar(const QRectF& frame) : View(frame)
{
    background_ = add<ImageView>(QRectF(), lightBar());
    left_ = add<Button>();
    left_->setImage(darkArrow());
    title_ = add<Label>();
    title_->setTextColor(look::text);
    title_->setAlignment(Qt::AlignCenter);
    title_->setShrinksToFit();
}

void KRFakeNavigationBar::layoutSubviews()
{
    background_->setFrame(bounds());
    title_->setFrame(60, 27, 200, 30);
    left_->setFrame(0, 20, 44, 44);
    if (right_)
        right_->setFrame(width() - 50, 20, 44, 44);
}

void KRFakeNavigationBar::addRightButton(const std::shared_ptr<Button>& button)
{
    if (right_)
        right_->removeFromSuperview();
    right_ = button;
    if (right_)
        addSubview(right_);
    setNeedsLayout();
}

void KRFakeNavigationBar::setIsLightContent(bool light)
{
    lightContent_ = light;
    if (auto* window = Window::key())
        window->setStatusBar(light ? Window::StatusBar::Dark : Window::StatusBar::Light);
    background_->setImage(light ? lightBar() : Image::filled(look::blue));
    left_->setImage(light ? darkArrow() : whiteArrow());
    title_->setTextColor(light ? look::text : QColor(Qt::white));
}

void KRFakeNavigationBar::setBarStyle(int style)
{
    style_ = style;
    if (style != 1)
        return;
    background_->setImage({});
    background_->setBackgroundColor(Qt::transparent);
    if (right_)
        right_->setImage(Image::named(QStringLiteral("S【设备管理】$更多按钮白色.png")));
    left_->setImage(whiteArrow());
    title_->setTextColor(Qt::white);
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
