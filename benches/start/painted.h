#pragma once

#include <QEvent>
#include <QTimer>
#include <QWidget>

#include <cstdio>
#include <functional>

namespace bench {

// Prints a line when the widget has first been painted with what is waited for.
class Painted : public QObject {
public:
    Painted(QWidget& widget, std::function<bool()> isComplete) : isComplete_(std::move(isComplete))
    {
        widget.installEventFilter(this);
    }

    bool eventFilter(QObject* widget, QEvent* event) override
    {
        if (event->type() == QEvent::Paint && isComplete_()) {
            widget->removeEventFilter(this);
            QTimer::singleShot(0, [] {
                std::puts("painted");
                std::fflush(stdout);
            });
        }
        return false;
    }

private:
    std::function<bool()> isComplete_;
};

}  // namespace bench
