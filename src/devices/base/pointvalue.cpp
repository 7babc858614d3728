#include "devices/base/pointvalue.h"

#include "platform/json.h"

#include <algorithm>

namespace devices {
namespace {

constexpr int mostRefusals = 3, mostReports = 9;

bool saysNothing(const QJsonObject& value)
{
    return std::ranges::all_of(value, [](const QJsonValue& field) { return field.isNull(); });
}

// Some hubs tell flags as numbers.
bool isSame(const QJsonValue& sent, const QJsonValue& told)
{
    return sent == told || (sent.isBool() && !told.isNull() && sent.toBool() == platform::boolOf(told));
}

// Nothing when the read failed; an empty value when the data point has never been reported.
std::optional<QJsonObject> valueIn(const cloud::Answer& reply)
{
    if (const auto value = reply.object())
        return saysNothing(*value) ? QJsonObject() : *value;
    const auto& json = reply.json;
    const bool isEmpty = json.isNull() || json == QJsonValue("") || json == QJsonValue(QJsonArray());
    return reply.isAccepted() && isEmpty ? std::optional(QJsonObject()) : std::nullopt;
}

}  // namespace

bool tells(const QJsonObject& told, const QJsonObject& asked)
{
    return std::ranges::all_of(asked.keys(), [&](const QString& key) {
        return told.contains(key) && isSame(asked[key], told[key]);
    });
}

void PointValue::missChanges()
{
    state_ = Missing;
}

void PointValue::store(const QJsonObject& fields, Moment moment, Moment sent)
{
    for (auto field = fields.begin(); field != fields.end(); ++field) {
        fields_[field.key()] = field.value();
        since_[field.key()] = std::max(since_.value(field.key()), moment);
        sent_[field.key()] = std::max(sent_.value(field.key()), sent);
    }
}

void PointValue::note(const QJsonObject& report, Moment now)
{
    reports_ = reports_.last(std::min<qsizetype>(reports_.size(), mostReports)) << std::pair(now, report);
}

void PointValue::hear(const QJsonObject& report, Moment now)
{
    isTouched_ = true;
    // What is known already is no news to a command that may be under way.
    const auto isKnown = [&](const QString& key) { return isSame(fields_.value(key), report[key]); };
    store(report, now, std::ranges::all_of(report.keys(), isKnown) ? 0 : now);
    learnt_ = now;
    state_ = saysNothing(report) ? Silent : Current;
}

bool PointValue::takeCommand(const QJsonObject& command, Moment sent, Moment now)
{
    for (auto field = command.begin(); field != command.end(); ++field) {
        if (sent_.value(field.key()) > sent && !isSame(field.value(), fields_[field.key()]))
            return false;
    }
    store(command, now, sent);
    return true;
}

bool PointValue::isKnown(const QJsonObject& command, Moment sent) const
{
    return learnt_ > sent && tells(fields_, command);
}

bool PointValue::isReportedDone(const QJsonObject& command, Moment sent) const
{
    const auto keys = command.keys();
    return !keys.isEmpty() && std::ranges::all_of(keys, [&](const QString& key) {
        return std::ranges::any_of(reports_, [&](const auto& report) {
            const auto& [moment, told] = report;
            return moment > sent && told.contains(key) && isSame(command[key], told[key]);
        });
    });
}

QJsonObject PointValue::reportedSince(Moment moment) const
{
    QJsonObject told;
    for (const auto& [heard, report] : reports_) {
        if (heard > moment)
            told = platform::joined(told, report);
    }
    return told;
}

std::optional<QJsonObject> PointValue::takeReply(const cloud::Answer& reply, Moment asked, bool isCurrent)
{
    const auto value = valueIn(reply);
    isRefused_ = !value && reply.hasCode();
    isAnswered_ = value && !reply.isStored;
    if (isAnswered_)
        refusals_ = 0;
    if (asked > learnt_) {
        if (isAnswered_ && isCurrent)
            state_ = value->isEmpty() ? Silent : Current;
        else if (state_ != GivenUp)
            state_ = Missing;
        learnt_ = asked;
    }
    if (!value || value->isEmpty() || (reply.isStored && isTouched_))
        return {};
    isTouched_ |= !reply.isStored;
    auto shown = *value;
    for (auto field = fields_.begin(); field != fields_.end(); ++field) {
        if (since_[field.key()] > asked)
            shown[field.key()] = field.value();
    }
    const Moment since = reply.isStored ? 0 : asked;
    store(shown, since, since);
    return shown;
}

void PointValue::countRefusal()
{
    if (state_ == Missing && isRefused_ && ++refusals_ >= mostRefusals)
        state_ = GivenUp;
}

}  // namespace devices
