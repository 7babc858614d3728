#include "ui/kit/carousel.h"

#include <cmath>

namespace ui {

Carousel::Carousel(const QRectF& frame) : View(frame)
{
    setClipsToBounds(true);
    strip_ = add<ScrollView>();
    strip_->setClipsToBounds(false);
    strip_->setPagingEnabled(true);
    strip_->setShowsHorizontalScrollIndicator(false);
    strip_->setDelegate(this);
}

void Carousel::setDataSource(Delegate<CarouselDataSource> source)
{
    source_ = source;
    reloadData();
}

void Carousel::setMinimumPageAlpha(double alpha)
{
    minimumAlpha_ = alpha;
    setNeedsLayout();
}

void Carousel::setMinimumPageScale(double scale)
{
    minimumScale_ = scale;
    setNeedsLayout();
}

void Carousel::reloadData()
{
    dropPages([](int) { return true; });
    count_ = source_ ? source_->numberOfPages(*this) : 0;
    setNeedsLayout();
}

std::shared_ptr<View> Carousel::dequeueReusablePage()
{
    if (spare_.empty())
        return nullptr;
    auto page = std::move(spare_.back());
    spare_.pop_back();
    return page;
}

// A drag may begin beside the page in the middle, too.
std::shared_ptr<View> Carousel::hitTest(QPointF point)
{
    auto hit = View::hitTest(point);
    return hit.get() == this ? strip_ : hit;
}

void Carousel::layoutSubviews()
{
    const QSizeF page = source_ ? source_->sizeForPage(*this) : QSizeF(0, 0);
    strip_->setFrame((width() - page.width()) / 2, (height() - page.height()) / 2, page.width(),
                     page.height());
    strip_->setContentSize({page.width() * count_, page.height()});
    showPages();
}

void Carousel::didScroll(ScrollView&)
{
    showPages();
}

void Carousel::dropPages(const std::function<bool(int index)>& which)
{
    std::erase_if(pages_, [&](const auto& page) {
        if (!which(page.first))
            return false;
        page.second->removeFromSuperview();
        spare_.push_back(page.second);
        return true;
    });
}

void Carousel::showPages()
{
    const double wide = strip_->width();
    if (!source_ || count_ == 0 || wide <= 0)
        return;
    const double middle = strip_->contentOffset().x() / wide;
    const double reach = (width() / wide + 1) / 2;
    const int first = std::max(0, int(std::ceil(middle - reach)));
    const int last = std::min(count_ - 1, int(std::floor(middle + reach)));
    dropPages([=](int index) { return index < first || index > last; });
    for (int index = first; index <= last; ++index) {
        if (!pages_.contains(index)) {
            const auto made = source_->viewForPage(*this, index);
            if (!made)
                continue;
            strip_->addSubview(pages_[index] = made);
        }
        auto& page = *pages_[index];
        const double away = std::min(1.0, std::abs(index - middle));
        const double scale = std::lerp(1.0, minimumScale_, away);
        page.setBounds({0, 0, wide, strip_->height()});
        page.setCenter({(index + 0.5) * wide, strip_->height() / 2});
        page.setTransform(QTransform::fromScale(scale, scale));
        page.setAlpha(std::lerp(1.0, minimumAlpha_, away));
    }
    const int nearest = std::clamp(int(std::lround(middle)), 0, count_ - 1);
    if (std::exchange(current_, nearest) != nearest && delegate_)
        delegate_->didScrollToPage(*this, nearest);
}

}  // namespace ui
