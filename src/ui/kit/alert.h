#pragma once

#include "ui/kit/keyboard.h"

#include <QStringList>

#include <functional>
#include <optional>

namespace ui {

struct AlertField {
    KeyboardKind keyboard = KeyboardKind::Text;
    QString text = {};
    QString placeholder = {};
};

struct Alert {
    QString title = {};
    QString message = {};
    QStringList buttons = {};  // the first one cancels
    std::optional<AlertField> field = {};
};

// A small question in the middle of the key window, above everything. Tells which button was tapped (0
// cancels) and what stands in the field.
void showAlert(const Alert& alert, std::function<void(int button, const QString& text)> answered = {});

}  // namespace ui
