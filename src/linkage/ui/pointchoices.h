#pragma once

#include "cloud/user/automation.h"
#include "linkage/ui/rows.h"
#include "model/schema.h"

namespace linkage {

using Actions = QList<cloud::Mode_Content_Action>;
enum class Purpose { Conditions, Commands };

// One data point in the generic editor: whether it takes part, and with which value.
struct PointChoice {
    model::KRSchema schema;
    int place = 0;                        // in the end point's list
    cloud::Mode_Content_Action action{};  // as it was given, until a value is chosen
    QString text{};                       // the value as it is shown; empty while there is none
    bool isTicked = false;
    bool isChanged = false;

    // The one that is shown and set.
    const model::KRField& field() const { return schema.fields.back(); }
    model::KRField& field() { return schema.fields.back(); }
};

// What the user chooses among the data points of one end point. They are known by their ids, since their
// descriptions come in one by one.
class PointChoices {
public:
    PointChoices(Device device, Purpose purpose, Actions given);

    const Device& device() const { return device_; }
    bool isCondition() const { return purpose_ == Purpose::Conditions; }
    bool isCurtainMotor() const;
    const QList<PointChoice>& points() const { return points_; }
    // Whether only one of all such data points can be ticked at a time.
    bool isExclusive(int dpId) const;

    // Takes a data point if it can serve the purpose, filled from the last entry that was given for it.
    void offer(const model::KRSchema& schema, int place);

    void tap(int dpId);
    // The first two tick the data point as well.
    void setNumber(int dpId, int value, const QString& method);
    void setLevel(int dpId, const QString& level);
    void setString(int dpId, const QString& text);

    // The name of a ticked one that still has no value, and so would be missing from the answer.
    QString withoutValue() const;

    // The ticked ones that have a value, and after them what was given for data points that aren't offered.
    Actions answer() const;

private:
    bool isUsable(const model::KRSchema& schema) const;
    void updateDpCmd(PointChoice& point) const;
    QString numberText(const model::KRField& field) const;
    PointChoice& pointWithId(int dpId);
    void tick(PointChoice& point);

    Device device_;
    Purpose purpose_;
    Actions given_;
    QList<PointChoice> points_;
};

}  // namespace linkage
