#include "devices/sensors/kpliralertvc.h"

#include "ui/kit/forms.h"

namespace devices {

using namespace ui;

namespace {

struct Point {
    int dpId;
    const char* key;

    linkage::NoticeRule pushing(const QString& message) const
    {
        return {.dpId = dpId, .cmd = {{key, true}}, .message = message};
    }
};
constexpr Point battery{1, "LowValtage"}, ringing{3, "Alarm"}, tamper{4, "Tamp"};

}  // namespace

KPLIRView::KPLIRView(const QRectF& frame) : KRDeviceView(frame)
{
    security_ = add<AlarmSign>(QRectF(100, 80, 120, 120));
    lowPowerAlertView_ = addBadge(16, "lowpowerAlert.png", "低电量");
    tamperAlertView_ = addBadge(222, "tampAlert.png", "被拆动");
    history_ = add<HistoryPanel>(QRectF(8, 240, 304, height() - 250),
                                 HistoryPanel::Source{.dpId = ringing.dpId, .key = ringing.key, .safe = 0});
}

std::shared_ptr<View> KPLIRView::addBadge(double x, const char* picture, const QString& text)
{
    const auto badge = addPicture({.frame = {x, 120, 74, 40}, .name = picture, .hidden = true});
    badge->addLabel({.frame = {30, 0, 42, 40}, .text = text, .size = 12});
    return badge;
}

void KPLIRAlertVC::viewDidLoad()
{
    KRDeviceVC::viewDidLoad();
    setSign(deviceView().security(), ringing.dpId);
    setDataPoints({battery.dpId, ringing.dpId, tamper.dpId});
    setHistory(deviceView().historyBoard());
}

void KPLIRAlertVC::updateDpCmd(const QJsonObject& command, int dpId)
{
    const auto valueOf = [&](const Point& point) -> std::optional<bool> {
        const auto value = command[point.key];
        if (dpId != point.dpId || value.isUndefined() || value.isNull())
            return {};
        return platform::boolOf(value);
    };
    if (const auto isLow = valueOf(battery))
        deviceView().setIsPowerlow(*isLow);
    if (const auto rings = valueOf(ringing))
        deviceView().security().setIsSecurity(!*rings);
    if (const auto isOpen = valueOf(tamper))
        deviceView().setIsTamperring(*isOpen);
}

std::shared_ptr<Controller> KPLIRAlertVC::makeSettingVC()
{
    // The rules are made in this order until one fails, so the alarm's is the first.
    const QList pushes{ringing.pushing(alarmPush_), battery.pushing("%1电量警报"),
                       tamper.pushing("%1防拆警报")};
    return std::make_shared<KPLIRAlertSettingVC>(device(), pushes);
}

}  // namespace devices
