#pragma once

#include "platform/fields.h"

// Modes (scenes) and rules (linkages) as the cloud keeps them. Exactly these members are written, always,
// whatever else came with a reply.
namespace cloud {

// The data point that receives an action's command.
struct Mode_Content_Action_Dest {
    QString access_id = "";
    QString ep_id = "";
    int dp_id = 0;

    static platform::Fields<Mode_Content_Action_Dest> fields()
    {
        using Dest = Mode_Content_Action_Dest;
        return {{"access_id", &Dest::access_id}, {"ep_id", &Dest::ep_id}, {"dp_id", &Dest::dp_id}};
    }
};

struct Mode_Content_Action {
    QString cmd = "";  // the command as JSON text
    QString desc = "";
    Mode_Content_Action_Dest dest{};
    double delayTime = -1;  // -1 for none
    QString method = "";    // in memory only

    static platform::Fields<Mode_Content_Action> fields()
    {
        using Action = Mode_Content_Action;
        return {{"cmd", &Action::cmd},
                {"desc", &Action::desc},
                {"dest", &Action::dest},
                {"delay_time", &Action::delayTime}};
    }
};

// A rule's switch.
struct Mode_Content_Rule_Property {
    bool enable = false;

    static platform::Fields<Mode_Content_Rule_Property> fields()
    {
        return {{"enable", &Mode_Content_Rule_Property::enable}};
    }
    friend bool operator==(const Mode_Content_Rule_Property&, const Mode_Content_Rule_Property&) = default;
    QString description() const;
};

// A rule as a mode lists it, and as it is switched on or off.
struct Mode_Content_Rule {
    int rule_id = 0;
    QString desc = "";
    Mode_Content_Rule_Property property{};

    static platform::Fields<Mode_Content_Rule> fields()
    {
        using Rule = Mode_Content_Rule;
        return {{"rule_id", &Rule::rule_id}, {"desc", &Rule::desc}, {"property", &Rule::property}};
    }
    QString description() const;
};

struct Mode_Content_Alert {
    QString message = "";
    int type = 0;
    QString sound = "";
    QJsonObject extras{};

    static platform::Fields<Mode_Content_Alert> fields()
    {
        using Alert = Mode_Content_Alert;
        return {{"message", &Alert::message},
                {"type", &Alert::type},
                {"sound", &Alert::sound},
                {"extras", &Alert::extras}};
    }
};

struct Mode_Content {
    QString desc = "";
    QList<Mode_Content_Action> actions{};
    QList<Mode_Content_Rule> rules{};
    QList<Mode_Content_Alert> alerts{};

    static platform::Fields<Mode_Content> fields()
    {
        return {{"desc", &Mode_Content::desc},
                {"actions", &Mode_Content::actions},
                {"rules", &Mode_Content::rules},
                {"alerts", &Mode_Content::alerts}};
    }
};

// An operand: the data point that is watched ("self") or the value it is compared with ("data").
struct Rule_Content_Condition_Arg {
    QString type = "";
    QJsonValue data = QJsonObject();

    static platform::Fields<Rule_Content_Condition_Arg> fields()
    {
        using Arg = Rule_Content_Condition_Arg;
        return {{"type", &Arg::type}, {"data", &Arg::data}};
    }
};

struct Rule_Content_Condition {
    QString method = "";  // "=", "<" or ">"
    QString desc = "";
    QList<Rule_Content_Condition_Arg> args{};

    static platform::Fields<Rule_Content_Condition> fields()
    {
        using Condition = Rule_Content_Condition;
        return {{"method", &Condition::method}, {"desc", &Condition::desc}, {"args", &Condition::args}};
    }
};

// A mode that a rule runs, or one of the user's list of modes.
struct Rule_Content_Mode {
    int mode_id = 0;
    QString desc = "";

    static platform::Fields<Rule_Content_Mode> fields()
    {
        using Mode = Rule_Content_Mode;
        return {{"mode_id", &Mode::mode_id}, {"desc", &Mode::desc}};
    }
    friend bool operator==(const Rule_Content_Mode&, const Rule_Content_Mode&) = default;
    QString description() const;
};

struct Rule_Content {
    QString desc = "";
    QList<Rule_Content_Condition> condition{};
    QList<Rule_Content_Mode> modes{};
    QString trigger_mode = "";  // "ET" or "LT"

    static platform::Fields<Rule_Content> fields()
    {
        return {{"desc", &Rule_Content::desc},
                {"condition", &Rule_Content::condition},
                {"modes", &Rule_Content::modes},
                {"trigger_mode", &Rule_Content::trigger_mode}};
    }
};

// A rule of the user's list, with its switch and its modes.
struct Rule_With_Mode {
    int rule_id = 0;
    QString desc = "";
    Mode_Content_Rule_Property property{};
    QList<Rule_Content_Mode> modes{};

    static platform::Fields<Rule_With_Mode> fields()
    {
        using Rule = Rule_With_Mode;
        return {{"rule_id", &Rule::rule_id},
                {"desc", &Rule::desc},
                {"property", &Rule::property},
                {"modes", &Rule::modes}};
    }
    friend bool operator==(const Rule_With_Mode&, const Rule_With_Mode&) = default;
    QString description() const;
};

}  // namespace cloud
