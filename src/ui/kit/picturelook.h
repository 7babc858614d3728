#pragma once

#include "ui/kit/image.h"

#include <QColor>

#include <vector>

namespace ui {

// What a drawn picture looks like: a filled shape, an illustration or a glyph in its middle, and further
// parts on top.
struct PictureLook {
    QSizeF size;
    // The shape; a large radius makes it round.
    QColor fill, fillTo;  // to another colour at the bottom
    QColor border;
    double borderWidth = 1;
    double radius = 0;
    double inset = 0;
    // The illustration, by its name; it gives the size when none is named, and takes "color" as its own.
    std::shared_ptr<const Drawing> svg;
    // The glyph
    QString glyph;
    QColor color;
    double glyphSize = 0;
    double turn = 0;  // degrees, clockwise
    // Parts have their place inside.
    std::vector<PictureLook> parts;
    QPointF corner;
};

Image pictureOf(const PictureLook& look);

}  // namespace ui
