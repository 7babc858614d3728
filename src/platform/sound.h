#pragma once

#include <QByteArrayView>

#include <functional>
#include <memory>
#include <span>

// The phone's loudspeaker, microphone and volume. Sound is mono, in signed 16-bit samples. All of it belongs
// to the main loop, the callbacks too.
namespace platform {

// Told by the notification centre.
namespace soundnotice {
inline constexpr auto volumeChanged = "AVSystemController_SystemVolumeDidChangeNotification";
// Its information: the new volume, and why it changed.
inline constexpr auto volume = "AVSystemController_AudioVolumeNotificationParameter";
inline constexpr auto reason = "AVSystemController_AudioVolumeChangeReasonNotificationParameter";
inline constexpr auto explicitChange = "ExplicitVolumeChange";
}  // namespace soundnotice

// Plays or records for as long as it lives.
class SoundStream {
public:
    virtual ~SoundStream() = default;
};

// How the application's sound stands beside that of others. A desktop stores it, and does nothing with it.
struct SoundSession {
    bool records = false;
    bool usesLoudspeaker = false;
    bool mixesWithOthers = false;
    bool ducksOthers = false;
};

class PhoneSound {
public:
    using Fill = std::function<void(std::span<char> samples)>;
    using Take = std::function<void(QByteArrayView samples)>;

    virtual ~PhoneSound() = default;
    // Both give nothing without a device.
    virtual std::unique_ptr<SoundStream> play(int samplesPerSecond, Fill fill);
    virtual std::unique_ptr<SoundStream> record(int samplesPerSecond, Take take);

    double volume() const { return volume_; }  // 0 to 1
    virtual void setVolume(double volume);

    SoundSession session;

private:
    double volume_ = 1;
};

// The one in use; it can be replaced.
std::unique_ptr<PhoneSound>& sound();

}  // namespace platform
