#include "ui/kit/plainpage.h"

#include "ui/kit/font.h"
#include "ui/kit/imageview.h"
#include "ui/kit/look.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/window.h"

namespace ui {
namespace {

constexpr double barHeight = 64;

}  // namespace

void PlainPage::viewDidLoad()
{
    const double width = view()->width();
    auto bar = view()->add<View>(QRectF(0, 0, width, barHeight));
    bar->add<ImageView>(bar->bounds(), Image::named(QStringLiteral("nav_bg.png")));
    auto title = bar->add<Label>(QRectF(60, 20, width - 120, 44), this->title());
    title->setFont(font(17));
    title->setTextColor(look::text);
    title->setAlignment(Qt::AlignCenter);
    title->setShrinksToFit();
    back_ = bar->add<Button>(QRectF(0, 22, 40, 40));
    back_->setImage(Image::named(QStringLiteral("按钮返回")));
    back_->on(Event::UpInside, this, &PlainPage::back);
    content_ = std::make_shared<View>(QRectF(0, barHeight, width, view()->height() - barHeight));
    content_->setGrowsWithParent(true);
    view()->insertSubview(content_, 0);
}

void PlainPage::viewWillAppear(bool)
{
    const auto* stack = navigationController();
    const Controller* page = this;  // or the tabs around it, whatever stands on the stack
    while (page->parent() && page->parent() != stack)
        page = page->parent();
    back_->setHidden(!presentingViewController() &&
                     (!stack || stack->viewControllers().front().get() == page));
    if (auto* window = Window::key())
        window->setStatusBar(Window::StatusBar::Dark);
}

void PlainPage::back()
{
    auto* stack = navigationController();
    if (stack && stack->viewControllers().size() > 1)
        stack->pop();
    else
        dismiss();
}

}  // namespace ui
