#pragma once

#include "ui/kit/alert.h"
#include "ui/kit/responder.h"

#include <QEvent>
#include <QImage>
#include <QUrl>
#include <QVariant>

#include <functional>
#include <memory>

namespace ui {

// A web page that is on no screen: what the module "webengine" gives to WebView. Lengths are points.
class Browser {
public:
    struct Events {
        std::function<void()> started;
        std::function<void()> answered;  // the page of another address is there, but still loads
        std::function<void(bool loaded)> ended;
        std::function<void()> changed;                      // it looks different now
        std::function<void(const QString& text)> composed;  // a composition has ended, and left this text
        // The page's scripts wait for the answer, which is as for showAlert().
        std::function<void(const Alert& question, const std::function<void(int, const QString&)>& answered)>
            asked;
    };

    virtual ~Browser() = default;

    virtual void load(const QUrl& url) = 0;
    virtual void stop() = 0;

    virtual void resize(QSizeF size) = 0;
    virtual QImage picture() = 0;

    virtual void touch(Touch::Phase phase, QPointF place, std::chrono::milliseconds time) = 0;
    virtual void scroll(QPointF place, QPointF way) = 0;  // the content moves that way
    virtual void type(QEvent& event) = 0;
    virtual QVariant inputMethodQuery(Qt::InputMethodQuery query) const = 0;
};

class BrowserEngine {
public:
    virtual ~BrowserEngine() = default;
    // The certificates (PEM) are trusted beside the system's own.
    virtual std::unique_ptr<Browser> makeBrowser(Browser::Events events, const QByteArray& certificates) = 0;
};

}  // namespace ui
