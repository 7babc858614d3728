#include "ui/kit/canvas.h"

#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/timeofday.h"
#include "ui/kit/keyboard.h"
#include "ui/kit/statusbar.h"
#include "ui/kit/toast.h"
#include "ui/kit/touches.h"
#include "ui/kit/window.h"

#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QMouseEvent>
#include <QScreen>
#include <QWheelEvent>
#include <QWidget>
#include <QWindow>

namespace ui {
namespace {

class Canvas : public QWidget {
public:
    explicit Canvas(Window& window) : window_(window)
    {
        setAttribute(Qt::WA_OpaquePaintEvent);
        setAttribute(Qt::WA_InputMethodEnabled);
        setFocusPolicy(Qt::StrongFocus);
        setMinimumSize(160, 240);
        resize(firstSize());
        followTime();
        network_ = platform::observe(platform::phonenotice::reachabilityChanged, [this](const auto&) {
            connected_ = isConnected();
            update();
        });
    }

    // Lays the window on its side, its right edge on top, for a page that is read sideways, or upright again.
    // One that is wide already, fills the screen or has no room to lie there only turns what it shows. A
    // screen that is too narrow even for the usual window is a phone's, and is turned by hand.
    void turn()
    {
        constexpr auto filling = Qt::WindowMaximized | Qt::WindowFullScreen;
        const bool fills = windowState() & filling;
        const int room = screen()->size().width();
        isTurned_ = window_.isSideways() && room >= firstSize().height();
        const bool lies = isTurned_ && width() < height() && height() <= room && !fills && !keepsSize();
        const QRect now = geometry(), before = std::exchange(upright_, lies ? now : QRect());
        if (lies) {
            take({now.topLeft(), now.size().transposed()});
        } else if (before.isValid()) {
            // Near the screen's right edge the desktop has moved it to the left, so that it could lie there.
            // Who drags it moves it up or down, too.
            const bool isDragged = !fills && now.y() != before.y();
            const QRect next(isDragged ? now.topLeft() : before.topLeft(), before.size());
            setWindowState(windowState() & ~filling);
            take(next);
            if (fills) {  // a Wayland desktop gives it the size back that it had on its side
                platform::after(&window_, 300ms, [this, next] {
                    if (!window_.isSideways())
                        take(next);
                });
            }
        }
        hasTurned_ = true;
        resizeEvent(nullptr);
        update();
    }

protected:
    // The widget itself would believe in its new size even where the desktop refuses it.
    void take(const QRect& place)
    {
        windowHandle() ? windowHandle()->setGeometry(place) : setGeometry(place);
    }

    // On Wayland a window is as large as it says, even where the desktop shows only a part of it, as in a
    // tile. So there one that has been given another size keeps it.
    bool keepsSize() const
    {
        return QGuiApplication::platformName().startsWith(QLatin1String("wayland")) && size() != firstSize();
    }

    // No page is made for a screen lower than this: a wider window has margins at both sides.
    static constexpr double leastHeight = 480;
    QSizeF phone() const { return isTurned_ ? QSizeF(size()).transposed() : QSizeF(size()); }
    double scale() const { return std::min(phone().width() / 320, phone().height() / leastHeight); }
    QTransform toCanvas() const
    {
        const double margin = (phone().width() - 320 * scale()) / 2;
        const QTransform upright(scale(), 0, 0, scale(), margin, 0);
        return isTurned_ ? upright * QTransform(0, -1, 1, 0, 0, height()) : upright;
    }
    QPointF toWindow(QPointF position) const { return toCanvas().inverted().map(position); }

    // 360 x 640, or what a low screen has room for beside the window's title.
    QSize firstSize() const
    {
        constexpr int title = 40;
        const QSize usual(360, 640), room = screen()->availableSize();
        return room.height() >= usual.height() ? usual
                                               : usual.scaled(room - QSize(0, title), Qt::KeepAspectRatio);
    }

    void resizeEvent(QResizeEvent*) override
    {
        withoutAnimation([&] { window_.setFrame(QRectF(0, 0, 320, phone().height() / scale())); });
        placeToastAgain();
    }

    void paintEvent(QPaintEvent* event) override
    {
        QPainter painter(this);
        const QRectF page = toCanvas().mapRect(window_.bounds()), part = event->rect();
        if (page.toRect() != rect()) {
            painter.fillRect(rect(), QColor(0x2b, 0x2f, 0x33));
            painter.setClipRect(page);
        }
        painter.setTransform(toCanvas());
        window_.render(painter, event->rect() == rect() ? QRectF() : part);
        if (toCanvas().mapRect(QRectF(0, 0, 320, 20)).intersects(part))
            drawStatusBar(painter, window_.statusBar(), 320, platform::timeOfDay().time(), connected_);
    }

    // The status bar shows minutes.
    void followTime()
    {
        const Ms left(60000 - platform::timeOfDay().time().msecsSinceStartOfDay() % 60000);
        platform::after(&window_, left, [this] {
            update();
            followTime();
        });
    }

    // Qt turns a finger on a touchscreen into mouse events. When the desktop takes the touch away, such as
    // for a gesture of its own, the widget only sees the mouse released. Just before, the native window gets
    // a TouchCancel.
    void showEvent(QShowEvent*) override { window()->windowHandle()->installEventFilter(this); }
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::TouchCancel)
            window_.touch(Touch::Phase::Cancelled, {});
        return false;
    }

    void mousePressEvent(QMouseEvent* event) override { hand(Touch::Phase::Began, event); }
    void mouseDoubleClickEvent(QMouseEvent* event) override
    {
        // The desktop decides what is a double click: it knows the user's setting, and how long this one has
        // waited here. So it counts as one, however late it comes.
        touchDone();
        hand(Touch::Phase::Began, event);
    }
    void mouseMoveEvent(QMouseEvent* event) override { hand(Touch::Phase::Moved, event); }
    void mouseReleaseEvent(QMouseEvent* event) override { hand(Touch::Phase::Ended, event); }

    void hand(Touch::Phase phase, QMouseEvent* event)
    {
        if (phase == Touch::Phase::Began && std::exchange(hasTurned_, false) && isSoonAfterTouch())
            return;  // the second half of a double click is meant for what lay here before
        if (phase == Touch::Phase::Moved || event->button() == Qt::LeftButton)
            window_.touch(phase, toWindow(event->position()));
    }

    QPointF wayOf(const QWheelEvent& event) const
    {
        // On X11 pixelDelta() is in units of the driver's own. On Wayland it leaves out what is less than a
        // pixel, and adds it to the next event; the angle would count that twice.
        static const bool isX11 = QGuiApplication::platformName() == QLatin1String("xcb");
        const QPoint pixels = event.pixelDelta(), angle = event.angleDelta();
        const bool isLess = event.phase() != Qt::NoScrollPhase && angle.manhattanLength() < 24;
        return !isX11 && (!pixels.isNull() || isLess) ? QPointF(pixels) / scale() : QPointF(angle) / 3;
    }

    void wheelEvent(QWheelEvent* event) override
    {
        QPointF way = wayOf(*event);
        if (isTurned_)
            way = {-way.y(), way.x()};
        // Two fingers on a touchpad seldom move quite straight, and the least way to the side turns a page.
        // So only the main direction of the last hundred points counts, and a slip of a few points to the
        // side doesn't.
        const auto now = platform::now();
        if (now - lastWheel_ > 150ms)
            stroke_ = {};
        lastWheel_ = now;
        constexpr double memory = 100, slip = 12;
        const QPointF by(std::abs(way.x()), std::abs(way.y()));
        stroke_ = stroke_ * std::exp(-(by.x() + by.y()) / memory) + by;
        stroke_.x() > std::max(slip, stroke_.y()) ? way.setY(0) : way.setX(0);
        if (!way.isNull())
            window_.turnWheel(toWindow(event->position()), way);
    }

    void keyPressEvent(QKeyEvent* event) override { type(*event); }
    void keyReleaseEvent(QKeyEvent* event) override { type(*event); }
    void inputMethodEvent(QInputMethodEvent* event) override
    {
        if (!isTakenAlready(*event))
            type(*event);
    }

    void type(QEvent& event)
    {
        touchBegan(window_);
        if (auto* focus = window_.firstResponder())
            focus->keyboardEvent(event);
        else
            event.ignore();
    }

    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override
    {
        auto* focus = window_.firstResponder();
        if (!focus)
            return query == Qt::ImEnabled ? QVariant(false) : QVariant();
        const QVariant answer = focus->inputMethodQuery(query);
        if (query != Qt::ImCursorRectangle && query != Qt::ImInputItemClipRectangle)
            return answer;
        const QRectF place = focus->toWindow().mapRect(answer.toRectF());
        // Input methods read whole pixels only.
        return toCanvas().mapRect(place).toAlignedRect();
    }

    bool focusNextPrevChild(bool) override { return false; }  // the focused field gets the tab key

private:
    static bool isConnected()
    {
        return platform::phone().network->reachability() != platform::Reachability::None;
    }

    Window& window_;
    platform::Registration network_;
    bool connected_ = isConnected();
    bool isTurned_ = false;
    bool hasTurned_ = false;  // since the last touch
    QRect upright_;           // the place to return to
    QPointF stroke_;          // how far the wheel has just been turned each way, without a rest
    Ms lastWheel_{-10000};
};

}  // namespace

std::unique_ptr<QWidget> makeCanvas(Window& window)
{
    return std::make_unique<Canvas>(window);
}

void turnCanvas(QWidget& canvas)
{
    static_cast<Canvas&>(canvas).turn();
}

}  // namespace ui
