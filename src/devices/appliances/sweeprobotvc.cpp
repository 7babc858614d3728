#include "devices/appliances/sweeprobotvc.h"

#include "devices/appliances/sweeprobottimevc.h"

namespace devices {

using platform::integerOf;

namespace {

struct Area {
    int code;
    double from, position;  // on the slider
};
constexpr Area areas[] = {{1, 95, 120}, {2, 50, 75}, {3, 30, 30}};
constexpr int areaPoint = 5;

}  // namespace

void SweepRobotVC::viewDidLoad()
{
    using enum ControlRow::Kind;
    KRDeviceVC::viewDidLoad();
    auto& page = deviceView();
    page.setBackgroundColor(Qt::white);
    page.setIsLightContent(false);
    setControls({
        {1, "set_state", Keys, page.directions},
        {2, "work_mode", Radio, page.modes, [&](auto mode) { page.swWorkState(integerOf(mode)); }},
        {3, "on_off_UV", Toggle, {{{true, page.uvBtn}}}},
        {4, "power_mode", Radio, page.functions},
        {areaPoint, "cleaning_area", Report, {}, [this](auto code) { showArea(integerOf(code)); }},
        {6, "boundary_detect", Radio, page.collisions},
        {8, "work_state", Report, {}, [this](auto state) { wsState(integerOf(state)); }},
        {9, "play_pause", Toggle, {{{true, page.centerBtn}}}},
    });
    page.areaSl->onTap(this, &SweepRobotVC::sliderValueChanged);
    for (const auto sendsNothing : {ui::Event::UpOutside, ui::Event::Cancel})
        page.areaSl->on(sendsNothing, this, [this] { showArea(area_); });
    page.clockRow->onTap(this, &SweepRobotVC::clockAction);
}

void SweepRobotVC::clockAction()
{
    pushPage(std::make_shared<SweepRobotTimeVC>(device()));
}

void SweepRobotVC::deviceStatusFetched(bool online)
{
    checkOnline_ = online;
    wsState(0);
}

// An unknown state leaves the last one.
void SweepRobotVC::wsState(qint64 state)
{
    static const QStringList names{"待机模式", "工作模式",   "暂停模式",
                                   "回充模式", "充电中模式", "充电完成模式"};
    workState_ = names.value(state - 1, workState_);
    deviceView().wsContentLb->setText(checkOnline_ ? workState_ : "离线");
}

void SweepRobotVC::sliderValueChanged()
{
    auto& slider = *deviceView().areaSl;
    const auto area =
        std::ranges::find_if(areas, [&](const Area& one) { return slider.value() >= one.from; });
    slider.setValue(area->position, true);
    send(areaPoint, {{"cleaning_area", area->code}}, {}, [this] { showArea(area_); });
}

void SweepRobotVC::showArea(qint64 code)
{
    const auto area = std::ranges::find(areas, code, &Area::code);
    if (area == std::end(areas))
        return;
    area_ = code;
    deviceView().areaSl->setValue(area->position, true);
}

}  // namespace devices
