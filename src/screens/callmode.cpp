#include "screens/callmode.h"

#include "cloud/user/account.h"
#include "home/inturn.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"

namespace screens {

void callMode(ui::Controller& page, const model::KRMode& mode, std::function<void(bool ok)> done)
{
    const auto called = [=](const cloud::Answer& answer) {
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
    };
    // A command from before may be for one of the scene's devices, and must not come after it.
    const cloud::Done end = ui::Waiting(*page.view()).until(page.guard(called));
    home::afterCommands(
        [=, modeId = mode.modeId.toInt()] { cloud::userSDK().mode_call(cloud::userToken(), modeId, end); });
}

}  // namespace screens
