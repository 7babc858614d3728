#include "cloud/user/automation.h"

namespace cloud {

platform::Fields<Mode_Content_Action_Dest> Mode_Content_Action_Dest::fields()
{
    using Dest = Mode_Content_Action_Dest;
    return {{"access_id", &Dest::access_id}, {"ep_id", &Dest::ep_id}, {"dp_id", &Dest::dp_id}};
}

platform::Fields<Mode_Content_Action> Mode_Content_Action::fields()
{
    using Action = Mode_Content_Action;
    return {{"cmd", &Action::cmd},
            {"desc", &Action::desc},
            {"dest", &Action::dest},
            {"delay_time", &Action::delayTime}};
}

platform::Fields<Mode_Content_Rule_Property> Mode_Content_Rule_Property::fields()
{
    return {{"enable", &Mode_Content_Rule_Property::enable}};
}

platform::Fields<Mode_Content_Rule> Mode_Content_Rule::fields()
{
    using Rule = Mode_Content_Rule;
    return {{"rule_id", &Rule::rule_id}, {"desc", &Rule::desc}, {"property", &Rule::property}};
}

platform::Fields<Mode_Content_Alert> Mode_Content_Alert::fields()
{
    using Alert = Mode_Content_Alert;
    return {{"message", &Alert::message},
            {"type", &Alert::type},
            {"sound", &Alert::sound},
            {"extras", &Alert::extras}};
}

platform::Fields<Mode_Content> Mode_Content::fields()
{
    return {{"desc", &Mode_Content::desc},
            {"actions", &Mode_Content::actions},
            {"rules", &Mode_Content::rules},
            {"alerts", &Mode_Content::alerts}};
}

platform::Fields<Rule_Content_Condition_Arg> Rule_Content_Condition_Arg::fields()
{
    using Arg = Rule_Content_Condition_Arg;
    return {{"type", &Arg::type}, {"data", &Arg::data}};
}

platform::Fields<Rule_Content_Condition> Rule_Content_Condition::fields()
{
    using Condition = Rule_Content_Condition;
    return {{"method", &Condition::method}, {"desc", &Condition::desc}, {"args", &Condition::args}};
}

platform::Fields<Rule_Content_Mode> Rule_Content_Mode::fields()
{
    using Mode = Rule_Content_Mode;
    return {{"mode_id", &Mode::mode_id}, {"desc", &Mode::desc}};
}

platform::Fields<Rule_Content> Rule_Content::fields()
{
    return {{"desc", &Rule_Content::desc},
            {"condition", &Rule_Content::condition},
            {"modes", &Rule_Content::modes},
            {"trigger_mode", &Rule_Content::trigger_mode}};
}

platform::Fields<Rule_With_Mode> Rule_With_Mode::fields()
{
    using Rule = Rule_With_Mode;
    return {{"rule_id", &Rule::rule_id},
            {"desc", &Rule::desc},
            {"property", &Rule::property},
            {"modes", &Rule::modes}};
}

// Texts for traces. The application writes none of them.

QString Mode_Content_Rule_Property::description() const
{
    return QStringLiteral("enable:%1").arg(int(enable));
}

QString Mode_Content_Rule::description() const
{
    return QStringLiteral("rule_id:%1,desc:%2,property:%3")
        .arg(QString::number(rule_id), desc, property.description());
}

QString Rule_Content_Mode::description() const
{
    return QStringLiteral("mode_id:%1,desc:%2").arg(QString::number(mode_id), desc);
}

QString Rule_With_Mode::description() const
{
    QStringList texts;
    for (const auto& mode : modes)
        texts += mode.description();
    return QStringLiteral("rule_id:%1,desc:%2,property:%3,modes:(%4)")
        .arg(QString::number(rule_id), desc, QString::number(property.enable), texts.join(", "));
}

}  // namespace cloud
