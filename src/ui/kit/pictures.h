#pragma once

#include "ui/kit/image.h"

#include <QStringList>

namespace ui {

// The pictures: a drawing for every name that the screens use. Each room has a folder below the resources'
// "pictures" with its catalogue, "pictures.json", and its illustrations; NAME.svg is the picture NAME. A name
// is entered once in all of them. A PNG or JPEG file of that name in "pictures" itself wins.
//
// A catalogue has three objects:
//   styles    attributes that many pictures share; "default" lies beneath all of them
//   tables    what differs within a family, by the text that stands in the place of a *
//   pictures  the entries by name without extension. A * in a name stands for any text; "cases" then names
//             a table for each *, and a text that its table lacks (unless that has a "*" itself) is no
//             picture.
// Styles and tables belong to their file; those of the catalogue in "pictures" itself serve all.
// An entry has the attributes of PictureLook, "style", and "pressed" for what is other in the pressed or
// selected twin ("_h" and the other endings in "twins"). Its short form is one text: "STYLE GLYPH COLOR",
// each of which may be missing. A colour is a name of the palette (look.h), "RRGGBB" or "RRGGBBAA".
//
// Asking for a picture that is undrawn, broken or entered twice is a platform::mistake().
Image pictureNamed(const QString& name);
bool hasPicture(const QString& name);

// Reads all catalogues anew, tries every entry and illustration, and answers the first fault as
// "file:line: fault". The first picture reads them too, and ends the program when one is unreadable.
QString loadPictures();
// For ReadAhead: begins to read the catalogues on a thread, and waits until that has ended.
void readPicturesAhead();
void awaitPictures();
// The names that a room has entered ("devices/lighting"; nothing for the shared ones), and those rooms.
QStringList picturesOfRoom(const QString& room);
QStringList roomsWithPictures();

}  // namespace ui
