#pragma once

#include "platform/phone.h"

#include <QSizeF>

// The phone itself. More of its names and versions are in platform::phone().info().
namespace model {

QString macaddress();                    // of its Wi-Fi, "0A:1B:..."; nothing when unknown
QString md5Digest(const QString& text);  // in capital hexadecimal digits
QString ssid();                          // a fingerprint of the phone, not a Wi-Fi name
QString uuid();                          // another one each time
double availableMemory();                // in MiB; negative when unknown
double usedMemory();
QSizeF screenSize();                          // in pixels
int screenClass(bool tablet, double height);  // 1, 2, 3: phones up to 480 pixels, to 960, higher; 5: tablets
inline int currentVersion()
{
    return screenClass(platform::phone().info().tablet, screenSize().height());
}
inline bool isRunningOniPhone()
{
    return !platform::phone().info().tablet;
}
inline bool isRunningOniPhone5()
{
    return currentVersion() == 3;
}
QSizeF screenSizeForOrientation();  // the room of a page that fills the screen

// Dials a number, or tells the user that this device can't.
void call(const QString& number);

}  // namespace model
