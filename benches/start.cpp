// From the start of the process to the first picture, and the memory it takes then: the application's own
// window beside a plain Qt window with one Chinese label. The program starts itself for each.
#include "benches/memory.h"
#include "benches/report.h"
#include "platform/settings.h"
#include "ui/demo/demo.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/window.h"

#include <QApplication>
#include <QLabel>
#include <QProcess>
#include <QWidget>

namespace {

class FirstPicture : public QObject {
public:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Paint && !std::exchange(seen_, true))
            QTimer::singleShot(0, [] {
                std::puts("painted");
                std::fflush(stdout);
            });
        return false;
    }

private:
    bool seen_ = false;
};

int show(int argc, char** argv, const QString& what)
{
    QApplication application(argc, argv);
    FirstPicture picture;
    if (what == "label") {
        QLabel label(QStringLiteral("智能家居"));
        label.resize(360, 640);
        label.installEventFilter(&picture);
        label.show();
        return QApplication::exec();
    }
    if (!platform::startWithSettings())
        return 1;
    const auto window = std::make_shared<ui::Window>();
    window->makeKeyAndVisible();
    window->setRootController(std::make_shared<ui::NavigationController>(demo::makeList()));
    window->canvas().installEventFilter(&picture);
    window->canvas().show();
    return QApplication::exec();
}

struct Start {
    double time, memory;
};

Start start(const QString& what)
{
    std::vector<double> times, memories;
    for (int i = 0; i < 9; ++i) {
        QProcess process;
        QElapsedTimer clock;
        clock.start();
        process.start(QCoreApplication::applicationFilePath(), {what});
        if (!process.waitForReadyRead(20000))
            qFatal("no picture: %s", process.readAllStandardError().constData());
        times.push_back(double(clock.nsecsElapsed()) / 1e6);
        memories.push_back(bench::memoryOf(process.processId()));
        process.kill();
        process.waitForFinished();
    }
    std::ranges::sort(times);
    std::ranges::sort(memories);
    return {times[times.size() / 2], memories[memories.size() / 2]};
}

}  // namespace

int main(int argc, char** argv)
{
    if (argc > 1)
        return show(argc, argv, QString::fromUtf8(argv[1]));
    QCoreApplication application(argc, argv);
    const auto label = start("label"), window = start("window");
    bench::report("start to the first picture", {window.time, "ms"}, "a plain Qt window with a label",
                  {label.time, "ms"});
    bench::report("memory then", {window.memory, "MiB"}, "a plain Qt window with a label",
                  {label.memory, "MiB"});
}
