#include "devices/base/krdevicevc.h"

#include "cloud/data/datasdk.h"
#include "cloud/data/error.h"
#include "devices/base/krdevsettingvc.h"
#include "home/commonhandle.h"
#include "home/route.h"
#include "model/userdefault.h"
#include "ui/kit/busysign.h"
#include "ui/kit/window.h"
#include "ui/widgets/loadingview.h"

namespace devices {

using namespace std::chrono_literals;
using cloud::ZuvoDataSDK;
using home::KRCommonHandle;

KRDeviceVC::KRDeviceVC(std::shared_ptr<home::KRDeviceInfo> device)
    : device_(device ? std::move(device) : std::make_shared<home::KRDeviceInfo>()), watch_(device_, *this)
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
    watch_.followPhone();
    ZuvoDataSDK::sharedDataSDK().setNotifyDelegate(this);
    view()->setBackgroundColor(ui::look::homeGround);
    if (bar())
        bar()->leftButton().onTap(this, &KRDeviceVC::goBack);
    if (auto* page = dynamic_cast<KRDeviceView*>(view().get())) {
        page->rightBtn().onTap(this, &KRDeviceVC::popToSettingVC);
        page->setIsLightContent(true);
    }
    if (deviceShouldChectStatus())
        checkDeviceStatus();
}

void KRDeviceVC::viewWillAppear(bool)
{
    ZuvoDataSDK::sharedDataSDK().setNotifyDelegate(this);
    if (watch_.isClosed())
        watch_.setIsClosed(false);
    if (!bar())
        return;
    bar()->titleLabel().setText(device_->alias());
    if (auto* window = ui::Window::key())
        window->setStatusBar(bar()->statusBar());
}

void KRDeviceVC::viewDidAppear(bool)
{
    watchChanged();  // covers the page while it loads; until now it slid in, and took no touches
    closeTimer();
    myTimer_ = platform::every(this, 60s, [this] { checkDeviceOnLineOrOff(); });
    if (std::exchange(wasBehind_, false))
        checkDeviceOnLineOrOff();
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
    wasBehind_ = navigationController() != nullptr;
    if (wasBehind_)  // a page that is only covered goes on following its device
        return;
    ZuvoDataSDK::sharedDataSDK().unsetNotifyDelegate(this);
    watch_.setIsClosed(true);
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

// What the device tells

void KRDeviceVC::didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                                    const QString& command, const QString& message)
{
    watch_.didReceiveNotifyMessageAtPointPath(pointPath, type, command, message);
}

void KRDeviceVC::watchChanged()
{
    if (!isViewLoaded())
        return;
    if (!watch_.isLoading() || !hasToggles())
        loading_.reset();
    else if (!loading_)
        loading_.emplace(*view(), ui::WaitForm{.seconds = 60, .patience = 1s});  // the watch gives up before
    if (bar())
        bar()->setNote(watch_.mark() == DeviceWatch::Mark::OffLine && saysOffLine() ? QString()
                                                                                    : watch_.markText());
    showWhatIsKnown();
}

// Commands

void KRDeviceVC::publishDatapoint(cloud::Done done)
{
    home::route(*device_, guard(cloud::orNobody(std::move(done))));
}

void KRDeviceVC::send(int dpId, const QJsonObject& command, platform::Task taken, platform::Task failed)
{
    route(dpId, command, showsWhenTaken(dpId, command, std::move(taken), std::move(failed)));
}

void KRDeviceVC::sendOnly(int dpId, const QJsonObject& command)
{
    route(dpId, command, showsWhenTaken(dpId, {}, [] {}));
}

void KRDeviceVC::route(int dpId, const QJsonObject& command, const Sending& sending)
{
    device_->dpid = dpId;
    device_->dpCommand = QString::fromUtf8(platform::writeJson(command));
    home::route(*device_, guard(sending.answered), sending.leaves);
}

void KRDeviceVC::showAsDone(int dpId, const QJsonObject& command)
{
    watch_.announceCommand(dpId);
    if (watch_.takeCommand(dpId, command, takenSent_))
        updateDpCmd(command, dpId);
}

// The button of this page whose tap is being answered. Sliders and switches show at once what was chosen, and
// a button that takes no touches meanwhile has a sign of its own.
std::weak_ptr<ui::View> KRDeviceVC::tappedButton()
{
    const auto button = std::dynamic_pointer_cast<ui::Button>(ui::Control::acting());
    const bool needsSign = button && button->isInside(*view()) && button->isUserInteractionEnabled();
    return needsSign ? button : nullptr;
}

KRDeviceVC::Sending KRDeviceVC::showsWhenTaken(int dpId, const QJsonObject& command, platform::Task taken,
                                               platform::Task failed)
{
    const auto sent = std::make_shared<Moment>();
    const auto setBusy = [=, button = tappedButton()](bool isBusy) {
        if (const auto shown = button.lock())
            ui::showBusy(*shown, isBusy, sent.get());
    };
    setBusy(true);
    const auto leaves = whileAlive([=, this] { *sent = watch_.announceCommand(dpId); });
    ++underWay_[dpId];
    const auto answered = [=, this](const cloud::Answer& answer) {
        --underWay_[dpId];
        setBusy(false);
        const bool isDone =
            answer.isAccepted() || (answer.isUnanswered() && watch_.isReportedDone(dpId, command, *sent));
        if (!isDone) {
            cloud::ZuvoError::httpFailureWithInfo(answer.json);
            return failed ? failed() : void();
        }
        takenSent_ = *sent;
        const bool holds = watch_.takeCommand(dpId, command, *sent);
        if (taken)
            taken();
        else if (holds)
            updateDpCmd(command, dpId);
    };
    return {leaves, answered};
}

}  // namespace devices
