#include "platform/mainloop.h"
#include "benches/report.h"

#include <QCoreApplication>

// Calls in a later turn of the main loop: everything that comes from another thread passes here.
int main(int argc, char** argv)
{
    QCoreApplication application(argc, argv);
    constexpr int calls = 10000;
    int left = 0;
    const auto runAll = [&](auto&& postOne) {
        left = calls;
        for (int i = 0; i < calls; ++i)
            postOne();
        while (left > 0)
            QCoreApplication::processEvents();
    };
    const auto ours = bench::medianTime(21, [&] { runAll([&] { platform::post([&] { --left; }); }); });
    const auto qt = bench::medianTime(21, [&] {
        runAll([&] { QMetaObject::invokeMethod(&application, [&] { --left; }, Qt::QueuedConnection); });
    });
    bench::report("10,000 posts to the main loop", ours, "Qt's queued calls", qt);
}
