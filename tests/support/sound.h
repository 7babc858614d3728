#pragma once

#include "platform/sound.h"

#include <QByteArray>

namespace testing_support {

// A loudspeaker and a microphone in the test's hand, for as long as it lives.
class OwnSound {
public:
    OwnSound() { platform::sound() = std::make_unique<Devices>(state_); }
    ~OwnSound() { platform::sound() = std::make_unique<platform::PhoneSound>(); }

    void unplug() { state_->plugged = false; }
    bool isPlaying() const { return !state_->fill.expired(); }
    bool isRecording() const { return !state_->take.expired(); }

    // The next bytes from the loudspeaker; none while it doesn't play.
    QByteArray hear(int bytes)
    {
        const auto stream = state_->fill.lock();
        QByteArray samples(stream ? bytes : 0, 0);
        if (stream)
            (*stream)({samples.data(), size_t(bytes)});
        return samples;
    }
    void say(const QByteArray& samples)
    {
        if (const auto stream = state_->take.lock())
            (*stream)(samples);
    }

private:
    using Fill = platform::PhoneSound::Fill;
    using Take = platform::PhoneSound::Take;
    using Opened = std::unique_ptr<platform::SoundStream>;
    struct State {
        bool plugged = true;
        std::weak_ptr<Fill> fill;
        std::weak_ptr<Take> take;
    };
    struct Stream : platform::SoundStream {
        std::shared_ptr<void> callback;
    };
    struct Devices : platform::PhoneSound {
        explicit Devices(std::shared_ptr<State> state) : state(std::move(state)) {}
        Opened play(int, Fill fill) override { return open(state->fill, std::move(fill)); }
        Opened record(int, Take take) override { return open(state->take, std::move(take)); }

        template <class Callback>
        Opened open(std::weak_ptr<Callback>& known, Callback callback)
        {
            const auto held = std::make_shared<Callback>(std::move(callback));
            auto stream = std::make_unique<Stream>();
            stream->callback = held;
            known = held;
            return state->plugged ? std::move(stream) : nullptr;
        }
        std::shared_ptr<State> state;
    };

    std::shared_ptr<State> state_ = std::make_shared<State>();
};

}  // namespace testing_support

using testing_support::OwnSound;
