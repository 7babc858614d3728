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
        Value,
        String,
        Trigger,
        Factor,
        BoolFactor,
        ValueFactor,
        BoolTrigger,
        ValueTrigger,
        Bool,
        File
    };

    KRField(Kind kind, const QString& key, const QJsonObject& description,
            const QJsonObject& customInfo = {});

    Kind kind() const { return kind_; }
    QString key() const { return key_; }
    QString type() const { return type_; }  // as the cloud calls it
    bool isFactor() const
    {
        return kind_ == Kind::Factor || kind_ == Kind::BoolFactor || kind_ == Kind::ValueFactor;
    }
    bool isTrigger() const
    {
        return kind_ == Kind::Trigger || kind_ == Kind::BoolTrigger || kind_ == Kind::ValueTrigger;
    }

    // The command for the value chosen below, as JSON text: {"key":value}. Nothing for what can't be sent and
    // for a level that no text stands for; an unknown one of a flag or a number is false or 0.
    QString cmd() const;

    // The levels of a factor, and what stands for them on the wire: a text, a flag or a number.
    const QStringList& levels() const { return levels_; }
    QJsonValue realFromLevel(const QString& level) const;
    QString levelFromReal(const QJsonValue& real) const;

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
