#pragma once

#include "simulator/cameras/encoding.h"
#include "simulator/cameras/line.h"
#include "simulator/cameras/scene.h"

namespace simulator {

class Camera;

struct CardFile {
    QDateTime time;
    int seconds = 0;  // 0: a picture

    QString name() const { return time.toString("yyyyMMddHHmmss") + (seconds ? "_010.h264" : "_001.jpg"); }
    int size() const { return seconds ? seconds * 256 * 1024 : 48 * 1024; }
};

// One phone at a camera: its requests, and the streams that it has asked for.
class Viewer {
public:
    enum Channel { Commands, LiveVideo, Sound, Talk, Playback, Alarms };

    Viewer(Camera& camera, LinkPort& port, p2p::Address remote) : camera_(camera), end_(port, remote) {}

    DeviceEnd& end() { return end_; }
    bool isOpen() const { return end_.isOpen(); }
    void cycle();
    void tell(Channel channel, int code, const QByteArray& body);  // a reply or an alarm

    void showLive(bool on);
    void sendSound(bool on);
    void play(const CardFile& file, int offset);
    void stopPlaying() { playback_.reset(); }
    QStringList streams() const;  // those that run: "live", "sound", "playback"

    bool loggedIn = false;  // by its last request

private:
    struct Video {
        std::unique_ptr<VideoEncoder> encoder;
        QSize size;
    };
    struct Live {
        Video video;
        platform::Ms due;
    };
    struct Played {
        Video video;
        CardFile file;
        int frame;
    };

    std::optional<QByteArray> nextMessage(Channel channel);  // its body
    void takeRequests();
    void sendLive();
    void sendPlayback();
    void sendPicture(Channel channel, Video& video, const QImage& picture, const QDateTime& time, bool jpeg);
    void sendMedia(Channel channel, int type, const QDateTime& time, const QByteArray& body);

    Camera& camera_;
    DeviceEnd end_;
    std::map<Channel, QByteArray> received_;
    std::optional<Live> live_;
    std::optional<Played> playback_;
    std::optional<platform::Ms> soundDue_;
};

}  // namespace simulator
