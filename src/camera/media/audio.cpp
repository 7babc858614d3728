#include "camera/media/audio.h"

#include "platform/log.h"

#include <QtEndian>

namespace camera {
namespace {

constexpr int samplesPerSecond = 8000;

constexpr std::array<int, 89> steps{
    7,    8,     9,     10,    11,    12,    13,    14,    16,    17,    19,    21,    23,    25,   28,
    31,   34,    37,    41,    45,    50,    55,    60,    66,    73,    80,    88,    97,    107,  118,
    130,  143,   157,   173,   190,   209,   230,   253,   279,   307,   337,   371,   408,   449,  494,
    544,  598,   658,   724,   796,   876,   963,   1060,  1166,  1282,  1411,  1552,  1707,  1878, 2066,
    2272, 2499,  2749,  3024,  3327,  3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845, 8630,
    9493, 10442, 11487, 12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};
constexpr std::array<int, 8> adjustments{-1, -1, -1, -1, 2, 4, 6, 8};

// What both ends know of the sound so far.
class Prediction {
public:
    qint16 decode(int code)
    {
        const int step = steps[index_], difference = (code & 7) * step / 4 + step / 8;
        sample_ = std::clamp(code & 8 ? sample_ - difference : sample_ + difference, -32768, 32767);
        index_ = std::clamp(index_ + adjustments[code & 7], 0, 88);
        return qint16(sample_);
    }
    int encode(int sample)
    {
        const int size = std::min(4 * std::abs(sample - sample_) / steps[index_], 7);
        const int code = sample < sample_ ? 8 | size : size;
        decode(code);
        return code;
    }

private:
    int sample_ = 0;
    int index_ = 0;
};

}  // namespace

QByteArray CAdpcmCodec::Encode(QByteArrayView pcm)
{
    Prediction prediction;
    QByteArray adpcm(pcm.size() / 4, 0);
    for (qsizetype i = 0; i < adpcm.size(); ++i) {
        const int first = prediction.encode(qFromLittleEndian<qint16>(pcm.data() + 4 * i));
        const int second = prediction.encode(qFromLittleEndian<qint16>(pcm.data() + 4 * i + 2));
        adpcm[i] = char(first << 4 | second);
    }
    return adpcm;
}

QByteArray CAdpcmCodec::Decode(QByteArrayView adpcm)
{
    Prediction prediction;
    QByteArray pcm(adpcm.size() * 4, 0);
    for (qsizetype i = 0; i < adpcm.size(); ++i) {
        qToLittleEndian(prediction.decode(uchar(adpcm[i]) >> 4), pcm.data() + 4 * i);
        qToLittleEndian(prediction.decode(adpcm[i] & 15), pcm.data() + 4 * i + 2);
    }
    return pcm;
}

bool CPcmPlayer::Start()
{
    const auto play = [this](std::span<char> samples) {
        for (char& byte : samples) {
            if (played_ == bufferSize) {
                fill_({buffer_.data(), bufferSize});
                played_ = 0;
            }
            byte = buffer_.at(played_++);
        }
    };
    if (!stream_)
        stream_ = platform::sound()->play(samplesPerSecond, play);
    return stream_ != nullptr;
}

bool CPcmRecorder::Start()
{
    const auto record = [this](QByteArrayView samples) {
        for (buffer_.append(samples); buffer_.size() >= bufferSize; buffer_.remove(0, bufferSize))
            take_(QByteArrayView(buffer_).first(bufferSize));
    };
    if (!stream_)
        stream_ = platform::sound()->record(samplesPerSecond, record);
    if (!stream_)
        LOG("can't establish new queue");
    return stream_ != nullptr;
}

void InitAudioSession()
{
    platform::sound()->session = {
        .records = true, .usesLoudspeaker = true, .mixesWithOthers = true, .ducksOthers = true};
}

}  // namespace camera
