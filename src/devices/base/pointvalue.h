#pragma once

#include "cloud/data/signedclient.h"

#include <QHash>

namespace devices {

// Counts what happens on a page: of two moments the greater one is the later.
using Moment = int;

// Whether all that was asked for has been told.
bool tells(const QJsonObject& told, const QJsonObject& asked);

// What a page knows of one data point: its fields, how old each of them is, and whether they are current. No
// reply replaces what was heard or sent after it had been asked for, and a stored one fills only a data point
// of which nothing was heard and to which nothing was sent.
class PointValue {
public:
    bool isCurrent() const { return state_ == Current; }  // it has a value then
    bool isMissing() const { return state_ == Missing; }  // and is to be read
    bool isRefused() const { return isRefused_; }         // by the last reply
    bool isAnswered() const { return isAnswered_; }       // by the last reply
    bool isGivenUp() const { return state_ == GivenUp; }  // it needn't be current, but is read now and then
    bool hasValue() const { return !fields_.isEmpty(); }
    QJsonObject fields() const { return fields_; }  // as last known

    void missChanges();  // from now on the value may be an old one
    // Each report is noted as it comes. The value changes only when it is heard.
    void note(const QJsonObject& report, Moment now);
    void hear(const QJsonObject& report, Moment now);
    void announceCommand() { isTouched_ = true; }
    // False when something else has been heard since the command was sent: nobody knows which is the later.
    // Of two commands the one that was sent later holds, whichever is answered first.
    bool takeCommand(const QJsonObject& command, Moment sent, Moment now);
    // Whether what it asks for was learnt since it was sent: its report may come before its answer.
    bool isKnown(const QJsonObject& command, Moment sent) const;
    // Whether the device has reported, since the command was sent, what it asks for; also when the next
    // command has changed that again.
    bool isReportedDone(const QJsonObject& command, Moment sent) const;
    QJsonObject reportedSince(Moment moment) const;  // each field as it was reported last
    // Answers what there is to be shown. Only a reply without a gap since it was asked for is current.
    std::optional<QJsonObject> takeReply(const cloud::Answer& reply, Moment asked, bool isCurrent);
    // One that is refused three times running, while the device's others are answered, is given up.
    void countRefusal();

private:
    enum State { Missing, Current, Silent, GivenUp };

    void store(const QJsonObject& fields, Moment moment, Moment sent);

    State state_ = Missing;
    Moment learnt_ = 0;  // the moment of the report, or of the request, that gave the state
    QJsonObject fields_;
    QHash<QString, Moment> since_;  // when each field was heard, asked for or, as a command, taken
    QHash<QString, Moment> sent_;   // the same, but for a command when it was sent
    QList<std::pair<Moment, QJsonObject>> reports_;  // the last few
    bool isTouched_ = false;
    bool isRefused_ = false, isAnswered_ = false;
    int refusals_ = 0;
};

}  // namespace devices
