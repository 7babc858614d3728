#pragma once

#include "adding/gateway/wifihandover.h"
#include "adding/steps/configpreparevc.h"

// The steps of a hub that gets the home's Wi-Fi through its own access point.
namespace adding {

// Switch it on. The Wi-Fi that the phone has joined now is the one that the hub is to join.
class ZuvoPrepareVC : public ConfigPrepareVC {
public:
    ZuvoPrepareVC();

private:
    void next() override;
};

using ZuvoStartView = ConfigPrepareView;

// Join its access point, whose name tells its id.
class ZuvoStartVC : public ConfigStep {
public:
    struct Joined {
        QString ssid{};  // of the home
        QString gwMac{};
    };

    void viewDidLoad() override;

private:
    void next();
};

// Tell it the home's Wi-Fi. The next step gets its id.
class ZuvoOnlineVC : public WifiEntryStep {
public:
    ZuvoOnlineVC() : WifiEntryStep({.button = "扫描并添加"}) {}

    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool) override { handOver_.stop(); }

private:
    void beginButtonClick() override;

    WifiHandOver handOver_;
};

// These, and the shared steps as both kinds of hub have them.
void registerHubSteps();

}  // namespace adding
