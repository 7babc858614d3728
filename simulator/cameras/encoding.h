#pragma once

#include <QImage>

#include <memory>
#include <vector>

namespace simulator {

// Makes one H.264 frame of each picture, at once. The first is a key frame.
class VideoEncoder {
public:
    struct Frame {
        QByteArray bytes;
        bool isKey = false;
    };

    virtual ~VideoEncoder() = default;
    virtual Frame encode(const QImage& picture) = 0;  // RGB32, of the encoder's size
};

// What the module "encoder" offers. It brings FFmpeg along, and is loaded when the first stream is asked for.
class VideoEncoders {
public:
    virtual ~VideoEncoders() = default;
    virtual std::unique_ptr<VideoEncoder> open(QSize size, int framesPerSecond, int framesPerKey) = 0;
    // An MP4 file of such frames.
    virtual QByteArray clipOf(const std::vector<VideoEncoder::Frame>& frames, QSize size,
                              int framesPerSecond) = 0;
};

VideoEncoders& videoEncoders();

}  // namespace simulator
