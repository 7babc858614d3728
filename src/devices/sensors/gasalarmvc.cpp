#include "devices/sensors/gasalarmvc.h"

#include "ui/kit/forms.h"

namespace devices {

using namespace ui;

namespace {

constexpr int valvePoint = 1, statePoint = 4;

}  // namespace

GasAlarmView::GasAlarmView(const QRectF& frame) : KRDeviceView(frame)
{
    addView({.frame = {10, 80, 300, 198}, .fill = look::white, .radius = 6});
    alarmIcon = add<AlarmSign>(QRectF(45, 115, 120, 120));
    openButton = addValveButton(105, "开阀", "gas_open");
    closeButton = addValveButton(179, "关阀", "gas_close");
    messageView = add<HistoryPanel>(QRectF(10, 293, width() - 20, height() - 293 - 15),
                                    HistoryPanel::Source{.dpId = statePoint, .key = "alarm", .safe = 1});
}

std::shared_ptr<Button> GasAlarmView::addValveButton(double y, const QString& title, const QString& picture)
{
    const auto button = addButton({.frame = {width() - 30 - 102, y, 102, 74},
                                   .title = title,
                                   .size = 13,
                                   .color = look::text,
                                   .selectedColor = look::white,
                                   .background = picture + ".png",
                                   .selectedBackground = picture + "_h.png"});
    button->setContentInsets({0, 42, 0, 6});
    return button;
}

void GasAlarmVC::viewDidLoad()
{
    KRDeviceVC::viewDidLoad();
    auto& page = deviceView();
    setSign(*page.alarmIcon, statePoint);
    page.openButton->setNeedsCalmTap();  // it lies where a tile of the home page was
    setControls(
        {{valvePoint, "valve", ControlRow::Radio, {{{true, page.openButton}, {false, page.closeButton}}}},
         {statePoint, "alarm", ControlRow::Report, {}, [&](auto isSafe) {
              page.alarmIcon->setIsSecurity(platform::boolOf(isSafe));
          }}});
    setHistory(*page.messageView);
}

void GasAlarmVC::showWhatIsKnown()
{
    AlarmPage::showWhatIsKnown();
    auto& page = deviceView();
    if (!isCurrent(valvePoint) && !isJustSent(valvePoint)) {
        page.openButton->setSelected(false);
        page.closeButton->setSelected(false);
    }
}

std::shared_ptr<Controller> GasAlarmVC::makeSettingVC()
{
    const linkage::NoticeRule alarm{
        .dpId = statePoint, .cmd = {{"alarm", false}}, .message = "%1报警", .nameless = "燃气"};
    return std::make_shared<GasAlarmSettingVC>(device(), QList{alarm});
}

}  // namespace devices
