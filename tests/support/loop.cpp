#include "support/loop.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTimer>

namespace testing_support {

bool until(const std::function<bool()>& condition, std::chrono::seconds atMost)
{
    QElapsedTimer waiting;
    waiting.start();
    QTimer tick;  // the condition may come to hold without an event
    tick.start(5);
    while (!condition()) {
        if (waiting.hasExpired(std::chrono::milliseconds(atMost).count()))
            return false;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents);
    }
    return true;
}

}  // namespace testing_support
