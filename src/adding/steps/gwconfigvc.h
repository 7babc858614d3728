#pragma once

#include "adding/steps/findingstep.h"
#include "adding/steps/gwconfigview.h"
#include "provisioning/smartconfig/transmitter.h"

namespace adding {

// Sends the WifiEntry of the step before to the new device, and waits until that is heard on the home
// network. One that is found is connected to; among several the user chooses in the sub-step. One that the
// account has already, and that has only come back, ends the flow.
class GWConfigVC : public FindingStep {
public:
    struct Plan {
        provisioning::Transmitter::Way way = provisioning::Transmitter::Cable;
        Wanted wanted = AnyDevice;
        QList<int> types{};  // of the device
        GWConfigView::Look look{};
        bool backEndsFlow = false;  // what the step before did can't be taken back
    };

    explicit GWConfigVC(Plan plan);

    void loadView() override;
    void viewDidLoad() override;
    void viewWillDisappear(bool animated) override;

private:
    GWConfigView& waitingView() { return static_cast<GWConfigView&>(*view()); }
    void startLoad() override;
    void startConfig();
    void stopConfig() { configSender_.stop(); }
    void found(const home::Broadcasts& candidates) override;
    void timeIsUp();
    // Of the AwayDevices those count that were noted since then.
    bool hasComeBack(const Broadcast& heard, const home::ZuvoModel& known, platform::Ms since) const;
    bool endWithThoseBack(platform::Ms since);  // if there are any
    void gaveUp(const Broadcast& device) override;
    void leftButtonClick() override { plan_.backEndsFlow ? exit() : stepPrevious(); }
    void onGetNewDevice(const platform::Notice& notice);

    Plan plan_;
    const platform::Ms flowBegan_ = platform::now();  // it made this page then
    provisioning::Transmitter configSender_;
    QStringList givenUp_;       // ids, one for each time since the page was shown
    QStringList deviceString_;  // the modules that have announced themselves; for the log
    platform::Registration bonjour_;
};

}  // namespace adding
