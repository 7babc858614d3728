#include "devices/air/filterwarnings.h"

#include "devices/air/cleanerstate.h"
#include "linkage/rulemodemanager.h"
#include "platform/log.h"
#include "platform/phone.h"
#include "platform/preferences.h"
#include "platform/settings.h"
#include "ui/kit/colors.h"
#include "ui/kit/toast.h"
#include "ui/kit/window.h"
#include "ui/widgets/autodialog.h"

namespace devices::air {

using namespace linkage::RuleModeManager;

namespace {

constexpr int alertType = 10000002;

struct Warning {
    int filterLife;
    const char* flag;  // the preference, before the cleaner's id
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
    dialog->setRightButtonTitle(QStringLiteral("前去购买"), ui::rgb(0x00b6ff));
    dialog->setReturnRightBtnAction([] {
        if (!platform::phone().links->open(QUrl(platform::settingText("shop.browser"))))
            ui::makeToast(QStringLiteral("无法打开浏览器"));
    });
    dialog->loadUiConfig();
}

void createAlerts(const Device& cleaner)
{
    for (const auto& warning : warnings) {
        LOG("createMove");
        createAnonymityRule(*cleaner,
                            {.dpId = FilterAge,
                             .cmd = {{"age", warning.aboveAge}},
                             .message = warning.push,
                             .method = ">",
                             .type = alertType},
                            [](const linkage::Saved&) { LOG("-----------createMove"); });
    }
}

// The rules have one description, so only their number tells whether they are complete.
void checkAlerts(const Device& cleaner, bool mayDelete)
{
    const auto deleted = [cleaner](bool ok, const cloud::Answer& answer) {
        if (ok)
            return checkAlerts(cleaner, false);
        ui::makeToast(answer.json["error"].toString(QStringLiteral("关闭消息通知失败")));
    };
    const auto judge = [=](const HiddenRules& found) {
        if (!found.inForce || found.answer.isStored)
            return;
        if (found.inForce->isEmpty())
            createAlerts(cleaner);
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

void checkFilterAlerts(const Device& cleaner)
{
    checkAlerts(cleaner, true);
}

}  // namespace devices::air
