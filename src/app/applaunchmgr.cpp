#include "app/applaunchmgr.h"

#include "app/pushhandler.h"
#include "model/userdefault.h"
#include "platform/phone.h"
#include "ui/kit/pages.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <array>

namespace app {
namespace {

struct Entry {
    QString page;
    bool (*isNeeded)();
    QStringList opens{};  // the only pages that can be opened from there; without a list, all
};

constexpr int loginPage = 0;
const std::array entries{
    Entry{.page = "KRLoginVC",
          .isNeeded = [] { return !model::ZDUserDefault::sharedDefault().isLoggedIn(); },
          .opens = {"KRRegisterVC", "KRRetrievePwdVC"}},
    Entry{.page = "KRMainVC", .isNeeded = [] { return true; }},
};

// Only these pages open, so that late answers of an ended session open nothing behind the login page.
std::function<bool(const ui::Controller&)> accepting(const QStringList& names)
{
    if (names.isEmpty())
        return {};
    return [names](const ui::Controller& page) { return names.contains(page.className()); };
}

}  // namespace

APPLaunchMgr& APPLaunchMgr::sharedInstance()
{
    static APPLaunchMgr queue;
    return queue;
}

void APPLaunchMgr::showFrom(int entry)
{
    while (entry < int(entries.size()) && !entries[size_t(entry)].isNeeded())
        ++entry;
    if (entry >= int(entries.size()))
        return;
    entry_ = entry;
    // With a remembered password, the page logs the same user in by itself.
    const auto& login = model::ZDUserDefault::sharedDefault();
    const auto returning = login.userPassword().isEmpty() ? QString() : login.userName();
    if (entry == loginPage) {
        PushHandler::sharedHandler().sessionEnded(!returning.isEmpty());
        platform::phone().push->setAlias(returning);  // his alarms ring meanwhile
    }
    const auto page = ui::makePage(entries[size_t(entry)].page);
    page->setDismissBLock([=, this, &login](bool done, const std::any&) {
        if (!done || entry != entry_)
            return;
        if (entry == loginPage)  // a notification tapped meanwhile may be for another user
            PushHandler::sharedHandler().sessionEnded(login.userName() == returning);
        next();
    });
    auto& stack = ui::JJNavigationController::sharedInstance();
    stack.setAccepts(accepting(entries[size_t(entry)].opens));
    stack.setViewControllers({page});
}

}  // namespace app
