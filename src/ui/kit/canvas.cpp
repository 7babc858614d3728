#include "ui/kit/canvas.h"

#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/timeofday.h"
#include "ui/kit/keyboard.h"
#include "ui/kit/statusbar.h"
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

protected:
    // No page is made for a screen lower than this: a wider window has margins at both sides.
    static constexpr double leastHeight = 480;
    double scale() const { return std::min(width() / 320.0, height() / leastHeight); }
    double margin() const { return (width() - 320 * scale()) / 2; }
    QPointF toWindow(QPointF position) const { return (position - QPointF(margin(), 0)) / scale(); }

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
        withoutAnimation([&] { window_.setFrame(QRectF(0, 0, 320, height() / scale())); });
    }

    void paintEvent(QPaintEvent* event) override
    {
        QPainter painter(this);
        if (margin() > 0) {
            painter.fillRect(rect(), QColor(0x2b, 0x2f, 0x33));
            painter.setClipRect(QRectF(margin(), 0, 320 * scale(), height()));
            painter.translate(margin(), 0);
        }
        painter.scale(scale(), scale());
        const QRectF part = event->rect();
        window_.render(painter, event->rect() == rect() ? QRectF() : part);
        if (part.top() < 20 * scale())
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
        return QRectF(place.topLeft() * scale() + QPointF(margin(), 0), place.size() * scale())
            .toAlignedRect();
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
    QPointF stroke_;  // how far the wheel has just been turned each way, without a rest
    Ms lastWheel_{-10000};
};

}  // namespace

std::unique_ptr<QWidget> makeCanvas(Window& window)
{
    return std::make_unique<Canvas>(window);
}

}  // namespace ui
