#pragma once

#include "model/stmodel.h"

// The user's remotes. They live on the phone only.
namespace ir {

struct IRDeviceConfig {
    static QString dataFilePath();
    static platform::Database db();  // file and table are made when they are missing
};

// One remote of a transmitter. Kind, brand, model and code set are named as in the code library.
struct ElecDeivce {
    QString name{}, type{}, brand{}, model{}, protocol{};
    QString epid{};          // the transmitter
    int uniqueId = 0;        // 0 until it is stored
    bool isVirtual = false;  // known only from an action that another phone has made

    bool insert();
    bool remove() const;
    // In the order in which they were added; nothing when they can't be read.
    static std::optional<QList<ElecDeivce>> select();
    static std::optional<QList<ElecDeivce>> selectWithEpid(const QString& epid);
};

// What an air conditioner was told last, in the words of the code parser.
struct IRAirCondition : model::STModel<IRAirCondition> {
    QString elecId;
    QString key = "ON", powerOn = "ON", model = "AUTO", fan = "AUTO", temp = "18";
    QString minTemp, maxTemp;

    QString id_() const { return elecId; }
    void setElecId(const QString& id);

    static platform::Fields<IRAirCondition> fields()
    {
        using State = IRAirCondition;
        return {{"elecId", &State::elecId},   {"key", &State::key},        {"powerOn", &State::powerOn},
                {"model", &State::model},     {"fan", &State::fan},        {"temp", &State::temp},
                {"minTemp", &State::minTemp}, {"maxTemp", &State::maxTemp}};
    }
};

}  // namespace ir
