#include "account/mysetting.h"

#include "cloud/user/usersdk.h"
#include "home/badge.h"
#include "home/session.h"
#include "model/userdefault.h"
#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/pages.h"
#include "ui/widgets/alerts.h"

namespace account {

using namespace ui;

namespace {

struct Entry {
    QString title, page, picture;
};

const std::array<Entry, 2>& entries()
{
    static const std::array<Entry, 2> entries{{
        {"设备固件升级", "KRDeviceUpdateVC", "setting_upgrade"},
        {"修改密码", "KRModifyPwdVC", "setting_password"},
    }};
    return entries;
}

constexpr int logOutSection = 1;

void logOut()
{
    // Whether the cloud hears of it or not, the user is out.
    cloud::ZuvoUserSDK::sharedUserSDK().logout(model::ZDUserDefault::sharedDefault().userToken(), {});
    home::endSession();
}

std::shared_ptr<View> makeBadge(int number)
{
    auto badge = std::make_shared<Label>(QRectF(0, 0, 20, 20), QString::number(number));
    badge->setFont(font(12));
    badge->setTextColor(Qt::white);
    badge->setAlignment(Qt::AlignCenter);
    badge->setBackgroundColor(look::red);
    badge->setCornerRadius(10);
    return badge;
}

}  // namespace

void MYSettingVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setIsLightContent(true);
    setLeftBtnStyle(Back);
    titleLabel().setText(QStringLiteral("设置"));
    view()->setBackgroundColor(rgb(0xF4F6F8));
    table_ = std::make_shared<TableView>(QRectF(0, 2, view()->width(), view()->height() - barHeight),
                                         TableView::Style::Grouped);
    table_->setBackgroundColor(Qt::transparent);
    table_->setRowHeight(52);
    table_->setSectionHeaderHeight(12);
    table_->setSectionFooterHeight(0);
    table_->setSeparatorInset(56);
    table_->setDataSource(this);
    table_->setDelegate(this);
    addSubView(table_);
    showUpgrades(home::Badge::getUpgradeNum());
    home::Badge::getUpgradeNum([this, life = life()](int number) {
        if (!life.expired())
            showUpgrades(number);
    });
}

void MYSettingVC::showUpgrades(int number)
{
    if (std::exchange(upgrades_, number) != number)
        table_->reloadRow({0, 0});
}

int MYSettingVC::numberOfRowsInSection(TableView&, int section)
{
    return section == logOutSection ? 1 : int(entries().size());
}

std::shared_ptr<TableViewCell> MYSettingVC::cellForRow(TableView& table, const IndexPath& path)
{
    if (path.section == logOutSection) {
        auto cell = table.reusableCell(QStringLiteral("way out"));
        cell->textLabel().setText(QStringLiteral("退出登录"));
        cell->textLabel().setTextColor(look::red);
        cell->textLabel().setAlignment(Qt::AlignCenter);
        return cell;
    }
    const auto& entry = entries()[size_t(path.row)];
    auto cell = table.reusableCell(QStringLiteral("entry"));
    cell->textLabel().setText(entry.title);
    cell->imageView().setImage(Image::named(entry.picture));
    cell->setAccessoryType(TableViewCell::Accessory::Disclosure);
    cell->setAccessoryView(path.row == 0 && upgrades_ > 0 ? makeBadge(upgrades_) : nullptr);
    return cell;
}

void MYSettingVC::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    if (path.section == logOutSection)
        return askToLogOut();
    const auto& entry = entries()[size_t(path.row)];
    const auto page = makePage(entry.page);
    if (!hasPage(entry.page))
        page->setTitle(entry.title);
    if (auto* stack = navigationController())
        stack->push(page);
}

void MYSettingVC::askToLogOut()
{
    auto question = std::make_shared<ZuvoAlertView>();
    question->titleMessage().setText(QStringLiteral("退出登录"));
    question->subTitleMessage().setText(QStringLiteral("确定要退出当前账号吗？"));
    question->showInView(*view(), {}, logOut);
}

}  // namespace account
