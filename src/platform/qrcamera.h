#pragma once

#include "platform/mainloop.h"
#include "platform/registration.h"

#include <QImage>
#include <QString>

#include <functional>
#include <memory>

namespace platform {

// The phone's camera, looking for QR codes for as long as this lives. On a desktop it sees what the simulated
// home holds up to it, and else what a camera of the machine sees, unless the setting "phone.ownCamera" is
// false. The machine's camera rests while the application is in the background.
class QrCamera : public Owner {
public:
    // All are called on the main loop, never from open(), and may end the camera.
    struct Listener {
        std::function<void(const QImage&)> picture = {};  // for the preview
        std::function<void(const QString&)> code = {};    // again and again while it is in sight
        std::function<void()> failed = {};                // the camera is taken, refused or gone
    };

    // None when the phone has no camera.
    static std::unique_ptr<QrCamera> open(Listener listener);

    explicit QrCamera(Listener listener);
    QrCamera(const QrCamera&) = delete;
    QrCamera& operator=(const QrCamera&) = delete;
    ~QrCamera();

private:
    struct Device;

    void startDevice();
    void lookAtDesk();
    void see(const QImage& picture, bool read);

    Listener listener_;
    std::unique_ptr<Device> device_;
    Registration desk_, background_, foreground_;
};

// The text of the QR code in a picture; a null text when there is none.
QString readQrCode(const QImage& picture);

}  // namespace platform
