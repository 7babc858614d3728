#pragma once

#include "ui/kit/window.h"

#include <QTime>

namespace ui {

// What a phone shows in the first 20 points of its screen. On a desktop the canvas draws it above everything.
void drawStatusBar(QPainter& painter, Window::StatusBar style, double width, QTime time,
                   bool connected = true);

}  // namespace ui
