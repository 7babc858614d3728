#include "platform/sound.h"

#include "platform/mediadevices.h"
#include "platform/modules.h"
#include "platform/notifications.h"
#include "platform/phone.h"

namespace platform {
namespace {

// Follows the phone's volume.
class Playing : public SoundStream {
public:
    explicit Playing(std::unique_ptr<MediaDevices::Stream> stream) : stream_(std::move(stream)) {}

private:
    std::unique_ptr<MediaDevices::Stream> stream_;
    Registration volume_ =
        observe(soundnotice::volumeChanged, [this](const Notice&) { stream_->setVolume(sound()->volume()); });
};

}  // namespace

MediaDevices* mediaDevices()
{
    phone();  // its constructor chooses Qt's media backend
    return module<MediaDevices>(QStringLiteral("multimedia"));
}

std::unique_ptr<SoundStream> PhoneSound::play(int samplesPerSecond, Fill fill)
{
    auto* devices = mediaDevices();
    auto stream = devices ? devices->play(samplesPerSecond, sound()->volume(), std::move(fill)) : nullptr;
    return stream ? std::make_unique<Playing>(std::move(stream)) : nullptr;
}

std::unique_ptr<SoundStream> PhoneSound::record(int samplesPerSecond, Take take)
{
    auto* devices = mediaDevices();
    return devices ? devices->record(samplesPerSecond, std::move(take)) : nullptr;
}

void PhoneSound::setVolume(double volume)
{
    volume_ = std::clamp(volume, 0.0, 1.0);
    notify(soundnotice::volumeChanged, {},
           {{soundnotice::volume, volume_}, {soundnotice::reason, soundnotice::explicitChange}});
}

std::unique_ptr<PhoneSound>& sound()
{
    static auto sound = std::make_unique<PhoneSound>();
    return sound;
}

}  // namespace platform
