#pragma once

#include "adding/steps/configstep.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "home/notices.h"
#include "platform/notifications.h"
#include "support/application.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <QElapsedTimer>

// A user who adds something: at home, on the home's Wi-Fi, with a box to open.
class FlowTest : public ApplicationTest {
protected:
    static inline const QString homeWifi = "小明家", wifiPassword = "wifi-2014";

    // The list of devices, from the home page.
    void openList()
    {
        startAtHome();
        join();
        tapRight();
        ASSERT_EQ(pageName(), "KROneKeyVC");
    }
    // A row of that list, which in a low window may lie further down.
    void tapKind(const QString& row)
    {
        if (!screen.find(row)) {
            screen.drag({160, 370}, {160, 270});
            wait(2s);
        }
        tap(row);
    }
    // The greeting of a user without a hub, in an empty home.
    void startWithoutHub()
    {
        home.call("emptyHome");
        logIn("13700000000");
        start();
        ASSERT_TRUE(comes("KRGuideHelloVC"));
        join();
    }
    void join(const QString& name = homeWifi)
    {
        home.call("join", {{"name", name}});
        ASSERT_TRUE(sees([&] { return home::currentWifiSSID() == name; }));
    }
    QString unbox(const QString& kind, QJsonObject more = {})
    {
        more["kind"] = kind;
        return unboxed_.emplace_back(home.call("unbox", more)["id"].toString());
    }
    QJsonValue box(const QString& id) { return home.call("box", {{"hub", id}}); }
    // Waits until they have joined the home network and are heard, and lets the pages know.
    void find(const QStringList& ids)
    {
        for (const auto& id : ids) {
            ASSERT_TRUE(until([&] { return box(id)["joined"].toBool(); }));
            hear(id);
        }
        home::KRCommonHandle::sharedClient().updateGateWay();
    }
    // Waits until that page stands.
    bool comes(const QString& name)
    {
        const bool came = sees([&] { return pageName() == name && page().hasAppeared(); });
        EXPECT_EQ(pageName(), name);
        if (const auto* step = dynamic_cast<adding::ConfigStep*>(&page())) {
            flows_.push_back(step->configMgr());
            steps_.push_back(step->weak_from_this());
        }
        return came;
    }
    // Whether anything is still sent to new devices.
    bool isSending()
    {
        home.call("air");
        QElapsedTimer listening;  // the senders don't follow the clock in the test's hand
        listening.start();
        until([&] { return listening.elapsed() > 60; });  // their longest pause is 40 ms
        const auto air = home.call("air");
        return air["lengths"].toInt() + air["groups"].toInt() > 0;
    }
    void expectSilence()
    {
        EXPECT_TRUE(until([&] { return !isSending(); }));
    }
    // Of the flows and steps that were waited for, and of the connections to what was unboxed.
    void expectNothingLeft()
    {
        const auto isGone = [](const auto& one) { return one.expired(); };
        EXPECT_TRUE(sees([&] { return std::ranges::all_of(flows_, isGone); })) << "a flow is left";
        EXPECT_TRUE(sees([&] { return std::ranges::all_of(steps_, isGone); })) << "a step is left";
        for (const auto& id : unboxed_)
            EXPECT_TRUE(sees([&] { return !isConnected(id); })) << qPrintable(id);
        expectSilence();
    }
    static bool isConnected(const QString& id)
    {
        return KovraConfigSDK::sharedConfigSDK().getEndPointSizeWithId(id) >= 0;
    }
    bool owns(const QString& id)
    {
        return sees([&] { return home::KRDataCache::sharedInstance().zuvoWithGwId(id) != nullptr; });
    }

    // Each "ZuvoHasAdded": the id that it names, or "-" for one without a hub.
    QStringList added;

private:
    platform::Registration notices_ =
        platform::observe(home::hubAdded, [this](const platform::Notice& notice) {
            const auto* model = std::any_cast<std::shared_ptr<home::ZuvoModel>>(&notice.object);
            added += model ? (*model)->gwId : "-";
        });
    QStringList unboxed_;
    std::vector<std::weak_ptr<const void>> flows_, steps_;
};
