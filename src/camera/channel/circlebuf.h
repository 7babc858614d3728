#pragma once

#include <QByteArray>

#include <mutex>
#include <optional>
#include <span>

namespace camera {

enum FrameType { keyFrame = 0, otherFrame = 1, jpegFrame = 3, soundFrame = 8 };

struct Frame {
    int type = keyFrame;
    quint32 timestamp = 0;
    QByteArray body;
};

// A ring of bytes between two threads. Writing and reading are all or nothing, and never wait.
class CCircleBuf {
public:
    static constexpr int mediaSize = 1 << 20;
    static constexpr int frameHeadSize = 16;

    bool Create(int capacity);
    void Release();
    void Reset();
    int GetStock() const;

    // Each answers the length, or 0.
    int Write(QByteArrayView bytes) { return Write(bytes, {}); }
    int Write(QByteArrayView head, QByteArrayView body);
    int Read(std::span<char> destination);
    // The same for live sound. On an even line fewer than three readings wait. When four or more do, as after
    // a gap, it skips to the newest one, lest all that follows is late.
    int ReadLive(std::span<char> destination);

    bool WriteOneFrame(const Frame& frame, quint32 marker = 0);
    std::optional<Frame> ReadOneFrame();

private:
    void put(QByteArrayView bytes);
    bool take(std::span<char> destination);

    mutable std::mutex lock_;
    QByteArray storage_;
    qsizetype stock_ = 0;
    qsizetype oldest_ = 0;
};

}  // namespace camera
