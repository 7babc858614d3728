#pragma once

#include "platform/mainloop.h"
#include "ui/kit/image.h"
#include "ui/kit/window.h"

// A phone for tests: a window without a widget, a finger, and the running clock in hand.
class Screen {
public:
    explicit Screen(QSizeF size = QSizeF(320, 568));
    explicit Screen(std::shared_ptr<ui::Window> window);  // with the application's own window
    ~Screen();

    ui::Window& window() { return *window_; }
    platform::HandClock& clock() { return clock_; }
    // Lets time pass.
    void wait(platform::Ms time) { clock_.move(time); }

    void press(QPointF place);
    void moveTo(QPointF place);
    void release();
    void tap(QPointF place);
    void tap(const ui::View& view);  // in its middle
    void tapText(const QString& text);

    // The foremost view that shows this text, or none. A field may show it in place of an input.
    const ui::View* find(const QString& text);
    // A drag in ten steps; a quick one leaves a scroll view gliding.
    void drag(QPointF from, QPointF to, platform::Ms time = platform::Ms(300));

    // The keyboard, as the canvas gets it.
    void type(const QString& text);
    void key(Qt::Key key, Qt::KeyboardModifiers modifiers = {});
    // An input method composes a text, and commits one.
    void compose(const QString& text);
    void commit(const QString& text);

    // The picture as it is now; save() leaves it in build/pictures/NAME.png for people to look at.
    QImage picture(double scale = 2);
    void save(const QString& name);

private:
    platform::HandClock clock_;
    std::shared_ptr<ui::Window> window_;
    QPointF place_;
};

// A square of one colour.
ui::Image plainImage(const QColor& color, int side = 20);
