#pragma once

#include "ui/kit/imageview.h"
#include "ui/kit/label.h"
#include "ui/kit/scrollview.h"

namespace ui {

class KRRefreshHeaderView;

class KRRefreshHeaderDelegate {
public:
    virtual ~KRRefreshHeaderDelegate() = default;
    virtual void pullRefreshTableHeaderDidTriggerRefresh(KRRefreshHeaderView&) {}
    // Let go before it was pulled far enough.
    virtual void pullRefreshTableHeaderDidTriggerCancel(KRRefreshHeaderView&) {}
    virtual bool pullRefreshTableHeaderDataSourceIsLoading(KRRefreshHeaderView&) { return false; }
};

// A header above a list with a picture that turns with the pull and while something loads. The page hands on
// what its scroll view tells.
class KRRefreshHeaderView : public View {
public:
    explicit KRRefreshHeaderView(const QRectF& frame = {});

    void setDelegate(Delegate<KRRefreshHeaderDelegate> delegate) { delegate_ = delegate; }
    ImageView& imageView() { return *image_; }
    void refreshLastUpdatedDate() {}  // there is no text to bring up to date
    bool isLoading() const { return loading_; }

    void pullRefreshScrollViewDidScroll(ScrollView& scroll);
    void pullRefreshScrollViewDidEndDragging(ScrollView& scroll);
    void pullRefreshScrollViewDataSourceDidFinishedLoading(ScrollView& scroll);

    void layoutSubviews() override;

protected:
    // Keeps the header in sight and tells the delegate.
    void startLoading(ScrollView& scroll);
    void stopLoading(ScrollView& scroll, bool toTop);

private:
    Delegate<KRRefreshHeaderDelegate> delegate_;
    std::shared_ptr<ImageView> image_;
    bool loading_ = false;
};

// The same header, which listens to its scroll view by itself: table->add<RefreshHeader>([this] { load(); }).
class RefreshHeader : public KRRefreshHeaderView, public KRRefreshHeaderDelegate, public ScrollDelegate {
public:
    explicit RefreshHeader(std::function<void()> refresh);

    bool isRefreshing() const { return isLoading(); }
    void beginRefreshing();  // opens the header and refreshes, as a pull does
    void endRefreshing();

protected:
    void didMoveToSuperview() override;

private:
    ScrollView* scrollView() const { return dynamic_cast<ScrollView*>(superview()); }
    void pullRefreshTableHeaderDidTriggerRefresh(KRRefreshHeaderView&) override;
    bool pullRefreshTableHeaderDataSourceIsLoading(KRRefreshHeaderView&) override { return isLoading(); }
    void didScroll(ScrollView& scroll) override { pullRefreshScrollViewDidScroll(scroll); }
    void didEndDragging(ScrollView& scroll, bool) override { pullRefreshScrollViewDidEndDragging(scroll); }
    void didChangeContent(ScrollView& scroll) override;

    std::function<void()> refresh_;
};

// Below the last row; loads more when the user gets there:
//     table->add<LoadMoreFooter>([this] { loadNext(); });
class LoadMoreFooter : public View, public ScrollDelegate {
public:
    explicit LoadMoreFooter(std::function<void()> loadMore);

    bool isRefreshing() const { return state_ == State::Loading; }
    void endRefreshing() { setState(State::Ready); }
    // These hold until the next endRefreshing().
    void endRefreshingWithNoMoreData() { setState(State::NoMore); }
    void endRefreshingWithFailure() { setState(State::Failed); }
    void setHidden(bool hidden);

protected:
    void didMoveToSuperview() override;

private:
    enum class State { Ready, Loading, Failed, NoMore };
    void setState(State state);
    void didScroll(ScrollView& scroll) override;
    void didChangeContent(ScrollView& scroll) override;

    std::function<void()> loadMore_;
    std::shared_ptr<Label> label_;
    State state_ = State::Ready;
};

}  // namespace ui
