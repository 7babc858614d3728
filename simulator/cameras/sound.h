#pragma once

#include <QByteArray>
#include <QJsonObject>

// A camera's microphone and loudspeaker: 8000 samples a second as IMA ADPCM, each block beginning anew.
namespace simulator {

constexpr int samplesPerSecond = 8000;
constexpr int samplesPerBlock = 1024;

// A block of what the microphone hears: a soft tone of 500 Hz.
QByteArray soundBlock();

// Listens to what the user says.
class Ear {
public:
    void hear(const QByteArray& block);
    QJsonObject heard() const;  // "blocks" in all; "level" (the highest sample) and "pitch" (Hz) of the last

private:
    int blocks_ = 0;
    int level_ = 0;
    int pitch_ = 0;
};

}  // namespace simulator
