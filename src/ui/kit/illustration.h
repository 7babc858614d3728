#pragma once

#include "ui/kit/image.h"

#include <QColor>

namespace ui {

// An SVG file as a drawing, as large as its viewBox. "var(--blue)" in it stands for that colour of the
// palette, "currentColor" for the given one. Nothing, and the reason, when it can't be drawn.
std::shared_ptr<const Drawing> readIllustration(const QString& path, const QColor& color, QString& fault);

}  // namespace ui
