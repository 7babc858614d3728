#pragma once

#include "camera/channel/circlebuf.h"
#include "camera/channel/threads.h"
#include "platform/mainloop.h"

#include <condition_variable>

namespace camera {

// One run of live video, or of a file of the card: it takes the frames as they are received, and its own
// thread decodes them. Live video skips what it is too slow for; a file keeps all frames, and their pace.
class VideoStream : public std::enable_shared_from_this<VideoStream> {
public:
    enum Source { Live, Card };
    static constexpr int largestFrame = CCircleBuf::mediaSize - CCircleBuf::frameHeadSize;

    VideoStream(Source source, std::shared_ptr<Mailbox> mailbox);

    // From the main loop. Nothing is told after the stop, which doesn't wait.
    void start();
    void stop();

    // From the receiving thread. For a file it waits for room, which holds the camera back.
    void take(const Frame& frame, std::stop_token session);
    void missFrame() { decodable_ = recordable_ = false; }

private:
    struct Picture {
        ui::YuvPicture yuv;
        QImage image;
        quint32 timestamp = 0;
    };

    bool isOfItsKind(const Frame& frame);
    void tellFrame(const Frame& frame);
    void decode(std::stop_token stop);
    bool waitUntil(platform::Ms due, std::stop_token stop);
    void offer(Picture picture);
    void show(const QString& did, const Listeners& listeners);
    bool isStopped() const { return stop_.stop_requested(); }
    void wake();

    const Source source_;
    const std::shared_ptr<Mailbox> mailbox_;
    std::stop_source stop_;
    int follower_ = 0;
    CCircleBuf ring_;

    // Of the receiving thread. After a gap the decoder, or the recorder, needs a key frame.
    std::optional<VideoKind> kind_;
    bool decodable_ = false, recordable_ = false;

    std::mutex lock_;
    std::condition_variable_any changed_;
    std::optional<Picture> newest_;
};

}  // namespace camera
