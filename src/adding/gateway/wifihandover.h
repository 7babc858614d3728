#pragma once

#include "adding/steps/wifientry.h"
#include "gateway/models.h"
#include "ui/widgets/loadingview.h"

namespace adding {

// The id in the name of a hub's own access point, if it has one; nothing when the name is of another Wi-Fi.
std::optional<QString> hubIdOfAccessPoint(const QString& ssid);
// How the user gets the phone onto that access point, in five lines.
QString accessPointInstructions();

// Hands the home's Wi-Fi to the hub whose access point the phone has joined: an overlay while it lasts, and a
// toast for all that goes wrong. A page owns one, and stops it when the user leaves.
class WifiHandOver : public platform::Owner {
public:
    ~WifiHandOver() { stop(); }

    static bool fits(const WifiEntry& wifi);
    // Takes the place of one that is under way. "Accepted" is called at most once, with a new search begun.
    void start(ui::View& page, const WifiEntry& wifi, platform::Task accepted);
    void stop();

private:
    void searchHac(const Params& params, int event);

    ui::Waiting waiting_;
    platform::Task accepted_;  // only while it is under way
};

}  // namespace adding
