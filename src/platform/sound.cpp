#include "platform/sound.h"

#include "platform/notifications.h"
#include "platform/phone.h"

#include <QtMultimedia/QAudioSink>
#include <QtMultimedia/QAudioSource>
#include <QtMultimedia/QMediaDevices>

namespace platform {
namespace {

QAudioFormat formatOf(int samplesPerSecond)
{
    QAudioFormat format;
    format.setSampleRate(samplesPerSecond);
    format.setChannelCount(1);
    format.setSampleFormat(QAudioFormat::Int16);
    return format;
}

// What a device reads its samples from, or writes them to.
class Samples : public QIODevice {
public:
    Samples(PhoneSound::Fill fill, PhoneSound::Take take) : fill_(std::move(fill)), take_(std::move(take))
    {
        open((fill_ ? ReadOnly : WriteOnly) | Unbuffered);
    }
    bool isSequential() const override { return true; }
    qint64 bytesAvailable() const override { return fill_ ? 1 << 20 : 0; }  // there is always more

protected:
    qint64 readData(char* data, qint64 size) override
    {
        size -= size % 2;
        fill_({data, size_t(size)});
        return size;
    }
    qint64 writeData(const char* data, qint64 size) override
    {
        take_({data, size});
        return size;
    }

private:
    PhoneSound::Fill fill_;
    PhoneSound::Take take_;
};

template <class Device>
class Stream : public SoundStream {
public:
    Stream(const QAudioDevice& which, int samplesPerSecond, PhoneSound::Fill fill, PhoneSound::Take take)
        : samples_(std::move(fill), std::move(take)), device_(which, formatOf(samplesPerSecond))
    {
    }
    ~Stream() override { device_.reset(); }  // what is still buffered isn't waited for

    void followVolume()
    {
        const auto follow = [this](const Notice&) { device_.setVolume(sound()->volume()); };
        follow({});
        volume_ = observe(soundnotice::volumeChanged, follow);
    }
    bool start()
    {
        device_.start(&samples_);
        return device_.error() == QAudio::NoError;
    }

private:
    Samples samples_;
    Device device_;
    Registration volume_;
};

}  // namespace

std::unique_ptr<SoundStream> PhoneSound::play(int samplesPerSecond, Fill fill)
{
    const auto device = QMediaDevices::defaultAudioOutput();
    if (device.isNull())
        return nullptr;
    auto stream = std::make_unique<Stream<QAudioSink>>(device, samplesPerSecond, std::move(fill), nullptr);
    stream->followVolume();
    return stream->start() ? std::move(stream) : nullptr;
}

std::unique_ptr<SoundStream> PhoneSound::record(int samplesPerSecond, Take take)
{
    const auto device = QMediaDevices::defaultAudioInput();
    if (device.isNull())
        return nullptr;
    auto stream = std::make_unique<Stream<QAudioSource>>(device, samplesPerSecond, nullptr, std::move(take));
    return stream->start() ? std::move(stream) : nullptr;
}

void PhoneSound::setVolume(double volume)
{
    volume_ = std::clamp(volume, 0.0, 1.0);
    notify(soundnotice::volumeChanged, {},
           {{soundnotice::volume, volume_}, {soundnotice::reason, soundnotice::explicitChange}});
}

std::unique_ptr<PhoneSound>& sound()
{
    phone();  // it chooses what plays the sound
    static auto sound = std::make_unique<PhoneSound>();
    return sound;
}

}  // namespace platform
