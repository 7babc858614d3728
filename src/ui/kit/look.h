#pragma once

#include <QColor>
#include <QPainter>

// The application's one palette. The picture catalogues and the illustrations know the same names.
namespace ui::look {

inline constexpr QColor blue(0x00, 0xaa, 0xee);        // what is on, chosen or can be tapped
inline constexpr QColor deepBlue(0x00, 0x89, 0xc7);    // the same under the finger, or in shade
inline constexpr QColor paleBlue(0xe6, 0xf6, 0xfd);    // behind what is chosen
inline constexpr QColor text(0x44, 0x44, 0x44);        // titles and signs
inline constexpr QColor softText(0x8b, 0x8b, 0x8b);    // messages, second choices
inline constexpr QColor gray(0x98, 0xa4, 0xae);        // signs that are off
inline constexpr QColor pale(0xc9, 0xd1, 0xd8);        // outlines, and what is off line
inline constexpr QColor track(0xe0, 0xe3, 0xe6);       // what is not yet reached
inline constexpr QColor line(0xe6, 0xe8, 0xea);        // between rows and buttons
inline constexpr QColor pressed(0xee, 0xf2, 0xf5);     // white under the finger
inline constexpr QColor ground(0xf4, 0xf6, 0xf8);      // of a page
inline constexpr QColor barGround(0xfa, 0xfb, 0xfc);   // of the top bar
inline constexpr QColor white(0xff, 0xff, 0xff);       // rows, cards, and what stands on a colour
inline constexpr QColor veil(0xff, 0xff, 0xff, 0x99);  // second texts on a colour
inline constexpr QColor green(0x35, 0xbe, 0x7b);       // what is well
inline constexpr QColor yellow(0xff, 0xc2, 0x33);      // light
inline constexpr QColor orange(0xff, 0x9d, 0x2e);      // warnings, prices
inline constexpr QColor red(0xf4, 0x5b, 0x50);         // alarms, and what destroys
inline constexpr QColor violet(0x7d, 0x7b, 0xe8);      // night
inline constexpr QColor wood(0xd2, 0xa2, 0x6f);        // doors and furniture
inline constexpr QColor dimming(0, 0, 0, 0x59);        // over the page below a dialog
inline constexpr QColor notice(0x33, 0x36, 0x3a);      // behind short white texts above the page
inline constexpr double disabledOpacity = 0.4;

// One of the colours above; an invalid one for any other name.
QColor named(const QString& name);

// The round white piece that a finger moves, with its soft shadow.
void drawKnob(QPainter& painter, const QRectF& circle);

}  // namespace ui::look
