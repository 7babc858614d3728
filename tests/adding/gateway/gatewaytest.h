#pragma once

#include "adding/flows/stepstest.h"
#include "model/userdefault.h"

class GatewayTest : public StepsTest {
protected:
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
