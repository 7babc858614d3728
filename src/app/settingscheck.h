#pragma once

#include <QStringList>

namespace app {

// What the settings lack, or hold in the wrong kind, a line for each.
struct SettingFaults {
    QStringList fatal;  // nobody could even log in
    QStringList others;
};
SettingFaults checkSettings();

}  // namespace app
