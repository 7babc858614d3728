#pragma once

#include "adding/flowtest.h"
#include "adding/steps/wifientry.h"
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
    void refuseBinding(const QString& body)
    {
        home.call("fault", {{"path", "/gw/add_gw"}, {"status", 400}, {"body", body}, {"times", 1}});
    }
    // Both halves of a failure page.
    void pictureFailure(const QString& name)
    {
        picture(name);
        for (int i = 0; i < 3; ++i)
            screen.drag({160, 480}, {160, 160});
        wait(2s);
        picture(name + " end");
    }
};
