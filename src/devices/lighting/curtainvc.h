#pragma once

#include "devices/base/krdevicevc.h"
#include "devices/lighting/curtainview.h"

namespace devices {

// A curtain that is opened, paused and closed: as a whole, or each half by a data point of its own.
class CurtainVC : public KRDevicePage<CurtainView> {
public:
    using KRDevicePage::KRDevicePage;

    void viewDidLoad() override;

protected:
    void dataPointsFetched(const QJsonArray& dataPoints) override;
    void updateDpCmd(const QJsonObject& command, int dpId) override;
    bool hasToggles() const override { return false; }

private:
    void command(CurtainView::Column which, CurtainMove move);
};

}  // namespace devices
