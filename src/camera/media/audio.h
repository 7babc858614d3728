#pragma once

#include "platform/sound.h"

#include <QByteArray>

// A camera's sound: 8000 signed 16-bit samples a second, mono, and four bits for each on the wire.
namespace camera {

// IMA ADPCM, the first sample of a pair in the high half of its byte. Every block begins from silence.
class CAdpcmCodec {
public:
    static QByteArray Encode(QByteArrayView pcm);
    static QByteArray Decode(QByteArrayView adpcm);
};

// The loudspeaker, from Start until it is destroyed. It begins with a buffer of silence, and has each spent
// buffer filled again.
class CPcmPlayer {
public:
    static constexpr int bufferSize = 12000;

    explicit CPcmPlayer(platform::PhoneSound::Fill fill) : fill_(std::move(fill)) {}
    bool Start();  // false without a device

private:
    platform::PhoneSound::Fill fill_;
    QByteArray buffer_ = QByteArray(bufferSize, 0);
    qsizetype played_ = 0;
    std::unique_ptr<platform::SoundStream> stream_;
};

// The microphone, from Start until it is destroyed. It hands over full buffers.
class CPcmRecorder {
public:
    static constexpr int bufferSize = 2048;

    explicit CPcmRecorder(platform::PhoneSound::Take take) : take_(std::move(take)) {}
    bool Start();  // false without a device

private:
    platform::PhoneSound::Take take_;
    QByteArray buffer_;
    std::unique_ptr<platform::SoundStream> stream_;
};

// Playing and recording, through the loudspeaker, with the sound of other applications lowered.
void InitAudioSession();

}  // namespace camera
