#pragma once

#include "cloud/data/datasdk.h"
#include "devices/base/krdevicevc.h"

namespace devices {

// What the pages of a shaker share. They read no data point, and only hear what the sensor reports.
class ShakerListener : public cloud::KRNotifyCallbackDelegate {
public:
    explicit ShakerListener(Device shaker)
        : device_(shaker ? std::move(shaker) : std::make_shared<home::KRDeviceInfo>())
    {
    }

    const Device& device() const { return device_; }

    void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int>,
                                            const QString& command, const QString&) override
    {
        if (dataPointAtPath(*device_, pointPath))
            shakerDidReport(platform::parseJson(command).toObject());
    }

protected:
    virtual void shakerDidReport(const QJsonObject& report) = 0;

    static cloud::ZuvoDataSDK& sdk() { return cloud::ZuvoDataSDK::sharedDataSDK(); }

private:
    Device device_;
};

}  // namespace devices
