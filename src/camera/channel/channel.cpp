#include "camera/channel/channel.h"

#include "camera/p2p/p2p.h"

namespace camera {
namespace {

using namespace std::chrono_literals;

constexpr int longestId = 63;
constexpr int mostTimeOuts = 7;

// Stream ids of the requests.
constexpr int soundStream = 1, cardStream = 4, noStream = 16, noCardStream = 17;

}  // namespace

CP2PChannel::CP2PChannel(const QString& did, QString user, QString password)
    : user_(std::move(user)), password_(std::move(password)), mailbox_(std::make_shared<Mailbox>(did))
{
}

// The connection

void CP2PChannel::Start()
{
    platform::post([self = shared_from_this()] {
        if (self->mailbox_->did.toUtf8().size() > longestId)
            self->ReportStatus(connectionStatus, invalidId);
        else if (!Request::canCarryLogin(self->user_, self->password_))
            self->ReportStatus(connectionStatus, wrongLogin);
        else
            self->connect();
    });
}

void CP2PChannel::Stop()
{
    stopped_ = true;
    listeners() = {};
    platform::cancelAll(this);
    StopWorkers();
    p2p::P2P_Connect_Break(connection_);
}

void CP2PChannel::connect()
{
    if (!stopped_)
        connection_ = runApart(std::bind_front(ConnectThread, weak_from_this(), user_, password_, mailbox_));
}

void CP2PChannel::ConnectThread(std::weak_ptr<CP2PChannel> channel, const QString& user,
                                const QString& password, const std::shared_ptr<Mailbox>& mailbox,
                                std::stop_token stop)
{
    const auto tell = [channel](auto member, auto... arguments) {
        platform::post([=] {
            if (const auto self = channel.lock(); self && !self->stopped_)
                std::invoke(member, self, arguments...);
        });
    };
    tell(&CP2PChannel::ReportStatus, connectionStatus, connecting);
    const int handle = p2p::P2P_ConnectByDID(mailbox->did.toStdString(), p2p::LanSearch, 0, stop);
    if (handle < 0)
        return tell(&CP2PChannel::didFail, handle);
    p2p::st_P2P_SessionInfo info;
    if (p2p::P2P_Check(handle, &info) < 0) {
        p2p::P2P_ForceClose(handle);
        return tell(&CP2PChannel::pause);
    }
    const auto session = std::make_shared<Session>(handle, user, password, mailbox);
    tell(&CP2PChannel::didConnect, session, info.ConnectionMode == 0 ? direct : relayed);
    session->run(stop);
    tell(&CP2PChannel::didBreak);
}

void CP2PChannel::didConnect(std::shared_ptr<Session> session, Path path)
{
    session_ = std::move(session);
    timeOuts_ = 0;
    cgi_get_common("check_user");
    cgi_get_common("snapshot");
    ReportStatus(pathStatus, path);
    ReportStatus(connectionStatus, online);
}

void CP2PChannel::didFail(int result)
{
    if (result == p2p::TimeOut || result == p2p::ConnectBroken) {
        platform::after(this, 100ms, [this] {
            if (++timeOuts_ < mostTimeOuts)
                pause();
            else
                ReportStatus(connectionStatus, connectTimedOut);
        });
    } else if (result == p2p::InvalidId || result == p2p::InvalidPrefix) {
        ReportStatus(connectionStatus, invalidId);
    } else {
        ReportStatus(connectionStatus, result == p2p::NotOnline ? notOnline : connectFailed);
    }
}

void CP2PChannel::didBreak()
{
    StopWorkers();
    pause();
    ReportStatus(connectionStatus, disconnected);
}

void CP2PChannel::pause()
{
    if (std::exchange(reconnectNow_, false))
        connect();
    else
        pause_ = platform::after(this, 2900ms, [this] { connect(); });
}

void CP2PChannel::ReconnectNow()
{
    reconnectNow_ = true;
    if (platform::isWaiting(pause_)) {
        platform::cancel(pause_);
        pause();
    }
}

void CP2PChannel::StopWorkers()
{
    player_.reset();
    recorder_.reset();
    if (const auto session = std::exchange(session_, nullptr)) {
        session->setStream(VideoStream::Live, nullptr);
        session->setStream(VideoStream::Card, nullptr);
    }
}

void CP2PChannel::ReportStatus(StatusType type, int status)
{
    const auto mailbox = mailbox_;  // a listener may end the channel
    const auto& to = mailbox->listeners;
    // A stream that the owner starts on this news doesn't hear it.
    const auto* live = to.live.get();
    if (to.owner)
        to.owner->P2PStatus(mailbox->did, type, status);
    if (live && to.live.get() == live)
        to.live->P2PStatus(mailbox->did, type, status);
}

// Requests

bool CP2PChannel::cgi_get_common(const Request& request)
{
    return session_ && session_->send(request);
}

int CP2PChannel::SetSystemParams(int type, const SystemParams& params)
{
    if (const auto request = Request::of(type, params))
        return cgi_get_common(*request);
    return type == setWifi || type == setMail ? -1 : 0;
}

bool CP2PChannel::GetCGI(int replyCode)
{
    switch (replyCode) {
        case statusReply:
            return SetSystemParams(getStatus);
        case cameraParamsReply:
            return SetSystemParams(getCameraParams);
        default:
            return replyCode == formatCardReply && cgi_get_common("set_formatsd");
    }
}

bool CP2PChannel::PTZControl(int command)
{
    const bool isOneStep = command == 0 || command == 2 || command == 4 || command == 6;
    return cgi_get_common(Request("decoder_control").add("command", command).add("onestep", isOneStep));
}

bool CP2PChannel::CameraControl(int parameter, int value)
{
    return cgi_get_common(Request("camera_control").add("param", parameter).add("value", value));
}

bool CP2PChannel::AutoDownloadFile(const QString& server, const QString& file, int type)
{
    auto request = Request("auto_download_file").add("server", server).add("file", file).add("type", type);
    for (const char* key : {"resevered1", "resevered2", "resevered3", "resevered4"})
        request.add(key, QString());
    return cgi_get_common(request);
}

// Video

bool CP2PChannel::startStream(VideoStream::Source source, const Request& request)
{
    if (!session_)
        return false;
    const auto stream = std::make_shared<VideoStream>(source, mailbox_);
    stream->start();
    session_->setStream(source, stream);  // before the request, lest its first frame comes too early
    const bool queued = cgi_get_common(request);
    if (!queued)
        session_->setStream(source, nullptr);
    return queued;
}

bool CP2PChannel::stopStream(VideoStream::Source source, const Request& request)
{
    if (session_)
        session_->setStream(source, nullptr);
    return cgi_get_common(request);
}

bool CP2PChannel::LiveStream(bool start, int streamId, int subStream)
{
    const auto request = Request("livestream").add("streamid", streamId).add("substream", subStream);
    return start ? startStream(VideoStream::Live, request) : stopStream(VideoStream::Live, request);
}

bool CP2PChannel::StartPlayback(const QString& fileName, int offset)
{
    auto request = Request("livestream").add("streamid", cardStream);
    return startStream(VideoStream::Card, request.add("filename", fileName).add("offset", offset));
}

bool CP2PChannel::StopPlayback()
{
    return stopStream(VideoStream::Card, Request("livestream").add("streamid", noCardStream));
}

void CP2PChannel::SetPlaybackDelegate(Listener listener)
{
    listeners().playback = listener;
    mailbox_->playbackIsWatched = bool(listener);
}

// Sound

bool CP2PChannel::StartAudio()
{
    if (player_ || !session_)
        return isAudioOn();
    player_ = std::make_unique<CPcmPlayer>([this](std::span<char> buffer) {
        if (!session_->speaker.ReadLive(buffer))
            std::ranges::fill(buffer, 0);
    });
    session_->speaker.Create(CCircleBuf::mediaSize);
    if (!player_->Start() || !cgi_get_common(Request("audiostream").add("streamid", soundStream))) {
        player_.reset();
        session_->speaker.Release();
    }
    return isAudioOn();
}

bool CP2PChannel::StopAudio()
{
    if (!std::exchange(player_, nullptr))
        return true;
    session_->speaker.Release();
    return cgi_get_common(Request("audiostream").add("streamid", noStream));
}

bool CP2PChannel::StartTalk()
{
    if (recorder_ || !session_)
        return isTalkOn();
    microphone_.Create(CCircleBuf::mediaSize);
    recorder_ = std::make_unique<CPcmRecorder>([this](QByteArrayView samples) { talk(samples); });
    if (!recorder_->Start())
        recorder_.reset();
    return isTalkOn();
}

// What the link has no room for waits until the microphone gives more.
void CP2PChannel::talk(QByteArrayView samples)
{
    if (!microphone_.Write(samples)) {
        microphone_.Reset();
        microphone_.Write(samples);
    }
    std::array<char, 1024> block;
    while (session_->hasRoomForTalk() && microphone_.Read(block))
        session_->SendTalkData(CAdpcmCodec::Encode({block.data(), block.size()}));
}

}  // namespace camera
