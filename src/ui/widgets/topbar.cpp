#include "ui/widgets/topbar.h"

#include "ui/kit/forms.h"

namespace ui {

TopBar::TopBar(const QRectF& frame) : View(frame)
{
    background_ = add<ImageView>();
    left_ = add<Button>();
    left_->setTakesQuickRow();
    title_ = addLabel({.size = 17, .align = Qt::AlignCenter, .shrinks = true});
    note_ = addLabel({.frame = {60, 45, 200, 16}, .size = 11, .align = Qt::AlignCenter, .hidden = true});
    setLook(Look::Light);
}

void TopBar::setNote(const QString& note)
{
    if (note_->text() == note)
        return;
    note_->setText(note);
    note_->setHidden(note.isEmpty());
    setNeedsLayout();
}

void TopBar::layoutSubviews()
{
    background_->setFrame(bounds());
    title_->setFrame(60, note_->isHidden() ? 27 : 18, 200, 30);
    left_->setFrame(0, 20, 44, 44);
    if (!right_)
        return;
    const double wide = std::max(44.0, std::ceil(right_->titleLabel().sizeThatFits({}).width()) + 8);
    right_->setFrame(width() - 6 - wide, 20, wide, 44);
}

void TopBar::addRightButton(const std::shared_ptr<Button>& button)
{
    if (right_)
        right_->removeFromSuperview();
    right_ = button;
    rightSign_.reset();
    if (right_)
        addSubview(right_);
    setNeedsLayout();
}

void TopBar::setLeftSign(Sign sign)
{
    leftSign_ = sign;
    left_->setImage(picture(sign));
}

Button& TopBar::setRightSign(Sign sign)
{
    if (!right_)
        right_ = addButton({});
    rightSign_ = sign;
    right_->setImage({});
    if (sign != Sign::None)
        right_->setTitle({});
    showRight();
    setNeedsLayout();
    return *right_;
}

Button& TopBar::setRightTitle(const QString& title)
{
    setRightSign(Sign::None).setTitle(title);
    return *right_;
}

void TopBar::showRight()
{
    if (!rightSign_)
        return;
    if (rightSign_ != Sign::None)  // else the page may have given it a picture
        right_->setImage(picture(*rightSign_));
    right_->setTitleColor(look_ == Look::Light ? look::blue : look::white);
}

void TopBar::setLook(Look look)
{
    look_ = look;
    background_->setImage(look == Look::Light  ? Image::named("nav_bg.png")
                          : look == Look::Blue ? Image::filled(look::blue)
                                               : Image());
    setBackgroundPattern(Image::named(look == Look::Resting ? "Z【Tessor警报】$休眠背景图案平铺.png"
                                      : look == Look::Armed ? "Z【Tessor警报】$布防背景图案平铺.png"
                                                            : ""));
    for (const auto& text : {title_, note_})
        text->setTextColor(look == Look::Light ? look::text : look::white);
    if (leftSign_ != Sign::None)
        setLeftSign(leftSign_);
    showRight();
}

Window::StatusBar TopBar::statusBar() const
{
    return look_ == Look::Light ? Window::StatusBar::Dark : Window::StatusBar::Light;
}

Image TopBar::picture(Sign sign) const
{
    static const std::map<Sign, std::pair<const char*, const char*>> darkAndWhite = {
        {Sign::None, {"", ""}},
        {Sign::Back, {"按钮返回", "title_back"}},
        {Sign::Logo, {"hotsale_left", "bar_logo_white"}},
        {Sign::More, {"更多按钮", "S【设备管理】$更多按钮白色"}},
        {Sign::Add, {"标题栏添加按钮", "bar_add_white"}},
        {Sign::Share, {"K【凯普乐插座】按钮分享", "bar_share_white"}},
        {Sign::Filter, {"F【服务购买】按钮筛选", "bar_filter_white"}}};
    const auto& [dark, white] = darkAndWhite.at(sign);
    return Image::named(look_ == Look::Light || look_ == Look::Clear ? dark : white);
}

}  // namespace ui
