#include "devices/base/pointvalue.h"

#include <algorithm>

namespace devices {
namespace {

constexpr int mostRefusals = 3;

bool saysNothing(const QJsonObject& value)
{
    return std::ranges::all_of(value, [](const QJsonValue& field) { return field.isNull(); });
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

void PointValue::missChanges()
{
    state_ = Missing;
    isAnswered_ = false;
}

void PointValue::store(const QJsonObject& fields, Moment moment)
{
    for (auto field = fields.begin(); field != fields.end(); ++field) {
        fields_[field.key()] = field.value();
        since_[field.key()] = std::max(since_.value(field.key()), moment);
    }
}

void PointValue::hear(const QJsonObject& report, Moment now)
{
    isTouched_ = true;
    reported_ = learnt_ = now;
    store(report, now);
    state_ = saysNothing(report) ? Silent : Current;
}

bool PointValue::takeCommand(const QJsonObject& command, Moment sent, Moment now)
{
    for (auto field = command.begin(); field != command.end(); ++field) {
        if (since_.value(field.key()) > sent && fields_[field.key()] != field.value())
            return false;
    }
    store(command, now);
    return true;
}

std::optional<QJsonObject> PointValue::takeReply(const cloud::Answer& reply, Moment asked, bool isCurrent)
{
    const auto value = valueIn(reply);
    isRefused_ = !value && !reply.json["error_code"].isUndefined();
    if (value && !reply.isStored) {
        refusals_ = 0;
        isAnswered_ = true;
    }
    if (asked > learnt_) {
        const bool isFresh = value && !reply.isStored && isCurrent;
        state_ = !isFresh ? Missing : value->isEmpty() ? Silent : Current;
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
    store(shown, reply.isStored ? 0 : asked);
    return shown;
}

void PointValue::countRefusal()
{
    if (state_ == Missing && isRefused_ && ++refusals_ >= mostRefusals)
        state_ = Silent;
}

}  // namespace devices
