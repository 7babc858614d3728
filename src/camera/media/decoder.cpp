#include "camera/media/decoder.h"

#include "camera/media/recordfile.h"
#include "camera/storage/folder.h"
#include "platform/log.h"
#include "platform/modules.h"
#include "ui/kit/outsidepicture.h"

#include <QBuffer>

namespace camera {
namespace {

constexpr QSize thumbnail(75, 75);

struct ColorTables {
    static constexpr int below = 256;  // how far a colour may lie below black before it is cut
    std::array<int, 256> blueFromU{}, greenFromU{}, greenFromV{}, redFromV{};
    std::array<quint16, 768> red{}, green{}, blue{};

    constexpr ColorTables()
    {
        for (int c = 0; c < 256; ++c) {
            blueFromU[c] = int(1.772 * (c - 128));
            greenFromU[c] = int(0.34414 * (c - 128));
            greenFromV[c] = int(0.71414 * (c - 128));
            redFromV[c] = int(1.402 * (c - 128));
        }
        for (int i = 0; i < 768; ++i) {
            const int x = std::clamp(i - below, 0, 255);
            red[i] = quint16((x & 0xF8) << 8);
            green[i] = quint16((x & 0xFC) << 3);
            blue[i] = quint16(x >> 3);
        }
    }

    quint16 pixel(int y, uchar u, uchar v) const
    {
        y += below;
        return red[y + redFromV[v]] | green[y - greenFromU[u] - greenFromV[v]] | blue[y + blueFromU[u]];
    }
};
constexpr ColorTables colors;

}  // namespace

VideoLibrary* videoLibrary()
{
    return platform::module<VideoLibrary>("ffmpeg");
}

CH264Decoder::CH264Decoder()
{
    QString fault = "pCodec == NULL";
    if (auto* library = videoLibrary())
        decoder_ = library->h264Decoder(fault);
    if (!decoder_)
        LOG(fault);
}

bool CH264Decoder::DecodeFrame(QByteArrayView frame)
{
    return decoder_ && decoder_->decode(frame);
}

bool CH264Decoder::Finish()
{
    return decoder_ && decoder_->finish();
}

YuvPicture CH264Decoder::GetYUVBuffer()
{
    if (!decoder_)
        return {};
    return {decoder_->packedYuv(), decoder_->size().width(), decoder_->size().height()};
}

std::vector<quint16> CH264Decoder::YUV420ToRGB565(const YuvPicture& picture)
{
    if (!picture.isWhole())
        return {};
    const size_t width = picture.width, height = picture.height;
    const auto* y = reinterpret_cast<const uchar*>(picture.bytes.constData());
    const auto* u = y + width * height;
    const auto* v = u + width * height / 4;
    std::vector<quint16> pixels(width * height);
    for (size_t row = 0; row < height; ++row) {
        for (size_t at = row * width, block = row / 2 * (width / 2); at < (row + 1) * width;
             at += 2, ++block) {
            pixels[at] = colors.pixel(y[at], u[block], v[block]);
            pixels[at + 1] = colors.pixel(y[at + 1], u[block], v[block]);
        }
    }
    return pixels;
}

QImage decodeJpeg(const QByteArray& bytes)
{
    return bytes.startsWith("\xFF\xD8") ? decodePicture(bytes) : QImage();
}

QImage decodePicture(const QByteArray& bytes, QSize scaledTo)
{
    return ui::readOutsidePicture(bytes, [=](QSize size) {
        return !isCameraSize(size) ? QSize() : scaledTo.isEmpty() ? size : scaledTo;
    });
}

QImage APICommon::imageWithImage(const QImage& image, QSize scaledToSize)
{
    QBuffer jpeg;
    if (image.isNull() ||
        !image.scaled(scaledToSize, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).save(&jpeg, "jpeg", 100))
        return {};
    return decodeJpeg(jpeg.data());
}

QImage APICommon::GetImageByNameFromImage(const QString& did, const QString& filename)
{
    const auto path = cameraFile(did, filename);
    return path.isEmpty() ? QImage() : imageWithImage(QImage(path), thumbnail);
}

QImage APICommon::GetImageByName(const QString& did, const QString& filename)
{
    return imageWithImage(GetFirstImageFromRecordFile(cameraFile(did, filename)), thumbnail);
}

QImage APICommon::GetFirstImageFromRecordFile(const QString& path)
{
    RecordFile file(path);
    const auto frame = file.next();
    if (frame && file.format() == RecordFile::jpeg)
        return decodeJpeg(frame->body);
    if (!frame || file.format() != RecordFile::h264 || frame->type != keyFrame)
        return {};
    CH264Decoder decoder;
    return decoder.DecodeFrame(frame->body) || decoder.Finish() ? YUV420ToImage(decoder.GetYUVBuffer())
                                                                : QImage();
}

QImage APICommon::RGB888toImage(QByteArrayView bytes, int width, int height)
{
    if (width <= 0 || height <= 0 || bytes.size() / 3 / width < height)
        return {};
    const auto* data = reinterpret_cast<const uchar*>(bytes.data());
    return QImage(data, width, height, 3 * qsizetype(width), QImage::Format_RGB888).copy();
}

QImage APICommon::YUV420ToImage(const YuvPicture& picture)
{
    const auto pixels = CH264Decoder::YUV420ToRGB565(picture);
    QByteArray bytes(3 * qsizetype(pixels.size()), Qt::Uninitialized);
    auto* next = bytes.data();
    for (const int pixel : pixels) {
        *next++ = char((pixel >> 11) * 8);
        *next++ = char((pixel >> 5 & 0x3F) * 4);
        *next++ = char((pixel & 0x1F) * 8);
    }
    return RGB888toImage(bytes, picture.width, picture.height);
}

}  // namespace camera
