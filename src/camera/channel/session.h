#pragma once

#include "camera/channel/cgi.h"
#include "camera/channel/videostream.h"

namespace camera {

// One connection to a camera, from the moment it stands until it breaks or is stopped: what is sent over it,
// and the threads that receive from it.
class Session {
public:
    Session(int handle, QString user, QString password, std::shared_ptr<Mailbox> mailbox);

    // Receives until the end, then closes the connection. For a thread of its own.
    void run(std::stop_token stop);

    // From any thread; none of them waits.
    bool send(const Request& request);  // false when it wasn't queued
    bool hasDelivered() const;          // the camera has all requests
    bool hasRoomForTalk() const;
    bool SendTalkData(const QByteArray& adpcm);
    void setStream(VideoStream::Source source, std::shared_ptr<VideoStream> stream);

    CCircleBuf speaker;  // has room only while the sound is on

private:
    std::optional<QByteArray> P2P_IndeedRead(int lane, int count);
    std::optional<quint32> unsent(int lane) const;
    bool EnqueueCommand(const QByteArray& text);
    void CloseSession();

    void CommandThread();
    void AlarmThread();
    void VideoThread() { receiveVideo(VideoStream::Live); }
    void PlaybackThread() { receiveVideo(VideoStream::Card); }
    void AudioThread();
    void receiveMessages(int lane);
    void receiveVideo(VideoStream::Source source);
    std::shared_ptr<VideoStream> stream(VideoStream::Source source);

    const int handle_;
    const QString user_, password_;
    const std::shared_ptr<Mailbox> mailbox_;
    std::stop_source end_;
    std::atomic<bool> closed_ = false;  // from then on the handle may be another session's

    std::mutex lock_;
    std::array<std::shared_ptr<VideoStream>, 2> streams_;
};

}  // namespace camera
