#include "ui/widgets/hostactivity.h"

#include "ui/kit/activity.h"

namespace ui {
namespace {

class ActivityPanel : public View {
public:
    explicit ActivityPanel(const QRectF& frame) : View(frame)
    {
        setGrowsWithParent(true);
        setBackgroundColor(QColor(0, 0, 0, 77));
        sign_ = add<ActivitySign>(QRectF(0, 0, 37, 37));
        sign_->setColor(Qt::white);
        sign_->startAnimating();
    }
    void layoutSubviews() override { sign_->setCenter(bounds().center()); }

private:
    std::shared_ptr<ActivitySign> sign_;
};

std::shared_ptr<View> panelIn(const View& host)
{
    for (const auto& view : host.subviews()) {
        if (dynamic_cast<ActivityPanel*>(view.get()))
            return view;
    }
    return nullptr;
}

}  // namespace

void KRActivity::showToastActivity(View& host)
{
    if (const auto standing = panelIn(host))
        return animate(200ms, [&] { standing->setAlpha(1); });  // it may be on its way out
    const auto panel = host.add<ActivityPanel>(host.bounds());
    withoutAnimation([&] { panel->setAlpha(0); });
    animate(200ms, [&] { panel->setAlpha(1); }, {}, {.curve = Curve::EaseOut});
}

void KRActivity::hideToastActivity(View& host)
{
    const auto panel = panelIn(host);
    if (!panel)
        return;
    const auto done = [panel](bool) {
        if (panel->alpha() == 0)  // not shown again meanwhile
            panel->removeFromSuperview();
    };
    animate(200ms, [&] { panel->setAlpha(0); }, done, {.curve = Curve::EaseIn});
}

void KRActivity::addHideTimeinterval(double seconds, View& host)
{
    platform::after(&host, Ms(std::lround(1000 * seconds)), [&host] { hideToastActivity(host); });
}

}  // namespace ui
