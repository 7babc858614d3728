#include "ui/widgets/menubutton.h"

#include "ui/kit/colors.h"
#include "ui/kit/look.h"

namespace ui {

STMenuButton::STMenuButton(const QRectF& frame) : Button(frame)
{
    on(Event::UpInside, this, &STMenuButton::buttonClick);
}

void STMenuButton::buttonClick()
{
    if (isOpen())
        fold();
    else
        open();
}

void STMenuButton::open()
{
    const int count = delegate_ ? delegate_->numberOfItems() : 0;
    if (count <= 0)
        return;
    menu_ = std::make_shared<View>();
    menu_->setBackgroundColor(backgroundColor());
    menu_->setCornerRadius(4);
    double y = 0;
    for (int i = 0; i < count; ++i) {
        const double high = delegate_->heightForItemAtIndex(i);
        auto item = menu_->add<Button>(QRectF(0, y, width(), high));
        item->setTitle(delegate_->titleForItemAtIndex(i));
        item->setTitleColor(titleColor(State::Normal));
        item->setTitleColor(look::blue, State::Selected);
        item->titleLabel().setFont(titleLabel().font());
        item->setSelected(i == index_);
        item->on(Event::UpInside, this, [this, i] { itemClick(i); });
        y += high;
    }
    constexpr double gap = 4;
    menu_->setFrame(0, -y - gap, width(), y);
    setTouchMargins(QMarginsF(0, y + gap, 0, 0));
    addSubview(menu_);
    withoutAnimation([this] { menu_->setAlpha(0); });
    animate(200ms, [this] { menu_->setAlpha(1); });
    delegate_->menuDidOpen();
}

void STMenuButton::fold()
{
    const auto menu = std::exchange(menu_, nullptr);
    if (!menu)
        return;
    setTouchMargins({});
    animate(200ms, [&] { menu->setAlpha(0); }, [menu](bool) { menu->removeFromSuperview(); });
    if (delegate_)
        delegate_->menuDidClose();
}

void STMenuButton::setSelectedIndex(int index)
{
    if (delegate_ && index >= 0 && index < delegate_->numberOfItems()) {
        index_ = index;
        setTitle(delegate_->titleForItemAtIndex(index));
    }
    fold();
}

void STMenuButton::itemClick(int index)
{
    const auto self = shared_from_this();
    setSelectedIndex(index);
    if (delegate_)
        delegate_->didSelectSubItemIndex(*this, index);
}

}  // namespace ui
