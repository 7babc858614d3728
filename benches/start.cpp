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

struct Starts {
    std::vector<double> times, memories;
};

void start(const QString& what, Starts& starts)
{
    QProcess process;
    QElapsedTimer clock;
    clock.start();
    process.start(QCoreApplication::applicationFilePath(), {what});
    if (!process.waitForReadyRead(20000))
        qFatal("no picture: %s", process.readAllStandardError().constData());
    starts.times.push_back(double(clock.nsecsElapsed()) / 1e6);
    starts.memories.push_back(bench::memoryOf(process.processId()));
    process.kill();
    process.waitForFinished();
}

double median(std::vector<double> values)
{
    std::ranges::sort(values);
    return values[values.size() / 2];
}

}  // namespace

int main(int argc, char** argv)
{
    if (argc > 1)
        return show(argc, argv, QString::fromUtf8(argv[1]));
    QCoreApplication application(argc, argv);
    Starts label, window;
    for (int i = 0; i < 15; ++i) {  // in turns, so that both meet the same load
        start("label", label);
        start("window", window);
    }
    bench::report("start to the first picture", {median(window.times), "ms"},
                  "a plain Qt window with a label", {median(label.times), "ms"});
    bench::report("memory then", {median(window.memories), "MiB"}, "a plain Qt window with a label",
                  {median(label.memories), "MiB"});
}
