#include "cloud/data/datasdk.h"
#include "cloud/data/history.h"
#include "platform/gather.h"

#include <algorithm>

namespace cloud {
namespace {

constexpr Operation list_data{"/datapoint/list_data", "access_id ep_id dp_id start end", Form::Get,
                              Use::Read};

using Records = QList<QJsonObject>;

// By time: texts with texts, numbers with numbers.
bool isNewer(const QJsonObject& one, const QJsonObject& other)
{
    const auto a = one["timestamp"], b = other["timestamp"];
    if (a.isDouble() && b.isDouble())
        return a.toDouble() > b.toDouble();
    return std::pair(a.isString(), a.toString()) > std::pair(b.isString(), b.toString());
}

Answer newestFirst(Records records, bool isStored)
{
    std::ranges::stable_sort(records, isNewer);
    QJsonArray list;
    for (const auto& record : std::as_const(records))
        list.append(record);
    return {.ok = true, .json = list, .isStored = isStored};
}

// Adds the members that the record doesn't have yet.
void complete(QJsonObject& record, const QJsonObject& more)
{
    for (auto member = more.begin(); member != more.end(); ++member) {
        if (!record.contains(member.key()))
            record[member.key()] = member.value();
    }
}

}  // namespace

void ZuvoDataSDK::listRecordDatapointData(const QString& accessId, const QString& epId, const Value& dpId,
                                          const QString& start, const QString& end, Done done)
{
    done = orNobody(std::move(done));
    send(list_data, {accessId, epId, dpId, start, end}, [=, this](const Answer& answer) {
        const auto list = answer.list();
        if (!list)
            return done({});
        const auto records = std::make_shared<Records>();
        for (const auto& record : *list) {
            if (record.isObject())
                records->append(record.toObject());
        }
        const auto isWhole = std::make_shared<bool>(true), isStored = std::make_shared<bool>(answer.isStored);
        const auto fetched = platform::gather(
            int(records->size()), [=] { done(*isWhole ? newestFirst(*records, *isStored) : Answer()); });
        for (auto& record : *records) {
            getDatapointData(accessId, epId, dpId, record.value("name").toString(),
                             [=, &record](const Answer& answer) {
                                 *isWhole &= answer.object().has_value();
                                 *isStored |= answer.isStored;
                                 complete(record, answer.json.toObject());
                                 fetched();
                             });
        }
    });
}

void ZuvoDataSDK::listRecordDetailDatapointData(const QString& accessId, const QString& epId,
                                                const Value& dpId, const QString& start, const QString& end,
                                                Done done) const
{
    done = orNobody(std::move(done));
    send(list_data, {accessId, epId, dpId, start, end}, [=](const Answer& answer) {
        const auto list = historyOf(answer);
        if (!list)
            return done({.json = answer.json});
        Records records;
        for (const auto& entry : *list) {
            auto record = entry.toObject();
            const auto data = record.take("data");
            complete(record, platform::objectOf(data));
            if (!record.isEmpty())
                records.append(record);
        }
        done(newestFirst(std::move(records), answer.isStored));
    });
}

}  // namespace cloud
