#include "ui/kit/refresh.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"

namespace ui {
namespace {

constexpr double enough = 58;  // the pull that starts loading, and the room kept open meanwhile
constexpr double footerHeight = 44;
const QString turning = QStringLiteral("refresh");

void addInset(ScrollView& scroll, double top, double bottom)
{
    scroll.setContentInset(scroll.contentInset() + QMarginsF(0, top, 0, bottom));
}

}  // namespace

// KRRefreshHeaderView

KRRefreshHeaderView::KRRefreshHeaderView(const QRectF& frame) : View(frame)
{
    setUserInteractionEnabled(false);
    image_ = add<ImageView>();
    image_->setContentMode(ContentMode::Fit);
}

void KRRefreshHeaderView::layoutSubviews()
{
    const QPointF middle(width() / 2, height() / 2);
    image_->setBounds(QRectF(0, 0, 30, 30));
    image_->setCenter(middle);
}

void KRRefreshHeaderView::pullRefreshScrollViewDidScroll(ScrollView& scroll)
{
    const double pull = scroll.minimumOffset().y() - scroll.contentOffset().y();
    if (!loading_ && pull >= 0)
        image_->setTransform(QTransform().rotate(pull / enough * 180));
}

void KRRefreshHeaderView::pullRefreshScrollViewDidEndDragging(ScrollView& scroll)
{
    if (loading_ || (delegate_ && delegate_->pullRefreshTableHeaderDataSourceIsLoading(*this)))
        return;
    if (scroll.minimumOffset().y() - scroll.contentOffset().y() >= enough)
        return startLoading(scroll);
    platform::after(this, 200ms, [this] {
        if (delegate_)
            delegate_->pullRefreshTableHeaderDidTriggerCancel(*this);
    });
}

void KRRefreshHeaderView::startLoading(ScrollView& scroll)
{
    loading_ = true;
    image_->turnEndlessly(turning, 2000ms);
    addInset(scroll, enough, 0);
    platform::after(this, 200ms, [this] {
        if (delegate_)
            delegate_->pullRefreshTableHeaderDidTriggerRefresh(*this);
    });
}

void KRRefreshHeaderView::pullRefreshScrollViewDataSourceDidFinishedLoading(ScrollView& scroll)
{
    stopLoading(scroll, true);
}

void KRRefreshHeaderView::stopLoading(ScrollView& scroll, bool toTop)
{
    if (!std::exchange(loading_, false))
        return;
    image_->stopTurning(turning);
    if (toTop && !scroll.isDragging())
        scroll.setContentOffset(scroll.minimumOffset() + QPointF(0, enough), true);
    addInset(scroll, -enough, 0);
}

// RefreshHeader

RefreshHeader::RefreshHeader(std::function<void()> refresh)
    : KRRefreshHeaderView(QRectF(0, -60, 320, 60)), refresh_(std::move(refresh))
{
    imageView().setImage(Image::named("Y【用户管理】$旋转.png"));
    KRRefreshHeaderView::setDelegate(this);
}

void RefreshHeader::didMoveToSuperview()
{
    if (auto* scroll = scrollView()) {
        scroll->addFollower(this);
        didChangeContent(*scroll);
    }
}

void RefreshHeader::didChangeContent(ScrollView& scroll)
{
    setFrame(0, -height(), scroll.width(), height());
}

void RefreshHeader::beginRefreshing()
{
    auto* scroll = scrollView();
    if (!scroll || isLoading())
        return;
    scroll->setContentOffset(scroll->minimumOffset() - QPointF(0, enough), true);
    startLoading(*scroll);
}

void RefreshHeader::endRefreshing()
{
    // Who has scrolled on to read stays there.
    if (auto* scroll = scrollView())
        stopLoading(*scroll, scroll->contentOffset().y() < scroll->minimumOffset().y() + enough);
}

void RefreshHeader::pullRefreshTableHeaderDidTriggerRefresh(KRRefreshHeaderView&)
{
    if (const auto refresh = refresh_)
        refresh();
}

// LoadMoreFooter

LoadMoreFooter::LoadMoreFooter(std::function<void()> loadMore)
    : View(QRectF(0, 0, 320, footerHeight)), loadMore_(std::move(loadMore))
{
    setUserInteractionEnabled(false);
    label_ = add<Label>(bounds());
    label_->setFont(font(13));
    label_->setTextColor(look::softText);
    label_->setAlignment(Qt::AlignCenter);
}

void LoadMoreFooter::setState(State state)
{
    state_ = state;
    label_->setText(state == State::Loading  ? QStringLiteral("加载中...")
                    : state == State::NoMore ? QStringLiteral("没有更多了")
                                             : QString());
}

void LoadMoreFooter::setHidden(bool hidden)
{
    if (hidden == isHidden())
        return;
    View::setHidden(hidden);
    if (auto* scroll = dynamic_cast<ScrollView*>(superview()))
        addInset(*scroll, 0, hidden ? -footerHeight : footerHeight);
}

void LoadMoreFooter::didMoveToSuperview()
{
    if (auto* scroll = dynamic_cast<ScrollView*>(superview())) {
        scroll->addFollower(this);
        didChangeContent(*scroll);
        if (!isHidden())
            addInset(*scroll, 0, footerHeight);
    }
}

void LoadMoreFooter::didChangeContent(ScrollView& scroll)
{
    setFrame(0, scroll.contentSize().height(), scroll.width(), footerHeight);
    label_->setFrame(bounds());
}

void LoadMoreFooter::didScroll(ScrollView& scroll)
{
    const double y = scroll.contentOffset().y();
    if (state_ != State::Ready || isHidden() || !scroll.isMovedByUser() || y <= scroll.minimumOffset().y() ||
        y < scroll.maximumOffset().y() - 1)
        return;
    setState(State::Loading);
    platform::post(this, [this] {  // it may change the list, which is just moving
        if (const auto loadMore = loadMore_)
            loadMore();
    });
}

}  // namespace ui
