#pragma once

#include <QImage>

#include <chrono>
#include <memory>

// What the application asks of FFmpeg, which stands in a module.
namespace camera {

// What no camera sends isn't decoded, since it may take any time and memory. Pictures are at most 4K, in any
// shape.
inline constexpr int mostPixels = 4096 * 2160;
inline bool isCameraSize(QSize size)
{
    return qint64(size.width()) * size.height() <= mostPixels;
}

// For each frame header of a JPEG picture the decoder allocates all pixels, and for each scan it passes over
// them: a small file with thousands of either would take very long. A camera's picture has one frame header
// and at most some ten scans. The bytes that mark them are rare elsewhere.
inline bool isCameraJpeg(QByteArrayView bytes)
{
    int found = 0;
    for (auto at = bytes.indexOf('\xFF'); at >= 0 && at + 1 < bytes.size();
         at = bytes.indexOf('\xFF', at + 1))
        found += QByteArrayView("\xC0\xC1\xC2\xC3\xF7\xDA").contains(bytes[at + 1]);
    return found <= 64;
}

// A real clip gives its next picture at once, or after a damaged part.
inline constexpr std::chrono::seconds longestSearch(3);

// Something that gives one picture after the other, and keeps the last.
class Pictures {
public:
    virtual ~Pictures() = default;
    virtual QSize size() const = 0;
    virtual QImage image(QSize size) = 0;  // none before the first picture
};

class VideoDecoder : public Pictures {
public:
    virtual bool decode(QByteArrayView frame) = 0;  // true when a picture came out
    // After the last frame: true for each picture that was held back for its turn. A flush begins anew.
    virtual bool finish() = 0;
    virtual QByteArray packedYuv() = 0;
    virtual void flush() = 0;
};

// Times are seconds.
class VideoFile : public Pictures {
public:
    virtual bool step() = 0;  // false at the end
    virtual double duration() = 0;
    virtual double time() const = 0;
    virtual double ticksPerSecond() const = 0;
    virtual double framesPerSecond() = 0;
    virtual void seek(double time) = 0;  // to the key frame before it
};

class VideoLibrary {
public:
    virtual ~VideoLibrary() = default;
    // Both give nothing when they fail, and say why.
    virtual std::unique_ptr<VideoDecoder> h264Decoder(QString& fault) = 0;
    virtual std::unique_ptr<VideoFile> open(const QString& path, QString& fault) = 0;
};

}  // namespace camera
