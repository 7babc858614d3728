#include "simulator/cameras/uploads.h"

#include "simulator/cameras/encoding.h"
#include "simulator/cameras/scene.h"

namespace simulator {

QByteArray uploadNamed(const QString& name)
{
    constexpr QSize size(640, 360);
    constexpr int framesPerSecond = 15, frameCount = 30;
    const auto taken = QDateTime::fromString(name.left(14), "yyyyMMddHHmmss");
    if (!name.endsWith(".mp4"))
        return asJpeg(drawScene(size, {}, taken));
    const auto encoder = videoEncoders().open(size, framesPerSecond, frameCount);
    std::vector<VideoEncoder::Frame> frames;
    for (int i = 0; i < frameCount; ++i)
        frames.push_back(encoder->encode(drawScene(size, {}, taken.addMSecs(1000 * i / framesPerSecond))));
    return videoEncoders().clipOf(frames, size, framesPerSecond);
}

}  // namespace simulator
