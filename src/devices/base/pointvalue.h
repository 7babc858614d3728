#pragma once

#include "cloud/data/signedclient.h"

#include <QHash>

namespace devices {

// Counts what happens on a page: of two moments the greater one is the later.
using Moment = int;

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
    // Answers whether the report tells all that was commanded since the last one.
    bool hear(const QJsonObject& report, Moment now);
    // In place of hear() for a report that isn't to be shown: the fields stay as they are.
    void note(const QJsonObject& report, Moment now);
    void announceCommand() { isTouched_ = true; }
    // False when something else has been heard since the command was sent: nobody knows which is the later.
    // Of two commands the one that was sent later holds, whichever is answered first.
    bool takeCommand(const QJsonObject& command, Moment sent, Moment now);
    // Whether it may be the report of an earlier command, since it contradicts the last one. It may be so
    // even if it agrees: after on, off and on the first report reads like the third. A command that asked for
    // nothing new awaits no report, so what is told after it alone is a change from elsewhere.
    bool mayBeOfEarlierCommand(const QJsonObject& report) const;
    bool isReportedSince(Moment moment) const { return reported_ > moment; }
    // Whether the device has reported, since the command was sent, what it asks for; also when the next
    // command has changed that again.
    bool isReportedDone(const QJsonObject& command, Moment sent) const;
    // Answers what there is to be shown. Only a reply without a gap since it was asked for is current.
    std::optional<QJsonObject> takeReply(const cloud::Answer& reply, Moment asked, bool isCurrent);
    // One that is refused three times running, while the device's others are answered, is given up.
    void countRefusal();

private:
    enum State { Missing, Current, Silent, GivenUp };

    bool isNotedTwice(const QJsonObject& report) const;
    void store(const QJsonObject& fields, Moment moment, Moment sent);

    State state_ = Missing;
    Moment learnt_ = 0;  // the moment of the report, or of the request, that gave the state
    QJsonObject fields_;
    QHash<QString, Moment> since_;  // when each field was heard, asked for or, as a command, taken
    QHash<QString, Moment> sent_;   // the same, but for a command when it was sent
    Moment changed_ = 0;            // the last command that asked for something else than was known
    int unreported_ = 0;            // such commands since the last report that was heard, less those noted
    Moment reported_ = 0;           // the last report that didn't only repeat a command
    QList<std::pair<Moment, QJsonObject>> reports_;  // the last few
    bool isTouched_ = false;
    bool isRefused_ = false, isAnswered_ = false;
    int refusals_ = 0;
};

}  // namespace devices
