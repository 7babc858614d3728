#include "platform/modules.h"
#include "ui/kit/browser.h"

#include <QtWebEngineQuick/qtwebenginequickglobal.h>
#include <QCoreApplication>
#include <QLoggingCategory>
#include <QMouseEvent>
#include <QQuickWindow>
#include <QSslCertificate>
#include <QWebEngineCertificateError>
#include <QWebEngineCookieStore>
#include <QWebEngineProfile>
#include <QWebEngineSettings>
#include <QWebEngineView>

#include <set>

#include <unistd.h>

namespace ui {
namespace {

constexpr double pixelsAPoint = 2;

class Page : public QWebEnginePage {
public:
    using QWebEnginePage::QWebEnginePage;

protected:
    // There is one window, and it is the canvas.
    QWebEnginePage* createWindow(WebWindowType) override { return this; }
    void javaScriptAlert(const QUrl&, const QString&) override {}
    bool javaScriptConfirm(const QUrl&, const QString&) override { return false; }
    bool javaScriptPrompt(const QUrl&, const QString&, const QString&, QString*) override { return false; }
    QStringList chooseFiles(FileSelectionMode, const QStringList&, const QStringList&) override { return {}; }
};

// The engine's objects, in the order in which they need each other. Nothing of a profile without a name is
// written to the disk.
struct Engine {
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

    void load(const QUrl& url) override { engine_->page.load(url); }
    void stop() override { engine_->view.stop(); }
    void clearCookies() override { engine_->profile.cookieStore()->deleteAllCookies(); }
    void clearCache() override { engine_->profile.clearHttpCache(); }
    void resize(QSizeF size) override { engine_->view.resize((size * pixelsAPoint).toSize()); }

    QImage picture() override
    {
        grabbing_ = true;
        auto image = engine_->view.grab().toImage();
        grabbing_ = false;
        return image;
    }

    void tap(QPointF place) override
    {
        place *= pixelsAPoint;
        QFocusEvent focus(QEvent::FocusIn);
        QMouseEvent press(QEvent::MouseButtonPress, place, place, Qt::LeftButton, Qt::LeftButton, {});
        QMouseEvent release(QEvent::MouseButtonRelease, place, place, Qt::LeftButton, Qt::NoButton, {});
        for (auto* event : std::initializer_list<QEvent*>{&focus, &press, &release})
            type(*event);
    }

    void scroll(QPointF place, QPointF way) override
    {
        // The engine reads only the angle: 120 are three lines of 20 pixels.
        place *= pixelsAPoint;
        const auto pixels = (way * pixelsAPoint).toPoint();
        QWheelEvent event(place, place, pixels, pixels * 2, Qt::NoButton, {}, Qt::NoScrollPhase, false);
        type(event);
    }

    void type(QEvent& event) override
    {
        if (auto* surface = engine_->view.focusProxy())
            QCoreApplication::sendEvent(surface, &event);
    }

    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override
    {
        auto* surface = engine_->view.focusProxy();
        const auto answer = surface ? surface->inputMethodQuery(query) : QVariant();
        if (query != Qt::ImCursorRectangle && query != Qt::ImInputItemClipRectangle)
            return answer;
        return QTransform::fromScale(1 / pixelsAPoint, 1 / pixelsAPoint).mapRect(answer.toRectF());
    }

protected:
    // The engine draws on a child of the view, and makes a new one now and then.
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::ChildAdded)
            static_cast<QChildEvent*>(event)->child()->installEventFilter(this);
        else if (event->type() == QEvent::Paint && !grabbing_)
            events_.changed();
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

    void fitWidth()
    {
        auto& page = engine_->page;
        const double wide = page.contentsSize().width() / engine_->view.width();
        if (wide > 1.01)
            page.setZoomFactor(std::max(0.25, page.zoomFactor() / wide));
    }

    Events events_;
    std::unique_ptr<Engine> engine_ = std::make_unique<Engine>();
    bool grabbing_ = false;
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

    auto& [profile, page, view] = *engine_;
    profile.setHttpUserAgent(profile.httpUserAgent() + " Mobile");
    page.settings()->setAttribute(QWebEngineSettings::ShowScrollBars, false);
    page.settings()->setUnknownUrlSchemePolicy(QWebEngineSettings::DisallowUnknownUrlSchemes);
    page.setBackgroundColor(Qt::white);
    page.setZoomFactor(pixelsAPoint);
    connect(&page, &Page::loadStarted, this, [this] {
        engine_->page.setZoomFactor(pixelsAPoint);
        events_.started();
    });
    connect(&page, &Page::loadFinished, this, [this](bool loaded) { events_.ended(loaded); });
    connect(&page, &Page::contentsSizeChanged, this, [this] { fitWidth(); });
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
        QtWebEngineQuick::initialize();
        QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
        auto flags = qgetenv("QTWEBENGINE_CHROMIUM_FLAGS") + " --disable-gpu --disable-smooth-scrolling";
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
