#pragma once

#include "platform/fields.h"

// Modes (scenes) and rules (linkages) as the cloud keeps them. All members are always written; what the cloud
// sends beside the known ones comes back to it unchanged.
namespace cloud {

// The data point that receives an action's command.
struct Mode_Content_Action_Dest {
    QString access_id = "";
    QString ep_id = "";
    int dp_id = 0;
    QJsonObject others{};

    static platform::Fields<Mode_Content_Action_Dest> fields()
    {
        using Dest = Mode_Content_Action_Dest;
        return {{"access_id", &Dest::access_id},
                {"ep_id", &Dest::ep_id},
                {"dp_id", &Dest::dp_id},
                {"*", &Dest::others}};
    }
};

struct Mode_Content_Action {
    QString cmd = "";  // the command as JSON text
    QString desc = "";
    Mode_Content_Action_Dest dest{};
    double delayTime = -1;  // -1 for none
    QString method = "";    // in memory only
    QJsonObject others{};

    static platform::Fields<Mode_Content_Action> fields()
    {
        using Action = Mode_Content_Action;
        return {{"cmd", &Action::cmd},
                {"desc", &Action::desc},
                {"dest", &Action::dest},
                {"delay_time", &Action::delayTime},
                {"*", &Action::others}};
    }
};

// A rule's switch.
struct Mode_Content_Rule_Property {
    bool enable = false;
    QJsonObject others{};

    static platform::Fields<Mode_Content_Rule_Property> fields()
    {
        return {{"enable", &Mode_Content_Rule_Property::enable}, {"*", &Mode_Content_Rule_Property::others}};
    }
    QString description() const;
};

// A rule as a mode lists it, and as it is switched on or off.
struct Mode_Content_Rule {
    int rule_id = 0;
    QString desc = "";
    Mode_Content_Rule_Property property{};
    QJsonObject others{};

    static platform::Fields<Mode_Content_Rule> fields()
    {
        using Rule = Mode_Content_Rule;
        return {{"rule_id", &Rule::rule_id},
                {"desc", &Rule::desc},
                {"property", &Rule::property},
                {"*", &Rule::others}};
    }
    QString description() const;
};

struct Mode_Content_Alert {
    QString message = "";
    int type = 0;
    QString sound = "";
    QJsonObject extras{};
    QJsonObject others{};

    static platform::Fields<Mode_Content_Alert> fields()
    {
        using Alert = Mode_Content_Alert;
        return {{"message", &Alert::message},
                {"type", &Alert::type},
                {"sound", &Alert::sound},
                {"extras", &Alert::extras},
                {"*", &Alert::others}};
    }
};

struct Mode_Content {
    QString desc = "";
    QList<Mode_Content_Action> actions{};
    QList<Mode_Content_Rule> rules{};
    QList<Mode_Content_Alert> alerts{};
    QJsonObject others{};

    static platform::Fields<Mode_Content> fields()
    {
        return {{"desc", &Mode_Content::desc},
                {"actions", &Mode_Content::actions},
                {"rules", &Mode_Content::rules},
                {"alerts", &Mode_Content::alerts},
                {"*", &Mode_Content::others}};
    }
};

// An operand: the data point that is watched ("self") or the value it is compared with ("data").
struct Rule_Content_Condition_Arg {
    QString type = "";
    QJsonValue data = QJsonObject();
    QJsonObject others{};

    static platform::Fields<Rule_Content_Condition_Arg> fields()
    {
        using Arg = Rule_Content_Condition_Arg;
        return {{"type", &Arg::type}, {"data", &Arg::data}, {"*", &Arg::others}};
    }
};

struct Rule_Content_Condition {
    QString method = "";  // "=", "<" or ">"
    QString desc = "";
    QList<Rule_Content_Condition_Arg> args{};
    QJsonObject others{};

    static platform::Fields<Rule_Content_Condition> fields()
    {
        using Condition = Rule_Content_Condition;
        return {{"method", &Condition::method},
                {"desc", &Condition::desc},
                {"args", &Condition::args},
                {"*", &Condition::others}};
    }
};

// A mode that a rule runs, or one of the user's list of modes.
struct Rule_Content_Mode {
    int mode_id = 0;
    QString desc = "";
    QJsonObject others{};

    static platform::Fields<Rule_Content_Mode> fields()
    {
        using Mode = Rule_Content_Mode;
        return {{"mode_id", &Mode::mode_id}, {"desc", &Mode::desc}, {"*", &Mode::others}};
    }
    QString description() const;
};

struct Rule_Content {
    QString desc = "";
    QList<Rule_Content_Condition> condition{};
    QList<Rule_Content_Mode> modes{};
    QString trigger_mode = "";  // "ET" or "LT"
    QJsonObject others{};

    static platform::Fields<Rule_Content> fields()
    {
        return {{"desc", &Rule_Content::desc},
                {"condition", &Rule_Content::condition},
                {"modes", &Rule_Content::modes},
                {"trigger_mode", &Rule_Content::trigger_mode},
                {"*", &Rule_Content::others}};
    }
};

// A rule of the user's list, with its switch and its modes.
struct Rule_With_Mode {
    int rule_id = 0;
    QString desc = "";
    Mode_Content_Rule_Property property{};
    QList<Rule_Content_Mode> modes{};
    QJsonObject others{};

    static platform::Fields<Rule_With_Mode> fields()
    {
        using Rule = Rule_With_Mode;
        return {{"rule_id", &Rule::rule_id},
                {"desc", &Rule::desc},
                {"property", &Rule::property},
                {"modes", &Rule::modes},
                {"*", &Rule::others}};
    }
    QString description() const;
};

}  // namespace cloud
