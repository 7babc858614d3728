#include "ui/demo/plainpage.h"

#include "ui/kit/font.h"
#include "ui/kit/imageview.h"
#include "ui/kit/look.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/window.h"

namespace demo {

using namespace ui;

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
    back_->onTap(this, [this] { popPage(); });
    content_ = std::make_shared<View>(QRectF(0, barHeight, width, view()->height() - barHeight));
    content_->setGrowsWithParent(true);
    view()->insertSubview(content_, 0);
}

void PlainPage::viewWillAppear(bool)
{
    back_->setHidden(navigationController()->viewControllers().front().get() == this);
    if (auto* window = Window::key())
        window->setStatusBar(Window::StatusBar::Dark);
}

}  // namespace demo
