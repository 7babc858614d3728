#pragma once

#include "camera/media/recordfile.h"
#include "platform/mainloop.h"

#include <condition_variable>
#include <thread>

namespace camera {

// Writes the frames of a live stream into one file, from the first key frame on. It is called on the main
// loop; a thread of its own does the writing.
class CCustomAVRecorder : public platform::Owner {
public:
    CCustomAVRecorder() { queue_.Create(CCircleBuf::mediaSize); }
    ~CCustomAVRecorder() { StopRecord(); }

    bool StartRecord(const QString& path, int format, const QString& did);
    void SendOneFrame(const QByteArray& frame, quint32 timestamp, int type);
    // Writes what is still queued, and the index. False when nothing was started, or when something couldn't
    // be written; the file then ends with its last whole frame, and plays.
    bool StopRecord();
    bool missesFrames() const { return missesFrames_; }  // some came faster than they could be written

    // Called when a frame couldn't be written; nothing more is recorded.
    platform::Task didFail;

private:
    void WriterThread(std::stop_token stop);
    bool append(const QByteArray& bytes);

    CCircleBuf queue_;
    std::mutex lock_;
    std::condition_variable_any queued_;
    bool waitsForKeyFrame_ = true;
    bool missesFrames_ = false;

    // Of the writer, while it runs.
    QFile file_;
    qint64 offset_ = 0;
    std::vector<quint32> keyFrames_;
    std::optional<platform::Ms> begin_;
    platform::Ms length_{0};
    bool isWhole_ = false;

    std::jthread writer_;
};

}  // namespace camera
