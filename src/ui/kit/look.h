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

// What follows is used by pages alone: pictures don't know these names.

inline constexpr QColor formGround(0xf8, 0xf8, 0xf8);   // of forms, lists and a device's controls
inline constexpr QColor sheetGround(0xf0, 0xf0, 0xf0);  // of sheets, and between the groups of a page
inline constexpr QColor sheetRow(0xf9, 0xf9, 0xf9);     // titles and rows of sheets
inline constexpr QColor rowGround(0xfa, 0xfa, 0xfa);    // rows that are no white cards
inline constexpr QColor mallGround(0xf2, 0xf2, 0xf2);   // of orders, and of pages with a single form
inline constexpr QColor offerGround(0xf6, 0xf6, 0xf6);  // of what is offered: goods, hubs, what a tap can do
inline constexpr QColor homeGround(0xd1, 0xd1, 0xd1);   // below the home's hubs, devices and linkages
inline constexpr QColor quietGround(0xed, 0xed, 0xed);  // of pages that are rather looked at than touched
inline constexpr QColor foundGround(0xee, 0xee, 0xee);  // below devices that were just found
inline constexpr QColor rule(0xc6, 0xc6, 0xc6);         // between the parts of a page; dots of other pages
inline constexpr QColor listLine(0xe2, 0xe2, 0xe2);     // between the rows of popups and of the mall
inline constexpr QColor formLine(0xd9, 0xd9, 0xd9);     // between the fields and buttons of a form
inline constexpr QColor plain(0xe6, 0xe6, 0xe6);        // choices that aren't taken, and lines between them
inline constexpr QColor detail(0x55, 0x55, 0x55);       // what comes second on a row; below a picture to come
inline constexpr QColor aside(0xaa, 0xaa, 0xaa);        // what comes third
inline constexpr QColor idle(0x80, 0x80, 0x80);         // what isn't chosen, or can wait
inline constexpr QColor captionText(0x66, 0x66, 0x66);  // what a value means
inline constexpr QColor tipText(0x5e, 0x5e, 0x5e);      // explanations in small letters
inline constexpr QColor stampText(0x76, 0x76, 0x76);    // times and numbers that mark a row
inline constexpr QColor otherAnswer(0x99, 0x99, 0x99);  // the answer beside the suggested one
inline constexpr QColor answer(0x00, 0xb6, 0xff);       // the answer that is suggested
inline constexpr QColor step(0x42, 0xaa, 0xee);         // the next step, and how far this one is
inline constexpr QColor timeSign(0x48, 0xb6, 0xfb);     // chosen times, and what keeps them
inline constexpr QColor tapSign(0x44, 0xae, 0xf2);      // of the page that binds taps to devices
inline constexpr QColor served(0x24, 0xab, 0xeb);       // the device that a service is for
inline constexpr QColor paying(0x03, 0xab, 0xed);       // the way to pay or renew, and what is paid
inline constexpr QColor price(0xea, 0x4c, 0x33);        // what is to be paid
inline constexpr QColor choice(0xed, 0x54, 0x1c);       // options that are taken, and how long they last
inline constexpr QColor remark(0xff, 0x90, 0x5e);       // a value that deserves a look
inline constexpr QColor deletion(0xd0, 0x54, 0x1e);     // the button that removes a row
inline constexpr QColor editing(0x9c, 0x9d, 0x9c);      // the button that changes one

// The round white piece that a finger moves, with its soft shadow.
void drawKnob(QPainter& painter, const QRectF& circle);

}  // namespace ui::look
