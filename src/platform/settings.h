#pragma once

#include <QByteArray>
#include <QJsonValue>
#include <QString>

// One file says where all servers are and which keys the application uses. "${hosts.cloud}" in a text stands
// for the value of another key. The file is resources/settings.json or the one that SMARTHOME_SETTINGS names.
namespace platform {

// Reads the settings and answers what is wrong with them ("file:line: fault"), or nothing.
// A broken file leaves the settings as they were.
QString loadSettings(const QString& path = {});

// A value by its dotted key, like "mqtt.port"; what the file doesn't name is nothing, 0 or false.
QJsonValue setting(const QString& key);
QString settingText(const QString& key);
int settingInteger(const QString& key);
QString settingPath(const QString& key);  // of a file; the settings name it relative to their own folder
void changeSetting(const QString& key, const QJsonValue& value);  // until the settings are loaded again

// The certificates (PEM) that are trusted beside the system's own. The settings name the files, relative to
// the folder of the settings. A file that isn't there (yet) is left out, so ask again before each first
// request to a host.
QByteArray trustedCertificates();

}  // namespace platform
