#pragma once

#include "camera/media/videolibrary.h"
#include "ui/kit/videoview.h"

#include <vector>

namespace camera {

using ui::YuvPicture;

// FFmpeg, which the first call loads; none when it is missing.
VideoLibrary* videoLibrary();

// Turns a camera's H.264 frames into pictures. To be used by one thread at a time.
class CH264Decoder {
public:
    CH264Decoder();

    bool DecodeFrame(QByteArrayView frame);  // true when a picture came out
    bool Finish();                           // the same for what it still holds after the last frame
    YuvPicture GetYUVBuffer();               // the last one

    static std::vector<quint16> YUV420ToRGB565(const YuvPicture& picture);

private:
    std::unique_ptr<VideoDecoder> decoder_;
};

// None when the bytes are no JPEG picture.
QImage decodeJpeg(const QByteArray& bytes);
// The same for a picture of any format.
QImage decodePicture(const QByteArray& bytes, QSize scaledTo = {});

// Pictures from bytes and files, on any thread. Whatever fails gives none.
class APICommon {
public:
    static QImage imageWithImage(const QImage& image, QSize scaledToSize);
    // Thumbnails of a picture and of a recording in a camera's folder.
    static QImage GetImageByNameFromImage(const QString& did, const QString& filename);
    static QImage GetImageByName(const QString& did, const QString& filename);
    static QImage GetFirstImageFromRecordFile(const QString& path);
    static QImage RGB888toImage(QByteArrayView bytes, int width, int height);
    static QImage YUV420ToImage(const YuvPicture& picture);
};

}  // namespace camera
