#pragma once

#include "account/paying.h"
#include "support/application.h"
#include "ui/kit/scrollview.h"

namespace testing_support {

// The payment application. It answers when the test calls `answer`.
struct SlowPayer : account::AlipayClient {
    void payOrder(const QString& order, const QString&, Callback callback) override
    {
        orders += order;
        answer = callback;
    }
    QStringList orders;
    Callback answer;
};

// The application, and a look into the simulated mall's books.
class MallTest : public ApplicationTest {
protected:
    // Taps, and waits for the cloud and for the page that follows.
    template <class What>
    void press(const What& what)
    {
        tap(what);
        settle();
        wait(500ms);
        settle();
    }
    void openMall()
    {
        startAtHome();
        press("商城");
    }
    void pictureWithImages(const QString& name)
    {
        settle();
        int turns = 0;  // pictures are decoded beside the main loop
        sees([&] { return ++turns > 150; });
        picture(name);
    }
    void scrollToEnd()
    {
        auto& list = *all<ui::ScrollView>().last();
        list.setContentOffset(list.maximumOffset());
        screen.drag({160, 400}, {160, 300});
        wait(1s);
        settle();
        wait(3s);  // it may glide on into the new rows, and a touch would only stop it
        settle();
        list.setContentOffset(list.maximumOffset());  // how far it glided depends on when the rows came
    }
    void pullDown()
    {
        auto& list = *all<ui::ScrollView>().last();
        list.setContentOffset(list.minimumOffset());
        screen.drag({160, 150}, {160, 450});
        wait(1s);
    }

    void fault(const QString& path, QJsonObject how = {})
    {
        how["path"] = path;
        home.call("fault", how);
    }
    void refuse(const QString& path, const QString& why)
    {
        const auto body = platform::textOf(QJsonObject{{"error_code", 50000}, {"description", why}});
        fault(path, {{"status", 400}, {"body", body}, {"times", 1}});
    }
    void reply(const QString& path, const QJsonValue& result)
    {
        fault(path,
              {{"status", 200}, {"body", platform::textOf(QJsonObject{{"result", result}})}, {"times", 1}});
    }
    void paymentsEnd(const QString& outcome, QJsonObject how = {})
    {
        how["outcome"] = outcome;
        home.call("payments", how);
    }
    QString charged()  // since the last question, with blanks between
    {
        return home.call("payments").toVariant().toStringList().join(' ');
    }
    QJsonArray orders() { return home.call("mall")["orders"].toArray(); }  // the oldest first
    QJsonArray bills() { return home.call("mall")["bills"].toArray(); }
    // The fields of the last request for this path, since the last question about any.
    QJsonObject lastAsked(const QString& path)
    {
        QJsonObject fields;
        for (const QJsonValue request : home.call("requests").toArray()) {
            if (request["path"].toString().endsWith(path))
                fields = request["fields"].toObject();
        }
        return fields;
    }
};

}  // namespace testing_support

using testing_support::MallTest;
using testing_support::SlowPayer;
