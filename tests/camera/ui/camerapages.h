#pragma once

#include "camera/channel/threads.h"
#include "camera/ui/events/cmeventlistvc.h"
#include "camera/ui/live/cmlivevc.h"
#include "model/userdefault.h"
#include "platform/files.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "support/application.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <gmock/gmock.h>

// The pages of the camera at the door, for a user who has seen their guides.
class CameraPages : public ApplicationTest {
protected:
    static inline const QString door = "门口摄像头", did = "HOMECAM-000101-DOORS";
    static inline const QString accessId = "5d1f0a6c7b2e4f03", epId = "00124b0000000011";

    CameraPages()
    {
        for (const auto* guide : {"camera_show", "camera_mirror_show"})
            model::ZDUserDefault::sharedDefault().guidStr.set(true, guide);
    }
    ~CameraPages() override
    {
        screen.window().showOnlyRootPage();
        stack().popToMain(false);
        settle();
        EXPECT_TRUE(sees([] { return camera::threadsApart() == 0; }));
    }

    camera::CMEventListVC& openCamera()
    {
        auto& main = openDevice<camera::CMEventListVC>(door);
        EXPECT_TRUE(sees([&] { return main.online(); }));
        return main;
    }
    camera::CMEventListView& mainView() { return pageView<camera::CMEventListView>(); }
    camera::CMLiveView& goLive()
    {
        tap(*mainView().liveBtn);
        EXPECT_TRUE(isLiveSoon());
        return pageView<camera::CMLiveView>();
    }
    bool isLiveSoon()
    {
        return sees([] { return pageName() == "CMLiveVC" && page<camera::CMLiveVC>().isLive(); });
    }
    // It loses its power or its network, or has them again.
    void setCamera(bool online) { home.call("setOnline", {{"accessId", accessId}, {"online", online}}); }
    // Passes a long time, in which the peers can follow. Answers whether anything was done apart, such as the
    // search for a camera.
    bool worksWithin(platform::Ms time)
    {
        bool works = false;
        for (const auto end = platform::now() + time; platform::now() < end;) {
            until([&] {
                wait(100ms);
                works = works || camera::threadsApart() > 0;
                return platform::now() >= end;
            });
        }
        return works;
    }
    void loseCamera(platform::Ms time)
    {
        setCamera(false);
        worksWithin(time);
        forgetRequests();
        setCamera(true);
    }
    // The next try begins within 15 seconds.
    bool seesAfterATry(const std::function<bool()>& condition) { return sees(condition) || sees(condition); }
    void toBackground() { platform::notify(platform::phonenotice::didEnterBackground); }
    void toForeground() { platform::notify(platform::phonenotice::willEnterForeground); }

    QJsonValue steer(const QJsonObject& how = {}) { return home.call("camera", how); }
    bool streams(const QJsonArray& running)
    {
        return sees([&] { return steer()["streams"] == running; });
    }
    // Waits for a request to the camera that begins so. It counts once, and so do all before it.
    bool cameraGets(const QString& start)
    {
        const bool found = sees([&] {
            for (const auto& request : home.call("cameraRequests").toArray())
                requests_ += request.toString();
            while (!requests_.isEmpty()) {
                if (requests_.takeFirst().startsWith(start))
                    return true;
            }
            return false;
        });
        return found;
    }
    void forgetRequests()
    {
        home.call("cameraRequests");
        requests_.clear();
    }
    // The cloud says no, or this.
    void refuse(const QString& path, int times = 1,
                const QString& body = R"({"error_code": 7, "error": "不行"})")
    {
        home.call("fault", {{"path", path}, {"status", 200}, {"body", body}, {"times", times}});
    }
    static QString inDocuments(const QString& name) { return platform::documentsFolder() + '/' + name; }

private:
    QStringList requests_;
};
