#include "ui/kit/webview.h"

#include "platform/modules.h"
#include "platform/settings.h"
#include "ui/kit/browser.h"
#include "ui/kit/keyboard.h"
#include "ui/kit/label.h"
#include "ui/kit/touches.h"

#include <QFile>
#include <QInputMethodEvent>
#include <QLibraryInfo>
#include <QThreadPool>

#include <mutex>

namespace ui {
namespace {

constexpr double leastDrag = 8;
constexpr int mostQuestions = 10;  // an endless row of them would bar the way back

void readEngine()
{
    QByteArray piece(1 << 20, Qt::Uninitialized);
    for (const auto* name : {"WebEngineCore", "Quick", "Qml"}) {  // the rest is small
        QFile library(QLibraryInfo::path(QLibraryInfo::LibrariesPath) + "/libQt6" + name + ".so.6");
        if (!library.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
            continue;
        while (!QCoreApplication::closingDown() && library.read(piece.data(), piece.size()) > 0) {
        }
    }
}

// Left to itself, the engine fetches its code in small pieces from all over the disk, and where that has to
// seek, the main loop stands still for many seconds. So a thread reads the files before, once. It can't load
// them: Qt 6.8 ends the process when any but the main thread does.
void awaitEngine(platform::Task done)
{
    static auto* const threads = std::make_unique<QThreadPool>(qApp).release();  // qApp's end waits for them
    threads->start([done = std::move(done)]() mutable {
        static std::once_flag once;
        std::call_once(once, readEngine);  // who comes meanwhile waits here
        platform::post(std::move(done));
    });
}

// The engine draws without the graphics drivers, which with their compiler are as large as itself. Qt 6.8
// would load those of OpenGL with the engine's library, or else those of Vulkan. On X11 it looks for OpenGL
// only once.
class WithoutDrivers {
public:
    WithoutDrivers()
    {
        qputenv("QT_XCB_GL_INTEGRATION", "none");
        qputenv("VK_LOADER_DRIVERS_DISABLE", "*");
    }
    ~WithoutDrivers()  // so that programs started from here have the drivers
    {
        qunsetenv("QT_XCB_GL_INTEGRATION");
        qunsetenv("VK_LOADER_DRIVERS_DISABLE");
    }
    WithoutDrivers(const WithoutDrivers&) = delete;
};

}  // namespace

WebView::WebView(const QRectF& frame) : View(frame)
{
    setClipsToBounds(true);
    // As in a TextField, a touch anywhere accepts what is being composed.
    landing_ = platform::observe(touchLanded, [this](const auto&) { finishComposing(); });
}

WebView::~WebView() = default;

bool WebView::makeBrowser()
{
    const WithoutDrivers withoutDrivers;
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
    const auto begin = [=, this] {
        browser_->load(url);
        platform::cancel(timeOut_);
        timeOut_ = platform::after(this, timeOut, [this] {
            stopLoading();
            ended(false);
        });
    };
    if (browser_)
        return begin();
    awaited_ = begin;
    const auto goOn = [this] {
        if (const auto begin = std::exchange(awaited_, {}))
            makeBrowser() ? begin() : ended(false);
    };
    awaitEngine(whileAlive(goOn));
}

void WebView::stopLoading()
{
    if (browser_)
        browser_->stop();
    else if (std::exchange(awaited_, {}))
        platform::post(this, [this] { ended(false); });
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
