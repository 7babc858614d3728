#pragma once

#include "ui/kit/imageview.h"
#include "ui/kit/label.h"

namespace ui {

// Covers a view while something loads, or for a moment to say how it ended. It takes every touch, and goes by
// itself after a while. A host has at most one: while it stands, another one is not shown.
class ZuvoLoadingView : public View {
public:
    enum Type { Loading = 0, Newest = 2, UpgradeBegan = 3, Cleaning = 4, Upgrading = 5, WasReset = 6 };
    using DisappearBlock = std::function<void(bool timedOut)>;

    static void showInView(View& host, int type, int seconds, DisappearBlock disappearBlock = {});
    static void showInView(View& host) { showInView(host, Loading, 15); }
    static void hideInView(View& host);

    ZuvoLoadingView(const QRectF& frame, int type, DisappearBlock disappearBlock);

    void layoutSubviews() override;
    bool keepsDrag(QPointF) const override { return true; }
    void touchesBegan(Touch&) override {}
    void touchesMoved(Touch&) override {}
    void touchesEnded(Touch&) override {}
    void touchesCancelled(Touch&) override {}

private:
    static std::shared_ptr<ZuvoLoadingView> standingIn(View& host);
    void hide(bool timedOut);

    std::shared_ptr<View> box_;
    DisappearBlock disappearBlock_;
    bool hiding_ = false;
};

// A wait that is said to be over, in a toast, when its seconds run out.
struct Waiting {
    int seconds;
    QString timeOut;
    int type = ZuvoLoadingView::Loading;
    bool saysOnlyWhileSeen = false;  // over the host; otherwise over whatever the user sees by then
};
// Covers the host until ZuvoLoadingView::hideInView(), or until the wait is over.
void coverWhileWaiting(View& host, const Waiting& waiting);

}  // namespace ui
