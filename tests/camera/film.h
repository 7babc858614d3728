#pragma once

#include "camera/channel/circlebuf.h"
#include "support/ffmpeg.h"

namespace testing_support {

// A moving picture as a camera sends it: H.264, 40 ms apart from second 1 on, each frame decoded at once.
inline std::vector<camera::Frame> film(int frames, QSize size = {64, 48}, int keyEvery = 5,
                                       const QString& more = "-pix_fmt yuv420p")
{
    const auto stream =
        ffmpeg(QString::asprintf("-f lavfi -i testsrc2=size=%dx%d -frames %d -c:v libx264 -preset veryfast "
                                 "-tune zerolatency -threads 1 -x264-params aud=1:scenecut=0:keyint=%d ",
                                 size.width(), size.height(), frames, keyEvery) +
               more + " -f h264 -");
    const QByteArray delimiter("\0\0\0\1\x09", 5);
    std::vector<camera::Frame> all;
    for (qsizetype at = stream.indexOf(delimiter); at >= 0;) {
        const auto next = stream.indexOf(delimiter, at + 1);
        all.push_back({all.size() % keyEvery == 0 ? camera::keyFrame : camera::otherFrame,
                       quint32(1000 + 40 * all.size()), stream.mid(at, next < 0 ? -1 : next - at)});
        at = next;
    }
    return all;
}

inline QByteArray bodiesOf(const std::vector<camera::Frame>& frames)
{
    QByteArray all;
    for (const auto& frame : frames)
        all += frame.body;
    return all;
}

// The pictures that the tool finds in these frames, one after the other.
inline QByteArray picturesByTool(const std::vector<camera::Frame>& frames)
{
    return ffmpeg("-f h264 -i - -f rawvideo -pix_fmt yuv420p -", bodiesOf(frames));
}

}  // namespace testing_support
