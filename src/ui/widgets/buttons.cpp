#include "ui/widgets/buttons.h"

namespace ui {

CheckBox::CheckBox(const QRectF& frame) : StatusButton(frame)
{
    changeCboxImg();
}

void CheckBox::changeCboxImg()
{
    setImage(Image::named(QStringLiteral("选中3.png")));
    setImage(Image::named(QStringLiteral("选中3_h.png")), State::Selected);
}

void CheckBox::changeRadiobuttonImg()
{
    setImage(Image::named(QStringLiteral("C【初始引导】$弹出框未选中.png")));
    setImage(Image::named(QStringLiteral("C【初始引导】$弹出框选中.png")), State::Selected);
}

// KRSegment

void KRSegment::setPictures(const std::vector<Image>& images, State state)
{
    while (tabs_.size() < images.size()) {
        auto tab = add<StatusButton>();
        tab->on(Event::UpInside, this, [this, index = int(tabs_.size())] { setSelectIndex(index); });
        tabs_.push_back(tab);
    }
    for (size_t i = 0; i < images.size(); ++i)
        tabs_[i]->setBackgroundImage(images[i], state);
    draw();
}

void KRSegment::draw()
{
    for (size_t i = 0; i < tabs_.size(); ++i)
        tabs_[i]->setSelected(int(i) == std::max(index_, 0));
}

void KRSegment::setSelectIndex(int index)
{
    const bool changes = std::exchange(index_, index) != index;
    draw();
    if (changes && delegate_)
        delegate_->didSelectAtIndex(*this, index);
}

void KRSegment::layoutSubviews()
{
    const double wide = width() / double(std::max<size_t>(tabs_.size(), 1));
    for (size_t i = 0; i < tabs_.size(); ++i)
        tabs_[i]->setFrame(double(i) * wide, 0, wide, height());
}

// GuideTitleBar

void GuideTitleBar::setButtonArray(const std::vector<std::shared_ptr<Button>>& buttons)
{
    for (const auto& button : buttons_) {
        button->removeActions(this);
        button->removeFromSuperview();
    }
    buttons_ = buttons;
    for (const auto& button : buttons_) {
        addSubview(button);
        button->on(Event::UpInside, this, &GuideTitleBar::buttonClick);
    }
}

void GuideTitleBar::layoutSubviews()
{
    const double wide = width() / double(std::max<size_t>(buttons_.size(), 1));
    for (size_t i = 0; i < buttons_.size(); ++i)
        buttons_[i]->setFrame(double(i) * wide, 0, wide, 47);
}

void GuideTitleBar::buttonClick(Button& button)
{
    for (const auto& other : buttons_)
        other->setSelected(other.get() == &button);
    if (delegate_)
        delegate_->didSelectButton(*this, button);
}

}  // namespace ui
