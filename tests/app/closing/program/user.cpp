// Goes to the page that CLOSED_AT names, and closes the window while that is at work.
#include "camera/ui/events/cmeventlistvc.h"
#include "camera/ui/live/cmlivevc.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "home/route.h"
#include "linkage/bookings.h"
#include "mall/hotmallvc.h"
#include "platform/files.h"
#include "screens/openpage.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/pages/krwindow.h"

#include <QCoreApplication>
#include <QDir>
#include <QTimer>
#include <QWidget>

#include <cstdio>

namespace {

using Step = std::function<bool()>;  // tried again until it answers that it is done

ui::JJNavigationController& stack()
{
    return ui::JJNavigationController::sharedInstance();
}

template <class Page>
Page* shown()
{
    auto* page = dynamic_cast<Page*>(stack().visibleViewController());
    return page && page->hasAppeared() ? page : nullptr;
}

std::shared_ptr<home::KRDeviceInfo> cameraAtTheDoor()
{
    return home::KRDataCache::sharedInstance().getDeviceWithEpId("00124b0000000011");
}

bool isAtHome()
{
    return shown<ui::Controller>() && cameraAtTheDoor();
}

bool openCamera()
{
    const auto page = screens::pageOfDevice(cameraAtTheDoor());
    dynamic_cast<screens::AutoLive&>(*page).setIsAutoLive(true);
    stack().push(page);
    return true;
}

bool record()
{
    auto* live = shown<camera::CMLiveVC>();
    if (!live || !live->isLive())
        return false;
    live->liveView().sender_video->send(ui::Event::UpInside);
    return true;
}

bool isRecording()
{
    const auto files = platform::insideDocuments("HOMECAM-000101-DOORS");
    const auto recordings = QDir(files).entryInfoList({"*.rec"});
    return !recordings.isEmpty() && recordings[0].size() > 1000;  // one without a picture isn't kept
}

bool openShop()
{
    stack().push(std::make_shared<mall::HotMallVC>(mall::HotMallVC::Argument{nullptr, 0}));
    return true;
}

bool showsShop()
{
    auto* shop = shown<mall::HotMallVC>();
    return shop && std::ranges::any_of(shop->view()->subviews(), [](const auto& view) {
               const auto* shopView = dynamic_cast<const mall::HotMallView*>(view.get());
               return shopView && !shopView->webView->isLoading();
           });
}

bool bookAndSwitch()
{
    const auto lamp = home::KRDataCache::sharedInstance().getDeviceWithEpId("00124b0000000001");
    if (!home::KRCommonHandle::localBroadcastWithGwId(lamp->gwId))
        return false;
    linkage::saveBooking(*lamp,
                         {.tag = linkage::tags::on,
                          .time = linkage::CronTime::at(7, 5, linkage::workdays),
                          .dpId = 1,
                          .command = R"({"sw":true})"},
                         {});
    lamp->dpid = 2;
    for (const char* command : {R"({"sw":true})", R"({"sw":false})"}) {
        lamp->dpCommand = command;
        home::route(*lamp, {});
    }
    return true;
}

bool closeWindow()
{
    std::puts("closes the window");
    std::fflush(stdout);
    return ui::KRWindow::sharedWindow()->canvas().close();
}

void takeInTurn(QList<Step> steps)
{
    if (steps.first()())
        steps.removeFirst();
    if (!steps.isEmpty())
        QTimer::singleShot(10, qApp, [steps] { takeInTurn(steps); });
}

struct PostingPage {
    ~PostingPage()
    {
        platform::post([] {});
    }
};

// As the last news of a thread may, it comes when the main loop has ended, and is all that holds a page.
void postLate()
{
    platform::post([page = std::make_shared<PostingPage>()] {});
}

void begin()
{
    qAddPostRoutine(postLate);
    const QMap<QString, QList<Step>> ways{
        {"booking", {isAtHome, bookAndSwitch, closeWindow}},
        {"camera", {isAtHome, openCamera, record, isRecording, closeWindow}},
        {"shop", {isAtHome, openShop, showsShop, closeWindow}},
        {"loading shop", {isAtHome, openShop, closeWindow}},
    };
    QTimer::singleShot(0, qApp, [steps = ways[qEnvironmentVariable("CLOSED_AT")]] { takeInTurn(steps); });
}

}  // namespace

Q_COREAPP_STARTUP_FUNCTION(begin)
