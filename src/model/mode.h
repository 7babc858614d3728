#pragma once

#include "model/stmodel.h"

namespace model {

// A scene of the user, like "回家".
struct KRMode : STModel<KRMode> {
    QString modeId;
    QString desc;     // "default_回家" for the ones that every user has
    QString ownIcon;  // chosen for it

    // What it does, in the cloud's words. Nothing fills these: the editors have a cloud::Mode_Content.
    QJsonArray actions, rules, alerts;

    QString id_() const { return modeId; }
    QString name() const { return desc.section('_', -1); }
    QString icon() const;  // the name of its picture
    bool isDefault() const { return desc.contains("default_"); }
    QString description() const { return modeId; }  // for logs

    friend bool operator==(const KRMode& a, const KRMode& b) { return a.modeId == b.modeId; }
    static platform::Fields<KRMode> fields()
    {
        return {{"modeId", &KRMode::modeId},   {"desc", &KRMode::desc},   {"icon", &KRMode::ownIcon},
                {"actions", &KRMode::actions}, {"rules", &KRMode::rules}, {"alerts", &KRMode::alerts}};
    }
};

}  // namespace model
