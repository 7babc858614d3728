#pragma once

#include <QByteArray>

#include <vector>

// The Wi-Fi's name and pass phrase as an encrypted frame, and a frame as a row of multicast groups.
namespace provisioning {

inline const QByteArray anyDevice(6, '\xff');

struct FrameContent {
    QByteArray key = {};            // AES-128: the first 16 bytes count
    QByteArray target = anyDevice;  // the MAC address of the device that is meant
    char authMode = 0;
    QByteArray ssid = {};
    QByteArray password = {};
    QByteArray custom = {};  // in version 4 only
};

// Both are empty when the key is too short, or the content too long for the frame.
QByteArray frameV1(const FrameContent& content);
QByteArray frameV4(const FrameContent& content);

// The three groups of the preamble, so many times, then one for every two bytes.
std::vector<quint32> groupsOf(const QByteArray& frame, int preambles = 1);

// Each block of 16 bytes by itself, under a key of 16, 24 or 32. Nothing for other lengths.
QByteArray AES_Encrypt(const QByteArray& plain, const QByteArray& key);
// The 32 bytes that WPA derives from the two; a small device would take seconds for that.
QByteArray preSharedKey(const QByteArray& password, const QByteArray& ssid);

}  // namespace provisioning
