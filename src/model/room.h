#pragma once

#include "model/stmodel.h"

namespace model {

struct KRRoom : STModel<KRRoom> {
    QString roomId, roomName, roomIcon, roomImage;

    QString id_() const { return roomId; }
    static std::optional<KRRoom> roomWithId(const QString& roomId) { return selectWithId(roomId); }

    static platform::Fields<KRRoom> fields()
    {
        return {{"roomId", &KRRoom::roomId},
                {"roomName", &KRRoom::roomName},
                {"roomIcon", &KRRoom::roomIcon},
                {"roomImage", &KRRoom::roomImage}};
    }
};

}  // namespace model
