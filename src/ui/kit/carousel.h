// Only linkage/ui/startpage.h uses this, which no page opens. Others show pictures side by side in a paged
// ScrollView.
#pragma once

#include "ui/kit/scrollview.h"

#include <map>

namespace ui {

class Carousel;

class CarouselDataSource {
public:
    virtual ~CarouselDataSource() = default;
    virtual QSizeF sizeForPage(Carousel&) = 0;
    virtual int numberOfPages(Carousel&) = 0;
    virtual std::shared_ptr<View> viewForPage(Carousel&, int index) = 0;
};

class CarouselDelegate {
public:
    virtual ~CarouselDelegate() = default;
    virtual void didScrollToPage(Carousel&, int /*index*/) {}
};

// Pages side by side, one of which comes to rest in the middle; its neighbours are smaller and paler. Only
// those in sight have a view.
class Carousel : public View, public ScrollDelegate {
public:
    explicit Carousel(const QRectF& frame = {});

    void setDataSource(Delegate<CarouselDataSource> source);
    void setDelegate(Delegate<CarouselDelegate> delegate) { delegate_ = delegate; }
    // For a page that is a whole page's width or more from the middle.
    void setMinimumPageAlpha(double alpha);
    void setMinimumPageScale(double scale);

    int currentPage() const { return current_; }
    void reloadData();
    // A page's view that has left and can be filled anew, or none.
    std::shared_ptr<View> dequeueReusablePage();

    std::shared_ptr<View> hitTest(QPointF point) override;
    void layoutSubviews() override;
    void didScroll(ScrollView&) override;

private:
    void showPages();
    void dropPages(const std::function<bool(int index)>& which);

    Delegate<CarouselDataSource> source_;
    Delegate<CarouselDelegate> delegate_;
    std::shared_ptr<ScrollView> strip_;  // as large as one page
    std::map<int, std::shared_ptr<View>> pages_;
    std::vector<std::shared_ptr<View>> spare_;
    double minimumAlpha_ = 1, minimumScale_ = 1;
    int count_ = 0, current_ = 0;
};

}  // namespace ui
