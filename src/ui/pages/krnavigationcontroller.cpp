#include "ui/pages/krnavigationcontroller.h"

#include "ui/kit/colors.h"
#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/navigationcontroller.h"

namespace ui {
namespace {

const QColor blue = rgb(0x00aaee);
const QColor textButton(0, 151, 233);

}  // namespace

void KRNavigationController::viewDidLoad()
{
    const double width = view()->width();
    bar_ = std::make_shared<View>(QRectF(0, 0, width, barHeight));
    background_ = bar_->add<ImageView>(bar_->bounds());
    content_ = bar_->add<View>(QRectF(0, 20, width, 44));
    titleLabel_ = content_->add<Label>(QRectF(60, 0, width - 120, 44), title());
    titleLabel_->setFont(font(17));
    titleLabel_->setAlignment(Qt::AlignCenter);
    titleLabel_->setShrinksToFit();
    left_ = content_->add<Button>(QRectF(0, 2, 40, 40));
    right_ = content_->add<Button>(QRectF(width - 44, 2, 40, 40));
    left_->on(Event::UpInside, this, &KRNavigationController::leftTapped);
    right_->on(Event::UpInside, this, &KRNavigationController::rightTapped);
    setLook(Image::named("nav_bg.png"), {}, look::text, Window::StatusBar::Dark);
    statusBar_.reset();
    view()->addSubview(bar_);
}

void KRNavigationController::viewWillAppear(bool)
{
    showStatusBar();
}

// The application has one status bar; each page that chose a style brings it back with itself.
void KRNavigationController::showStatusBar()
{
    if (auto* window = Window::key(); window && statusBar_)
        window->setStatusBar(*statusBar_);
}

void KRNavigationController::setLook(const Image& picture, const QColor& color, const QColor& text,
                                     Window::StatusBar statusBar)
{
    background_->setImage(picture);
    bar_->setBackgroundColor(color);
    bar_->setBackgroundPattern({});
    titleLabel_->setTextColor(text);
    white_ = text == Qt::white;
    patterned_ = false;
    statusBar_ = statusBar;
    if (isShown())
        showStatusBar();
    showLeft();
    showRight();
}

void KRNavigationController::setIsLightContent(bool light)
{
    if (light)
        setLook(Image::named("nav_bg.png"), {}, look::text, Window::StatusBar::Dark);
    else
        setLook({}, blue, Qt::white, Window::StatusBar::Light);
}

void KRNavigationController::setBarStyle(int style)
{
    if (style != 2 && style != 3)
        return;
    setLook({}, {}, Qt::white, Window::StatusBar::Light);
    bar_->setBackgroundPattern(Image::named(style == 2 ? "Z【Tessor警报】$休眠背景图案平铺.png"
                                                       : "Z【Tessor警报】$布防背景图案平铺.png"));
    patterned_ = true;
    showRight();
}

void KRNavigationController::setLeftBtnStyle(int style)
{
    if (style != Back && style != Logo)
        return;
    leftStyle_ = style;
    showLeft();
}

void KRNavigationController::showLeft()
{
    if (leftStyle_ == Back)
        left_->setImage(Image::named(white_ ? "left_white.png" : "按钮返回.png"));
    else if (leftStyle_ == Logo)
        left_->setImage(Image::named("hotsale_left.png"));
}

void KRNavigationController::setRightBtnStyle(int style)
{
    if (style < More || style > Hidden || style == 5)
        return;
    rightStyle_ = style;
    right_->setHidden(style == Hidden);
    const double width = content_->width();
    right_->setFrame(style == Text ? QRectF(width - 52, 0, 45, 40) : QRectF(width - 44, 2, 40, 40));
    if (style == Text)
        right_->setTitleColor(textButton);
    showRight();
}

void KRNavigationController::showRight()
{
    static const QHash<int, QString> pictures = {
        {Add, "标题栏添加按钮.png"}, {Share, "K【凯普乐插座】按钮分享"}, {Filter, "F【服务购买】按钮筛选"}};
    if (rightStyle_ == More)
        right_->setImage(Image::named(patterned_ ? "S【设备管理】$更多按钮白色.png" : "更多按钮.png"));
    else if (rightStyle_ >= 0)
        right_->setImage(Image::named(pictures.value(rightStyle_)));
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
