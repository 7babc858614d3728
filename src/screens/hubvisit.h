#pragma once

#include "home/device.h"
#include "ui/kit/controller.h"
#include "ui/widgets/loadingview.h"

#include <map>

// Work with a hub on the home network as the user sees it: an overlay while it lasts, the dialog for the
// hub's password when that is refused, the same work once more, and a toast when it failed.
//     visitHub(*this, device->gwId, {.failure = "修改失败!"},
//              [=](home::HubDone done) { device->updateAlias(name, done); },
//              [=](const HubOutcome& outcome) { … });
namespace screens {

struct HubVisit {
    ui::ZuvoLoadingView::Type overlay = ui::ZuvoLoadingView::Loading;
    int seconds = 30;                              // of the overlay; 0: there is none
    bool coversAtOnce = true;                      // else only when a password has been typed
    QString timeOut = QStringLiteral("操作超时");  // said when the overlay gives up; the work goes on

    // Failures that ask for the password. What is typed only says hello, and is stored once that is accepted.
    QList<int> asks = {event_hello_refused, event_status_2};
    QString hubName{};  // in the dialog; else what the cloud or the hub's announcement calls it

    // What is said of a failure, by its event (0: the hub was silent); of one that asks, before the dialog.
    std::map<int, QString> texts{};
    QString failure{};  // said of all other failures that don't ask
};

// The event of work that its page has given up: nothing is said of it.
inline constexpr int workGivenUp = -1;

struct HubOutcome : home::HubAnswer {
    bool cancelled = false;      // the user gave no password
    bool typedPassword = false;  // it took one that the user typed
    bool isLate = false;         // the overlay had given up, or the page was left: move no page
};

// The work itself, such as home::openHub() or EPDevice::updateAlias().
using HubOperation = std::function<void(home::HubDone done)>;
using HubVisited = std::function<void(const HubOutcome&)>;

// The page lives until "done", which is called once, with the overlay closed and the failure said.
void visitHub(ui::Controller& page, const QString& gwId, const HubVisit& how, HubOperation work,
              HubVisited done);
// The same for a popup, which is left when it is out of the window.
void visitHub(ui::View& popup, const QString& gwId, const HubVisit& how, HubOperation work, HubVisited done);

// Removes an end point from its hub; the caller has asked the user. A success takes it out of the hub's list
// and is told as home::deviceDeleted. A failure is "删除失败！" unless another text is given.
void deleteEndPoint(ui::Controller& page, const std::shared_ptr<home::KRDeviceInfo>& device, HubVisit how,
                    HubVisited done);

}  // namespace screens
