#pragma once

#include "ui/kit/delegate.h"
#include "ui/kit/gesture.h"
#include "ui/kit/view.h"

#include <map>

namespace ui {

class ScrollView;

// Hears what a scroll view does; every operation may be left out.
class ScrollDelegate {
public:
    virtual ~ScrollDelegate() = default;
    virtual void didScroll(ScrollView&) {}
    virtual void willBeginDragging(ScrollView&) {}
    // When it goes on gliding, didEndDecelerating follows once.
    virtual void didEndDragging(ScrollView&, bool /*willDecelerate*/) {}
    virtual void didEndDecelerating(ScrollView&) {}
    virtual void didEndScrollingAnimation(ScrollView&) {}
    // Its own size, that of its content or the inset is another one now.
    virtual void didChangeContent(ScrollView&) {}
};

// Shows a part of something larger. The offset is the origin of its bounds, so children lie in the
// coordinates of the content. Scroll views nest: the inner one takes the drags it can use.
class ScrollView : public View {
public:
    explicit ScrollView(const QRectF& frame = {});

    void setDelegate(Delegate<ScrollDelegate> delegate) { delegate_ = delegate; }
    // Further listeners, like refresh controls, beside the delegate.
    void addFollower(Delegate<ScrollDelegate> follower);

    QSizeF contentSize() const { return contentSize_; }
    void setContentSize(QSizeF size);
    QPointF contentOffset() const { return bounds().topLeft(); }
    void setContentOffset(QPointF offset, bool animated = false);
    // Room around the content, for example for a keyboard.
    const QMarginsF& contentInset() const { return inset_; }
    void setContentInset(const QMarginsF& inset);
    // Scrolls no further than needed to show the rectangle of the content.
    void scrollToRect(const QRectF& rect, bool animated = true);
    QPointF minimumOffset() const;
    QPointF maximumOffset() const;

    bool isScrollEnabled() const { return pan_->isEnabled(); }
    void setScrollEnabled(bool enabled);
    // Whether it can be pulled past its ends; "always" even when all of the content fits.
    bool bounces() const { return bounces_; }
    void setBounces(bool bounces) { bounces_ = bounces; }
    void setAlwaysBounceVertical(bool always) { alwaysVertical_ = always; }
    // Comes to rest at multiples of its own size.
    bool isPagingEnabled() const { return paging_; }
    void setPagingEnabled(bool paging) { paging_ = paging; }
    void setShowsVerticalScrollIndicator(bool shows) { verticalBar_ = shows; }
    void setShowsHorizontalScrollIndicator(bool shows) { horizontalBar_ = shows; }

    bool isDragging() const { return dragging_; }
    bool isDecelerating() const { return glide_ != 0; }
    // Whether it is the user who moves it, not the page.
    bool isMovedByUser() const { return dragging_ || glide_ || wheeling_ || wheelRest_; }

    std::shared_ptr<View> hitTest(QPointF point) override;
    void touchesBegan(Touch& touch) override;
    void touchesMoved(Touch&) override {}
    void touchesEnded(Touch& touch) override;
    void touchesCancelled(Touch& touch) override;
    bool wheel(QPointF delta, QPointF) override;
    void paintOver(QPainter& painter) override;

protected:
    void boundsChanged(const QRectF& old) override;
    // To be called before rows go and the others close up, or an open one closes. A finger that was aimed
    // before that presses nothing, unless the same row still lies there.
    void rowsWillMove();
    bool isMeantForAnother(QPointF point);  // a finger that lands here, than for the row that lies here now
    virtual bool hasOpenRow() const { return false; }

private:
    // One direction of a glide: a speed that fades, or a spring towards a place of rest.
    struct Way {
        double from = 0, speed = 0, rest = 0;
        Ms start{0};
        bool spring = false;

        double at(Ms time) const;
        double speedAt(Ms time) const;
        bool isOver(Ms time) const;
    };
    Way wayFrom(double offset, double speed, Qt::Orientation direction) const;
    double follow(Way& way, Qt::Orientation direction) const;

    bool hasJustMoved(QPointF point);  // what lies here
    bool canScroll(Qt::Orientation direction) const;
    bool takesDrag(QPointF way) const;
    void panned();
    void release(QPointF speed);
    void startGlide(QPointF speed);
    QPointF glideSpeed() const;
    void glideStep();
    void stop();
    void settle();
    void turnPage(QPointF way);
    void moveTo(QPointF offset);
    void limitsChanged(QPointF oldMinimum);
    void keepInside(QPointF oldMinimum);
    void showBars();
    void fadeBars();
    void tell(const std::function<void(ScrollDelegate&)>& what);

    Delegate<ScrollDelegate> delegate_;
    std::vector<Delegate<ScrollDelegate>> followers_;
    std::shared_ptr<PanGesture> pan_;
    std::multimap<QString, QRectF> before_;  // what was read where on the screen until rows moved
    Ms firstAim_{-10000};                    // from when on a finger was aimed at them as they lie now
    Ms vainSwipe_{-10000};                   // when one has ended that was meant for another row
    QSizeF contentSize_;
    QMarginsF inset_;
    QPointF dragStart_;  // the offset where the present or last drag began
    Way across_, along_;
    platform::TimerId glide_ = 0;
    platform::TimerId animation_ = 0;
    platform::TimerId fade_ = 0;
    platform::TimerId wheelRest_ = 0;  // runs while the mouse wheel turns pages
    double barAlpha_ = 0;
    bool bounces_ = true;
    bool alwaysVertical_ = false;
    bool paging_ = false;
    bool verticalBar_ = true;
    bool horizontalBar_ = true;
    bool dragging_ = false;
    bool wheeling_ = false;
    bool caught_ = false;                  // a touch has stopped the glide and still rests
    Qt::Orientation axis_ = Qt::Vertical;  // in which the present drag moves
};

}  // namespace ui
