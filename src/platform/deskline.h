#pragma once

#include <QJsonObject>
#include <QString>

// What a phone learns from the world around it, a desktop learns from the simulated home: named messages on
// the local socket that the setting "desk" names. Without that setting nothing comes.
// Each message is told as the notice "desk.NAME", with its content as info. Some are states: the last of
// each name is kept, and is told once more, empty, when the line ends.
namespace platform {

namespace desknotice {
inline constexpr auto push = "desk.push";  // "alias", "payload", and "tapped" when the user did that
// A state: the "name" of the network that the phone has joined, or "mobile" when it is away from all.
inline constexpr auto wifi = "desk.wifi";
}  // namespace desknotice

// Connects, unless the line is open already.
void openDeskLine();
QJsonObject deskState(const QString& name);

}  // namespace platform
