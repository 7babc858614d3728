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

    static platform::Fields<Mode_Content_Action_Dest> fields();
};

struct Mode_Content_Action {
    QString cmd = "";  // the command as JSON text
    QString desc = "";
    Mode_Content_Action_Dest dest{};
    double delayTime = -1;  // -1 for none
    QString method = "";    // in memory only

    static platform::Fields<Mode_Content_Action> fields();
};

// A rule's switch.
struct Mode_Content_Rule_Property {
    bool enable = false;

    static platform::Fields<Mode_Content_Rule_Property> fields();
    friend bool operator==(const Mode_Content_Rule_Property&, const Mode_Content_Rule_Property&) = default;
    QString description() const;
};

// A rule as a mode lists it, and as it is switched on or off.
struct Mode_Content_Rule {
    int rule_id = 0;
    QString desc = "";
    Mode_Content_Rule_Property property{};

    static platform::Fields<Mode_Content_Rule> fields();
    QString description() const;
};

struct Mode_Content_Alert {
    QString message = "";
    int type = 0;
    QString sound = "";
    QJsonObject extras{};

    static platform::Fields<Mode_Content_Alert> fields();
};

struct Mode_Content {
    QString desc = "";
    QList<Mode_Content_Action> actions{};
    QList<Mode_Content_Rule> rules{};
    QList<Mode_Content_Alert> alerts{};

    static platform::Fields<Mode_Content> fields();
};

// An operand: the data point that is watched ("self") or the value it is compared with ("data").
struct Rule_Content_Condition_Arg {
    QString type = "";
    QJsonValue data = QJsonObject();

    static platform::Fields<Rule_Content_Condition_Arg> fields();
};

struct Rule_Content_Condition {
    QString method = "";  // "=", "<" or ">"
    QString desc = "";
    QList<Rule_Content_Condition_Arg> args{};

    static platform::Fields<Rule_Content_Condition> fields();
};

// A mode that a rule runs, or one of the user's list of modes.
struct Rule_Content_Mode {
    int mode_id = 0;
    QString desc = "";

    static platform::Fields<Rule_Content_Mode> fields();
    friend bool operator==(const Rule_Content_Mode&, const Rule_Content_Mode&) = default;
    QString description() const;
};

struct Rule_Content {
    QString desc = "";
    QList<Rule_Content_Condition> condition{};
    QList<Rule_Content_Mode> modes{};
    QString trigger_mode = "";  // "ET" or "LT"

    static platform::Fields<Rule_Content> fields();
};

// A rule of the user's list, with its switch and its modes.
struct Rule_With_Mode {
    int rule_id = 0;
    QString desc = "";
    Mode_Content_Rule_Property property{};
    QList<Rule_Content_Mode> modes{};

    static platform::Fields<Rule_With_Mode> fields();
    friend bool operator==(const Rule_With_Mode&, const Rule_With_Mode&) = default;
    QString description() const;
};

}  // namespace cloud
