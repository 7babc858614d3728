#include "ui/widgets/loadingview.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/toast.h"
#include "ui/widgets/geometry.h"
#include "ui/widgets/topbar.h"

namespace ui {
namespace {

constexpr Ms fade = 200ms;

struct Look {
    ZuvoLoadingView::Type type;
    const char* text;
    bool smiles = false;
};

const Look& lookOf(ZuvoLoadingView::Type type)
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

ZuvoLoadingView::ZuvoLoadingView(const QRectF& frame) : View(frame)
{
    setGrowsWithParent(true);
    box_ = add<View>(QRectF(0, 0, 160, 110));
    box_->setBackgroundColor(look::notice);
    box_->setCornerRadius(8);
    picture_ = box_->add<ImageView>(QRectF(62, 20, 36, 36));
    picture_->setContentMode(ContentMode::Fit);
    text_ = box_->add<Label>(QRectF(5, 76, 150, 24));
    text_->setFont(font(13));
    text_->setTextColor(Qt::white);
    text_->setAlignment(Qt::AlignCenter);
    text_->setShrinksToFit();
}

void ZuvoLoadingView::layoutSubviews()
{
    box_->setCenter(bounds().center());
}

bool ZuvoLoadingView::pointInside(QPointF point) const
{
    const auto isBarThere = [&](const std::shared_ptr<View>& view) {
        return dynamic_cast<TopBar*>(view.get()) && !view->isHidden() &&
               view->frame().contains(convertTo(*superview(), point));
    };
    return View::pointInside(point) &&
           !(superview() && std::ranges::any_of(superview()->subviews(), isBarThere));
}

std::shared_ptr<ZuvoLoadingView> ZuvoLoadingView::standingIn(const View& host)
{
    for (const auto& view : host.subviews()) {
        if (auto overlay = std::dynamic_pointer_cast<ZuvoLoadingView>(view); overlay && !overlay->hiding_)
            return overlay;
    }
    return nullptr;
}

std::shared_ptr<ZuvoLoadingView> ZuvoLoadingView::appearIn(View& host, Ms patience)
{
    auto overlay = host.add<ZuvoLoadingView>(host.bounds());
    withoutAnimation([&] { overlay->setAlpha(0); });
    animate(fade, [&] { overlay->setAlpha(1); }, {}, {.delay = patience});
    return overlay;
}

void ZuvoLoadingView::showInView(View& host, Type type, int seconds, DisappearBlock disappearBlock)
{
    if (!standingIn(host))
        appearIn(host, WaitForm().patience)->begin(type, seconds, std::move(disappearBlock));
}

void ZuvoLoadingView::hideInView(View& host)
{
    if (const auto overlay = standingIn(host)) {
        while (!overlay->waits_.empty())
            overlay->end(overlay->waits_.begin()->first, false);
    }
}

int ZuvoLoadingView::begin(Type type, int seconds, DisappearBlock disappearBlock)
{
    const int wait = ++lastWait_;
    const auto timer = platform::after(this, std::chrono::seconds(seconds > 0 ? seconds : 30),
                                       [=, this] { end(wait, true); });
    waits_[wait] = {type, std::move(disappearBlock), timer};
    showNewest();
    return wait;
}

// When the callback of the last wait runs, the host is already free for another overlay.
void ZuvoLoadingView::end(int wait, bool timedOut)
{
    const auto self = shared_from_this();  // the callback may take its host away
    const auto ended = waits_.extract(wait);
    if (!ended)
        return;
    platform::cancel(ended.mapped().timer);
    waits_.empty() ? hide() : showNewest();
    if (ended.mapped().disappearBlock)
        ended.mapped().disappearBlock(timedOut);
}

void ZuvoLoadingView::showNewest()
{
    const auto& look = lookOf(waits_.rbegin()->second.type);
    if (text_->text() == look.text)
        return;
    text_->setText(look.text);
    picture_->setImage(Image::named(look.smiles ? "zuvo_smile_guide.png" : "Y【用户管理】$旋转.png"));
    if (look.smiles)
        stopRotating(*picture_);
    else
        rotate360DegreeWithTime(*picture_, 2);
}

void ZuvoLoadingView::hide()
{
    hiding_ = true;
    setUserInteractionEnabled(false);
    animate(fade, [this] { setAlpha(0); }, whileAlive([this](bool) { removeFromSuperview(); }));
}

// Waiting

class Waiting::Cover {
public:
    Cover(View* host, const WaitForm& form)
    {
        if (!host)
            return;
        auto overlay = ZuvoLoadingView::standingIn(*host);
        if (!overlay)
            overlay = ZuvoLoadingView::appearIn(*host, form.patience);
        overlay_ = overlay;
        wait_ = overlay->begin(form.type, form.seconds, [form, host = host->weak_from_this()](bool timedOut) {
            if (timedOut)
                say(form, host.lock().get());
        });
    }
    ~Cover() { end(); }

    bool isOver() const { return isOver_; }
    void end()
    {
        if (std::exchange(isOver_, true))
            return;
        if (const auto overlay = overlay_.lock())
            overlay->end(wait_, false);
    }

private:
    static void say(const WaitForm& form, View* host)
    {
        if (!form.timeOut.isEmpty() && !form.saysOnlyWhileSeen)
            makeToast(form.timeOut);
        else if (!form.timeOut.isEmpty() && host)
            makeToast(*host, form.timeOut);
        if (form.timedOut)
            form.timedOut();
    }

    std::weak_ptr<ZuvoLoadingView> overlay_;
    int wait_ = 0;
    bool isOver_ = false;
};

Waiting::Waiting(View* host, const WaitForm& form) : cover_(std::make_shared<Cover>(host, form)) {}

void Waiting::end() const
{
    cover_->end();
}

bool SingleWait::isUnderWay() const
{
    const auto cover = last_.lock();
    return cover && !cover->isOver();
}

Waiting SingleWait::remembered(const Waiting& waiting)
{
    last_ = waiting.cover_;
    return waiting;
}

}  // namespace ui
