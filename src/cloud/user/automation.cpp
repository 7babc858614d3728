#include "cloud/user/automation.h"

// Texts for traces. The application writes none of them.
namespace cloud {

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
