#include "screens/callmode.h"

#include "cloud/user/account.h"
#include "home/inturn.h"
#include "linkage/commands.h"
#include "platform/flow.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"

namespace screens {

using platform::answered;

namespace {

// The cloud takes a call even if a device of the scene is off line. Those that look so are asked anew, at the
// hub that the scene names: one that they have left goes on listing them.
platform::Flow<bool> isPartlyOffline(int modeId)
{
    const auto [content, answer] = co_await answered([=](cloud::Found<cloud::Mode_Content> done) {
        cloud::userSDK().query_mode(cloud::userToken(), modeId, done);
    });
    if (!content)
        co_return false;
    for (const auto& device : linkage::SLLinkagePublic::modeContentAction2device(content->actions)) {
        const auto known = linkage::cachedDevice(device->epId());
        if (!known || known->online)
            continue;
        const auto status = co_await answered([&](cloud::Done done) { device->getStatus(done); });
        if (status.object() && !status.isStored && !device->online)
            co_return true;
    }
    co_return false;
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
        const auto tell = [=](bool isOffline) {
            if (isOffline && !call.expired())  // else another scene has been called meanwhile
                cloud::say(QStringLiteral("已切换到%1，但有设备不在线").arg(mode.name()));
        };
        if (ok)
            isPartlyOffline(mode.modeId.toInt()).then(tell);
    };
    // A command from before may be for one of the scene's devices, and must not come after it.
    const cloud::Done end = ui::Waiting(*page.view()).until(page.guard(called));
    home::afterCommands(
        [=, modeId = mode.modeId.toInt()] { cloud::userSDK().mode_call(cloud::userToken(), modeId, end); });
}

}  // namespace screens
