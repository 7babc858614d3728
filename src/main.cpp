#include "platform/settings.h"
#include "ui/demo/demo.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/window.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QWidget>

#include <cstdio>

namespace {

int complain(const QString& fault)
{
    std::fprintf(stderr, "smarthome: %s\n", qUtf8Printable(fault));
    return 1;
}

bool hasDisplay()
{
#ifdef Q_OS_LINUX
    return !qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") || !qEnvironmentVariableIsEmpty("DISPLAY") ||
           !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY");
#else
    return true;
#endif
}

}  // namespace

int main(int argc, char** argv)
{
    if (!hasDisplay())
        return complain(QStringLiteral("there is no display to open the window on"));
    QApplication application(argc, argv);
    QCommandLineParser options;
    options.addHelpOption();
    options.addOption(
        {QStringLiteral("settings"), QStringLiteral("The settings to run with."), QStringLiteral("file")});
    options.addOption({QStringLiteral("demo"), QStringLiteral("Show the controls of the view kit.")});
    options.process(application);
    if (const auto fault = platform::loadSettings(options.value(QStringLiteral("settings")));
        !fault.isEmpty())
        return complain(fault);

    const auto window = std::make_shared<ui::Window>();
    window->makeKeyAndVisible();
    window->setRootController(std::make_shared<ui::NavigationController>(demo::makeList()));
    window->canvas().setWindowTitle(QStringLiteral("智能家居"));
    window->canvas().show();
    return QApplication::exec();
}
