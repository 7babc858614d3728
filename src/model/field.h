#pragma once

#include <QJsonObject>
#include <QStringList>

namespace model {

// One field of a data point, with the value that is to be sent to it.
class KRField {
public:
    // A factor is chosen from named levels, a trigger has nothing to choose.
    // Plain flags and files can't be sent.
    enum class Kind {
        KRValueField,
        KRStringField,
        KRTriggerField,
        KRFactorField,
        BoolFactor,
        ValueFactor,
        BoolTrigger,
        ValueTrigger,
        KRBoolField,
        KRFileField
    };

    KRField(Kind kind, const QString& key, const QJsonObject& description,
            const QJsonObject& customInfo = {});

    Kind kind() const { return kind_; }
    QString key() const { return key_; }
    QString type() const { return type_; }  // as the cloud calls it
    bool isFactor() const
    {
        return kind_ == Kind::KRFactorField || kind_ == Kind::BoolFactor || kind_ == Kind::ValueFactor;
    }
    bool isTrigger() const
    {
        return kind_ == Kind::KRTriggerField || kind_ == Kind::BoolTrigger || kind_ == Kind::ValueTrigger;
    }

    // The command for the value chosen below, as JSON text: {"key":value}. Nothing for what can't be sent and
    // for an unknown level of a plain factor; an unknown level of a flag or a number is sent as false or 0.
    QString cmd() const;

    // The levels of a factor, and what stands for them on the wire: a text, a flag or a number.
    const QStringList& levels() const { return levels_; }
    QJsonValue realFromLevel(const QString& level) const;
    QString levelFromReal(const QJsonValue& real) const;
    // The same for a BoolFactor, and for a ValueFactor, whose levels are ranges.
    bool boolFromLevel(const QString& level) const { return customInfo_["true"] == level; }
    QString levelFromBool(bool flag) const { return customInfo_[flag ? "true" : "false"].toString(); }
    int valueFromLevel(const QString& level) const;
    QString levelFromValue(qint64 number) const;

    QString desc;    // what the user reads
    QString method;  // the comparison that an editor has chosen

    // What is sent: one of these, by kind.
    double value = 0;
    QString string;
    QString level;
    bool bValue = false;

    // The limits of a value, and of a text.
    double min = 0, max = 0, step = 0;
    QString unit;
    int maxlen = 0;

private:
    Kind kind_;
    QString key_, type_;
    QJsonObject customInfo_;
    QStringList levels_;
};

}  // namespace model
