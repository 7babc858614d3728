#include "ui/pages/krpagetabbarcontroller.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"

namespace ui {

TabBarItem::TabBarItem()
{
    picture_ = add<ImageView>();
    title_ = add<Label>();
    title_->setFont(font(11));
    title_->setAlignment(Qt::AlignCenter);
    badgeLabel_ = add<Label>();
    badgeLabel_->setFont(font(11));
    badgeLabel_->setTextColor(Qt::white);
    badgeLabel_->setAlignment(Qt::AlignCenter);
    badgeLabel_->setBackgroundColor(look::red);
    badgeLabel_->setCornerRadius(8);
    badgeLabel_->setHidden(true);
    setTitleColors(look::blue, look::softText);
}

void TabBarItem::setImages(const Image& selected, const Image& unselected)
{
    pictures_[1] = selected;
    pictures_[0] = unselected;
    stateChanged();
}

void TabBarItem::setTitleColors(const QColor& selected, const QColor& unselected)
{
    colors_[1] = selected;
    colors_[0] = unselected;
    stateChanged();
}

void TabBarItem::setBadge(int number)
{
    badge_ = number;
    badgeLabel_->setText(number > 99 ? QStringLiteral("99+") : QString::number(number));
    badgeLabel_->setHidden(number < 1);
    setNeedsLayout();
}

void TabBarItem::stateChanged()
{
    picture_->setImage(pictures_[isSelected()]);
    title_->setTextColor(colors_[isSelected()]);
}

void TabBarItem::layoutSubviews()
{
    const double top = (height() - 44) / 2;
    picture_->setFrame(QRectF((width() - 26) / 2, top + 2, 26, 26));
    title_->setFrame(QRectF(0, top + 29, width(), 15));
    const double badgeWidth = std::max(16.0, badgeLabel_->sizeThatFits(bounds().size()).width() + 8);
    badgeLabel_->setFrame(QRectF(width() / 2 + 6, top, badgeWidth, 16));
}

TabBar::TabBar() : View(QRectF(0, 0, 320, 49))
{
    background_ = add<View>(bounds());
    background_->setBackgroundColor(look::barGround);
    background_->setClipsToBounds(true);
    background_->setUserInteractionEnabled(false);
    line_ = add<View>();
    line_->setBackgroundColor(look::line);
}

void TabBar::setItems(int count)
{
    for (const auto& item : items_)
        item->removeFromSuperview();
    items_.clear();
    for (int i = 0; i < count; ++i) {
        items_.push_back(add<TabBarItem>());
        items_.back()->setTag(i);
    }
}

void TabBar::setHeight(double height)
{
    const QRectF old = frame();
    setFrame(QRectF(old.x(), old.bottom() - height, old.width(), height));
}

void TabBar::layoutSubviews()
{
    background_->setFrame(bounds());
    line_->setFrame(0, 0, width(), 0.5);
    const double width = this->width() / double(std::max<size_t>(1, items_.size()));
    for (size_t i = 0; i < items_.size(); ++i)
        items_[i]->setFrame(QRectF(width * double(i), 0, width, height()));
}

// Tells its pages how much room it leaves them.
class KRPageTabBarController::Bar : public TabBar {
public:
    explicit Bar(KRPageTabBarController& tabs) : tabs_(tabs) {}

protected:
    void boundsChanged(const QRectF&) override { tabs_.fit(); }

private:
    KRPageTabBarController& tabs_;
};

KRPageTabBarController::KRPageTabBarController() : bar_(std::make_shared<Bar>(*this)) {}

void KRPageTabBarController::setBarCoversPages(bool covers)
{
    covers_ = covers;
    fit();
}

void KRPageTabBarController::fit()
{
    setPageMargins(QMarginsF(0, 0, 0, covers_ || !bar_ ? 0 : bar_->height()));
}

void KRPageTabBarController::setViewControllers(std::vector<std::shared_ptr<Controller>> pages)
{
    bar_->setItems(int(pages.size()));
    for (const auto& item : bar_->items())
        item->on(Event::UpInside, this, &KRPageTabBarController::itemTapped);
    TabController::setViewControllers(std::move(pages));
    setSelectedIndex(selectedIndex());
}

void KRPageTabBarController::setSelectedIndex(int index)
{
    TabController::setSelectedIndex(index);
    for (const auto& item : bar_->items())
        item->setSelected(item->tag() == selectedIndex());
}

void KRPageTabBarController::itemTapped(TabBarItem& item)
{
    setSelectedIndex(item.tag());
}

void KRPageTabBarController::viewDidLoad()
{
    const QRectF page = view()->bounds();
    bar_->setFrame(QRectF(0, page.height() - bar_->height(), page.width(), bar_->height()));
    bar_->setStaysAtBottom(true);
    view()->addSubview(bar_);
    fit();
}

}  // namespace ui
