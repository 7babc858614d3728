#include "simulator/cameras/viewer.h"

#include "platform/timeofday.h"
#include "simulator/cameras/camera.h"

#include <QtEndian>

namespace simulator {

using namespace std::chrono_literals;

namespace {

constexpr quint16 startCode = 0x0A01;
constexpr int commandHeadSize = 8;
constexpr int mediaHeadSize = 32;
constexpr int longestTalk = 2048;
enum FrameType { KeyFrame = 0, OtherFrame = 1, JpegFrame = 3, SoundFrame = 8 };

constexpr int framesPerSecond = 15;
constexpr int framesPerKey = 30;
constexpr QSize cardPictureSize(640, 360);
constexpr qsizetype mostUnsent = 64 * 1024;  // on a slow line the camera takes fewer pictures

// Whether the next of a row of things has its time; after a pause the row goes on from now.
bool isDue(platform::Ms& due, platform::Ms period)
{
    if (platform::now() < due)
        return false;
    due = std::max(due + period, platform::now() - period);
    return true;
}

}  // namespace

void Viewer::cycle()
{
    takeRequests();
    if (live_)
        sendLive();
    if (playback_)
        sendPlayback();
    if (soundDue_ && isDue(*soundDue_, 1000ms * samplesPerBlock / samplesPerSecond) &&
        end_.streams().unsent(Sound) < mostUnsent)
        sendMedia(Sound, SoundFrame, platform::timeOfDay(), soundBlock());
    end_.cycle();
}

// A phone that sends a wrong head is thrown out.
std::optional<QByteArray> Viewer::nextMessage(Channel channel)
{
    auto& bytes = received_[channel];
    for (char part[p2p::Transfer::blockSize];
         const int size = end_.streams().read(channel, part, sizeof part);)
        bytes.append(part, size);
    const bool isTalk = channel == Talk;
    const int headSize = isTalk ? mediaHeadSize : commandHeadSize;
    if (bytes.size() < headSize)
        return std::nullopt;
    const char* head = bytes.constData();
    const qsizetype length =
        isTalk ? qFromLittleEndian<quint32>(head + 16) : qFromLittleEndian<quint16>(head + 4);
    if (isTalk ? head[4] != SoundFrame || length > longestTalk
               : qFromLittleEndian<quint16>(head) != startCode) {
        end_.close();
        return std::nullopt;
    }
    if (bytes.size() < headSize + length)
        return std::nullopt;
    const auto body = bytes.mid(headSize, length);
    bytes.remove(0, headSize + length);
    return body;
}

void Viewer::takeRequests()
{
    while (const auto request = nextMessage(Commands))
        camera_.answer(*this, *request);
    while (const auto talk = nextMessage(Talk))
        if (loggedIn)
            camera_.ear().hear(*talk);
}

void Viewer::tell(Channel channel, int code, const QByteArray& body)
{
    const quint16_le head[] = {quint16_le(startCode), quint16_le(code), quint16_le(body.size()),
                               quint16_le(0)};
    end_.streams().write(channel, {reinterpret_cast<const char*>(head), sizeof head});
    end_.streams().write(channel, body);
}

void Viewer::showLive(bool on)
{
    live_.reset();
    if (on)
        live_ = Live{{}, platform::now()};
}

void Viewer::sendSound(bool on)
{
    soundDue_ = on ? std::optional(platform::now()) : std::nullopt;
}

void Viewer::play(const CardFile& file, int offset)
{
    playback_ = Played{{}, file, int(qint64(offset) * file.seconds * framesPerSecond / file.size())};
}

QStringList Viewer::streams() const
{
    QStringList running{live_ ? "live" : "", soundDue_ ? "sound" : "", playback_ ? "playback" : ""};
    running.removeAll("");
    return running;
}

void Viewer::sendLive()
{
    if (!isDue(live_->due, 1000ms / framesPerSecond) || end_.streams().unsent(LiveVideo) > mostUnsent)
        return;
    const auto time = platform::timeOfDay();
    sendPicture(LiveVideo, live_->video, drawScene(camera_.pictureSize(), camera_.gaze(), time), time,
                camera_.sendsJpeg());
}

// Faster than it is played: the phone keeps the pace by the time stamps.
void Viewer::sendPlayback()
{
    if (end_.streams().unsent(Playback) > mostUnsent)
        return;
    auto& [video, file, frame] = *playback_;
    const auto time = file.time.addMSecs(1000 * frame / framesPerSecond);
    sendPicture(Playback, video,
                drawScene(cardPictureSize, {.direction = {}, .hue = camera_.gaze().hue}, time), time,
                camera_.sendsJpeg() || file.seconds == 0);
    if (++frame >= file.seconds * framesPerSecond)
        playback_.reset();
}

void Viewer::sendPicture(Channel channel, Video& video, const QImage& picture, const QDateTime& time,
                         bool jpeg)
{
    if (jpeg)
        return sendMedia(channel, JpegFrame, time, asJpeg(picture));
    if (video.size != picture.size())
        video = {videoEncoders().open(picture.size(), framesPerSecond, framesPerKey), picture.size()};
    const auto frame = video.encoder->encode(picture);
    sendMedia(channel, frame.isKey ? KeyFrame : OtherFrame, time, frame.bytes);
}

void Viewer::sendMedia(Channel channel, int type, const QDateTime& time, const QByteArray& body)
{
    char head[mediaHeadSize] = {};
    head[4] = char(type);
    qToLittleEndian(quint16(time.time().msec()), head + 6);
    qToLittleEndian(quint32(time.toSecsSinceEpoch()), head + 8);
    qToLittleEndian(quint32(body.size()), head + 16);
    end_.streams().write(channel, {head, sizeof head});
    end_.streams().write(channel, body);
}

}  // namespace simulator
