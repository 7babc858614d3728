#include "camera/channel/videostream.h"

#include "camera/media/decoder.h"

namespace camera {
namespace {

using platform::Ms;

constexpr quint32 frameMarker = 0x00FF00FF;
constexpr int mostWaitingOfFile = 614400;

Ms pauseBetween(quint32 earlier, quint32 later)
{
    const quint32 gap = later - earlier;
    return Ms(earlier == 0 ? 0 : (gap < 1 || gap > 500 ? 30 : gap) + 1);
}

}  // namespace

VideoStream::VideoStream(Source source, std::shared_ptr<Mailbox> mailbox)
    : source_(source), mailbox_(std::move(mailbox))
{
    ring_.Create(CCircleBuf::mediaSize);
}

void VideoStream::start()
{
    stop_ = runApart([self = shared_from_this()](std::stop_token stop) { self->decode(stop); });
    follower_ = platform::followClock([this](Ms) { wake(); });
}

void VideoStream::stop()
{
    platform::unfollowClock(follower_);
    stop_.request_stop();
    wake();
}

void VideoStream::wake()
{
    const std::lock_guard locked(lock_);
    changed_.notify_all();
}

bool VideoStream::isOfItsKind(const Frame& frame)
{
    if (frame.type != keyFrame && frame.type != otherFrame && frame.type != jpegFrame)
        return false;
    const auto kind = frame.type == jpegFrame ? jpegVideo : h264Video;
    if (!kind_ && source_ == Live) {
        mailbox_->post([self = shared_from_this(), kind](const QString&, const Listeners& listeners) {
            if (listeners.live && !self->isStopped())
                listeners.live->ParamNotify(videoKindNotice, kind);
        });
    }
    kind_ = kind_.value_or(kind);
    return kind == kind_;
}

void VideoStream::take(const Frame& frame, std::stop_token session)
{
    if (!isOfItsKind(frame))
        return;
    const bool standsAlone = frame.type != otherFrame;
    if (source_ == Live && kind_ == h264Video && (standsAlone || recordable_))
        tellFrame(frame);
    if (!standsAlone && !decodable_)
        return;

    std::unique_lock locked(lock_);
    if (source_ == Card) {
        changed_.wait(locked, session, [&] {
            const int waiting = ring_.GetStock();
            return isStopped() ||
                   (waiting < mostWaitingOfFile && waiting + frame.body.size() <= largestFrame);
        });
    } else if (standsAlone) {
        ring_.Reset();
    }
    decodable_ = ring_.WriteOneFrame(frame, frameMarker);
    changed_.notify_all();
}

// Before the decoder, so that a recording has also the frames that the picture skips.
void VideoStream::tellFrame(const Frame& frame)
{
    const auto tell = [self = shared_from_this(), frame](const QString& did, const Listeners& listeners) {
        if (listeners.live && !self->isStopped())
            listeners.live->H264Data(frame.body, frame.type, frame.timestamp, did);
    };
    recordable_ = mailbox_->post(frame.body.size(), tell);
}

void VideoStream::decode(std::stop_token stop)
{
    CH264Decoder decoder;
    quint32 lastTimestamp = 0;
    Ms lastTaken{0};
    while (!stop.stop_requested()) {
        std::unique_lock locked(lock_);
        if (!changed_.wait(locked, stop, [this] { return ring_.GetStock() > 0; }))
            return;
        const auto frame = ring_.ReadOneFrame().value();
        changed_.notify_all();
        locked.unlock();

        if (source_ == Card) {
            if (!waitUntil(lastTaken + pauseBetween(lastTimestamp, frame.timestamp), stop))
                return;
            lastTimestamp = frame.timestamp;
            lastTaken = platform::now();
            if (!mailbox_->playbackIsWatched)
                continue;
        }
        if (frame.type == jpegFrame)
            offer({{}, decodeJpeg(frame.body), source_ == Live ? frame.timestamp : 0});
        else if (decoder.DecodeFrame(frame.body))
            offer({decoder.GetYUVBuffer(), {}, frame.timestamp});
    }
}

bool VideoStream::waitUntil(Ms due, std::stop_token stop)
{
    std::unique_lock locked(lock_);
    const auto isDue = [&] { return platform::now() >= due; };
    while (!isDue() && !stop.stop_requested())
        changed_.wait_for(locked, stop, due - platform::now(), isDue);
    return !stop.stop_requested();
}

void VideoStream::offer(Picture picture)
{
    if (!picture.yuv.isWhole() && picture.image.isNull())
        return;
    const std::lock_guard locked(lock_);
    if (!std::exchange(newest_, std::move(picture)))
        mailbox_->post(std::bind_front(&VideoStream::show, shared_from_this()));
}

void VideoStream::show(const QString& did, const Listeners& listeners)
{
    std::unique_lock locked(lock_);
    const auto picture = std::exchange(newest_, std::nullopt).value();
    locked.unlock();

    const bool isJpeg = !picture.image.isNull();
    const auto tell = [&](const Listener& listener) {
        if (!listener || isStopped())
            return;
        if (isJpeg)
            listener->ImageNotify(picture.image, picture.timestamp, did);
        else
            listener->YUVNotify(picture.yuv, picture.timestamp, did);
    };
    if (source_ == Live || (listeners.playback && !isJpeg))
        tell(listeners.live);
    if (source_ == Card)
        tell(listeners.playback);
}

}  // namespace camera
