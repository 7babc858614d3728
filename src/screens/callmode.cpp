#include "screens/callmode.h"

#include "cloud/user/account.h"
#include "home/inturn.h"
#include "linkage/commands.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"

namespace screens {
namespace {

// The cloud takes a call even if a device of the scene is off line. What the phone knows of that may be old.
// Once another scene has been called, nothing is told.
void tellIfOffline(const model::KRMode& mode, const platform::Newest::Ticket& call)
{
    const auto look = [=](const std::optional<cloud::Mode_Content>& content, const cloud::Answer&) {
        for (const auto& action : content ? content->actions : QList<cloud::Mode_Content_Action>()) {
            if (const auto device = linkage::cachedDevice(action.dest.ep_id); device && !device->online)
                return device->getStatus([=](const cloud::Answer& status) {
                    if (status.object() && !status.isStored && !device->online && !call.expired())
                        cloud::say(QStringLiteral("已切换到%1，但有设备不在线").arg(mode.name()));
                });
        }
    };
    cloud::userSDK().query_mode(cloud::userToken(), mode.modeId.toInt(), look);
}

}  // namespace

void callMode(ui::Controller& page, const model::KRMode& mode, std::function<void(bool ok)> done)
{
    static platform::Newest calls;
    const auto called = [=, call = calls.next()](const cloud::Answer& answer) {
        if (!model::Login::atWork().isPresent())
            return done(false);
        const bool ok = answer.isConfirmed();
        done(ok);
        if (!ok)
            cloud::say(answer);  // perhaps the login has ended
        // Without a reply the scene may have run all the same, so that isn't called a failure: a user who
        // calls it again would press the television's power key twice.
        ui::makeToast(ok                    ? QStringLiteral("已切换到%1").arg(mode.name())
                      : answer.mayYetBeDone ? QStringLiteral("未收到回复，情景模式可能已切换")
                                            : QStringLiteral("情景模式切换失败"));
        if (ok)
            tellIfOffline(mode, call);
    };
    // A command from before may be for one of the scene's devices, and must not come after it.
    const cloud::Done end = ui::Waiting(*page.view()).until(page.guard(called));
    home::afterCommands(
        [=, modeId = mode.modeId.toInt()] { cloud::userSDK().mode_call(cloud::userToken(), modeId, end); });
}

}  // namespace screens
