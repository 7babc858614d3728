#pragma once

#include "linkage/writer.h"
#include "support/signedinhome.h"

// The known user's modes and rules in the simulated cloud, with all devices loaded.
class RuleCloud : public SignedInHome {
protected:
    RuleCloud()
    {
        loadAll();
        settle();
        door = device("大门门磁");
        socket = device("电视插座");
    }

    linkage::Rules rules(linkage::Match match = linkage::anyRule())
    {
        settle();
        return foundBy<linkage::Rules>([&](auto done) { linkage::findRules(match, done); }).value();
    }
    int modeCount()
    {
        settle();
        using Modes = QList<cloud::Rule_Content_Mode>;
        return int(foundBy<Modes>([&](auto done) { user.mode_list(preferences.userToken(), done); })->size());
    }
    linkage::StoredLinkage read(int ruleId)
    {
        return foundBy<linkage::StoredLinkage>([&](auto done) { linkage::readLinkage(ruleId, done); })
            .value();
    }
    linkage::Saved saved(const linkage::Draft& draft)
    {
        return ask<linkage::Saved>([&](auto done) { linkage::save(draft, done); });
    }
    // Stores a rule that has only this description, and answers its id.
    int store(const QString& desc, bool enable = true)
    {
        const int id = saved({.rule = {.desc = desc}}).ruleId;
        setEnabled(id, enable);
        return id;
    }
    void setEnabled(int ruleId, bool enable)
    {
        answerTo([&](auto done) {
            user.rule_property_modify(preferences.userToken(), {{ruleId, "", {enable}}}, done);
        });
    }
    // The cloud does nothing, and answers with a refusal or this body.
    void refuse(const QString& path, int times = 1,
                const QString& body = R"({"error_code": 7, "error": "不行"})")
    {
        home.call("fault", {{"path", path}, {"status", 200}, {"body", body}, {"times", times}});
    }
    // The cloud does what it is asked, but the answer breaks off.
    void cut(const QString& path, int times = 1)
    {
        home.call("fault", {{"path", path}, {"cut", true}, {"times", times}});
    }
    static QByteArray json(const QJsonValue& value) { return platform::writeJson(value); }
    static QByteArray json(const char* text) { return json(platform::parseJson(QByteArray(text))); }
    QStringList alerts()
    {
        QStringList messages;
        for (const QJsonValue alert : home.call("alerts").toArray())
            messages += alert["message"].toString();
        return messages;
    }

    Device door, socket;
};
