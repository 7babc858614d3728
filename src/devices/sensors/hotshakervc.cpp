#include "devices/sensors/hotshakervc.h"

#include "devices/sensors/kickquiltvc.h"
#include "home/givenname.h"
#include "home/notices.h"
#include "platform/notifications.h"
#include "screens/openpage.h"
#include "ui/kit/busysign.h"
#include "ui/kit/pages.h"
#include "ui/kit/tabcontroller.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/tips.h"

namespace devices {

using namespace std::chrono_literals;
using linkage::NoticeSwitch;
using ui::JJNavigationController;

void addDevice()
{
    screens::openAddingList();
}

HotShakerVC::HotShakerVC(Device shaker, Type type)
    : ShakerListener(std::move(shaker)),
      type_(type),
      defence_(
          device(),
          {{.dpId = movePoint, .cmd = {{"move", 1}}, .message = "%1移动通知", .triggle_mode = "LT"},
           {.dpId = doubleTapPoint, .cmd = {{"dtap", true}}, .message = "%1双击通知", .triggle_mode = "LT"}})
{
}

void HotShakerVC::loadView()
{
    setView(std::make_shared<HotShakerView>(wholeScreen()));
}

void HotShakerVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpBar(device()->alias(), type_ == Main ? Logo : Back, More);
    setBarStyle(Resting);
    shakerView().switcher().onTap(this, &HotShakerVC::noticeOnOff);

    const auto menu = view()->add<ui::KRPopoverView>();
    if (type_ == Main)
        menu->addItemWithTarger(this, [] { addDevice(); }, "添加设备");
    else
        menu->addItemWithTarger(this, &HotShakerVC::modify, "编辑设备名称");
    popView_ = menu;

    defence_.changed = [this] { showDefence(); };
    defence_.read();
    readStatus();
    status_.readEachMinute();  // nobody tells when it goes off line or comes back
}

void HotShakerVC::viewWillAppear(bool animated)
{
    KRNavigationController::viewWillAppear(animated);
    popView_->setHidden(true);
}

void HotShakerVC::viewDidAppear(bool)
{
    renamed_ = platform::observe(home::deviceRenamed,
                                 [this](const platform::Notice& notice) { deviceAliasChanged(notice); });
    sdk().setNotifyDelegate(this);
    shakerView().openPannel();
}

// Off line it raises no alarm, though it is armed.
void HotShakerVC::readStatus()
{
    device()->getStatus(guard(status_.next(), [this](const cloud::Answer& answer) {
        const bool isCurrent = answer.object() && !answer.isStored;
        if (isCurrent)
            topBar().setNote(device()->online ? QString() : QStringLiteral("离线"));
        status_.ended(isCurrent);
    }));
}

void HotShakerVC::noticeOnOff(ui::Button& switcher)
{
    if (!switcher.isTurnedAlready())
        defence_.toggle();
}

void HotShakerVC::showDefence()
{
    const auto state = defence_.state();
    shakerView().switcher().setUserInteractionEnabled(state != NoticeSwitch::Busy);
    ui::showBusy(shakerView().switcher(), state == NoticeSwitch::Busy);
    if (state == NoticeSwitch::Busy)
        return;
    setBarStyle(defence_.isOn() ? Armed : Resting);
    shakerView().setDefenceOpen(defence_.isOn());
    if (state != NoticeSwitch::Unknown)
        return;
    shakerView().showUnknown();
    rereading_.readSoon(5s);
}

void HotShakerVC::didSubscribeNotify()  // there is a network again
{
    if (defence_.state() == NoticeSwitch::Unknown)
        rereading_.readSoon();
}

// The alarm

// A page behind another tab isn't told when the tabs go.
bool HotShakerVC::hasLeft() const
{
    return !navigationController() || (tabController() && !tabController()->navigationController());
}

void HotShakerVC::shakerDidReport(const QJsonObject& report)
{
    if (hasLeft())
        return sdk().unsetNotifyDelegate(this);
    // So it is on line. What the cloud answers to an earlier question no longer counts.
    status_.asked()(true);
    topBar().setNote({});
    const auto isSet = [&](const char* key) { return platform::boolOf(report[key]); };
    if (std::ranges::any_of(std::array{"move", "shake", "open", "dtap"}, isSet))
        shakerAlert();
}

void HotShakerVC::shakerAlert()
{
    if (!resetView_) {
        resetView_ = std::make_shared<ShakerResetView>(
            view()->bounds(), QStringLiteral("%1发生震动或位移").arg(home::givenName(*device())));
        addSubView(resetView_);
    }
    resetView_->raise();
}

// The bar and its menu

void HotShakerVC::navLeft()
{
    ui::Window::key()->setStatusBar(ui::Window::StatusBar::Dark);
    if (type_ == Main)
        return;
    renamed_ = {};
    if (type_ == Tab && tabController())
        tabController()->popPage();
    else
        popPage();
}

void HotShakerVC::touchesBegan(ui::Touch& touch)
{
    KRNavigationController::touchesBegan(touch);
    if (!popView_->frame().contains(touch.location(*view())))
        popView_->setHidden(true);
}

void HotShakerVC::modify()
{
    if (!device()->online)
        return ui::makeToast(*view(), "设备离线，无法操作！");
    pushPage(ui::makePage("EPEditVC", device()));
}

void HotShakerVC::deviceAliasChanged(const platform::Notice& notice)
{
    const auto* renamed = std::any_cast<Device>(&notice.object);
    if (renamed && *renamed && home::isSameId((*renamed)->epId(), device()->epId()))
        titleLabel().setText((*renamed)->alias());
}

void HotShakerVC::kickquilt()
{
    JJNavigationController::sharedInstance().push(std::make_shared<KickQuiltVC>(device()));
}

}  // namespace devices
