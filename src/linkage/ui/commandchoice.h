#pragma once

#include "devices/base/krdevicevc.h"
#include "linkage/commands.h"
#include "linkage/ui/pointchoices.h"

namespace linkage {

// Whether conditions or commands can be chosen for this kind of device.
bool isOffered(const home::EPDevice& device, Purpose purpose);

// Lets the user choose the conditions or commands of one end point: in the generic editor, or for the IR hub
// on its own page. A member of the page that asks. The answer replaces all that was given, even when it is
// empty; leaving the generic editor by the way back answers nothing.
class CommandChoice : public platform::Owner, public devices::KRDeviceDelegate {
public:
    using Chosen = std::function<void(const Actions& actions)>;

    explicit CommandChoice(ui::Controller& opener) : opener_(opener) {}

    void open(const Device& device, Purpose purpose, const Actions& present, Chosen chosen);
    // The same for the end point's group in a list of the opener. An empty answer removes the group.
    void open(const Device& device, Purpose purpose, Groups& groups, platform::Task changed);
    // The same for the time among the conditions.
    void openTime(Groups& conditions, platform::Task changed);

    void deviceDidSetCmdlist(devices::KRDeviceVC&, const Actions& actions) override { chosen_(actions); }

private:
    ui::Controller& opener_;
    Chosen chosen_;
};

// None when the end point has no group.
Devices recordsOf(const Groups& groups, const QString& epId);
void removeGroup(Groups& groups, const QString& epId);

}  // namespace linkage
