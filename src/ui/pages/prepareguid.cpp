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
constexpr Guide curtain{"curtain_show", "使用前请先设置窗帘行程"};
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
        const double middle = height() / 2;
        // On a card, so that no text of the page shows through the sentence.
        auto card = add<View>(QRectF(width() / 2 - 136, middle - 116, 272, 226));
        card->setBackgroundColor(look::notice);
        card->setCornerRadius(12);
        card->setUserInteractionEnabled(false);
        add<ImageView>(QRectF(width() / 2 - 30, middle - 100, 60, 60), Image::named("guide_hint.png"));
        auto sentence = add<Label>(QRectF(width() / 2 - 120, middle - 30, 240, 60), guide.sentence);
        sentence->setFont(font(17));
        sentence->setTextColor(Qt::white);
        sentence->setAlignment(Qt::AlignCenter);
        sentence->setNumberOfLines(0);
        sentence->setLineSpacing(4);
        auto close = add<Label>(QRectF(width() / 2 - 60, middle + 50, 120, 36), "知道了");
        close->setFont(font(15));
        close->setTextColor(Qt::white);
        close->setAlignment(Qt::AlignCenter);
        close->setCornerRadius(18);
        close->setBorder(1, Qt::white);
    }

    bool keepsDrag(QPointF) const override { return true; }
    void touchesBegan(Touch&) override {}
    void touchesMoved(Touch&) override {}
    void touchesCancelled(Touch&) override {}
    void touchesEnded(Touch&) override
    {
        setUserInteractionEnabled(false);
        shownGuides().set(true, flag_);
        model::ZDUserDefault::sharedDefault().synchronize();
        animate(
            200ms, [this] { setAlpha(0); }, whileAlive([this](bool) { removeFromSuperview(); }));
    }

private:
    QString flag_;
};

void show(const Guide& guide)
{
    static std::weak_ptr<View> shown;
    auto* window = Window::key();
    if (const auto other = shown.lock(); !window || (other && other->window()))
        return;
    const auto view =
        window->add<GuideView>(guide.isSideways ? window->bounds().transposed() : window->bounds(), guide);
    withoutAnimation([&] {
        view->setCenter(window->bounds().center());
        view->setTransform(QTransform().rotate(guide.isSideways ? 90 : 0));
        view->setAlpha(0);
    });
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
