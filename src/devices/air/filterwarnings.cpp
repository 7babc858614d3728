#include "devices/air/filterwarnings.h"

#include "cloud/user/account.h"
#include "devices/air/cleanerstate.h"
#include "linkage/rulemodemanager.h"
#include "linkage/turn.h"
#include "model/devicetypes.h"
#include "platform/log.h"
#include "platform/preferences.h"
#include "screens/shop.h"
#include "ui/kit/window.h"
#include "ui/widgets/autodialog.h"

namespace devices::air {

using namespace linkage::RuleModeManager;
using cloud::say;
using linkage::Turn;

namespace {

struct Warning {
    int filterLife;
    const char* flag;  // the preference's name, to which the cleaner's id is added
    int shown;         // what it holds once the dialog has been shown
    int aboveAge;
    const char* push;
};

constexpr Warning warnings[] = {
    {5, "ageWarningFive", 5, 1899, "您的%1滤网寿命只剩5%，请及时更换"},
    {0, "ageWarningZero", 1, 1999, "您的%1滤网寿命已耗尽，请及时更换"},
};

void showDialog(int filterLife)
{
    const auto dialog = ui::Window::key()->add<ui::ZuvoAutoDialog>();
    dialog->whichBgAction(ui::ZuvoAutoDialog::Message);
    dialog->setWarningTitle(
        QStringLiteral("滤网寿命已为%1%，建议及时更换\n更换后，请长按净化器“复位”键重置").arg(filterLife));
    dialog->setLeftButtonTitle(QStringLiteral("知道了"), Qt::black);
    dialog->setRightButtonTitle(QStringLiteral("前去购买"), ui::look::answer);
    dialog->setReturnRightBtnAction(&screens::gotoTmall);
    dialog->loadUiConfig();
}

void createAlerts(const Device& cleaner, const Turn& turn)
{
    const auto created = [turn](const linkage::Saved& saved) {
        LOG("-----------createMove");
        if (!saved.ok)
            say(QStringLiteral("开启滤网提醒失败"), saved.answer);
    };
    for (const auto& warning : warnings) {
        LOG("createMove");
        createAnonymityRule(*cleaner,
                            {.dpId = FilterAge,
                             .cmd = {{"age", warning.aboveAge}},
                             .message = warning.push,
                             .method = ">",
                             .type = model::airCleanerType},
                            created);
    }
}

// The rules have one description, so only their number tells whether they are complete.
void checkAlerts(const Device& cleaner, const Turn& turn, bool mayDelete)
{
    const auto deleted = [=](bool ok, const cloud::Answer& answer) {
        if (ok)
            return checkAlerts(cleaner, turn, false);
        say(answer.json["error"].toString(QStringLiteral("关闭消息通知失败")), answer);
    };
    const auto judge = [=](const HiddenRules& found) {
        if (found.failed() || found.answer.isStored)
            return say(QStringLiteral("获取滤网提醒状态失败"), found.answer);
        if (found.stale)
            return;
        if (found.inForce->isEmpty())
            createAlerts(cleaner, turn);
        else if (found.inForce->size() != std::ssize(warnings) && mayDelete)
            deleteRules(*found.inForce, deleted);
    };
    anonymityRulesWithDPArray({FilterAge}, cleaner->epId(), judge, false);
}

}  // namespace

void warnOfFilter(const QString& epId, int filterLife, bool isSeen)
{
    auto& flags = platform::preferences();
    for (const auto& warning : warnings) {
        const QString flag = warning.flag + epId;
        if (filterLife > warnings[0].filterLife) {
            flags.set(flag, 0);
        } else if (isSeen && filterLife == warning.filterLife) {
            if (flags.integer(flag) == 0)
                showDialog(filterLife);
            flags.set(flag, warning.shown);
        }
    }
}

void linkageInfo(const Device& cleaner)
{
    linkage::takeTurn(linkage::noticeDesc(cleaner->epId(), FilterAge),
                      [cleaner](const Turn& turn) { checkAlerts(cleaner, turn, true); });
}

}  // namespace devices::air
