#pragma once

#include "devices/hubs/rows.h"
#include "home/commonhandle.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "support/application.h"
#include "ui/widgets/prompts.h"

class HubTest : public ApplicationTest {
protected:
    HubTest() { startAtHome(); }

    static QString storedPassword(const QString& gwId)
    {
        return model::ZDUserDefault::sharedDefault().gwPwdForGwId(gwId);
    }
    void refuse(const QString& request, QJsonObject how = {}, const QString& gwId = hub)
    {
        home.call("refuseRequests", platform::joined({{"hub", gwId}, {"request", request}}, how));
    }
    void changePasswordElsewhere(const QString& gwId = hub)
    {
        home.call("setHubPassword", {{"hub", gwId}, {"password", "theirs"}});
    }
    bool asksForPassword()
    {
        return sees([&] { return all<ui::ZuvoDialog>().size() == 1; });
    }
    void typePassword(const QString& password)
    {
        ASSERT_TRUE(asksForPassword());
        wait(500ms);
        fill(all<ui::ZuvoDialog>()[0]->textField(), password);
        tap("确定");
    }
    // Uncovers the buttons of the row that shows this text.
    void swipe(const QString& text)
    {
        ASSERT_TRUE(sees([&] { return screen.find(text) != nullptr; })) << text.toStdString();
        wait(350ms);  // who sees the rows close up aims anew
        const auto* label = screen.find(text);
        const double y = label->convertTo(screen.window(), label->bounds().center()).y();
        screen.drag({280, y}, {60, y});
        wait(500ms);
    }
    QList<ui::Button*> swipeButtons()
    {
        auto buttons = all<ui::Button>();
        const auto rows = all<ui::SwipeCell>();
        buttons.removeIf([&](const auto* button) {
            return std::ranges::none_of(
                rows, [&](const auto* row) { return row->isOpen() && button->isInside(*row); });
        });
        return buttons;
    }
    void tapSwipeButton(devices::RowButton which)
    {
        ASSERT_LT(which, swipeButtons().size());
        screen.tap(*swipeButtons()[which]);
        wait(500ms);
    }
    bool arrivesAt(const QString& name)
    {
        return sees([&] { return pageName() == name && page().hasAppeared(); });
    }
    // Collects the objects of a notice.
    const std::vector<std::any>& notices(const char* name)
    {
        auto& objects = notices_[name];
        hearing_.push_back(
            platform::observe(name, [&objects](const auto& notice) { objects.push_back(notice.object); }));
        return objects;
    }
    // As when a search of the home network has ended.
    void endSearch()
    {
        home::KRCommonHandle::sharedClient().updateGateWay();
        settle();
    }

private:
    std::map<QString, std::vector<std::any>> notices_;
    std::vector<platform::Registration> hearing_;
};
