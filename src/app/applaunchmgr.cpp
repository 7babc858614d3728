#include "app/applaunchmgr.h"

#include "app/pushhandler.h"
#include "model/userdefault.h"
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

// So late answers for pages of an ended session open nothing behind the login page.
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
    if (entry == loginPage)
        PushHandler::sharedHandler().sessionEnded();
    const auto page = ui::makePage(entries[size_t(entry)].page);
    page->setDismissBLock([this, entry](bool done, const std::any&) {
        if (!done || entry != entry_)
            return;
        if (entry == loginPage)
            PushHandler::sharedHandler().sessionEnded();  // what was tapped meanwhile was an earlier user's
        next();
    });
    auto& stack = ui::JJNavigationController::sharedInstance();
    stack.setAccepts(accepting(entries[size_t(entry)].opens));
    stack.setViewControllers({page});
}

}  // namespace app
