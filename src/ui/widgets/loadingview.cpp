#include "ui/widgets/loadingview.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/toast.h"
#include "ui/widgets/geometry.h"

namespace ui {
namespace {

constexpr Ms fade = 200ms;
constexpr Ms patience = 200ms;  // a quick answer comes before anyone sees that it was awaited

struct Look {
    int type;
    const char* text;
    bool smiles = false;
};

const Look& lookOf(int type)
{
    static const Look looks[] = {{ZuvoLoadingView::Loading, "加载中，请稍后..."},
                                 {ZuvoLoadingView::Newest, "固件版本已最新", true},
                                 {ZuvoLoadingView::UpgradeBegan, "固件升级中。。"},
                                 {ZuvoLoadingView::Cleaning, "清理中，请稍后..."},
                                 {ZuvoLoadingView::Upgrading, "升级中，请稍后..."},
                                 {ZuvoLoadingView::WasReset, "设备已恢复出厂设置", true}};
    const auto* found = std::ranges::find(looks, type, &Look::type);
    return found == std::end(looks) ? looks[0] : *found;
}

}  // namespace

ZuvoLoadingView::ZuvoLoadingView(const QRectF& frame, int type, DisappearBlock disappearBlock)
    : View(frame), disappearBlock_(std::move(disappearBlock))
{
    setGrowsWithParent(true);
    const auto& look = lookOf(type);
    box_ = add<View>(QRectF(0, 0, 160, 110));
    box_->setBackgroundColor(look::notice);
    box_->setCornerRadius(8);
    auto picture = box_->add<ImageView>(QRectF(62, 20, 36, 36));
    picture->setContentMode(ContentMode::Fit);
    picture->setImage(Image::named(look.smiles ? "zuvo_smile_guide.png" : "Y【用户管理】$旋转.png"));
    if (!look.smiles)
        rotate360DegreeWithTime(*picture, 2);
    auto text = box_->add<Label>(QRectF(5, 76, 150, 24), look.text);
    text->setFont(font(13));
    text->setTextColor(Qt::white);
    text->setAlignment(Qt::AlignCenter);
    text->setShrinksToFit();
}

void ZuvoLoadingView::layoutSubviews()
{
    box_->setCenter(bounds().center());
}

std::shared_ptr<ZuvoLoadingView> ZuvoLoadingView::standingIn(View& host)
{
    for (const auto& view : host.subviews()) {
        if (auto overlay = std::dynamic_pointer_cast<ZuvoLoadingView>(view); overlay && !overlay->hiding_)
            return overlay;
    }
    return nullptr;
}

void ZuvoLoadingView::showInView(View& host, int type, int seconds, DisappearBlock disappearBlock)
{
    if (standingIn(host))
        return;
    auto overlay = host.add<ZuvoLoadingView>(host.bounds(), type, std::move(disappearBlock));
    withoutAnimation([&] { overlay->setAlpha(0); });
    animate(fade, [&] { overlay->setAlpha(1); }, {}, {.delay = patience});
    platform::after(overlay.get(), std::chrono::seconds(seconds > 0 ? seconds : 30),
                    [overlay = overlay.get()] { overlay->hide(true); });
}

void ZuvoLoadingView::hideInView(View& host)
{
    if (const auto overlay = standingIn(host))
        overlay->hide(false);
}

// The host is free for another one at once: the callback may show it.
void ZuvoLoadingView::hide(bool timedOut)
{
    const auto self = shared_from_this();  // the callback may take its host away
    hiding_ = true;
    platform::cancelAll(this);
    setUserInteractionEnabled(false);
    animate(
        fade, [this] { setAlpha(0); }, whileAlive([this](bool) { removeFromSuperview(); }));
    if (const auto block = std::exchange(disappearBlock_, nullptr))
        block(timedOut);
}

void coverWhileWaiting(View& host, const Waiting& waiting)
{
    const auto say = [waiting, weakHost = host.weak_from_this()](bool timedOut) {
        if (!timedOut)
            return;
        if (!waiting.saysOnlyWhileSeen)
            makeToast(waiting.timeOut);
        else if (const auto view = weakHost.lock())
            makeToast(*view, waiting.timeOut);
    };
    ZuvoLoadingView::showInView(host, waiting.type, waiting.seconds, say);
}

}  // namespace ui
