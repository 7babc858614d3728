#pragma once

#include "devices/base/krdevicevc.h"
#include "devices/lighting/zsswitchview.h"

namespace devices {

// A wall switch: one button for each gang, lit when the gang is on.
class ZSSwitchVC : public KRDevicePage<ZSSwitchView> {
public:
    using KRDevicePage::KRDevicePage;

    void viewDidLoad() override;

protected:
    void dataPointsFetched(const QJsonArray& dataPoints) override;
    void updateDpCmd(const QJsonObject& command, int dpId) override;

private:
    void switchClick(ui::Button& button);
};

}  // namespace devices
