#include "ui/pages/prepareguid.h"

#include "model/userdefault.h"
#include "ui/kit/font.h"
#include "ui/kit/imageview.h"
#include "ui/kit/label.h"
#include "ui/kit/look.h"
#include "ui/kit/touches.h"
#include "ui/kit/window.h"

namespace ui {
namespace {

struct Guide {
    const char* flag;
    const char* sentence;
    bool isSideways = false;  // like the page that it explains
};

constexpr Guide pellik{"pellik_show", "左右滑动，\n查看每种敲击次数的动作"};
constexpr Guide curtain{"curtain_show", "使用前请按电机说明书\n设置窗帘行程"};
constexpr Guide camera{"camera_show", "点击中间的按钮观看实时画面"};
constexpr Guide cameraMirror{"camera_mirror_show", "点击镜像按钮可翻转画面", true};
constexpr Guide linkage{"linkage_show", "点击开关启用或停用联动，左滑可删除"};
constexpr Guide mode{"mode_show", "点击切换情景模式，左滑可删除"};

const auto& shownGuides()
{
    return model::ZDUserDefault::sharedDefault().guidStr;
}

class GuideView : public View {
public:
    GuideView(const QRectF& frame, const Guide& guide) : View(frame), flag_(guide.flag)
    {
        setBackgroundColor(QColor(0, 0, 0, 153));
        setGrowsWithParent(true);  // a camera's page turns the window only once it is open
        // On a card, so that no text of the page shows through the sentence.
        card_ = add<View>(QRectF(0, 0, 272, 226));
        card_->setBackgroundColor(look::notice);
        card_->setCornerRadius(12);
        card_->setUserInteractionEnabled(false);
        card_->setTransform(QTransform().rotate(guide.isSideways ? 90 : 0));
        card_->add<ImageView>(QRectF(106, 16, 60, 60), Image::named("guide_hint.png"));
        auto sentence = card_->add<Label>(QRectF(16, 86, 240, 60), guide.sentence);
        sentence->setFont(font(17));
        sentence->setTextColor(Qt::white);
        sentence->setAlignment(Qt::AlignCenter);
        sentence->setNumberOfLines(0);
        sentence->setLineSpacing(4);
        auto close = card_->add<Label>(QRectF(76, 166, 120, 36), "知道了");
        close->setFont(font(15));
        close->setTextColor(Qt::white);
        close->setAlignment(Qt::AlignCenter);
        close->setCornerRadius(18);
        close->setBorder(1, Qt::white);
    }

    void layoutSubviews() override { card_->setCenter(bounds().center()); }
    bool keepsDrag(QPointF) const override { return true; }
    void touchesBegan(Touch&) override {}
    void touchesMoved(Touch&) override {}
    void touchesCancelled(Touch&) override {}
    void touchesEnded(Touch&) override
    {
        setUserInteractionEnabled(false);
        shownGuides().set(true, flag_);
        model::ZDUserDefault::sharedDefault().synchronize();
        animate(200ms, [this] { setAlpha(0); }, whileAlive([this](bool) { removeFromSuperview(); }));
    }

private:
    QString flag_;
    std::shared_ptr<View> card_;
};

void show(const Guide& guide)
{
    static std::weak_ptr<View> shown;
    auto* window = Window::key();
    if (const auto other = shown.lock(); !window || (other && other->window()))
        return;
    const auto view = window->add<GuideView>(window->bounds(), guide);
    withoutAnimation([&] { view->setAlpha(0); });
    animate(200ms, [&] { view->setAlpha(1); });
    popupOpened(*view);
    shown = view;
}

void showOnce(const Guide& guide)
{
    if (!shownGuides()(guide.flag))
        show(guide);
}

}  // namespace

void PrepareGuid::showPellikGuid()
{
    showOnce(pellik);
}

void PrepareGuid::showCurtainGuid()
{
    showOnce(curtain);
}

bool PrepareGuid::isShowCurtainGuid()
{
    return shownGuides()(curtain.flag);
}

void PrepareGuid::absolutelyShowCurtainGuid()
{
    show(curtain);
}

void PrepareGuid::showCameraGuid()
{
    showOnce(camera);
}

void PrepareGuid::showCameraMirrorGuid()
{
    showOnce(cameraMirror);
}

void PrepareGuid::showLinkageGuid()
{
    showOnce(linkage);
}

void PrepareGuid::showModeGuid()
{
    showOnce(mode);
}

}  // namespace ui
