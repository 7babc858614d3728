#pragma once

#include "support/application.h"
#include "ui/kit/switch.h"

class SensorTest : public ApplicationTest {
protected:
    static constexpr const char* refusal = R"({"error_code": 7, "error": "不行"})";

    // What the cloud has pushed since the last question.
    QStringList alerts()
    {
        settle();
        QStringList messages;
        for (const QJsonValue alert : home.call("alerts").toArray())
            messages += alert["message"].toString();
        return messages;
    }
    // The device reports a value: this push, and no other, is sent and shown on the phone.
    void expectPush(const QString& name, int dpId, const QJsonObject& value, const QString& push)
    {
        change(name, dpId, value);
        EXPECT_TRUE(toasted(push)) << qPrintable(push);
        EXPECT_EQ(alerts(), QStringList{push});
    }
    void expectNoPush(const QString& name, int dpId, const QJsonObject& value)
    {
        change(name, dpId, value);
        EXPECT_EQ(alerts(), QStringList());
    }
    void refuse(const QString& path, int times = 1)  // -1: until it is mended
    {
        home.call("fault", {{"path", path}, {"status", 200}, {"body", refusal}, {"times", times}});
    }
    void mend(const QString& path) { home.call("fault", {{"path", path}}); }
    void cut(const QString& path, bool isCut = true)
    {
        home.call("fault", isCut ? QJsonObject{{"path", path}, {"cut", true}} : QJsonObject{{"path", path}});
    }
    void refuseCommands(const QString& gwId, int status)
    {
        home.call("spoilCommands", {{"hub", gwId}, {"refuse", status}});
    }
    void tapAndSettle(const ui::View& view)
    {
        tap(view);
        settle();
    }
    ui::Switch& noticeSwitch()
    {
        settle();
        return *all<ui::Switch>().at(0);
    }
    QPointF placeOf(const ui::View& view, QPointF point) { return view.convertTo(screen.window(), point); }
};
