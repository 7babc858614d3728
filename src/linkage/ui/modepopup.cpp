#include "linkage/ui/modepopup.h"

#include "model/userdefault.h"
#include "ui/kit/forms.h"
#include "ui/kit/touches.h"

namespace linkage {

using namespace ui;

namespace {

QString modeCalled()
{
    return model::ZDUserDefault::sharedDefault().modeCalled();
}

}  // namespace

HomeModeButton::HomeModeButton(const QRectF& frame) : View(frame)
{
    icon_ = addButton({.frame = {0, 0, 75, 75}});
    label_ = addLabel(
        {.frame = {-42.5, 82, 160, 20}, .size = 14, .color = rgb(0xE9D3A0), .align = Qt::AlignCenter});
}

HomeModePopView::HomeModePopView(const QRectF& frame) : View(frame)
{
    addPicture({.frame = bounds(),
                .name = Image::named("main_mode_pop5.png").stretchable({20, 50, 20, 50}),
                .mode = ContentMode::Stretch});
    scroll_ = add<ScrollView>(QRectF(0, 10, width(), height() - 68));
    scroll_->setShowsVerticalScrollIndicator(false);
    addLabel({.frame = {0, height() - 39, width(), 20},
              .text = "切换情景模式后，您的设备状态会一起改变哦～",
              .size = 12,
              .color = rgb(0xABABAB),
              .align = Qt::AlignCenter});
    addView({.frame = {25, height() - 31.5, 5, 5}, .fill = QColor(37, 239, 240), .radius = 2.5});
    mark_ = std::make_shared<ImageView>(Image::named("main_mode_select.png"));
}

void HomeModePopView::setModes(const QList<model::KRMode>& modes)
{
    scroll_->removeAllSubviews();
    mark_->removeFromSuperview();
    buttons_.clear();
    modes_ = modes;
    double bottom = 0;
    for (int i = 0; i < modes.size(); ++i) {
        const auto button = scroll_->add<HomeModeButton>(QRectF(i % 2 * 135 + 60, i / 2 * 130 + 25, 75, 105));
        button->icon().setTag(i);
        button->icon().setBackgroundImage(Image::named(modes[i].icon()));
        button->icon().onTap(this, &HomeModePopView::chooseMode);
        button->label().setText(modes[i].name());
        if (modes[i].modeId == modeCalled()) {
            mark(button->icon());
            button->label().setTextColor(rgb(0x00EEFD));
        }
        buttons_[modes[i].modeId] = button;
        bottom = button->frame().bottom();
    }
    scroll_->setContentSize({scroll_->width(), bottom > scroll_->height() ? bottom + 20 : 0});
}

void HomeModePopView::mark(Button& icon)
{
    mark_->setFrame(icon.frame());
    icon.superview()->addSubview(mark_);
}

void HomeModePopView::setHidden(bool hidden)
{
    if (const auto button = buttons_.value(modeCalled()); button && !hidden)
        mark(button->icon());
    View::setHidden(hidden);
    if (!hidden)
        popupOpened(*this);
}

void HomeModePopView::chooseMode(Button& icon)
{
    const auto kept = hold();  // the owner may drop the panel
    mark(icon);
    if (const auto mode = modes_[icon.tag()]; selectBlock_)
        selectBlock_(mode);
    const auto hide = whileAlive([this](bool) {
        setHidden(true);
        setAlpha(1);
    });
    animate(120ms, [this] { setAlpha(0); }, hide, {.curve = Curve::EaseIn});
}

KRModeScrollView::KRModeScrollView(const QRectF& frame, QStringList picArray)
    : ScrollView(frame), pictures_(std::move(picArray))
{
    setBackgroundColor(look::formGround);
    setContentSize({double(pictures_.size()) * 130 + 10, 130});
    mark_ = add<ImageView>(QRectF(), Image::named("选中图标.png"));
}

}  // namespace linkage
