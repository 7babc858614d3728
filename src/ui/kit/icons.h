#pragma once

#include <QPainterPath>
#include <QString>

// The icon font "Material Design Icons", by the names that its glyphs carry.
namespace ui::icons {

bool isInstalled();
bool has(const QString& name);
// The glyph in a square of 1 × 1; empty for an unknown name.
QPainterPath outline(const QString& name);

}  // namespace ui::icons
