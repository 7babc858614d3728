#pragma once

#include "ui/kit/image.h"

namespace ui {

// The picture catalogue: a drawing for every name that the screens use. A real file of that name in the
// resources folder "pictures" wins; a name without an entry is no picture.
//
// "pictures.json" has four objects:
//   colors    names for "RRGGBB" or "RRGGBBAA"
//   styles    attributes that many pictures share; "default" lies beneath all of them
//   tables    what differs within a family, by the text that stands in the place of a *
//   pictures  the entries by name without extension. A * in a name stands for any text; "cases" then names
//             a table for each *, and a text that its table lacks (unless that has a "*" itself) is no
//             picture.
// An entry has the attributes of PictureLook, "style", and "pressed" for what is other in the pressed or
// selected twin ("_h" and the other endings in "twins"). Its short form is one text: "STYLE GLYPH COLOR",
// each of which may be missing.
Image pictureNamed(const QString& name);

// Reads a catalogue, the one of the resources when no path is given, and answers what is wrong with it as
// "file:line: fault". The first picture reads it too, and ends the program on a fault.
QString loadPictures(const QString& path = {});

}  // namespace ui
