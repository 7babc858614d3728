#include "adding/gateway/onekeywaitingvc.h"

#include "adding/steps/binding.h"
#include "home/datacache.h"
#include "home/givenname.h"
#include "home/notices.h"
#include "linkage/upkeep.h"
#include "platform/notifications.h"
#include "screens/hubvisit.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"
#include "ui/kit/window.h"
#include "ui/widgets/autodialog.h"
#include "ui/widgets/geometry.h"

namespace adding {
namespace {

using namespace ui;
using home::KRDataCache;

constexpr int mostEndPoints = 32, addingSeconds = 200;
constexpr auto notStarted = "一键添加启动失败";

KovraConfigSDK& sdk()
{
    return KovraConfigSDK::sharedConfigSDK();
}

// The hub needs a moment to tell the cloud, and the page may be gone by then.
void mainUpdate()
{
    platform::after(&KRDataCache::sharedInstance(), 3s, [] { platform::notify(home::deviceAdded); });
}

// A device that another hub had joins without the name that the user gave it. One that this hub already knows
// by a name may announce itself again, and keeps that.
void bringName(const QString& epId, const QString& gwId)
{
    const auto joined = sdk().getEndPointWithEui(gwId, epId);
    const auto known = KRDataCache::sharedInstance().getDeviceWithEpId(epId);
    const auto name = known ? home::givenName(*known) : QString();
    if (joined && (joined->name.isEmpty() || home::isSameId(joined->name, epId)) && !name.isEmpty())
        sdk().modifyEndPointWithId(gwId, epId, name);
}

std::shared_ptr<ZuvoAutoDialog> makeMessage(const QString& text)
{
    const auto dialog = Window::key()->add<ZuvoAutoDialog>();
    dialog->whichBgAction(ZuvoAutoDialog::Message);
    dialog->noTitleAndTab();
    dialog->setSignTitle(text);
    return dialog;
}

}  // namespace

void OneKeyWaitingVC::viewDidLoad()
{
    auto& page = *view();
    page.setBackgroundColor(look::quietGround);
    const double high = std::min(320.0, page.height() - 248), top = 80 + high + 45;
    imageView_ = page.addPicture({.frame = {0, 80, 320, high}});
    const auto line = [&](double y, const QString& text, double size, const QColor& color) {
        return page.addLabel({.frame = {0, y - 6, 320, 30},
                              .text = text,
                              .size = size,
                              .color = color,
                              .align = Qt::AlignCenter});
    };
    line(top, "正在添加环境中的通电设备...", 16, look::aside);
    line(top + 31, "已添加     个设备", 18, Qt::black);  // the number stands in the gap
    addVENum_ = page.addLabel({.frame = {150.5, top + 24, 19, 30},
                               .size = 20,
                               .color = look::answer,
                               .align = Qt::AlignCenter,
                               .shrinks = true});
    lineView_ = page.addLine({0, page.height() - 57, 320, 5}, look::answer);
    lineView_->setStaysAtBottom(true);
    const auto stopAddBtn = page.addButton({.frame = {0, page.height() - 50, 320, 50},
                                            .title = "停止",
                                            .color = Qt::black,
                                            .fill = look::formGround});
    stopAddBtn->setStaysAtBottom(true);
    stopAddBtn->onTap(this, &OneKeyWaitingVC::addOver);
    sdk().registerMainControlCallback(this, &OneKeyWaitingVC::autoAddVECallback);
}

void OneKeyWaitingVC::viewWillAppear(bool)
{
    Window::key()->setStatusBar(Window::StatusBar::Dark);
    if (isOver_)  // a tapped push has taken away the question whether to go on
        return addOver();
    joined_.clear();
    showCount();
    startTimers();
    const auto hub = KRDataCache::sharedInstance().zuvoWithGwId(gwID_);
    if (!hub)
        return fail(hubUnreached);
    allAddVE_ = int(hub->devices.size());
    hub->searchDevices(guard(round_.next(), [this, hub](const cloud::Answer&) {
        allAddVE_ = int(hub->devices.size());
        if (!leavesWhenFull())
            connect();
    }));
}

void OneKeyWaitingVC::viewWillDisappear(bool)
{
    stopAdding();
    if (!joined_.isEmpty())
        mainUpdate();
}

// What is seen

void OneKeyWaitingVC::startTimers()
{
    imagePlayer();
    platform::every(this, 3s, [this] { imagePlayer(); });
    timerLast();
}

void OneKeyWaitingVC::timerLast()
{
    showProgress(addingSeconds);
    platform::every(this, 1s, [this] { stopProgress(); });
}

void OneKeyWaitingVC::stopProgress()
{
    showProgress(progressIndex_ - 1);
    if (progressIndex_ == 0)
        addOver();
}

void OneKeyWaitingVC::imagePlayer()
{
    whichImg_ = whichImg_ % 3 + 1;
    const auto imgName = QStringLiteral("一键添加图示%1").arg(whichImg_);
    imageView_->setImage(Image::named(imgName));
}

void OneKeyWaitingVC::showProgress(int secondsLeft)
{
    progressIndex_ = secondsLeft;
    setWidth(*lineView_, view()->width() * secondsLeft / addingSeconds);
}

void OneKeyWaitingVC::showCount()
{
    addVENum_->setText(QString::number(joined_.size()));
}

// The hub

void OneKeyWaitingVC::connect()
{
    const screens::HubVisit how{
        .coversAtOnce = false,
        .timeOut = "主机无响应",
        .asks = {event_status_2},
        .texts = {{0, notStarted}, {event_hello_refused, "连接失败"}, {event_status_2, "主机拒绝访问"}},
        .failure = hubUnreached};
    const auto round = round_.next();
    const auto work = [=, this](home::HubDone done) { startAutoAddVE(round, std::move(done)); };
    screens::visitHub(*this, gwID_, how, work, guard(round, [this](const screens::HubOutcome& outcome) {
        if (outcome.cancelled)  // nothing is being added; going on asks for the password again
            addOver();
        else if (!outcome.ok)
            fail({});  // the visit has said why
    }));
}

void OneKeyWaitingVC::startAutoAddVE(const platform::Newest::Ticket& round, home::HubDone done)
{
    const home::HubDone end = guard([=, this](const home::HubAnswer& answer) {
        if (round.expired())
            return done({.event = screens::workGivenUp});
        if (!answer.ok)
            connection_.reset();
        done(answer);
    });
    home::openHub(gwID_, guard([=, this](const home::HubAnswer& opened) {
                      if (round.expired() || !opened.gateway)
                          return end({.event = opened.ok ? event_connect_failed : opened.event});
                      connection_ = opened.connection;
                      const auto start = [this](KovraConfigSDK& hubs) {
                          return hubs.endpointAddAllStartWithId(gwID_);
                      };
                      home::requestHub({event_addall_started, event_addall_start_refused, 15s, 0, true},
                                       gwID_, start, end);
                  }));
}

void OneKeyWaitingVC::autoAddVECallback(const Params& params, int event)
{
    if (!connection_ || !home::isSameId(params.getGwId(), gwID_))
        return;
    const auto self = shared_from_this();  // it may leave the stack
    switch (event) {
        case event_endpoint_new:
            linkage::endPointAdded(params.getEui(), gwID_);
            bringName(params.getEui(), gwID_);
            joined_ += params.getEui().toLower();  // some announce themselves more than once
            showCount();
            leavesWhenFull();
            return;
        case event_addall_ended:
            return addOver();
        case event_addall_start_refused:
            return fail(notStarted);
        case event_closed:
            return fail(hubUnreached);
    }
}

// The ways out

bool OneKeyWaitingVC::leavesWhenFull()
{
    if (allAddVE_ + joined_.size() < mostEndPoints)
        return false;
    goBack();
    makeToast("一台Ostrel最多添加32个设备", ToastPlace::Center);  // clear of the message about what was added
    return true;
}

void OneKeyWaitingVC::stopAdding()
{
    platform::cancelAll(this);
    round_.drop();
    if (const auto connection = std::exchange(connection_, nullptr)) {
        sdk().endpointAddAllStopWithId(gwID_);
        connection->close();
    }
}

void OneKeyWaitingVC::fail(const QString& why)
{
    if (!why.isEmpty())
        makeToast(why);
    stopAdding();
    platform::after(this, 2s, whileAlive([this] { goBack(); }));
}

void OneKeyWaitingVC::addOver()
{
    isOver_ = true;
    stopAdding();
    mainUpdate();
    showProgress(0);
    const auto summary =
        makeMessage(QStringLiteral("一键添加已结束，成功添加%1个设备\n如还有设备未添加成功，可点继续添加")
                        .arg(joined_.size()));
    summary->setLeftButtonTitle("结束", Qt::black);
    summary->setRightButtonTitle("继续添加", Qt::black);
    summary->setReturnLeftBtnAction(whileAlive([this] { goBack(); }));
    summary->setReturnRightBtnAction(whileAlive([this] { continueAddVE(); }));
    summary->loadUiConfig();
}

void OneKeyWaitingVC::continueAddVE()
{
    if (!isOnTop() || leavesWhenFull())
        return;
    isOver_ = false;
    startTimers();
    connect();
}

void OneKeyWaitingVC::goBack()
{
    if (!isOnTop())
        return;
    popPage(false);
    if (joined_.isEmpty())
        return;
    const auto notice = makeMessage("已经添加完成的设备\n需要等待一段同步时间，请稍后...");
    notice->oneButton();
    notice->loadUiConfig();
}

}  // namespace adding
