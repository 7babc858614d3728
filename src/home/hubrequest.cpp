#include "home/hubrequest.h"

#include "home/notices.h"
#include "model/login.h"
#include "model/userdefault.h"
#include "platform/notifications.h"

#include <QHash>

#include <deque>

namespace home {
namespace {

// By hub: the visit under way and those that wait for its end.
QHash<QString, std::deque<platform::Task>>& visits()
{
    static QHash<QString, std::deque<platform::Task>> visits;
    return visits;
}

void beginVisit(const QString& hub)
{
    const auto begin = visits()[hub].front();
    begin();
}

void endVisit(const QString& hub)
{
    auto& waiting = visits()[hub];
    waiting.pop_front();
    if (waiting.empty())
        visits().remove(hub);
    else
        platform::post([=] { beginVisit(hub); });
}

// Connecting and hello share one time-out.
void sayHelloToGateway(const QString& gwId, const std::optional<QString>& password, platform::Ms spent,
                       HubDone done)
{
    auto work = hubwork::hello;
    work.timeout -= spent;
    const auto hello = [&](KovraConfigSDK& sdk) {
        const auto& preferences = model::ZDUserDefault::sharedDefault();
        return sdk.helloGatewayWithId(gwId, password.value_or(preferences.gwPwdForGwId(gwId)));
    };
    requestHub(work, gwId, hello, std::move(done));
}

void connectHub(const QString& gwId, const std::optional<QString>& password, HubDone done)
{
    const auto connect = [=](KovraConfigSDK& sdk) {
        // The library also refuses while it is connecting to that hub already: then wait for that attempt.
        return sdk.connectGatewayWithId(gwId) == 0 || sdk.getBroadcastWithId(gwId) ? 0 : 1;
    };
    requestHub(hubwork::connect, gwId, connect, [=, start = platform::now()](const HubAnswer& connection) {
        if (connection.ok)
            sayHelloToGateway(gwId, password, platform::now() - start, done);
        else
            done(connection);
    });
}

}  // namespace

void requestHub(const HubWork& work, const QString& gwId, const std::function<int(KovraConfigSDK&)>& send,
                HubDone done)
{
    auto& sdk = KovraConfigSDK::sharedConfigSDK();
    const auto request = std::make_shared<platform::Owner>();  // the callbacks below keep it
    const auto end = [=, &sdk, asker = model::Login::atWork()](bool ok, int event,
                                                               const std::shared_ptr<Gateway>& gateway = {}) {
        sdk.unregisterAllMainControlCallbackWithDelegate(request.get());
        platform::cancelAll(request.get());
        const HubAnswer answer{ok, event, gateway};
        if (!work.opens)
            sdk.byeGatewayWithId(gwId);
        if (!work.opens || !ok)
            sdk.disconnectGatewayWithId(gwId);
        const model::Login::Work forAsker(asker);
        if (done)
            done(answer);
    };
    if (send(sdk) != 0)
        return platform::post([=] { end(false, work.silent); });
    sdk.registerMainControlCallback(request.get(), [=](const Params& params, int event) {
        if (!isSameId(gwId, params.getGwId()))
            return;
        if (event == work.accepted)
            end(true, event, params.getGateway());
        else if (event == work.refused || event == event_status_2 ||
                 (event == event_closed && !work.isReopening))
            end(false, event);
    });
    platform::after(request.get(), work.timeout, [=] { end(false, work.silent); });
}

void HubConnection::close()
{
    if (!closed_)
        return;
    auto& sdk = KovraConfigSDK::sharedConfigSDK();
    sdk.byeGatewayWithId(gwId_);
    sdk.disconnectGatewayWithId(gwId_);
    std::exchange(closed_, nullptr)();
}

void openHub(const QString& gwId, HubDone done, const std::optional<QString>& password)
{
    const QString hub = gwId.toLower();
    auto& waiting = visits()[hub];
    waiting.push_back([=, asker = model::Login::atWork()] {
        const model::Login::Work forAsker(asker);
        connectHub(gwId, password, [=](HubAnswer answer) {
            if (answer.ok)
                answer.connection = std::make_shared<HubConnection>(gwId, [=] { endVisit(hub); });
            else
                endVisit(hub);
            done(answer);
        });
    });
    if (waiting.size() == 1)
        beginVisit(hub);
}

void tryHubPassword(const QString& gwId, const QString& password, HubDone done)
{
    const auto tried = [=](HubAnswer answer) {
        if (answer.ok) {
            model::ZDUserDefault::sharedDefault().setGwPwd(password.isNull() ? "" : password, gwId);
            std::exchange(answer.connection, nullptr)->close();
        }
        done(answer);
    };
    openHub(gwId, tried, password);
}

void visitHub(const QString& gwId, const HubWork& work, std::function<int(KovraConfigSDK&)> send,
              HubDone done)
{
    openHub(gwId, [=](const HubAnswer& opened) {
        if (!opened.ok)
            return done(opened);
        const auto accessId = opened.gateway ? opened.gateway->gwAppId : QString();
        requestHub(work, gwId, send, [=](HubAnswer answer) {
            opened.connection->close();
            answer.formerAccessId = accessId;
            done(answer);
            if (!answer.ok)
                platform::notify(changeUnclear);
        });
    });
}

}  // namespace home
