#pragma once

#include "cloud/user/account.h"
#include "home/datacache.h"
#include "linkage/rules.h"
#include "linkage/ui/fieldcell.h"
#include "support/answers.h"
#include "support/application.h"
#include "ui/kit/slider.h"
#include "ui/kit/textfield.h"
#include "ui/pages/jjnavigationcontroller.h"

// A user at the pages of scenes and linkages, who has seen their guides, and a look at what the cloud holds.
class Editors : public ApplicationTest {
protected:
    static inline const QJsonObject on{{"sw", true}}, off{{"sw", false}};

    void SetUp() override
    {
        startAtHome();
        for (const auto* guide : {"linkage_show", "mode_show"})
            model::ZDUserDefault::sharedDefault().guidStr.set(true, guide);
    }

    // Touching

    // Rows out of sight have no view: scrolls the page's table until this text has one.
    const ui::View& reach(const QString& text)
    {
        settle();
        auto& table = *all<ui::TableView>().last();
        for (double y = 0; !screen.find(text) && y < table.maximumOffset().y() + 200; y += 200)
            table.setContentOffset({0, std::min(y, table.maximumOffset().y())});
        if (!screen.find(text))
            throw std::runtime_error("no row reads " + text.toStdString() + " among " +
                                     texts().join('|').toStdString());
        return *screen.find(text);
    }
    template <class Cell>
    Cell& row(const QString& text)
    {
        const ui::View* view = &reach(text);
        while (view->superview() && !dynamic_cast<const Cell*>(view))
            view = view->superview();
        return const_cast<Cell&>(dynamic_cast<const Cell&>(*view));
    }
    void press(const QString& text)  // and the cloud answers
    {
        tap(reach(text));
        settle();
        wait(500ms);
    }
    void closePopup()
    {
        screen.tap(QPointF(160, 120));
        wait(500ms);
    }
    void openValue(const QString& point) { tap(row<linkage::CDTableViewCell>(point).valueBtn()); }
    void setLevel(const QString& point, const QString& level)
    {
        openValue(point);
        tap(level);
        closePopup();
    }
    void slideToEnd()
    {
        const auto& slider = *all<ui::Slider>().last();
        const auto thumb = slider.toWindow().map(slider.thumbRect().center());
        screen.drag(thumb, {319, thumb.y()});
    }
    void swipe(const QString& text)
    {
        const auto& label = reach(text);
        const double y = label.toWindow().map(label.bounds().center()).y();
        screen.drag({220, y}, {60, y});
        wait(500ms);
    }
    void tapUncovered(const QString& text)  // the button behind a row that is swiped
    {
        const auto& label = reach(text);
        screen.tap(QPointF(290, label.toWindow().map(label.bounds().center()).y()));
        wait(500ms);
    }
    ui::TextField& nameField() { return *all<ui::TextField>().first(); }

    // The cloud

    void refuse(const QString& path, int times = 1)
    {
        const auto body = R"({"error_code": 7, "error": "不行"})";
        home.call("fault", {{"path", path}, {"status", 200}, {"body", body}, {"times", times}});
    }
    void cut(const QString& path) { home.call("fault", {{"path", path}, {"cut", true}}); }
    void hold(const QString& path) { home.call("fault", {{"path", path}, {"hold", true}}); }
    void mend(const QString& path) { home.call("fault", {{"path", path}}); }

    linkage::Rules rules(const QString& name)
    {
        return foundBy<linkage::Rules>(
                   [&](auto done) { linkage::findRules(linkage::describedAs({name}), done); })
            .value();
    }
    linkage::StoredLinkage stored(const QString& name)
    {
        const auto named = rules(name);
        EXPECT_EQ(named.size(), 1);
        return foundBy<linkage::StoredLinkage>(
                   [&](auto done) { linkage::readLinkage(named.value(0).rule_id, done); })
            .value();
    }
    QList<int> modeIds(const QString& desc)
    {
        settle();
        using Modes = QList<cloud::Rule_Content_Mode>;
        QList<int> ids;
        const auto modes =
            foundBy<Modes>([](auto done) { cloud::userSDK().mode_list(cloud::userToken(), done); });
        for (const auto& mode : modes.value())
            if (mode.desc == desc)
                ids += mode.mode_id;
        return ids;
    }
    cloud::Mode_Content mode(int modeId)
    {
        return foundBy<cloud::Mode_Content>(
                   [=](auto done) { cloud::userSDK().query_mode(cloud::userToken(), modeId, done); })
            .value();
    }
    int buildMode(const cloud::Mode_Content& content)
    {
        return answerTo([&](auto done) { cloud::userSDK().build_mode(cloud::userToken(), content, done); })
            .json["mode_id"]
            .toInt();
    }
    cloud::Mode_Content_Action action(const QString& name, int dpId, const QString& cmd,
                                      const QString& method = {})
    {
        return {.cmd = cmd, .dest = {device(name)->appId, device(name)->epId(), dpId}, .method = method};
    }

    static QString json(const auto& record) { return platform::textOf(platform::toJson(record)); }
    static QString json(const linkage::StoredLinkage& linkage)
    {
        auto rule = linkage.rule;
        for (auto& mode : rule.modes)  // each save makes a new one
            mode.mode_id *= mode.desc != linkage::hiddenModeDesc;
        auto text = json(rule);
        for (const auto& mode : linkage.modes)
            text += json(mode);
        return text;
    }
    // Like "1:{"sw":true} 2>{"light":60}".
    static std::string brief(const linkage::Actions& actions)
    {
        QStringList entries;
        for (const auto& one : actions)
            entries += QString::number(one.dest.dp_id) + (one.method.isEmpty() ? ":" : one.method) + one.cmd;
        return entries.join(' ').toStdString();
    }
};
