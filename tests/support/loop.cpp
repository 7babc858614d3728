#include "support/loop.h"

#include <QCoreApplication>
#include <QElapsedTimer>

namespace testing_support
{

bool until(const std::function<bool()>& condition)
{
    QElapsedTimer waiting;
    waiting.start();
    while (!condition()) {
        if (waiting.elapsed() > 5000)
            return false;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents, 10);
    }
    return true;
}

}  // namespace testing_support
