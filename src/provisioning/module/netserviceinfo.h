// No page of the application makes one: hubs are found by their broadcasts, see home/commonhandle.h.
#pragma once

#include "provisioning/module/pingfirsthttprequest.h"

namespace provisioning {

// The object of each is the std::shared_ptr<NetServiceInfo>.
inline constexpr auto pingDeviceOK = "pingDeviceOK";
inline constexpr auto pingDeviceFailed = "pingDeviceFailed";
inline constexpr auto bonjourScannedWifiSettingDevice = "bonjourScannedWifiSettingDevice";

// A Wi-Fi module that has announced itself on the home network.
class NetServiceInfo : public platform::Owner, public std::enable_shared_from_this<NetServiceInfo> {
public:
    static std::shared_ptr<NetServiceInfo> createRandomOne();
    ~NetServiceInfo();

    // Up to five pings, a second apart: pingDeviceOK, or pingDeviceFailed.
    void startPing();
    // Asks the module whether it has gone back to an earlier mode: bonjourScannedWifiSettingDevice, if it
    // tells.
    void checkIfRestoredPreviousMode();
    QString description() const;

    QString name;    // "ZEDAVAR@0A1B2C3D4E5F"
    QString type;    // with the domain
    QString domain;  // host and port
    QString address;
    QString lanIP;
    QString typeName;
    QString macAddress;
    QString vid;
    QString pid;
    QString sVersion;
    QString omniResult;
    bool isNewAdd = false;

private:
    void sendPing();
    void takePong();
    void tell(const char* notice);

    int counter_ = 0;
    bool bGetPong_ = false;
    std::unique_ptr<platform::Ping> ping_;
    platform::TimerId timerToPing_ = 0;
    std::unique_ptr<PingFirstHttpRequest> request_;
};

// "0A1B2C" becomes "0A:1B:2C".
QString convertStringToMACAddress(const QString& digits);
// The kind of module, by the ids of its vendor and product.
QString typeNameOf(const QString& vid, const QString& pid);

}  // namespace provisioning
