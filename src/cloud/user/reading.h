#pragma once

#include "cloud/user/usersdk.h"

// Between JSON and the lists and models that operations take and give.
namespace cloud {

template <typename Model>
Done reading(Found<Model> done)
{
    return [done = std::move(done)](const Answer& answer) {
        const auto object = answer.object();
        if (done)
            done(object ? std::optional(platform::fromJson<Model>(*object)) : std::nullopt, answer);
    };
}

template <typename Model>
Done readingEach(Found<QList<Model>> done, Model (*read)(const QJsonValue& entry))
{
    return [done = std::move(done), read](const Answer& answer) {
        std::optional<QList<Model>> models;
        if (const auto list = answer.list()) {
            models.emplace();
            for (const auto& entry : *list)
                models->append(read(entry));
        }
        if (done)
            done(models, answer);
    };
}

// For fields that the cloud takes for a condition, which an empty text would never meet.
inline Value unlessEmpty(const QString& text)
{
    return text.isEmpty() ? Value() : Value(text);
}

// [{"mode_id": 1}, {"mode_id": 2}]
template <typename Ids>
QJsonArray idList(const char* name, const Ids& ids)
{
    QJsonArray list;
    for (const auto& id : ids)
        list += QJsonObject{{name, id}};
    return list;
}

}  // namespace cloud
