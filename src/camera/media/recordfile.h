#pragma once

#include "camera/channel/circlebuf.h"

#include <QFile>

#include <vector>

namespace camera {

// A recording on the phone: a head, the frames with a head each, and an index of the key frames. It is read
// by the frames' heads, so one that was never finished is read as well.
class RecordFile {
public:
    enum Format { jpeg = 0, h264 = 2 };
    static constexpr int fileHeadSize = 64;
    static constexpr int frameHeadSize = 20;

    static QByteArray fileHead(int format, const QString& did);
    static QByteArray frameHead(const Frame& frame);
    static QByteArray index(const std::vector<quint32>& keyFrames, quint32 seconds);

    explicit RecordFile(const QString& path);
    std::optional<int> format() const { return format_; }  // nothing: it is no recording

    struct Place {
        qint64 offset;
        int type;
        quint32 length, timestamp;
    };
    std::optional<Frame> next();  // nothing after the last whole frame
    std::vector<Place> places();  // of all frames
    void seek(qint64 offset) { next_ = offset; }

private:
    std::optional<Place> placeAt(qint64 offset);

    QFile file_;
    std::optional<int> format_;
    qint64 next_ = fileHeadSize;
};

}  // namespace camera
