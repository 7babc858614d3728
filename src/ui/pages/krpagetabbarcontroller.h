#pragma once

#include "ui/kit/button.h"
#include "ui/kit/tabcontroller.h"

namespace ui {

// One entry of a tab bar: picture above title, and a red number from 1 on.
class TabBarItem : public Control {
public:
    TabBarItem();

    void setImages(const Image& selected, const Image& unselected);
    void setTitle(const QString& title) { title_->setText(title); }
    void setTitleColors(const QColor& selected, const QColor& unselected);
    int badge() const { return badge_; }
    void setBadge(int number);

    void layoutSubviews() override;

protected:
    void stateChanged() override;

private:
    std::shared_ptr<ImageView> picture_;
    std::shared_ptr<Label> title_, badgeLabel_;
    Image pictures_[2];
    QColor colors_[2];
    int badge_ = 0;
};

class TabBar : public View {
public:
    TabBar();

    // Below the items; takes further views.
    View& backgroundView() { return *background_; }
    const std::vector<std::shared_ptr<TabBarItem>>& items() const { return items_; }
    void setItems(int count);
    void setHeight(double height);  // the lower edge stays

    void layoutSubviews() override;

private:
    std::shared_ptr<View> background_, line_;
    std::vector<std::shared_ptr<TabBarItem>> items_;
};

// Pages with a bar of tabs below them. The bar has one item for each page.
class KRPageTabBarController : public TabController {
public:
    KRPageTabBarController();

    TabBar& tabBar() { return *bar_; }
    // Whether the bar lies over the pages, which then have the full height.
    void setBarCoversPages(bool covers);

    void setViewControllers(std::vector<std::shared_ptr<Controller>> pages) override;
    void setSelectedIndex(int index) override;
    void viewDidLoad() override;

private:
    void itemTapped(TabBarItem& item);
    void fit();

    class Bar;
    std::shared_ptr<TabBar> bar_;
    bool covers_ = false;
};

}  // namespace ui
