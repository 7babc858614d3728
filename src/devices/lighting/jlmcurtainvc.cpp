#include "devices/lighting/jlmcurtainvc.h"

#include "devices/lighting/jlmsettingvc.h"
#include "platform/log.h"
#include "ui/kit/look.h"
#include "ui/pages/prepareguid.h"

namespace devices {

using namespace std::chrono_literals;
using ui::Gesture;
using ui::PrepareGuid;

namespace {

constexpr int controlPoint = 1, openingPoint = 3, speedPoint = 7;
constexpr int unknownTravel = 101;  // in the place of an opening, until the motor has run to an end

int numberIn(const QJsonObject& value, const char* key)
{
    return int(std::clamp<qint64>(platform::integerOf(value[key]), 0, 1000));
}

}  // namespace

void JLMCurtainVC::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    setDataPoints({speedPoint, openingPoint});
    auto& page = deviceView();
    page.setIsLightContent(false);
    page.setBackgroundColor(ui::look::white);
    page.btn_open().addTarget(this, [this] { tryOpenCurtain(); });
    page.btn_stop().onTap(this, &JLMCurtainVC::tryStopCurtain);
    page.btn_close().addTarget(this, [this] { tryCloseCurtain(); });
    page.slider().setDelegate(this);
    page.curtainLeftView().recognise<ui::PanGesture>(whileAlive([this](Gesture& pan) { leftDrag(pan); }));
    page.curtainRightView().recognise<ui::PanGesture>(whileAlive([this](Gesture& pan) { rightDrag(pan); }));
    PrepareGuid::showCurtainGuid();
}

void JLMCurtainVC::viewDidAppear(bool animated)
{
    KRDevicePage::viewDidAppear(animated);
    if (setLoc_)
        showOpening(*setLoc_);
    else
        platform::after(this, 500ms, [this] { natureStatus(); });
    refreshLastData();
}

// Closed, while the motor has told nothing.
void JLMCurtainVC::natureStatus()
{
    if (!setLoc_ && !isDragged_)
        deviceView().setPercent(0, false);
}

void JLMCurtainVC::goBack()
{
    deviceView().animateStop();
    KRDevicePage::goBack();
}

std::shared_ptr<ui::Controller> JLMCurtainVC::makeSettingVC()
{
    return std::make_shared<JLMSettingVC>(device());
}

// What the motor tells

void JLMCurtainVC::refreshLastData()
{
    explainsTravel_ = true;
    updateDp(speedPoint);
    updateDp(openingPoint);
}

void JLMCurtainVC::lastDataFetchedForDataPoint(int dpId, const QJsonObject& value)
{
    if (dpId != openingPoint || !std::exchange(explainsTravel_, false))
        return;
    if (numberIn(value, "setloc") == unknownTravel && PrepareGuid::isShowCurtainGuid() && isShown())
        PrepareGuid::absolutelyShowCurtainGuid();
}

void JLMCurtainVC::updateDpCmd(const QJsonObject& command, int dpId)
{
    if (dpId == speedPoint)
        viewEnable(deviceView().slider());
    if (dpId == speedPoint && command.contains("speed")) {
        LOG("====================speed:" + platform::textOf(command["speed"]));
        deviceView().setSpeed(numberIn(command, "speed"));
    } else if (dpId == openingPoint && command.contains("setloc")) {
        LOG("====================setloc:" + platform::textOf(command["setloc"]));
        if (const int opening = numberIn(command, "setloc"); opening != unknownTravel)
            showOpening(opening);
    }
}

void JLMCurtainVC::showOpening(int percent)
{
    setLoc_ = percent;
    if (!isDragged_)
        deviceView().setPercent(percent);
}

// What the user does

void JLMCurtainVC::tryOpenCurtain()
{
    tryMove(CurtainMove::Open, deviceView().btn_open(), 1s);
}

void JLMCurtainVC::tryStopCurtain()
{
    tryMove(CurtainMove::Pause, deviceView().btn_stop(), 300ms);
}

void JLMCurtainVC::tryCloseCurtain()
{
    tryMove(CurtainMove::Close, deviceView().btn_close(), 1s);
}

void JLMCurtainVC::tryMove(CurtainMove move, JLMButton& button, platform::Ms rest)
{
    send(controlPoint, {{"control", int(move)}},
         [&button, rest] { platform::after(&button, rest, [&button] { button.setSelected(false); }); });
}

void JLMCurtainVC::leftDrag(Gesture& pan)
{
    drag(static_cast<ui::PanGesture&>(pan), deviceView().curtainRightView(), -1);
}

void JLMCurtainVC::rightDrag(Gesture& pan)
{
    drag(static_cast<ui::PanGesture&>(pan), deviceView().curtainLeftView(), 1);
}

// After a drag the halves return to where the motor is, and follow its reports from there.
void JLMCurtainVC::drag(ui::PanGesture& pan, ui::View& other, double opensTowards)
{
    auto& page = deviceView();
    isDragged_ = pan.state() == Gesture::State::Began || pan.state() == Gesture::State::Changed;
    other.setUserInteractionEnabled(!isDragged_);
    page.animateStop();
    page.openBy(opensTowards * pan.translation(page).x());
    pan.setTranslation({}, page);
    if (pan.state() == Gesture::State::Ended)
        setLocation(page.calcPercent());
    if (!isDragged_)
        page.setPercent(setLoc_.value_or(0), false);
}

void JLMCurtainVC::setLocation(int percent)
{
    sendOnly(openingPoint, {{"setloc", percent}});
}

void JLMCurtainVC::adjustSpeed(int speed)
{
    send(speedPoint, {{"speed", speed}}, [] {}, [this] { deviceView().speedBack(); });
}

// The slider rests until the motor tells its speed.
void JLMCurtainVC::sliderDidSlideTolevel(JLMSlider& slider, int level)
{
    adjustSpeed(level + 1);
    viewDisable(slider);
}

void JLMCurtainVC::viewDisable(JLMSlider& slider)
{
    slider.setUserInteractionEnabled(false);
    platform::cancel(sliderRest_);
    sliderRest_ = platform::after(this, 1500ms, [this, &slider] { viewEnable(slider); });
}

void JLMCurtainVC::viewEnable(JLMSlider& slider)
{
    platform::cancel(sliderRest_);
    slider.setUserInteractionEnabled(true);
}

}  // namespace devices
