#include "ui/kit/webview.h"

#include "platform/modules.h"
#include "platform/settings.h"
#include "ui/kit/browser.h"
#include "ui/kit/keyboard.h"
#include "ui/kit/label.h"
#include "ui/kit/touches.h"

#include <QInputMethodEvent>

namespace ui {
namespace {

constexpr double leastDrag = 8;
constexpr int mostQuestions = 10;  // an endless row of them would bar the way back

}  // namespace

WebView::WebView(const QRectF& frame) : View(frame)
{
    setClipsToBounds(true);
    // As in a field of the application, who touches anything has seen what stands in the text.
    landing_ = platform::observe(touchLanded, [this](const auto&) { finishComposing(); });
}

WebView::~WebView() = default;

bool WebView::makeBrowser()
{
    auto* engine = platform::module<BrowserEngine>(QStringLiteral("webengine"));
    if (!engine) {
        if (!std::exchange(unavailable_, true)) {
            const auto note = add<Label>(bounds());
            note->setText(QStringLiteral("此设备无法显示网页"));
            note->setAlignment(Qt::AlignCenter);
            note->setGrowsWithParent(true);
        }
        return false;
    }
    // Later, since a listener may let go of the view, and with it of the engine that is calling.
    browser_ = engine->makeBrowser(
        {.started = [this] { platform::post(this, [this] { started(); }); },
         .answered = [this] { platform::cancel(timeOut_); },
         .ended = [this](bool loaded) { platform::post(this, [this, loaded] { ended(loaded); }); },
         .changed = [this] { platform::post(this, [this] { changed(); }); },
         .composed = [this](const QString& text) { platform::post(this, [=, this] { composed(text); }); },
         .asked =
             [this](const auto&... question) { platform::post(this, [=, this] { asked(question...); }); }},
        platform::trustedCertificates());
    browser_->resize(bounds().size());
    return true;
}

void WebView::load(const QUrl& url, Ms timeOut)
{
    platform::post(this, [this] { started(); });
    if (!browser_ && !makeBrowser())
        return platform::post(this, [this] { ended(false); });
    browser_->load(url);
    platform::cancel(timeOut_);
    timeOut_ = platform::after(this, timeOut, [this] {
        stopLoading();
        ended(false);
    });
}

void WebView::stopLoading()
{
    if (browser_)
        browser_->stop();
}

void WebView::started()
{
    tapped_ = false;
    if (const auto tell = didStartLoad; !std::exchange(loading_, true) && tell)
        tell();
}

void WebView::ended(bool loaded)
{
    platform::cancel(timeOut_);
    if (const auto tell = didEndLoad; std::exchange(loading_, false) && tell)
        tell(loaded);
}

void WebView::changed()
{
    picture_ = {};
    setNeedsDisplay();
    if (!inputMethodQuery(Qt::ImEnabled).toBool()) {
        composed(composed_);  // the page has left the field, and the text in it
        resignFirstResponder();
    } else if (std::exchange(tapped_, false)) {
        becomeFirstResponder();
    }
}

void WebView::composed(const QString& text)
{
    if (!composed_.isEmpty() && text == composed_)
        endComposition(std::exchange(composed_, {}));
}

void WebView::asked(const Alert& question, const std::function<void(int, const QString&)>& answered)
{
    if (!window() || ++questions_ > mostQuestions)
        return answered(0, {});
    showAlert(question, answered);
}

void WebView::layoutSubviews()
{
    if (browser_)
        browser_->resize(bounds().size());
}

void WebView::paint(QPainter& painter)
{
    if (!browser_)
        return;
    if (picture_.isNull())
        picture_ = browser_->picture();
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(bounds(), picture_);
}

void WebView::hand(const Touch& touch)
{
    questions_ = 0;
    if (browser_)
        browser_->touch(touch.phase, touch.location(*this), touch.time);
}

void WebView::touchesEnded(Touch& touch)
{
    tapped_ = (touch.position - touch.start).manhattanLength() <= leastDrag;
    hand(touch);
}

bool WebView::wheel(QPointF delta, QPointF place)
{
    if (browser_)
        browser_->scroll(toWindow().inverted().map(place), delta);
    return true;
}

void WebView::finishComposing()
{
    if (composed_.isEmpty())
        return;
    endComposition(composed_);
    QInputMethodEvent event;
    event.setCommitString(std::exchange(composed_, {}));
    browser_->type(event);
}

void WebView::keyboardEvent(QEvent& event)
{
    if (event.type() == QEvent::InputMethod)
        composed_ = static_cast<QInputMethodEvent&>(event).preeditString();
    if (browser_)
        browser_->type(event);
}

QVariant WebView::inputMethodQuery(Qt::InputMethodQuery query) const
{
    return browser_ ? browser_->inputMethodQuery(query) : QVariant();
}

}  // namespace ui
