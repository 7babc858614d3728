#pragma once

#include "platform/sound.h"

#include <QImage>
#include <QString>

namespace platform {

// The machine's loudspeaker, microphone and camera: what the module "multimedia" gives. It is loaded late
// because it brings a dozen libraries with it. What opens a device gives nothing when there is none.
class MediaDevices {
public:
    class Stream : public SoundStream {
    public:
        virtual void setVolume(double volume) = 0;
    };
    // Films for as long as it lives.
    class Camera {
    public:
        virtual ~Camera() = default;
    };
    // A picture is only converted for who asks for it.
    using Frame = std::function<QImage()>;

    virtual ~MediaDevices() = default;

    virtual std::unique_ptr<Stream> play(int samplesPerSecond, double volume, PhoneSound::Fill fill) = 0;
    // The device has all of it from the start, and plays it also while the main loop is busy.
    virtual std::unique_ptr<Stream> play(int samplesPerSecond, const QByteArray& samples) = 0;
    virtual std::unique_ptr<Stream> record(int samplesPerSecond, PhoneSound::Take take) = 0;

    virtual bool hasCamera() = 0;
    // The one at the back, if there is one.
    virtual std::unique_ptr<Camera> film(std::function<void(const Frame&)> seen,
                                         std::function<void(const QString&)> failed) = 0;
};

// None when the module can't be loaded.
MediaDevices* mediaDevices();

}  // namespace platform
