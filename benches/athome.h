// The whole application in the simulated home, in real time.
#pragma once

#include "allpages.h"
#include "app/krhomevc.h"
#include "app/krmainvc.h"
#include "cloud/user/usersdk.h"
#include "model/userdefault.h"
#include "ui/pages/krwindow.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QEventLoop>
#include <QTimer>
#include <QWidget>

namespace bench {

inline void runUntil(const std::function<bool()>& condition)
{
    const QDeadlineTimer limit(std::chrono::seconds(30));
    QTimer wake;
    wake.start(1);
    while (!condition()) {
        if (limit.hasExpired())
            qFatal("The application doesn't get on");
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
}

// Only the application wakes the loop meanwhile.
inline void runFor(std::chrono::milliseconds time)
{
    QEventLoop loop;
    QTimer::singleShot(time, Qt::PreciseTimer, &loop, &QEventLoop::quit);
    loop.exec();
}

inline void logIn()
{
    const auto& store = model::ZDUserDefault::sharedDefault();
    store.setUserInfo("13800000000", "home2014");
    cloud::ZuvoUserSDK::sharedUserSDK().login(
        store.userName(), store.userPassword(),
        [&](const auto& answer) { store.logIn(answer.json["user_token"].toString(), 1000000000); });
    runUntil([&] { return store.isLoggedIn(); });
    store.synchronize();
}

inline bool isHomeShown()
{
    return app::KRMainVC::sharedInstance().home().grid().numberOfItems() > 0;
}

inline void startAtHome()
{
    logIn();
    registerAllPages();
    app::launch();
    ui::KRWindow::sharedWindow()->canvas().show();
    qAddPostRoutine([] { ui::KRWindow::sharedWindow()->canvas().close(); });  // as quitting does
    runUntil(isHomeShown);
    runFor(std::chrono::seconds(1));
}

}  // namespace bench
