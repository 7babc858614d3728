#pragma once

#include "adding/flows/stepstest.h"
#include "adding/gateway/hubsheet.h"
#include "model/userdefault.h"

class GatewayTest : public StepsTest {
protected:
    void beAtHome()
    {
        startAtHome();
        join();
    }
    // A new hub that is on the home network already.
    QString readyHub(const QString& alias, const QString& password = {})
    {
        QJsonObject more{{"alias", alias}};
        if (!password.isEmpty())
            more["password"] = password;
        return unbox("readyHub", more);
    }
    // The home page hears these, and offers those that aren't the user's.
    void offer(const QStringList& ids)
    {
        find(ids);
        wait(500ms);
    }
    bool isOffering() { return adding::ZuvoGateWayView::existInView(screen.window()) != nullptr; }
    static QString aliasOf(const QString& id)
    {
        return home::KRDataCache::sharedInstance().zuvoWithGwId(id)->alias();
    }
    static QString storedPassword(const QString& id)
    {
        return model::ZDUserDefault::sharedDefault().gwPwdForGwId(id);
    }
    // Status 0 ends the refusing.
    void refuse(const QString& id, const QString& request, int status = 1)
    {
        home.call("refuseRequests", {{"hub", id}, {"request", request}, {"status", status}});
    }
    void hold(const QString& path) { home.call("fault", {{"path", path}, {"hold", true}}); }
    void release(const QString& path) { home.call("fault", {{"path", path}}); }
    bool isAsked(const QString& path)
    {
        return sees([&] { return timesAsked(path) == 1; });
    }
    bool isClosed(const QString& id)
    {
        return sees([&] { return !isConnected(id); });
    }
    // Waits until no overlay is in the way of a touch.
    bool isUncovered()
    {
        return sees([&] { return all<ui::ZuvoLoadingView>().isEmpty(); });
    }
};
