#include "support/loop.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTimer>

namespace testing_support {

bool until(const std::function<bool()>& condition)
{
    QElapsedTimer waiting;
    waiting.start();
    QTimer tick;  // the condition may come to hold without an event
    tick.start(5);
    while (!condition()) {
        if (waiting.elapsed() > 5000)
            return false;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents);
    }
    return true;
}

}  // namespace testing_support
