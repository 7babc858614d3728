#include "app/krminevc.h"

#include "home/datacache.h"
#include "home/notices.h"
#include "platform/notifications.h"
#include "screens/openpage.h"
#include "ui/kit/colors.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace app {

struct KRMineVC::Entry {
    const char* title;
    const char* page;
    const char* picture;
};

namespace {

constexpr double tabBarHeight = 52;  // it lies over the page
const QLatin1String linkages("SLLinkageListVC");

}  // namespace

const std::vector<std::vector<KRMineVC::Entry>> KRMineVC::entries = {
    {{"我的设备", "MyZuvoVC", "mine_devices"},
     {"智慧联动", "SLLinkageListVC", "mine_linkages"},
     {"情景模式", "KRModeListVC", "mine_modes"}},
    {{"我的订单", "MyOrderListVC", "mine_orders"}, {"我的服务", "MyBillsListVC", "mine_bills"}},
    {{"设置", "MYSettingVC", "mine_settings"}},
};

void KRMineVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setIsLightContent(true);
    titleLabel().setText(QStringLiteral("我的"));
    view()->setBackgroundColor(ui::rgb(0xF4F6F8));
    table_ = std::make_shared<ui::TableView>(QRectF(0, 2, view()->width(), view()->height() - 64),
                                             ui::TableView::Style::Grouped);
    table_->setBackgroundColor(Qt::transparent);
    table_->setRowHeight(52);
    table_->setSectionHeaderHeight(12);
    table_->setSectionFooterHeight(0);
    table_->setSeparatorInset(56);
    table_->setContentInset(QMarginsF(0, 0, 0, tabBarHeight + 12));
    table_->setDataSource(this);
    table_->setDelegate(this);
    addSubView(table_);
    recount();
    linkages_ = platform::observe(home::lastLinkageDeleted, [this](const auto&) { recount(); });
}

void KRMineVC::viewWillAppear(bool animated)
{
    KRNavigationController::viewWillAppear(animated);
    recount();
}

void KRMineVC::recount()
{
    if (!table_)
        return;
    const bool hasLinkages = !home::KRDataCache::sharedInstance().linkage_named().isEmpty();
    auto shown = std::exchange(shown_, {});
    for (const auto& section : entries) {
        shown_.emplace_back();
        for (const auto& entry : section) {
            if (entry.page != linkages || hasLinkages)
                shown_.back().push_back(&entry);
        }
    }
    if (shown != shown_)
        table_->reloadData();
}

int KRMineVC::numberOfSections(ui::TableView&)
{
    return int(shown_.size());
}

int KRMineVC::numberOfRowsInSection(ui::TableView&, int section)
{
    return int(shown_[size_t(section)].size());
}

std::shared_ptr<ui::TableViewCell> KRMineVC::cellForRow(ui::TableView& table, const ui::IndexPath& path)
{
    const auto& entry = *shown_[size_t(path.section)][size_t(path.row)];
    auto cell = table.reusableCell(QStringLiteral("entry"));
    cell->textLabel().setText(QString::fromUtf8(entry.title));
    cell->imageView().setImage(ui::Image::named(entry.picture));
    cell->setAccessoryType(ui::TableViewCell::Accessory::Disclosure);
    return cell;
}

void KRMineVC::didSelectRow(ui::TableView& table, const ui::IndexPath& path)
{
    table.deselectRow(path);
    const auto& entry = *shown_[size_t(path.section)][size_t(path.row)];
    ui::JJNavigationController::sharedInstance().push(
        screens::pageNamed(entry.page, QString::fromUtf8(entry.title)));
}

}  // namespace app
