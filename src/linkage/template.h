#pragma once

#include "home/device.h"
#include "platform/fields.h"

namespace linkage {

using EndPoints = QList<std::shared_ptr<home::EPDevice>>;

// A service of the mall: a linkage written for types of end points, to which the user's own are bound.
struct Template {
    QString templateId{}, skuId{}, goodsId{}, status{}, triggerMode{};
    QJsonArray condition{}, actions{};  // entries with "dpInfoId" and "epType"

    static QString primaryKey() { return QStringLiteral("templateId"); }
    static platform::Fields<Template> fields();
    Template& assignWithDictionary(const QJsonValue& json)
    {
        return *this = platform::fromJson<Template>(json);
    }

    // For each entry a copy of the user's first end point of that type, or a placeholder that doesn't exist.
    EndPoints conditionDevices() const;
    EndPoints actionDevices() const;
    // The last of that type, or none.
    static std::shared_ptr<home::EPDevice> getDeviceWithEpType(int epType, const EndPoints& among);

    // The binding as the cloud takes it: of conditions and of actions, the first that has an end point.
    QJsonObject line_config_from(const EndPoints& actionDevices, const EndPoints& conditionDevices,
                                 const QJsonArray& alerts) const;
    QJsonObject line_config() const;  // from all the user's end points, without alerts
};

}  // namespace linkage
