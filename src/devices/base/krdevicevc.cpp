#include "devices/base/krdevicevc.h"

#include "cloud/data/datasdk.h"
#include "cloud/data/error.h"
#include "devices/base/krdevsettingvc.h"
#include "home/commonhandle.h"
#include "home/hubrequest.h"
#include "home/route.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "ui/kit/toast.h"
#include "ui/kit/window.h"
#include "ui/widgets/loadingview.h"

namespace devices {

using namespace std::chrono_literals;
using cloud::Answer;
using cloud::ZuvoDataSDK;
using home::KRCommonHandle;
using platform::joined;
using ui::ZuvoLoadingView;

namespace {

// The cloud hasn't answered, or with nothing that makes sense: the value is still to be had.
bool isLost(const Answer& answer)
{
    if (answer.isStored)
        return true;
    return answer.isAccepted() ? !answer.json.toString().isEmpty() : answer.json["error_code"].isUndefined();
}

}  // namespace

std::optional<int> dataPointAtPath(const home::EPDevice& device, const QString& pointPath)
{
    const auto path = pointPath.split('/');
    if (path.size() != 3 || !home::isSameId(path[1], device.epId()))
        return {};
    return path[2].toInt();
}

KRDeviceVC::KRDeviceVC(std::shared_ptr<home::KRDeviceInfo> device)
    : device_(device ? std::move(device) : std::make_shared<home::KRDeviceInfo>())
{
}

// The page

void KRDeviceVC::loadView()
{
    setView(std::make_shared<KRDeviceView>(wholeScreen()));
}

ui::KRFakeNavigationBar* KRDeviceVC::bar()
{
    auto* page = dynamic_cast<ui::KRFakeNavigationView*>(view().get());
    return page ? &page->fakeNavigationBar() : nullptr;
}

void KRDeviceVC::viewDidLoad()
{
    device_->dataPoints = dataPoints_;
    followPhone();
    ZuvoDataSDK::sharedDataSDK().setNotifyDelegate(this);
    view()->setBackgroundColor(QColor(209, 209, 209));
    if (bar())
        bar()->leftButton().onTap(this, &KRDeviceVC::goBack);
    if (auto* page = dynamic_cast<KRDeviceView*>(view().get())) {
        page->rightBtn().onTap(this, &KRDeviceVC::popToSettingVC);
        page->setIsLightContent(true);
    }
    checksStatus_ = deviceShouldChectStatus();
    if (checksStatus_)
        checkDeviceStatus();
}

void KRDeviceVC::viewWillAppear(bool)
{
    ZuvoDataSDK::sharedDataSDK().setNotifyDelegate(this);
    if (std::exchange(isClosed_, false))
        catchUp();
    if (!bar())
        return;
    bar()->titleLabel().setText(device_->alias());
    if (auto* window = ui::Window::key())
        window->setStatusBar(bar()->statusBar());
}

void KRDeviceVC::viewDidAppear(bool)
{
    closeTimer();
    myTimer_ = platform::every(this, 60s, [this] { checkDeviceOnLineOrOff(); });
    // For pages that publish by themselves.
    const auto& settings = model::ZDUserDefault::sharedDefault();
    settings.url.set(KRCommonHandle::localUrlWithGwId(device_->gwId));
    settings.ipAndPort.set(KRCommonHandle::localIpAndPortWithGwId(device_->gwId));
    settings.synchronize();
}

void KRDeviceVC::viewWillDisappear(bool)
{
    closeTimer();
    if (auto* window = ui::Window::key())
        window->setStatusBar(ui::Window::StatusBar::Dark);
}

void KRDeviceVC::closeTimer()
{
    platform::cancel(std::exchange(myTimer_, 0));
}

void KRDeviceVC::viewDidDisappear(bool)
{
    isClosed_ = !navigationController();  // a page that is only covered goes on following its device
    if (isClosed_)
        ZuvoDataSDK::sharedDataSDK().unsetNotifyDelegate(this);
}

void KRDeviceVC::goBack()
{
    platform::post(this, [this] { popPage(); });
}

const std::shared_ptr<ui::Controller>& KRDeviceVC::settingVC()
{
    if (!settingVC_)
        settingVC_ = makeSettingVC();
    return settingVC_;
}

std::shared_ptr<ui::Controller> KRDeviceVC::makeSettingVC()
{
    return std::make_shared<KRDevSettingVC>(device_);
}

void KRDeviceVC::popToSettingVC()
{
    pushPage(settingVC());
}

// What the device is and does

void KRDeviceVC::askStatus(std::function<void(bool online)> then, cloud::Done failed)
{
    device_->getStatus(guard([=](const Answer& answer) {
        if (const auto status = answer.object())
            then(platform::integerOf(status->value("online")) != 0);
        else if (failed)
            failed(answer);
    }));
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
            takeStatus(online, true);
        },
        [this](const Answer& answer) {
            platform::cancel(slow_);
            ZuvoLoadingView::hideInView(*view());
            if (lastDataFetched_)
                return;
            if (!toldFailure_)
                cloud::ZuvoError::httpFailureWithInfo(answer.json);
            retry();
        });
}

void KRDeviceVC::checkDeviceOnLineOrOff()
{
    askStatus([this](bool online) { takeStatus(online, checksStatus_ && dataPointsFetched_); });
}

// While a device is off line, nobody tells what changes.
void KRDeviceVC::takeStatus(bool online, bool reads)
{
    if (!online)
        mayHaveMissed();
    if (reads && !lastDataFetched_) {
        platform::cancel(read_);
        read_ =
            platform::after(this, 1s, [=, this] { online ? getDataPointsAndLastData() : getDataPoints(); });
    }
    deviceStatusFetched(online);
}

// Asks again for what is missing, ever less often while it doesn't come. The user hears of it once.
void KRDeviceVC::retry()
{
    lastDataFetched_ = false;
    toldFailure_ = true;
    platform::cancel(retry_);
    retry_ = platform::after(this, retryAfter_, [this] { checkDeviceStatus(); });
    retryAfter_ = std::min<platform::Ms>(2 * retryAfter_, 60s);
}

// What is being read now may have been answered before.
void KRDeviceVC::mayHaveMissed()
{
    lastDataFetched_ = false;
    ++gaps_;
}

void KRDeviceVC::isUpToDate()
{
    lastDataFetched_ = true;
    toldFailure_ = false;
    retryAfter_ = 5s;
}

void KRDeviceVC::setDataPoints(const QJsonArray& dpIds)
{
    device_->dataPoints = dataPoints_ = dpIds;
    dataPointsFetched_ = true;
}

void KRDeviceVC::getDataPoints(platform::Task then)
{
    if (dataPointsFetched_)
        return then ? then() : void();
    device_->dpList(guard([=, this](const std::optional<QJsonArray>& dataPoints) {
        if (!dataPoints || !then)
            ZuvoLoadingView::hideInView(*view());
        if (!dataPoints) {
            if (!toldFailure_)
                ui::makeToast(*view(), QStringLiteral("获取信息失败"));
            return retry();
        }
        setDataPoints(*dataPoints);
        if (then)
            then();
        dataPointsFetched(*dataPoints);
    }));
}

void KRDeviceVC::showLoading()
{
    ZuvoLoadingView::showInView(*view(), ZuvoLoadingView::Loading, 20);
    if (bar())
        view()->bringToFront(*bar());  // nobody has to wait to go back
}

void KRDeviceVC::getDataPointsAndLastData()
{
    const bool readsNothing = dataPointsFetched_ && dataPoints_.isEmpty();
    if (shown_.isEmpty() && !readsNothing)
        showLoading();
    getDataPoints([this] { getLastData(); });
}

void KRDeviceVC::getLastData()
{
    const auto points = dataPoints_;
    if (points.isEmpty())
        ZuvoLoadingView::hideInView(*view());
    struct Count {
        int gaps, good = 0, failed = 0, lost = 0;
    };
    const auto count = std::make_shared<Count>(Count{gaps_});
    for (const auto& point : points) {
        const int dpId = int(platform::integerOf(point));
        lastDataWillFetchedForDataPoint(dpId);
        askLastData(dpId, [=, this](const std::optional<QJsonObject>& data, bool isLost) {
            ZuvoLoadingView::hideInView(*view());
            ++(data ? count->good : count->failed);
            count->lost += isLost;
            if (data) {
                lastDataFetchedForDataPoint(dpId, *data);
                updateDpCmd(*data, dpId);
            }
            if (count->good + count->failed < points.size())
                return;
            if (count->lost > 0)
                retry();
            else if (count->gaps == gaps_)
                isUpToDate();
            lastDataFetched(count->good, count->failed);
        });
    }
}

void KRDeviceVC::updateDp(int dpId)
{
    askLastData(dpId, [=, this](const std::optional<QJsonObject>& data, bool isLost) {
        if (data)
            updateDpCmd(*data, dpId);
        if (isLost)
            retry();
    });
}

void KRDeviceVC::askLastData(int dpId,
                             std::function<void(const std::optional<QJsonObject>& data, bool isLost)> done)
{
    const auto take = [=, this, awaited = await(dpId)](const Answer& answer) {
        auto data = answer.object();
        if (answer.isStored && shown_.contains(dpId))
            data.reset();
        if (data) {
            data = joined(*data, awaited->heard);
            hear(dpId, *data, awaited.get());
            if (!answer.isStored)
                shown_.insert(dpId);
        }
        done(data, isLost(answer));
    };
    device_->lastDataFromDP(dpId, guard(take), !toldFailure_);
}

std::shared_ptr<KRDeviceVC::Awaited> KRDeviceVC::await(int dpId)
{
    std::erase_if(awaited_, [](const auto& one) { return one.expired(); });
    auto awaited = std::make_shared<Awaited>(Awaited{dpId});
    awaited_.push_back(awaited);
    return awaited;
}

// A value outruns all answers that are on its way, or those that were asked for before it.
void KRDeviceVC::hear(int dpId, const QJsonObject& value, const Awaited* upTo)
{
    for (const auto& one : awaited_) {
        const auto awaited = one.lock();
        if (awaited && awaited.get() == upTo)
            return;
        if (awaited && awaited->dpId == dpId)
            awaited->heard = joined(awaited->heard, value);
    }
}

// Changes from elsewhere

void KRDeviceVC::followPhone()
{
    using namespace platform::phonenotice;
    foreground_ = platform::observe(willEnterForeground, [this](const auto&) { appEnterForeground(); });
    background_ = platform::observe(didEnterBackground, [this](const auto&) { appEnterBackground(); });
    network_ = platform::observe(reachabilityChanged, [this](const platform::Notice&) {
        if (platform::phone().network->reachability() == platform::Reachability::None)
            return;
        toldFailure_ = true;  // the first tries may come too early
        catchUp();
    });
}

void KRDeviceVC::appEnterForeground()
{
    if (!isClosed_)
        checkDeviceStatus();
}

void KRDeviceVC::appEnterBackground()
{
    mayHaveMissed();
    shown_.clear();
}

// After a gap in which changes weren't told.
void KRDeviceVC::catchUp()
{
    mayHaveMissed();
    if (checksStatus_ && !isClosed_)
        checkDeviceStatus();
}

void KRDeviceVC::didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                                    const QString& command, const QString&)
{
    const auto point = dataPointAtPath(*device_, pointPath);
    if (type == 1 || !point)
        return;
    const int dpId = *point;
    const auto value = platform::parseJson(command);
    if (value.isObject()) {
        hear(dpId, value.toObject());
        shown_.insert(dpId);
        platform::post(this, [=, this] { updateDpCmd(value.toObject(), dpId); });
    } else if (value.isDouble())  // the value is too large to be told
        updateDp(dpId);
}

void KRDeviceVC::didSubscribeNotify()
{
    if (dataPointsFetched_)  // else nothing has been read yet
        catchUp();
}

// Commands

void KRDeviceVC::publishDatapoint(cloud::Done done)
{
    home::route(*device_, guard(cloud::orNobody(std::move(done))));
}

void KRDeviceVC::send(int dpId, const QJsonObject& command, platform::Task taken, platform::Task failed)
{
    device_->dpid = dpId;
    device_->dpCommand = QString::fromUtf8(platform::writeJson(command));
    publishDatapoint([=, this, awaited = await(dpId)](const Answer& answer) {
        if (!answer.ok) {
            cloud::ZuvoError::httpFailureWithInfo(answer.json);
            return failed ? failed() : void();
        }
        // Somebody else may have changed it since.
        const bool isDoubtful =
            !awaited->heard.isEmpty() && joined(awaited->heard, command) != awaited->heard;
        if (taken)
            taken();
        if (isDoubtful)
            return updateDp(dpId);
        hear(dpId, command);
        if (!taken)
            updateDpCmd(command, dpId);
    });
}

}  // namespace devices
