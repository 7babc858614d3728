#include "devices/sensors/gatemagnetismvc.h"

#include "platform/log.h"
#include "ui/kit/busysign.h"

namespace devices {

using namespace std::chrono_literals;
using linkage::NoticeSwitch;

namespace {

constexpr int doorPoint = 1;

QList<linkage::NoticeRule> opening()
{
    return {{.dpId = doorPoint, .cmd = {{"alarm", true}}, .message = "%1打开", .nameless = "门磁"}};
}

}  // namespace

GateMagnetismVC::GateMagnetismVC(Device door) : KRDevicePage(std::move(door)), notices_(device(), opening())
{
}

void GateMagnetismVC::viewDidLoad()
{
    KRDeviceVC::viewDidLoad();
    setDataPoints({doorPoint});
    auto& segment = deviceView().segment();
    segment.noticeHalf().onTap(this, &GateMagnetismVC::noticeOnOff);
    segment.messageHalf().onTap(this, &GateMagnetismVC::showHistory);
    notices_.changed = [this] { showNotices(); };
}

void GateMagnetismVC::viewWillAppear(bool animated)
{
    KRDeviceVC::viewWillAppear(animated);
    notices_.read();
}

void GateMagnetismVC::noticeOnOff(ui::Button& half)
{
    if (!half.isTurnedAlready())
        notices_.toggle();
}

void GateMagnetismVC::showHistory()
{
    pushPage(std::make_shared<GMMessageVC>(device()));
}

void GateMagnetismVC::showNotices()
{
    auto& segment = deviceView().segment();
    const auto state = notices_.state();
    segment.setUserInteractionEnabled(state != NoticeSwitch::Busy);
    ui::showBusy(segment.bell(), state == NoticeSwitch::Busy);
    if (state != NoticeSwitch::Busy)
        segment.setOn(state == NoticeSwitch::Unknown ? std::nullopt : std::optional(notices_.isOn()));
    if (state == NoticeSwitch::Unknown)
        rereading_.readSoon(5s);
}

void GateMagnetismVC::updateDpCmd(const QJsonObject& command, int dpId)
{
    LOG("cmd:" + QString::fromUtf8(platform::writeJson(command)));
    LOG("dpId:" + QString::number(dpId));
    if (dpId != doorPoint)
        return;
    if (isCurrent(doorPoint))
        deviceView().setOnline(true);  // the sensor has reported, whatever the cloud said last
    deviceView().setOpen(platform::boolOf(command["alarm"]));
}

void GateMagnetismVC::showWhatIsKnown()
{
    deviceView().setIsKnown(isCurrent(doorPoint));
}

std::shared_ptr<ui::Controller> GateMagnetismVC::makeSettingVC()
{
    return std::make_shared<GMSettingVC>(device());
}

GMSettingVC::GMSettingVC(Device door) : KRDevSettingVC(std::move(door), opening()) {}

void GMSettingVC::viewWillAppear(bool animated)
{
    KRDevSettingVC::viewWillAppear(animated);
    rereading().readSoon();
}

void GMSettingVC::history()
{
    pushPage(std::make_shared<GMMessageVC>(device()));
}

GMMessageVC::GMMessageVC(const Device& door) : ZuvoMessageVC(door, Page)
{
    setDpArray({doorPoint});
}

}  // namespace devices
