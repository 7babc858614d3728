#pragma once

#include <QSizeF>
#include <QString>

// The phone itself. Its model, name and versions are in platform::phone().info().
namespace model {

QString macaddress();                    // of its Wi-Fi, "0A:1B:..."; nothing when unknown
QString md5Digest(const QString& text);  // in capital hexadecimal digits
QString ssid();                          // a fingerprint of the phone, not a Wi-Fi name
QString uuid();                          // another one each time
double availableMemory();                // in MiB; negative when unknown
double usedMemory();
QSizeF screenSizeForOrientation();  // the room of a page that fills the screen

// Dials a number, or tells the user that this device can't.
void call(const QString& number);

}  // namespace model
