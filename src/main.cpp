#include "allpages.h"
#include "app/firstpicture.h"
#include "app/settingscheck.h"
#include "home/inturn.h"
#include "model/userdefault.h"
#include "platform/files.h"
#include "platform/http.h"
#include "platform/settings.h"
#include "ui/demo/demo.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/readahead.h"
#include "ui/kit/window.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/pages/krwindow.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QFile>
#include <QWidget>

#include <fcntl.h>
#include <sys/file.h>
#include <cstdio>
#include <thread>

namespace {

constexpr platform::Ms longestEnd{5000};  // of the process, once its window is closed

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

// Two applications would overwrite each other's files, so the folder is locked until the process ends. Once
// its window is closed, the lock is a shared one: then the next start waits for that end.
int documents = -1;

bool holdsDocuments()
{
    documents = open(QFile::encodeName(platform::documentsFolder()).constData(), O_RDONLY | O_CLOEXEC);
    while (documents >= 0 && flock(documents, LOCK_EX | LOCK_NB) != 0) {
        if (flock(documents, LOCK_SH | LOCK_NB) != 0 || platform::now() > 2 * longestEnd)
            return false;
        flock(documents, LOCK_UN);
        std::this_thread::sleep_for(platform::Ms(20));  // no main loop runs yet
    }
    return true;
}

void showDemo()
{
    const auto& window = ui::KRWindow::sharedWindow();
    window->makeKeyAndVisible();
    window->setRootController(std::make_shared<ui::NavigationController>(demo::makeList()));
    window->canvas().show();
}

// The window and the stack outlive main. Their pages are closed before, since they stop and save things as
// they close, which needs the rest of the application.
void closePages()
{
    ui::KRWindow::sharedWindow()->showOnlyRootPage();
    auto& stack = ui::JJNavigationController::sharedInstance();
    stack.setAccepts({});
    stack.setViewControllers({std::make_shared<ui::Controller>()});
    QCoreApplication::sendPostedEvents();  // tasks that haven't run yet hold pages
}

// The window is gone, but what was tapped last is still carried out: the process stays until each command has
// had its turn and no request is under way. Other datagrams to the hubs at home have the first half second.
void finish()
{
    QApplication::setQuitOnLastWindowClosed(false);
    flock(documents, LOCK_SH);
    closePages();
    platform::preferences().finish();  // the desktop may end the session before the process has ended
    const auto areCommandsGiven = std::make_shared<bool>(false);
    home::afterCommands([=] { *areCommandsGiven = true; });
    platform::every(nullptr, platform::Ms(500), [=, end = platform::now() + longestEnd] {
        if ((*areCommandsGiven && platform::requestsUnderWay() == 0) || platform::now() >= end)
            QCoreApplication::exit();
    });
}

void showApplication()
{
    QObject::connect(qApp, &QGuiApplication::lastWindowClosed, finish);
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, closePages);  // before the preferences are written
    registerAllPages();
    model::ZDUserDefault::sharedDefault();  // says which preferences are secrets
    if (const auto fault = platform::documentsFault(); !fault.isEmpty())
        complain(fault);
    // The window comes after the store's answer, lest it cover the question for the store's password.
    platform::preferences().openKeyStore(platform::systemKeyStore(), app::launchAndShow);
}

}  // namespace

int main(int argc, char** argv)
{
    if (!hasDisplay())
        return complain(QStringLiteral("there is no display to open the window on"));
    QApplication application(argc, argv);
    QApplication::setApplicationVersion(QStringLiteral("1.0"));  // the cloud is told at each login
    QCommandLineParser options;
    options.addHelpOption();
    options.addOption(
        {QStringLiteral("settings"), QStringLiteral("The settings to run with."), QStringLiteral("file")});
    options.addOption({QStringLiteral("demo"), QStringLiteral("Show the controls of the view kit.")});
    options.process(application);  // may exit, so no thread runs yet
    if (const auto stray = options.positionalArguments(); !stray.isEmpty())
        return complain(QStringLiteral("nothing is known of \"%1\"; --help tells the options").arg(stray[0]));
    const std::jthread keyStore(platform::prepareSystemKeyStore);
    const ui::ReadAhead readAhead;
    if (const auto fault = platform::loadSettings(options.value(QStringLiteral("settings")));
        !fault.isEmpty())
        return complain(fault);
    const auto faults = app::checkSettings();
    for (const auto& fault : faults.fatal + faults.others)
        complain(fault);
    if (!faults.fatal.isEmpty())
        return 1;

    ui::KRWindow::sharedWindow()->canvas().setWindowTitle(QStringLiteral("智能家居"));
    if (options.isSet(QStringLiteral("demo")))
        showDemo();
    else if (holdsDocuments())
        showApplication();
    else
        return complain(
            QStringLiteral("it is running already, with the files of %1").arg(platform::documentsFolder()));
    return QApplication::exec();
}
