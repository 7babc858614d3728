#pragma once

#include <QEvent>
#include <QTimer>
#include <QWidget>

#include <cstdio>
#include <functional>

namespace bench {

// Prints a line when a widget, or any of the application, has first been painted with what is waited for.
class Painted : public QObject {
public:
    Painted(QObject& watched, std::function<bool()> isComplete)
        : watched_(watched), isComplete_(std::move(isComplete))
    {
        watched.installEventFilter(this);
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Paint && isComplete_()) {
            watched_.removeEventFilter(this);
            QTimer::singleShot(0, [] {
                std::puts("painted");
                std::fflush(stdout);
            });
        }
        return false;
    }

private:
    QObject& watched_;
    std::function<bool()> isComplete_;
};

}  // namespace bench
