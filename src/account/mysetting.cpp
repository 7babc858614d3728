#include "account/mysetting.h"

#include "cloud/user/usersdk.h"
#include "home/badge.h"
#include "home/session.h"
#include "model/userdefault.h"
#include "ui/kit/pages.h"
#include "ui/widgets/alerts.h"

namespace account {

using namespace ui;

namespace {

void logOut()
{
    // Whether the cloud hears of it or not, the user is out.
    cloud::ZuvoUserSDK::sharedUserSDK().logout(model::ZDUserDefault::sharedDefault().userToken(), {});
    home::endSession();
}

}  // namespace

void MYSettingVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpBar("设置");
    upgrades_ = home::Badge::getUpgradeNum();
    table_ = MenuTable::below(*view(), this, &MYSettingVC::menu);
    table_->setSeparatorInset(56);
    home::Badge::getUpgradeNum(whileAlive([this](int number) {
        upgrades_ = number;
        table_->refresh();
    }));
}

Menu MYSettingVC::menu()
{
    const auto link = [this](const QString& title, const char* picture, const QString& page, int badge = 0) {
        const auto open = [=, this] { pushPage(ui::makePage(page)); };
        return MenuRow{.title = title, .picture = picture, .badge = badge, .action = open};
    };
    return {
        {link("设备固件升级", "setting_upgrade", "KRDeviceUpdateVC", upgrades_),
         link("修改密码", "setting_password", "KRModifyPwdVC")},
        {{.title = "退出登录", .kind = MenuRow::Kind::Danger, .action = [this] { askToLogOut(); }}},
    };
}

void MYSettingVC::askToLogOut()
{
    auto question = std::make_shared<ZuvoAlertView>();
    question->titleMessage().setText(QStringLiteral("退出登录"));
    question->subTitleMessage().setText(QStringLiteral("确定要退出当前账号吗？"));
    question->showInView(*view(), {}, logOut);
}

}  // namespace account
