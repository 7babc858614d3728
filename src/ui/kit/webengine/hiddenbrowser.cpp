#include "platform/modules.h"
#include "ui/kit/browser.h"

#include <QtWebEngineQuick/qtwebenginequickglobal.h>
#include <QApplication>
#include <QBuffer>
#include <QListView>
#include <QLoggingCategory>
#include <QMouseEvent>
#include <QNetworkInterface>
#include <QPainter>
#include <QPointer>
#include <QQuickWindow>
#include <QSslCertificate>
#include <QTimer>
#include <QUrlQuery>
#include <QWebEngineCertificateError>
#include <QWebEngineLoadingInfo>
#include <QWebEngineNewWindowRequest>
#include <QWebEngineProfile>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestJob>
#include <QWebEngineUrlScheme>
#include <QWebEngineUrlSchemeHandler>
#include <QWebEngineView>

#include <set>

#include <unistd.h>

namespace ui {
namespace {

constexpr double pixelsAPoint = 2;

const auto composedMark = QStringLiteral("composed:");

// Runs in each page, for what the engine can't do from outside. Of a new window the engine tells only the
// address, so a form that would post into one posts in place. A page that has the user asked before it is
// left could never be left, so it doesn't hear that it is. And only the page learns that a composition has
// ended, such as when it goes to another field, so it tells us through its console.
const auto pageScript = QStringLiteral(R"((() => {
    const stay = form => {
        if (/^_blank$/i.test(form.target) && /^https?:/.test(form.action) && navigator.userActivation.isActive)
            form.target = '_top';
    };
    const submit = HTMLFormElement.prototype.submit;
    HTMLFormElement.prototype.submit = function() { stay(this); submit.call(this); };
    addEventListener('submit', event => stay(event.target), true);
    addEventListener('beforeunload', event => event.stopImmediatePropagation(), true);
    const Request = XMLHttpRequest, {open, send} = Request.prototype;  // pages put their own there
    const ask = (kind, text = '', input = '') => {
        const question = new Request();
        try {
            open.call(question, 'GET', `question:${kind}?${new URLSearchParams({text, input})}`, false);
            send.call(question);
            return question.responseText;
        } catch {  // it was cancelled, or the page is being left
            return null;
        }
    };
    if (window === top || frameElement) {  // not in another site's frame
        window.alert = text => void ask('alert', text);
        window.confirm = text => ask('confirm', text) !== null;
        window.prompt = (text, input) => ask('prompt', text, input);
    }
    const tell = console.log.bind(console);
    let composed = '';
    addEventListener('compositionupdate', event => composed = event.data, true);
    for (const end of ['compositionend', 'focus'])  // a field that the page takes away tells no end
        addEventListener(end, () => { tell('composed:' + composed); composed = ''; }, true);
})())");

// Answers when the page was begun, how wide it sees the view, and how wide it is. A page made for phones may
// keep a menu beside the view, no wider than that, or things that nobody can scroll to: neither counts.
const auto widthScript = QStringLiteral(R"((() => {
    const room = innerWidth, wide = document.scrollingElement?.scrollWidth;
    const isForPhones = document.querySelector(
        'meta[name=viewport]:is([content*=device-width], [content*="initial-scale=1"])');
    const isCut = [document.documentElement, document.body].some(
        part => part && /hidden|clip/.test(getComputedStyle(part).overflowX));
    return [performance.timeOrigin, room, isForPhones && (isCut || wide <= 2 * room) ? room : wide];
})())");

class Page : public QWebEnginePage {
public:
    using QWebEnginePage::QWebEnginePage;

    std::function<void(const QString& text)> composed;

protected:
    void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel level, const QString& message, int line,
                                  const QString& source) override
    {
        if (message.startsWith(composedMark))
            composed(message.mid(composedMark.size()));
        else
            QWebEnginePage::javaScriptConsoleMessage(level, message, line, source);
    }
    void javaScriptAlert(const QUrl&, const QString&) override {}
    bool javaScriptConfirm(const QUrl&, const QString&) override { return false; }
    bool javaScriptPrompt(const QUrl&, const QString&, const QString&, QString*) override { return false; }
    QStringList chooseFiles(FileSelectionMode, const QStringList&, const QStringList&) override { return {}; }
};

// What a page asks its user. The engine's own dialogs must be answered before the call returns. So the page
// asks by a request, for which only its scripts wait.
class Questions : public QWebEngineUrlSchemeHandler {
public:
    static constexpr auto scheme = "question";

    decltype(Browser::Events::asked) asked;

    void requestStarted(QWebEngineUrlRequestJob* job) override
    {
        const auto url = job->requestUrl();
        const QUrlQuery query(url.query(QUrl::FullyEncoded).replace('+', "%20"));
        const auto told = [&](const char* name) { return query.queryItemValue(name, QUrl::FullyDecoded); };
        Alert question{.message = told("text")};
        if (url.path() != "alert")
            question.buttons = {"取消", "确定"};
        if (url.path() == "prompt")
            question.field = {.text = told("input")};
        asked(question, [job = QPointer(job)](int button, const QString& input) {
            if (!job)
                return;
            if (button == 0)
                return job->fail(QWebEngineUrlRequestJob::RequestAborted);
            auto* answer = new QBuffer(job);
            answer->setData(input.toUtf8());
            job->reply("text/plain", answer);
        });
    }
};

// The engine's objects, in the order in which they need each other. Nothing of a profile without a name is
// written to the disk: what a page stores ends with the browser.
struct Engine {
    Questions questions;
    QWebEngineProfile profile;
    Page page{&profile};
    QWebEngineView view{&page};
};

class HiddenBrowser : public Browser, public QObject {
public:
    HiddenBrowser(Events events, const QByteArray& certificates);
    ~HiddenBrowser() override
    {
        all().erase(this);
        close();
    }

    void load(const QUrl& url) override
    {
        first_ = url;
        engine_->page.load(url);
    }
    void stop() override
    {
        first_.clear();
        engine_->view.stop();
    }
    void resize(QSizeF size) override { engine_->view.resize((size * pixelsAPoint).toSize()); }

    QImage picture() override
    {
        grabbing_ = true;
        auto image = engine_->view.grab().toImage();
        if (list_)
            QPainter(&image).drawPixmap(listPlace(), list_->grab());
        grabbing_ = false;
        return image;
    }

    // A page for phones listens to touches, and the engine makes taps and drags of them by itself.
    void touch(Touch::Phase phase, QPointF place, std::chrono::milliseconds time) override
    {
        place *= pixelsAPoint;
        first_.clear();
        if (phase == Touch::Phase::Began) {
            touched_ = surfaceAt(place);
            if (list_ && touched_ != list_) {
                touched_ = nullptr;
                return closeList();
            }
            QFocusEvent focus(QEvent::FocusIn);
            type(focus);
        }
        static const QPointingDevice finger("finger", 1, QInputDevice::DeviceType::TouchScreen,
                                            QPointingDevice::PointerType::Finger,
                                            QInputDevice::Capability::Position, 1, 0);
        static constexpr QEvent::Type kinds[][2] = {{QEvent::TouchBegin, QEvent::MouseButtonPress},
                                                    {QEvent::TouchUpdate, QEvent::MouseMove},
                                                    {QEvent::TouchEnd, QEvent::MouseButtonRelease},
                                                    {QEvent::TouchCancel, QEvent::MouseButtonRelease}};
        const auto [kind, mouseKind] = kinds[int(phase)];
        const auto at = placeOn(touched_, place);
        if (auto* suggestions = touched_ ? touched_->findChild<QListView*>() : nullptr)
            return choose(*suggestions, phase, at);
        // Only a mouse event can be given its place on the surface, so the touch takes its point from one.
        const QMouseEvent mouse(mouseKind, at.local, at.local, at.global,
                                phase == Touch::Phase::Moved ? Qt::NoButton : Qt::LeftButton,
                                phase <= Touch::Phase::Moved ? Qt::LeftButton : Qt::NoButton, {}, &finger);
        QTouchEvent event(kind, &finger, {}, mouse.points());
        event.setTimestamp(quint64(time.count()));
        send(touched_, event);
    }

    void scroll(QPointF place, QPointF way) override
    {
        // The engine reads only the angle: 120 are three lines of 20 pixels.
        place *= pixelsAPoint;
        first_.clear();
        auto* surface = surfaceAt(place);
        const auto at = placeOn(surface, place);
        const auto pixels = (way * pixelsAPoint).toPoint();
        QWheelEvent event(at.local, at.global, pixels, pixels * 2, Qt::NoButton, {}, Qt::NoScrollPhase,
                          false);
        send(surface, event);
    }

    void type(QEvent& event) override { send(engine_->view.focusProxy(), event); }

    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override
    {
        auto* surface = engine_->view.focusProxy();
        const auto answer = surface ? surface->inputMethodQuery(query) : QVariant();
        if (query != Qt::ImCursorRectangle && query != Qt::ImInputItemClipRectangle)
            return answer;
        return QTransform::fromScale(1 / pixelsAPoint, 1 / pixelsAPoint).mapRect(answer.toRectF());
    }

protected:
    // The engine draws on a child of the view, and makes a new one now and then. Of its windows a list to
    // choose from is shown on the canvas, and a dialog is closed.
    bool eventFilter(QObject* object, QEvent* event) override
    {
        if (!engine_)
            return false;
        auto* widget = qobject_cast<QWidget*>(object);
        if (widget && widget == keyboard_)
            return typeIntoList(*event);
        const bool isWindow = widget && widget->isWindow() && widget->parent();
        if (event->type() == QEvent::ChildAdded) {
            static_cast<QChildEvent*>(event)->child()->installEventFilter(this);
        } else if (event->type() == QEvent::Paint && !grabbing_) {
            events_.changed();
            if (std::exchange(zooms_, false))
                fitWidth();  // the engine tells nothing if the width in pixels stays
        } else if (event->type() == QEvent::ParentChange && isWindow) {
            widget->setAttribute(Qt::WA_DontShowOnScreen);
        } else if (event->type() == QEvent::Show && isWindow) {
            if (widget->windowType() == Qt::Popup) {
                list_ = widget;
                // As a popup it would get every click of the application from now on, and at a wrong place.
                widget->overrideWindowFlags((widget->windowFlags() & ~Qt::WindowType_Mask) | Qt::Tool);
                keyboard_ = QApplication::focusWidget();
                if (keyboard_)
                    keyboard_->installEventFilter(this);
            } else {
                QMetaObject::invokeMethod(widget, &QWidget::close, Qt::QueuedConnection);
            }
        } else if (event->type() == QEvent::Hide && widget == list_) {
            list_ = nullptr;
            events_.changed();
        }
        return false;
    }

private:
    static std::set<HiddenBrowser*>& all()
    {
        static std::set<HiddenBrowser*> browsers;
        return browsers;
    }

    void close()
    {
        if (engine_)
            engine_->page.disconnect(this);
        engine_.reset();
    }

    static void send(QWidget* surface, QEvent& event)
    {
        if (surface)
            QCoreApplication::sendEvent(surface, &event);
    }

    // What takes a touch at this place of the view.
    QWidget* surfaceAt(QPointF place) const
    {
        const bool isOnList = list_ && QRectF(listPlace(), list_->size()).contains(place);
        return isOnList ? list_.data() : engine_->view.focusProxy();
    }

    struct Place {
        QPointF local, global;
    };

    Place placeOn(const QWidget* surface, QPointF place) const
    {
        if (!list_ || surface != list_)
            return {place, place};
        place -= listPlace();
        return {place, list_->pos() + place};
    }

    // The suggestions for a field know only a mouse: it marks the row below it, and its button takes the
    // marked one. A finger that has left the row where it landed takes none.
    static void choose(QListView& suggestions, Touch::Phase phase, const Place& at)
    {
        auto* rows = suggestions.viewport();
        const auto place = rows->mapFrom(suggestions.window(), at.local);
        const bool lands = phase == Touch::Phase::Began;
        const bool isTap = phase == Touch::Phase::Ended &&
                           suggestions.indexAt(place.toPoint()) == suggestions.currentIndex();
        if (!lands && !isTap)
            return;
        QMouseEvent mouse(lands ? QEvent::MouseMove : QEvent::MouseButtonRelease, place, at.global,
                          lands ? Qt::NoButton : Qt::LeftButton, Qt::NoButton, {});
        send(rows, mouse);
    }

    // The application's keys are for an open list, unless they are typed in a field.
    bool typeIntoList(QEvent& event)
    {
        const bool isKey = event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
        if (!isKey || !list_ || keyboard_->inputMethodQuery(Qt::ImEnabled).toBool())
            return false;
        type(event);
        return true;
    }

    // Suggestions get the escape key: if they were closed from here, the engine would open none for that
    // field any more. In other lists that key takes back the time that was chosen.
    void closeList()
    {
        if (!list_->findChild<QListView*>()) {
            list_->close();
            return;
        }
        for (const auto kind : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent escape(kind, Qt::Key_Escape, {});
            send(list_, escape);
        }
    }

    // The engine keeps the list within the display. Here it has to stay within the view.
    QPoint listPlace() const
    {
        const auto room = engine_->view.size() - list_->size();
        return {std::clamp(list_->x(), 0, std::max(0, room.width())),
                std::clamp(list_->y(), 0, std::max(0, room.height()))};
    }

    // When an address of this machine comes or goes, the engine drops all that it is loading, and tells only
    // of the page itself, not of its parts. So the first page is asked for until it came undisturbed, each
    // time a little later, since addresses change in a row and may be missing meanwhile.
    bool asksAgain(const QWebEngineLoadingInfo& load)
    {
        constexpr int networkChanged = -21, mostTries = 10;
        const bool isCut = load.errorCode() == networkChanged ||
                           addresses_ != QNetworkInterface::allAddresses() ||
                           (tries_ > 0 && load.status() == QWebEngineLoadingInfo::LoadFailedStatus);
        tries_ = isCut ? tries_ + 1 : 0;
        if (!isCut || first_.isEmpty() || tries_ > mostTries)
            return false;
        again_.start(2s);
        return true;
    }

    // A page that is wider than the view is drawn smaller. A script asks the page for its width: the engine
    // tells it in the screen's pixels, and often still that of the last zoom.
    void fitWidth()
    {
        engine_->page.runJavaScript(
            widthScript, QWebEngineScript::ApplicationWorld, [this](const QVariant& answer) {
                if (const auto told = answer.toList(); engine_ && told.size() == 3)
                    fitWidth(told[0].toDouble(), told[1].toDouble(), told[2].toDouble());
            });
    }

    void fitWidth(double begun, double room, double wide)
    {
        auto& page = engine_->page;
        const double width = engine_->view.width();
        if (std::exchange(pageBegun_, begun) != begun) {
            page.setZoomFactor(pixelsAPoint);
            fits_ = 0;
            lastResort_ = pixelsAPoint;
            excess_ = 0;
        }
        // Some pages are wider than any view, often by a menu that waits beside them, and would shrink for
        // ever. Such a page gets the first zoom that took most of its excess width away, or else its full
        // size.
        const bool isZoomed = std::abs(room * page.zoomFactor() / width - 1) < 0.01;
        if (!isZoomed) {
            zooms_ = true;
        } else if (wide > room * 1.01 && ++fits_ <= 4) {
            const double excess = wide - room;
            if (excess < std::exchange(excess_, excess) / 2 && lastResort_ == pixelsAPoint)
                lastResort_ = page.zoomFactor();
            page.setZoomFactor(fits_ <= 3 ? std::max(0.25, width / wide) : lastResort_);
            zooms_ = true;
        } else if (fits_ == 3) {
            ++fits_;  // the last zoom was of use, and stays
        }
    }

    Events events_;
    QUrl first_;                     // loaded again if disturbed, but not once the user has done anything
    QList<QHostAddress> addresses_;  // of this machine, when the load began
    int tries_ = 0;                  // how many loads in a row were disturbed
    QTimer again_;                   // then the page is loaded again, unless it goes on by itself
    std::unique_ptr<Engine> engine_ = std::make_unique<Engine>();
    QPointer<QWidget> list_, keyboard_, touched_;
    bool grabbing_ = false;
    double pageBegun_ = 0;  // tells pages apart
    int fits_ = 0;          // how often this page was fitted to the view
    double excess_ = 0;     // by how much it was too wide at the last fit
    double lastResort_ = pixelsAPoint;
    bool zooms_ = false;  // the page has a new zoom, and isn't painted so yet
};

HiddenBrowser::HiddenBrowser(Events events, const QByteArray& certificates) : events_(std::move(events))
{
    // A page that is still open at the end must go before the engine does, and on a display before the
    // application begins to take its windows apart.
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { close(); });
    [[maybe_unused]] static const bool once = (qAddPostRoutine([] {
                                                   for (auto* browser : all())
                                                       browser->close();
                                               }),
                                               true);
    all().insert(this);

    auto& [questions, profile, page, view] = *engine_;
    profile.setHttpUserAgent(profile.httpUserAgent() + " Mobile");
    page.settings()->setAttribute(QWebEngineSettings::ShowScrollBars, false);
    page.settings()->setAttribute(QWebEngineSettings::ErrorPageEnabled, false);
    page.settings()->setAttribute(QWebEngineSettings::JavascriptCanOpenWindows, false);
    page.settings()->setUnknownUrlSchemePolicy(QWebEngineSettings::DisallowUnknownUrlSchemes);
    QWebEngineScript script;
    script.setSourceCode(pageScript);
    script.setInjectionPoint(QWebEngineScript::DocumentCreation);
    script.setWorldId(QWebEngineScript::MainWorld);
    script.setRunsOnSubFrames(true);
    page.scripts().insert(script);
    page.setBackgroundColor(Qt::white);
    page.setZoomFactor(pixelsAPoint);
    connect(&page, &Page::urlChanged, this, [this] { events_.answered(); });
    connect(&page, &Page::loadingChanged, this, [this](const QWebEngineLoadingInfo& load) {
        if (load.status() == QWebEngineLoadingInfo::LoadStartedStatus) {
            addresses_ = QNetworkInterface::allAddresses();
            again_.stop();
            return events_.started();
        }
        if (asksAgain(load))
            return;
        fitWidth();
        events_.ended(load.status() == QWebEngineLoadingInfo::LoadSucceededStatus);
    });
    again_.setSingleShot(true);
    connect(&again_, &QTimer::timeout, this, [this] {
        if (engine_)
            first_.isEmpty() ? events_.ended(false) : engine_->page.load(first_);
    });
    page.composed = events_.composed;
    questions.asked = events_.asked;
    profile.installUrlSchemeHandler(Questions::scheme, &questions);
    connect(&page, &Page::contentsSizeChanged, this, [this] { fitWidth(); });
    connect(&page, &Page::featurePermissionRequested, this, [this](const QUrl& asking, Page::Feature what) {
        // Nobody is asked, and the page would wait for the answer for ever.
        engine_->page.setFeaturePermission(asking, what, Page::PermissionDeniedByUser);
    });
    connect(&page, &Page::newWindowRequested, this, [this](const QWebEngineNewWindowRequest& request) {
        // There is one window, and it is the canvas.
        const auto url = request.requestedUrl();
        if (request.isUserInitiated() && (url.scheme() == "https" || url.scheme() == "http"))
            QMetaObject::invokeMethod(
                &engine_->page, [this, url] { engine_->page.load(url); }, Qt::QueuedConnection);
    });
    connect(&page, &Page::certificateError, this,
            [trusted = QSslCertificate::fromData(certificates)](QWebEngineCertificateError error) {
                if (error.type() == QWebEngineCertificateError::CertificateAuthorityInvalid &&
                    trusted.contains(error.certificateChain().value(0)))
                    error.acceptCertificate();
                else
                    error.rejectCertificate();
            });

    view.installEventFilter(this);
    for (auto* child : view.children())
        child->installEventFilter(this);
    auto font = view.font();  // the list of suggestions for a field inherits it
    font.setPixelSize(int(QFontInfo(font).pixelSize() * pixelsAPoint));
    view.setFont(font);
    view.setContextMenuPolicy(Qt::NoContextMenu);
    view.setAttribute(Qt::WA_DontShowOnScreen);
    view.setAttribute(Qt::WA_QuitOnClose, false);
    view.show();
}

class WebEngine : public BrowserEngine {
public:
    // Pictures are read back for the canvas anyway, so the engine draws without OpenGL. It wants a shared
    // context all the same, which is made only now: before the application object it would slow every start.
    WebEngine()
    {
        QLoggingCategory::setFilterRules(QStringLiteral("qt.webenginecontext.info=false"));
        QWebEngineUrlScheme questions(Questions::scheme);
        questions.setSyntax(QWebEngineUrlScheme::Syntax::Path);
        questions.setFlags(QWebEngineUrlScheme::SecureScheme | QWebEngineUrlScheme::CorsEnabled |
                           QWebEngineUrlScheme::ContentSecurityPolicyIgnored);
        QWebEngineUrlScheme::registerScheme(questions);
        QtWebEngineQuick::initialize();
        QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
        auto flags = qgetenv("QTWEBENGINE_CHROMIUM_FLAGS") +
                     " --disable-gpu --disable-smooth-scrolling --touch-events=enabled";
        if (geteuid() == 0)
            flags += " --no-sandbox";  // it refuses to start as root otherwise
        qputenv("QTWEBENGINE_CHROMIUM_FLAGS", flags.trimmed());
    }

    std::unique_ptr<Browser> makeBrowser(Browser::Events events, const QByteArray& certificates) override
    {
        return std::make_unique<HiddenBrowser>(std::move(events), certificates);
    }
};

}  // namespace
}  // namespace ui

OFFER_MODULE(ui::BrowserEngine, ui::WebEngine)
