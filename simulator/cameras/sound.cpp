#include "simulator/cameras/sound.h"

#include <numbers>

namespace simulator {

namespace {

constexpr int toneHertz = 500;  // whole waves in a block
constexpr int toneLevel = 3000;

// The state that encoder and decoder keep alike. It is the camera's own, so that it tests the application's.
struct Predictor {
    int sample = 0;
    int index = 0;

    int step() const
    {
        static constexpr short steps[89] = {
            7,     8,     9,     10,    11,    12,    13,    14,    16,    17,    19,   21,    23,
            25,    28,    31,    34,    37,    41,    45,    50,    55,    60,    66,   73,    80,
            88,    97,    107,   118,   130,   143,   157,   173,   190,   209,   230,  253,   279,
            307,   337,   371,   408,   449,   494,   544,   598,   658,   724,   796,  876,   963,
            1060,  1166,  1282,  1411,  1552,  1707,  1878,  2066,  2272,  2499,  2749, 3024,  3327,
            3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845,  8630,  9493, 10442, 11487,
            12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};
        return steps[index];
    }

    int decode(int code)
    {
        const int size = code & 7;
        const int difference = size * step() / 4 + step() / 8;
        index = std::clamp(index + (size < 4 ? -1 : 2 * (size - 3)), 0, 88);
        return sample = std::clamp(sample + (code & 8 ? -difference : difference), -32768, 32767);
    }

    int encode(int wanted)
    {
        const int code = (wanted < sample ? 8 : 0) | std::min(4 * std::abs(wanted - sample) / step(), 7);
        decode(code);
        return code;
    }
};

}  // namespace

QByteArray soundBlock()
{
    Predictor predictor;
    QByteArray block(samplesPerBlock / 2, '\0');
    for (int i = 0; i < samplesPerBlock; ++i) {
        const double wave = std::sin(2 * std::numbers::pi * toneHertz * i / samplesPerSecond);
        block[i / 2] = char(block[i / 2] << 4 | predictor.encode(int(toneLevel * wave)));
    }
    return block;
}

void Ear::hear(const QByteArray& block)
{
    constexpr int noise = 100;
    Predictor predictor;
    int waves = 0;
    bool high = false;
    level_ = 0;
    for (const uchar byte : block)
        for (const int code : {byte >> 4, byte & 15}) {
            const int sample = predictor.decode(code);
            level_ = std::max(level_, std::abs(sample));
            if (std::abs(sample) > noise && !std::exchange(high, sample > 0) && high)
                ++waves;
        }
    pitch_ = waves * samplesPerSecond / std::max(2 * int(block.size()), 1);
    ++blocks_;
}

QJsonObject Ear::heard() const
{
    return {{"blocks", blocks_}, {"level", level_}, {"pitch", pitch_}};
}

}  // namespace simulator
