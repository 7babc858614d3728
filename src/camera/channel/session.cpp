#include "camera/channel/session.h"

#include "camera/channel/replies.h"
#include "camera/channel/words.h"
#include "camera/media/audio.h"
#include "camera/p2p/p2p.h"
#include "platform/log.h"

#include <thread>

namespace camera {
namespace {

using namespace std::chrono_literals;

// The streams of the link.
enum Lane { commandLane, liveLane, soundLane, talkLane, cardLane, alarmLane };

constexpr quint16 startCode = 0x0A01;
constexpr int commandHeadSize = 8, largestAlarm = 96;
constexpr quint32 mostUnsentRequests = (1 << 20) + 32768, mostUnsentTalk = 32768;

// What stands before every frame of video and sound.
struct MediaHead {
    static constexpr int size = 32;
    static constexpr quint32 mostVideo = 200 << 20, mostSound = 2048;  // more, and it is no head

    explicit MediaHead(const QByteArray& bytes)
        : type(wordAt<qint8>(bytes, 4)),
          milliseconds(wordAt<quint16>(bytes, 6)),
          seconds(wordAt<quint32>(bytes, 8)),
          length(wordAt<quint32>(bytes, 16))
    {
    }
    static QByteArray ofTalk(quint32 length)
    {
        return words<quint32>({0, soundFrame | 1 << 8, 0, 0, length, 0, 0, 0});
    }

    int type;
    quint32 milliseconds, seconds, length;
};

}  // namespace

Session::Session(int handle, QString user, QString password, std::shared_ptr<Mailbox> mailbox)
    : handle_(handle), user_(std::move(user)), password_(std::move(password)), mailbox_(std::move(mailbox))
{
}

void Session::run(std::stop_token stop)
{
    const std::stop_callback stopped(stop, [this] { end_.request_stop(); });
    std::jthread commands([this] { CommandThread(); }), alarms([this] { AlarmThread(); });
    const std::jthread live([this] { VideoThread(); }), sound([this] { AudioThread(); }),
        card([this] { PlaybackThread(); });

    // A receiving thread ends this wait at once when the link breaks. The look each second is for when all of
    // them have given up on data that made no sense.
    std::condition_variable_any ended;
    std::unique_lock locked(lock_);
    while (!end_.stop_requested() && unsent(commandLane))
        ended.wait_for(locked, end_.get_token(), 1s, [] { return false; });
    locked.unlock();

    // What the camera said before it hung up is still told, such as that the login was wrong.
    if (!stop.stop_requested()) {
        commands.join();
        alarms.join();
    }
    CloseSession();
}

void Session::CloseSession()
{
    end_.request_stop();
    closed_ = true;
    p2p::P2P_ForceClose(handle_);
}

std::optional<quint32> Session::unsent(int lane) const
{
    quint32 bytes = 0;
    if (end_.stop_requested() || p2p::P2P_Query_Buffer(handle_, lane, &bytes, nullptr) < 0)
        return {};
    return bytes;
}

bool Session::send(const Request& request)
{
    const auto text = request.withLogin(user_, password_);
    const bool queued = !text.isEmpty() && EnqueueCommand(text);
    LOG(QStringLiteral("cgi_get_common: %1, %2")
            .arg(request.name(), queued ? QStringLiteral("%1 bytes").arg(text.size()) : "refused"));
    return queued;
}

bool Session::EnqueueCommand(const QByteArray& text)
{
    const auto message = words<quint16>({startCode, 0, quint16(text.size()), 0}) + text;
    const auto waiting = unsent(commandLane);
    return waiting && *waiting + message.size() <= mostUnsentRequests &&
           p2p::P2P_Send(handle_, commandLane, message.constData(), int(message.size())) > 0;
}

bool Session::hasDelivered() const
{
    return !closed_ && p2p::isDrained(handle_);
}

bool Session::hasRoomForTalk() const
{
    return unsent(talkLane).value_or(mostUnsentTalk) < mostUnsentTalk;
}

bool Session::SendTalkData(const QByteArray& adpcm)
{
    const auto frame = MediaHead::ofTalk(quint32(adpcm.size())) + adpcm;
    return p2p::P2P_Send(handle_, talkLane, frame.constData(), int(frame.size())) > 0;
}

void Session::setStream(VideoStream::Source source, std::shared_ptr<VideoStream> stream)
{
    const std::lock_guard locked(lock_);
    streams_[source].swap(stream);
    if (stream)
        stream->stop();
}

std::shared_ptr<VideoStream> Session::stream(VideoStream::Source source)
{
    const std::lock_guard locked(lock_);
    return streams_[source];
}

// All of the bytes, or nothing when the session has ended.
std::optional<QByteArray> Session::P2P_IndeedRead(int lane, int count)
{
    QByteArray bytes(count, Qt::Uninitialized);
    for (int have = 0; have < count;) {
        int length = std::min(count - have, 32768);
        const int result =
            closed_ ? p2p::ClosedByCaller : p2p::P2P_Read(handle_, lane, bytes.data() + have, &length, 10000);
        if (result < 0 && result != p2p::TimeOut) {
            end_.request_stop();
            return {};
        }
        have += length;
    }
    return bytes;
}

void Session::CommandThread()
{
    receiveMessages(commandLane);
}

void Session::AlarmThread()
{
    receiveMessages(alarmLane);
}

void Session::receiveMessages(int lane)
{
    while (const auto head = P2P_IndeedRead(lane, commandHeadSize)) {
        const int code = wordAt<quint16>(*head, 2), length = wordAt<quint16>(*head, 4);
        if (wordAt<quint16>(*head, 0) != startCode)
            return LOG("P2P Head StartCode != CMD_START_CODE");
        auto body = P2P_IndeedRead(lane, length);
        if (!body || length == 0)
            continue;
        // Never the text: it holds passwords.
        LOG(QString::asprintf("%s %X recv: %d bytes", lane == alarmLane ? "Alarm" : "Command", code, length));
        if (lane == alarmLane)
            body->truncate(largestAlarm);
        if (auto news = ProcessCommand(code, *body))
            mailbox_->post(body->size(), std::move(news));
        // New users and a new Wi-Fi take effect at the camera's next start.
        if ((code == setUsersReply || code == setWifiReply) && !CCgiPacket::isRefusal(*body))
            send("reboot");
    }
}

void Session::receiveVideo(VideoStream::Source source)
{
    const int lane = source == VideoStream::Live ? liveLane : cardLane;
    while (const auto bytes = P2P_IndeedRead(lane, MediaHead::size)) {
        const MediaHead head(*bytes);
        if (head.length > MediaHead::mostVideo)
            return LOG("recv data is invalid!!");
        // A frame that is too large is read past, piece by piece.
        std::optional<QByteArray> body;
        for (int left = int(head.length); left > 0; left -= int(body->size())) {
            if (!(body = P2P_IndeedRead(lane, std::min(left, VideoStream::largestFrame))))
                return;
        }
        const auto receiver = stream(source);
        if (!body || !receiver)
            continue;
        const quint32 time =
            source == VideoStream::Live ? head.seconds : head.seconds * 1000 + head.milliseconds;
        if (body->size() == head.length)
            receiver->take({head.type, time, *body}, end_.get_token());
        else
            receiver->missFrame();
    }
}

void Session::AudioThread()
{
    while (const auto bytes = P2P_IndeedRead(soundLane, MediaHead::size)) {
        const MediaHead head(*bytes);
        if (head.length > MediaHead::mostSound)
            return LOG("recv audio data is invalid!!");
        if (const auto body = P2P_IndeedRead(soundLane, int(head.length)))
            speaker.Write(CAdpcmCodec::Decode(*body));
    }
}

}  // namespace camera
