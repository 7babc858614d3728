#pragma once

#include <QColor>
#include <QPainter>

// The few colours and shapes that the kit's own controls share.
namespace ui::look {

inline const QColor blue(0x00, 0xaa, 0xee);      // what is on, chosen or can be tapped
inline const QColor text(0x44, 0x44, 0x44);      // titles
inline const QColor softText(0x8b, 0x8b, 0x8b);  // messages, second choices
inline const QColor red(0xf4, 0x5b, 0x50);       // what destroys
inline const QColor track(0xe0, 0xe3, 0xe6);     // what is off or not yet reached
inline const QColor line(0xe6, 0xe8, 0xea);      // between rows and buttons
inline const QColor pressed(0xee, 0xf2, 0xf5);   // under the finger
inline const QColor dimming(0, 0, 0, 0x59);      // over the page below a dialog
inline const QColor notice(0x33, 0x36, 0x3a);    // behind short white texts above the page
inline constexpr double disabledOpacity = 0.4;

// The round white piece that a finger moves, with its soft shadow.
void drawKnob(QPainter& painter, const QRectF& circle);

}  // namespace ui::look
