#pragma once

#include "adding/flowtest.h"
#include "adding/steps/wifientry.h"
#include "model/userdefault.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/prompts.h"

class StepsTest : public FlowTest {
protected:
    adding::WifiEntryStep& form() { return page<adding::WifiEntryStep>(); }
    void enterWifi(const QString& button, const QString& password = wifiPassword)
    {
        fill(form().pwdTF(), password);
        tap(button);
    }
    void giveHubPassword(const QString& password)
    {
        ASSERT_TRUE(sees([&] { return all<ui::ZuvoDialog>().size() == 1; }));
        wait(500ms);
        fill(all<ui::ZuvoDialog>().first()->textField(), password);
        tap("确定");
    }
    // One of the account that isn't at home, as after a change of the router.
    QString unboxOwn(const QString& kind, const QString& alias = "书房设备")
    {
        startAtHome();
        const auto id = unbox(kind, {{"alias", alias}});
        std::optional<bool> isBound;
        adding::Binding().send({box(id)["code"].toString(), id, alias},
                               [&](bool ok, const auto&) { isBound = ok; });
        EXPECT_TRUE(until([&] { return isBound.has_value(); }) && *isBound);
        EXPECT_TRUE(sees([&] {
            const auto hub = home::KRDataCache::sharedInstance().zuvoWithGwId(id);
            return hub && hub->hasCurrentDevices;
        }));
        added.clear();
        timesAsked("");
        return id;
    }
    // On another phone: the account then knows its access id only.
    void addByCode(const QString& id)
    {
        const auto accessId = box(id)["code"].toString();
        cloud::ZuvoUserSDK::sharedUserSDK().add_gw(model::ZDUserDefault::sharedDefault().userToken(),
                                                   {{accessId}}, [](const cloud::Answer& answer) {
                                                       EXPECT_TRUE(answer.isAccepted());
                                                       adding::tellHubAdded({});
                                                   });
        ASSERT_TRUE(
            sees([&] { return home::KRDataCache::sharedInstance().zuvoWithAppId(accessId) != nullptr; }));
    }
    // The flow has told of it, and ended without a binding.
    void expectBack(const QString& alias)
    {
        EXPECT_TRUE(toasted(alias + "已重新连接")) << qPrintable(toasts().join("; "));
        picture("add back");
        ASSERT_TRUE(comes("KROneKeyVC"));
        EXPECT_EQ(timesAsked("/gw/add_gw"), 0);
        expectNothingLeft();
        tapBack();
    }
    void refuseBinding(const QString& body)
    {
        home.call("fault", {{"path", "/gw/add_gw"}, {"status", 400}, {"body", body}, {"times", 1}});
    }
    // Lets time pass in which the requests that the cloud holds don't time out.
    void keepWaiting(platform::Ms time)
    {
        for (; time > 0s; time -= 1s) {
            home.call("keepWaiting");
            wait(1s);
        }
    }
    // Other work with that hub, behind which a page's must wait for as long as the answer is kept.
    std::shared_ptr<home::HubConnection> occupy(const QString& id)
    {
        hear(id);
        const auto opened = std::make_shared<std::shared_ptr<home::HubConnection>>();
        home::openHub(id, [opened](const home::HubAnswer& answer) { *opened = answer.connection; });
        EXPECT_TRUE(until([&] { return *opened != nullptr; }));
        return std::move(*opened);
    }
    // Lets time pass so that the hub has its turns, and answers the heartbeats.
    void waitWithHub(const QString& id, platform::Ms time)
    {
        for (; time > 0s; time -= 2s) {
            wait(2s);
            hear(id);
        }
    }
    // Waits until the home page has loaded that device, and scrolls down to its tile.
    bool hasTile(const QString& name)
    {
        EXPECT_TRUE(comes("KRMainVC"));
        EXPECT_TRUE(sees([&] {
            return std::ranges::any_of(home::KRDataCache::sharedInstance().endpoint_all(),
                                       [&](const auto& one) { return one->alias() == name; });
        }));
        settle();
        return sees([&] {
            if (shows(name))
                return true;
            screen.drag({160, 400}, {160, 250});
            return false;
        });
    }
    // Both halves of a failure page.
    void pictureFailure(const QString& name)
    {
        picture(name);
        for (int i = 0; i < 3; ++i)
            screen.drag({160, 420}, {160, 160});
        wait(2s);
        picture(name + " end");
    }
};
