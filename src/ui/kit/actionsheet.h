#pragma once

#include <QString>
#include <QStringList>

#include <functional>

namespace ui {

struct ActionSheet {
    QString title = {};
    QStringList buttons = {};  // the first one cancels and stands below the others
    int destructive = -1;      // shown in red
};

// A choice that comes up from the bottom of the key window, above everything. Tells which button was tapped;
// 0 cancels, as does a tap beside the sheet.
void showActionSheet(const ActionSheet& sheet, std::function<void(int button)> answered = {});

}  // namespace ui
