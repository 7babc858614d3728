#include "camera/media/recorder.h"

#include "platform/log.h"

namespace camera {

bool CCustomAVRecorder::StartRecord(const QString& path, int format, const QString& did)
{
    if (writer_.joinable())
        return true;
    file_.setFileName(path);
    if (!file_.open(QFile::WriteOnly | QFile::Unbuffered)) {
        LOG("if (m_pfile == NULL)....");
        return false;
    }
    offset_ = 0;
    keyFrames_.clear();
    begin_.reset();
    length_ = {};
    waitsForKeyFrame_ = true;
    missesFrames_ = false;
    queue_.Reset();
    isWhole_ = append(RecordFile::fileHead(format, did));
    if (!isWhole_) {
        file_.remove();
        return false;
    }
    writer_ = std::jthread([this](std::stop_token stop) { WriterThread(stop); });
    return true;
}

void CCustomAVRecorder::SendOneFrame(const QByteArray& frame, quint32 timestamp, int type)
{
    if (!writer_.joinable() || (waitsForKeyFrame_ && type != keyFrame))
        return;
    const std::lock_guard locked(lock_);
    waitsForKeyFrame_ = !queue_.WriteOneFrame({type, timestamp, frame});
    missesFrames_ |= waitsForKeyFrame_;
    if (waitsForKeyFrame_)
        queue_.Reset();
    queued_.notify_one();
}

bool CCustomAVRecorder::StopRecord()
{
    if (!writer_.joinable())
        return isWhole_;
    writer_.request_stop();
    writer_.join();
    const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(length_).count();
    isWhole_ &= append(RecordFile::index(keyFrames_, quint32(seconds)));
    file_.close();
    return isWhole_;
}

void CCustomAVRecorder::WriterThread(std::stop_token stop)
{
    std::unique_lock locked(lock_);
    // After the stop this goes on for as long as something is queued.
    while (queued_.wait(locked, stop, [this] { return queue_.GetStock() > 0; })) {
        const auto frame = queue_.ReadOneFrame().value();
        locked.unlock();
        const auto offset = quint32(offset_);
        begin_ = begin_.value_or(platform::now());
        const auto length = platform::now() - *begin_;
        // The index can't point beyond 32 bits.
        if (offset_ > UINT32_MAX || !append(RecordFile::frameHead(frame) + frame.body)) {
            isWhole_ = false;
            return platform::post([this, life = life()] {
                if (!life.expired() && didFail)
                    platform::Task{didFail}();  // it may well end the recorder
            });
        }
        length_ = length;
        if (frame.type == keyFrame)
            keyFrames_.push_back(offset);
        locked.lock();
    }
}

// All of the bytes, or none.
bool CCustomAVRecorder::append(const QByteArray& bytes)
{
    if (file_.write(bytes) == bytes.size()) {
        offset_ += bytes.size();
        return true;
    }
    LOG(file_.errorString());
    file_.resize(offset_);
    file_.seek(offset_);
    return false;
}

}  // namespace camera
