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
        if (!dataPointAtPath(*device_, pointPath))
            return;
        // A hub that the shaker has left goes on listing it, and this record may be that hub's.
        if (home::isSameId(pointPath.section('/', 0, 0), device_->appId))
            device_->online = true;
        shakerDidReport(platform::parseJson(command).toObject());
    }

protected:
    virtual void shakerDidReport(const QJsonObject& report) = 0;

    static cloud::ZuvoDataSDK& sdk() { return cloud::ZuvoDataSDK::sharedDataSDK(); }

private:
    Device device_;
};

}  // namespace devices
