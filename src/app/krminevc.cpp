#include "app/krminevc.h"

#include "home/datacache.h"
#include "home/notices.h"
#include "platform/notifications.h"
#include "ui/kit/pages.h"

namespace app {

namespace {

constexpr double tabBarHeight = 52;  // it lies over the page

}  // namespace

void KRMineVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpBar("我的", NoLeft);
    table_ = ui::MenuTable::below(*view(), this, &KRMineVC::menu);
    table_->setSeparatorInset(56);
    table_->setContentInset(QMarginsF(0, 0, 0, tabBarHeight + 12));
    linkages_ = platform::observe(home::lastLinkageDeleted, [this](const auto&) { recount(); });
}

void KRMineVC::viewWillAppear(bool animated)
{
    KRNavigationController::viewWillAppear(animated);
    recount();
    // The session may have begun without a network, or another phone has made the first linkage.
    if (auto& cache = home::KRDataCache::sharedInstance(); cache.linkage_named().isEmpty())
        cache.linkageNamed(guard([this](const auto& found, const cloud::Answer& answer) {
            mayHaveLinkages_ = !found || answer.isStored;
            recount();
        }));
}

void KRMineVC::recount()
{
    if (table_)
        table_->refresh();
}

ui::Menu KRMineVC::menu()
{
    const auto link = [this](const QString& title, const char* picture, const QString& page,
                             bool shown = true) {
        const auto open = [=, this] { pushPage(ui::makePage(page)); };
        return ui::MenuRow{.title = title, .picture = picture, .action = open, .shown = shown};
    };
    const bool hasLinkages =
        mayHaveLinkages_ || !home::KRDataCache::sharedInstance().linkage_named().isEmpty();
    return {
        {link("我的设备", "mine_devices", "MyZuvoVC"),
         link("智慧联动", "mine_linkages", "SLLinkageListVC", hasLinkages),
         link("情景模式", "mine_modes", "KRModeListVC")},
        {link("我的订单", "mine_orders", "MyOrderListVC"), link("我的服务", "mine_bills", "MyBillsListVC")},
        {link("设置", "mine_settings", "MYSettingVC")},
    };
}

}  // namespace app
