#include "model/preference.h"

namespace model {

QJsonValue MapPreference::entry(const QStringList& ids) const
{
    if (ids.contains(QString()))
        return QJsonValue::Undefined;
    return platform::valueAt(platform::parseJson(platform::preferences().text(key())), ids);
}

void MapPreference::setEntry(const QStringList& ids, const QJsonValue& value) const
{
    if (ids.contains(QString()))
        return;
    auto map = platform::parseJson(platform::preferences().text(key())).toObject();
    platform::setValueAt(map, ids, value);
    platform::preferences().set(key(), QString::fromUtf8(platform::writeJson(map)));
    platform::preferences().synchronize();
}

}  // namespace model
