#include "devices/base/krdevicevc.h"

#include "cloud/data/datasdk.h"
#include "cloud/data/error.h"
#include "home/commonhandle.h"
#include "home/hubrequest.h"
#include "home/route.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/pages.h"
#include "ui/kit/toast.h"
#include "ui/kit/window.h"
#include "ui/widgets/loadingview.h"

namespace devices {

using namespace std::chrono_literals;
using cloud::Answer;
using cloud::ZuvoDataSDK;
using home::KRCommonHandle;
using ui::ZuvoLoadingView;

KRDeviceVC::KRDeviceVC(std::shared_ptr<home::KRDeviceInfo> device)
    : device_(device ? std::move(device) : std::make_shared<home::KRDeviceInfo>())
{
}

// The page

void KRDeviceVC::loadView()
{
    setView(std::make_shared<KRDeviceView>(wholeScreen()));
}

void KRDeviceVC::viewDidLoad()
{
    device_->dataPoints = {};
    auto& bar = deviceView().fakeNavigationBar();
    bar.leftButton().on(ui::Event::UpInside, this, &KRDeviceVC::goBack);
    deviceView().rightBtn().on(ui::Event::UpInside, this, &KRDeviceVC::popToSettingVC);
    deviceView().setBackgroundColor(QColor(209, 209, 209));
    deviceView().setIsLightContent(true);
    if (deviceShouldChectStatus())
        checkDeviceStatus();
}

void KRDeviceVC::viewWillAppear(bool)
{
    deviceView().fakeNavigationBar().titleLabel().setText(device_->alias());
    deviceView().setIsLightContent(deviceView().isLightContent());  // brings back the status bar's style
    follow();
}

void KRDeviceVC::viewDidAppear(bool)
{
    myTimer_ =
        platform::every(this, 60s, [this] { askStatus([this](bool on) { deviceStatusFetched(on); }); });
    // For pages that publish by themselves.
    const auto& settings = model::ZDUserDefault::sharedDefault();
    settings.url.set(KRCommonHandle::localUrlWithGwId(device_->gwId));
    settings.ipAndPort.set(KRCommonHandle::localIpAndPortWithGwId(device_->gwId));
    settings.synchronize();
}

void KRDeviceVC::viewWillDisappear(bool)
{
    platform::cancel(myTimer_);
    if (auto* window = ui::Window::key())
        window->setStatusBar(ui::Window::StatusBar::Dark);
}

void KRDeviceVC::viewDidDisappear(bool)
{
    if (!navigationController())  // closed; a page that is only covered goes on following its device
        leave();
}

void KRDeviceVC::goBack()
{
    platform::post(this, [this] {
        auto* stack = navigationController();
        if (stack && stack->visibleViewController() == this)
            stack->pop();
    });
}

const std::shared_ptr<ui::Controller>& KRDeviceVC::settingVC()
{
    if (!settingVC_)
        settingVC_ = makeSettingVC();
    return settingVC_;
}

std::shared_ptr<ui::Controller> KRDeviceVC::makeSettingVC()
{
    return ui::makePage(QStringLiteral("KRDevSettingVC"), device_);
}

void KRDeviceVC::popToSettingVC()
{
    if (auto* stack = navigationController())
        stack->push(settingVC());
}

// What the device is and does

void KRDeviceVC::askStatus(std::function<void(bool online)> then, cloud::Done failed)
{
    device_->getStatus([=, self = shared_from_this()](const Answer& answer) {
        if (const auto status = answer.object())
            then(platform::integerOf(status->value("online")) != 0);
        else if (failed)
            failed(answer);
    });
}

void KRDeviceVC::checkDeviceStatus()
{
    platform::cancel(retry_);
    platform::cancel(slow_);
    if (!dataPointsFetched_)
        slow_ = platform::after(this, 1s, [this] { showLoading(); });
    askStatus(
        [this](bool online) {
            platform::cancel(slow_);
            toldFailure_ = false;
            lastDataFetched_ = lastDataFetched_ && online;
            if (!online)
                platform::after(this, 1s, [this] { getDataPoints(); });
            else if (!lastDataFetched_)
                platform::after(this, 1s, [this] { getDataPointsAndLastData(); });
            deviceStatusFetched(online);
        },
        [this](const Answer& answer) {
            platform::cancel(slow_);
            ZuvoLoadingView::hideInView(*view());
            if (lastDataFetched_)
                return;
            if (!std::exchange(toldFailure_, true))
                cloud::ZuvoError::httpFailureWithInfo(answer.json);
            platform::cancel(retry_);
            retry_ = platform::after(this, 5s, [this] { checkDeviceStatus(); });  // it would stay empty
        });
}

void KRDeviceVC::getDataPoints(platform::Task then)
{
    if (dataPointsFetched_)
        return then ? then() : void();
    device_->dpList([=, this, self = shared_from_this()](const std::optional<QJsonArray>& dataPoints) {
        if (!dataPoints || !then)
            ZuvoLoadingView::hideInView(*view());
        if (!dataPoints)
            return ui::makeToast(*view(), QStringLiteral("获取信息失败"));
        dataPointsFetched_ = true;
        if (then)
            then();
        dataPointsFetched(*dataPoints);
    });
}

void KRDeviceVC::showLoading()
{
    ZuvoLoadingView::showInView(*view(), ZuvoLoadingView::Loading, 20);
    view()->bringToFront(deviceView().fakeNavigationBar());  // nobody has to wait to go back
}

void KRDeviceVC::getDataPointsAndLastData()
{
    showLoading();
    getDataPoints([this] { getLastData(); });
}

void KRDeviceVC::getLastData()
{
    const auto points = device_->dataPoints;
    if (points.isEmpty())
        ZuvoLoadingView::hideInView(*view());
    struct Count {
        int good = 0, failed = 0;
    };
    const auto count = std::make_shared<Count>();
    for (const auto& point : points) {
        const int dpId = int(platform::integerOf(point));
        lastDataWillFetchedForDataPoint(dpId);
        device_->lastDataFromDP(dpId, [=, this, self = shared_from_this()](const Answer& answer) {
            ZuvoLoadingView::hideInView(*view());
            const auto data = answer.object();
            ++(data ? count->good : count->failed);
            if (data) {
                lastDataFetched_ = true;
                lastDataFetchedForDataPoint(dpId, *data);
                updateDpCmd(*data, dpId);
            }
            if (count->good + count->failed == points.size())
                lastDataFetched(count->good, count->failed);
        });
    }
}

void KRDeviceVC::updateDp(int dpId)
{
    device_->lastDataFromDP(dpId, [=, this, self = shared_from_this()](const Answer& answer) {
        if (const auto data = answer.object())
            updateDpCmd(*data, dpId);
    });
}

// Changes from elsewhere

void KRDeviceVC::follow()
{
    ZuvoDataSDK::sharedDataSDK().setNotifyDelegate(this);
    foreground_ = platform::observe(platform::phonenotice::willEnterForeground,
                                    [this](const platform::Notice&) { checkDeviceStatus(); });
    background_ = platform::observe(platform::phonenotice::didEnterBackground,
                                    [this](const platform::Notice&) { lastDataFetched_ = false; });
    network_ = platform::observe(platform::phonenotice::reachabilityChanged, [this](const platform::Notice&) {
        if (platform::phone().network->reachability() == platform::Reachability::None)
            return;
        lastDataFetched_ = false;  // nobody has told what changed meanwhile
        toldFailure_ = true;       // the first tries may come too early
        checkDeviceStatus();
    });
}

void KRDeviceVC::leave()
{
    ZuvoDataSDK::sharedDataSDK().unsetNotifyDelegate(this);
    foreground_.reset();
    background_.reset();
    network_.reset();
}

void KRDeviceVC::didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                                    const QString& command, const QString&)
{
    const auto path = pointPath.split('/');
    if (type == 1 || path.size() != 3 || !home::isSameId(path[1], device_->epId()))
        return;
    const int dpId = path[2].toInt();
    const auto value = platform::parseJson(command);
    if (value.isObject())
        platform::post(this, [=, this] { updateDpCmd(value.toObject(), dpId); });
    else if (value.isDouble())  // the value is too large to be told
        updateDp(dpId);
}

// Commands

void KRDeviceVC::publishDatapoint(cloud::Done done)
{
    home::route(*device_, [self = shared_from_this(), done = std::move(done)](const Answer& answer) {
        if (done)
            done(answer);
    });
}

void KRDeviceVC::send(int dpId, const QJsonObject& command, platform::Task taken)
{
    device_->dpid = dpId;
    device_->dpCommand = QString::fromUtf8(platform::writeJson(command));
    publishDatapoint([=, this](const Answer& answer) {
        if (!answer.ok)
            cloud::ZuvoError::httpFailureWithInfo(answer.json);
        else if (taken)
            taken();
        else
            updateDpCmd(command, dpId);
    });
}

}  // namespace devices
