#pragma once

#include "camera/channel/session.h"
#include "camera/media/audio.h"

namespace camera {

// The link to one camera: it connects, connects again when the link breaks, and takes requests while it
// stands. Streams, sound and talk end with the link. Used through the manager, on the main loop.
class CP2PChannel : public platform::Owner, public std::enable_shared_from_this<CP2PChannel> {
public:
    CP2PChannel(const QString& did, QString user, QString password);
    ~CP2PChannel() { Stop(); }

    void Start();
    void Stop();          // at once and for good; its threads end by themselves
    void ReconnectNow();  // cuts the pause before the next attempt short
    Listeners& listeners() { return mailbox_->listeners; }
    void SetPlaybackDelegate(Listener listener);
    void SetWifiParamsDelegate(Listener listener) { listeners().wifi = listener; }
    void SetAlarmDelegate(Listener listener) { listeners().alarm = listener; }
    void SetSDCardSearchDelegate(Listener listener) { listeners().card = listener; }
    void SetStatusDelegate(Listener listener) { listeners().status = listener; }

    bool hasDelivered() const { return session_ && session_->hasDelivered(); }
    // These answer whether their request was queued.
    bool cgi_get_common(const Request& request);
    // 1 or 0; -1 for Wi-Fi and mail without their record.
    int SetSystemParams(int type, const SystemParams& params = {});
    int SetWifi(const WifiSettings& wifi) { return SetSystemParams(setWifi, wifi); }
    int SetAlarm(const AlarmParams& alarm) { return SetSystemParams(setAlarm, alarm); }
    bool GetCGI(int replyCode);
    bool PTZControl(int command);
    bool CameraControl(int parameter, int value);
    bool AutoDownloadFile(const QString& server, const QString& file, int type);
    bool LiveStream(bool start, int streamId, int subStream);
    bool StartPlayback(const QString& fileName, int offset);
    bool StopPlayback();

    // They start only when there is a link and a device.
    bool StartAudio();
    bool StopAudio();
    bool StartTalk();
    void StopTalk() { recorder_.reset(); }
    bool isAudioOn() const { return player_ != nullptr; }
    bool isTalkOn() const { return recorder_ != nullptr; }

private:
    void connect();
    // From the first datagram to the end of the session. It doesn't keep the channel alive.
    static void ConnectThread(std::weak_ptr<CP2PChannel> channel, const QString& user,
                              const QString& password, const std::shared_ptr<Mailbox>& mailbox,
                              std::stop_token stop);
    void didConnect(std::shared_ptr<Session> session, Path path);
    void didFail(int result);
    void didBreak();
    void pause();
    void StopWorkers();
    void ReportStatus(StatusType type, int status);
    bool startStream(VideoStream::Source source, const Request& request);
    bool stopStream(VideoStream::Source source, const Request& request);
    void talk(QByteArrayView samples);

    const QString user_, password_;
    const std::shared_ptr<Mailbox> mailbox_;
    std::stop_source connection_;
    std::shared_ptr<Session> session_;
    int timeOuts_ = 0;
    platform::TimerId pause_ = 0;
    bool reconnectNow_ = false;
    bool stopped_ = false;

    CCircleBuf microphone_;
    std::unique_ptr<CPcmPlayer> player_;
    std::unique_ptr<CPcmRecorder> recorder_;
};

}  // namespace camera
