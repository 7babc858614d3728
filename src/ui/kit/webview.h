#pragma once

#include "platform/mainloop.h"
#include "platform/registration.h"
#include "ui/kit/view.h"

namespace ui {

class Browser;
struct Alert;

// A web page, fitted to the view's width. The engine is loaded when the first page is; where that fails the
// view says so and the load has failed. Cookies and all else that pages store last as long as the view.
class WebView : public View {
public:
    explicit WebView(const QRectF& frame = {});
    ~WebView() override;

    // Told in a later turn, also for loads that the page begins itself. Each start is followed by one end.
    std::function<void()> didStartLoad;
    std::function<void(bool loaded)> didEndLoad;

    // The time-out is for the server's answer: a page that is there may go on loading.
    void load(const QUrl& url, Ms timeOut = 60s);
    void stopLoading();
    bool isLoading() const { return loading_; }

    void layoutSubviews() override;
    void paint(QPainter& painter) override;
    void touchesBegan(Touch& touch) override { hand(touch); }
    void touchesMoved(Touch& touch) override { hand(touch); }
    void touchesEnded(Touch& touch) override;
    void touchesCancelled(Touch& touch) override { hand(touch); }
    bool keepsDrag(QPointF) const override { return true; }
    bool wheel(QPointF delta, QPointF place) override;
    bool canBecomeFirstResponder() const override { return true; }
    void keyboardEvent(QEvent& event) override;
    void didResignFirstResponder() override { finishComposing(); }
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

private:
    bool makeBrowser();
    void started();
    void ended(bool loaded);
    void changed();
    void composed(const QString& text);
    void asked(const Alert& question, const std::function<void(int, const QString&)>& answered);
    void finishComposing();
    void hand(const Touch& touch);

    std::unique_ptr<Browser> browser_;
    QString composed_;  // what an input method composes in a field of the page
    QImage picture_;    // none when it has to be read again
    bool loading_ = false;
    bool unavailable_ = false;
    int questions_ = 0;       // since the last touch
    bool tapped_ = false;     // only a field that the user chose brings the keyboard
    platform::Task awaited_;  // begins the load when the engine has been read
    platform::TimerId timeOut_ = 0;
    platform::Registration landing_;
};

}  // namespace ui
