#pragma once

#include "home/device.h"

namespace camera {

// The state of a camera's TF card, as its data point tells it.
struct CardStatus {
    enum State { Missing, Formatting, Ready, Recording, Unformatted };
    enum class Wording { Usual, Short };  // the settings use the short one until the card changes

    State tfCardStatus = Missing;
    QString tfCapacity{};  // for the user; none before the first value

    // A value that makes no sense changes nothing.
    void take(const QJsonObject& value, Wording wording = Wording::Usual);
    void takeAnswer(const cloud::Answer& answer, Wording wording = Wording::Usual);  // to `read`
    bool isKnown() const { return !tfCapacity.isEmpty(); }
    bool isUsable() const { return tfCardStatus == Ready || tfCardStatus == Recording; }
    QString whyNot() const
    {
        return isKnown() ? tfCapacity : QStringLiteral("尚未获取到TF卡状态，请稍后再试");
    }

    // Asks the cloud for the last value. A failure isn't told to the user.
    static void read(const home::EPDevice& device, cloud::Done done);
};

}  // namespace camera
