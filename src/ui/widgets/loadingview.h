#pragma once

#include "ui/kit/imageview.h"
#include "ui/kit/label.h"

#include <map>

namespace ui {

// Covers a view while something loads, or for a moment to say how it ended. It takes every touch except those
// on the view's own top bar, so nobody has to wait to go back, and goes by itself after a while. A host has
// at most one. To wait for a request, pages use a Waiting; showInView() is for a message.
class ZuvoLoadingView : public View {
public:
    enum Type { Loading = 0, Newest = 2, UpgradeBegan = 3, Cleaning = 4, Upgrading = 5, WasReset = 6 };
    using DisappearBlock = std::function<void(bool timedOut)>;

    // Nothing happens while another one stands.
    static void showInView(View& host, Type type, int seconds, DisappearBlock disappearBlock = {});
    static void showInView(View& host) { showInView(host, Loading, 15); }
    static void hideInView(View& host);
    static std::shared_ptr<ZuvoLoadingView> standingIn(const View& host);  // or none

    explicit ZuvoLoadingView(const QRectF& frame);

    void layoutSubviews() override;
    bool pointInside(QPointF point) const override;
    bool keepsDrag(QPointF) const override { return true; }
    void touchesBegan(Touch&) override {}
    void touchesMoved(Touch&) override {}
    void touchesEnded(Touch&) override {}
    void touchesCancelled(Touch&) override {}

private:
    friend class Waiting;
    struct Wait {
        Type type;
        DisappearBlock disappearBlock;
        platform::TimerId timer = 0;
    };

    static std::shared_ptr<ZuvoLoadingView> appearIn(View& host, platform::Ms patience);
    int begin(Type type, int seconds, DisappearBlock disappearBlock);
    void end(int wait, bool timedOut);
    void showNewest();
    void hide();

    std::shared_ptr<View> box_;
    std::shared_ptr<ImageView> picture_;
    std::shared_ptr<Label> text_;
    std::map<int, Wait> waits_;  // by number; it stands until the last has ended
    int lastWait_ = 0;
    bool hiding_ = false;
};

struct WaitForm {
    int seconds = 15;   // then the overlay disappears, but the request goes on
    QString timeOut{};  // toasted after these seconds
    ZuvoLoadingView::Type type = ZuvoLoadingView::Loading;
    bool saysOnlyWhileSeen = false;  // toasts only if the host is still on the screen
    platform::Task timedOut{};
    platform::Ms patience{200};  // a quicker answer comes before anyone sees that it was awaited
};

// The user's wait for a request. The request's completion holds it, so it is over when the answer comes or
// the request is dropped. Until then, but no longer than the form's seconds, an overlay covers the host; all
// waits of one host share it.
//     const Waiting waiting(*view(), {.seconds = 30, .timeOut = "操作超时"});
//     linkage::deleteHub(*hub, waiting.until(guard([=, this](bool deleted) { … })));
class Waiting {
public:
    Waiting() : Waiting(nullptr, {}) {}  // covers nothing
    explicit Waiting(View& host, const WaitForm& form = {}) : Waiting(&host, form) {}

    // The completion of the request. Where several requests are waited for, each may hold a copy of the
    // Waiting instead.
    template <class Function>
    auto until(Function completion) const
    {
        return [waiting = *this, completion = std::move(completion)](auto&&... answer)
            requires std::invocable<const Function&, decltype(answer)...>
        {
            waiting.end();
            completion(std::forward<decltype(answer)>(answer)...);
        };
    }
    // The same where nothing is to be done then.
    auto untilAnswered() const
    {
        return until([](const auto&...) {});
    }
    void end() const;  // ends its copies, too

private:
    friend class SingleWait;
    class Cover;

    Waiting(View* host, const WaitForm& form);

    std::shared_ptr<Cover> cover_;
};

// For what a page does once at a time, such as saving: knows whether the last wait is still under way. Only
// the request holds that wait.
//     if (saving_.isUnderWay())
//         return;
//     save(draft, saving_.begin(*view()).until(guard([this](const Saved& saved) { … })));
class SingleWait {
public:
    bool isUnderWay() const;  // also when its overlay has given up
    Waiting begin() { return remembered({}); }
    Waiting begin(View& host, const WaitForm& form = {}) { return remembered(Waiting(host, form)); }

private:
    Waiting remembered(const Waiting& waiting);

    std::weak_ptr<Waiting::Cover> last_;
};

}  // namespace ui
