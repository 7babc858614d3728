// No page of the application uses this: hubs are found by their broadcasts, see home/commonhandle.h.
#pragma once

#include "platform/bonjour.h"
#include "platform/registration.h"
#include "provisioning/module/netserviceinfo.h"

namespace provisioning {

// The object of each is the std::shared_ptr<NetServiceInfo>.
inline constexpr auto bonjourScannedADevice = "bonjourScannedADevice";  // and it answers a ping
inline constexpr auto bonjourRemoveDevice = "bonjourRemoveDevice";    // it has come again with other firmware
inline constexpr auto bonjourGetOmniResult = "bonjourGetOmniResult";  // it has taken its new settings

// Finds the Wi-Fi modules on the home network. The preferences "VendorID" and "ProductID" narrow it down.
class BonjourScanner {
public:
    using Record = std::shared_ptr<NetServiceInfo>;

    BonjourScanner();
    BonjourScanner(const BonjourScanner&) = delete;
    BonjourScanner& operator=(const BonjourScanner&) = delete;

    // The modules of earlier scans stay known.
    void startScan() { scan(false); }
    // Finds no new ones, but watches the first known module for the result of its settings.
    void scanForQueryOmniResult() { scan(true); }
    void stopScan() { serviceBrowser_.reset(); }
    void resetScanner();
    static void createFakeDevices();  // five, for trying pages without modules

    const QStringList& serviceScannedArray() const { return scanned_; }
    const QList<Record>& serviceResolvedArray() const { return resolved_; }

    // Called by the browser for each service that it has resolved.
    void netServiceDidResolveAddress(const platform::BonjourService& service);

private:
    enum Novelty { New, Known, Renewed };

    void scan(bool forOmniResult);
    void onGetValid(const Record& record);  // it has answered a ping
    void onGetInvalid(const Record& record);
    Novelty checkIfDuplicated(const Record& record);
    void dealWithOmniResult(const platform::BonjourService& service);

    bool isForOmniResult_ = false;
    std::unique_ptr<platform::BonjourBrowser> serviceBrowser_;  // while a scan runs
    QStringList scanned_;
    QStringList missed_;  // those that answered no ping: looked at anew when they announce themselves
    QList<Record> resolved_;
    platform::Registration valid_;
    platform::Registration invalid_;
};

}  // namespace provisioning
