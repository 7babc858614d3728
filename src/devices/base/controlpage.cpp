#include "devices/base/controlpage.h"

namespace devices {

void RadioGroup::select(const QJsonValue& value) const
{
    const auto chosen = std::ranges::find_if(choices, [&](const Choice& choice) {
        return choice.value.isBool() ? choice.value.toBool() == platform::boolOf(value)
                                     : choice.value.toInteger() == platform::integerOf(value);
    });
    if (chosen == choices.end())
        return;
    for (const auto& choice : choices) {
        if (choice.button)
            choice.button->setSelected(&choice == &*chosen);
    }
}

std::optional<QJsonObject> ControlRow::commandOf(const RadioGroup::Choice& tapped, bool isCurrent) const
{
    if (kind == Change && tapped.button->isSelected() && isCurrent)
        return {};
    return QJsonObject{{key, kind == Toggle ? QJsonValue(!tapped.button->wasSelected()) : tapped.value}};
}

void ControlRow::show(const QJsonObject& command) const
{
    const auto value = command[key];
    if (kind == Radio || kind == Change)
        buttons.select(value);
    else if (kind == Toggle)
        buttons.choices.front().button->setSelected(platform::boolOf(value));
    if (shows)
        shows(value);
}

}  // namespace devices
