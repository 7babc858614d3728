#pragma once

#include "camera/channel/listener.h"

#include <map>

namespace camera {

class CP2PChannel;

// The one way to the cameras: a channel for each id, in exactly its letter case. To be called on the main
// loop, also from a listener; nothing here waits. Every operation answers false for an id without a channel,
// and when its request wasn't queued: without a link, or for a value that no request can carry.
class CP2PChannelManagement {
public:
    using Did = const QString&;

    CP2PChannelManagement() = default;
    CP2PChannelManagement(const CP2PChannelManagement&) = delete;
    ~CP2PChannelManagement();

    // Hears the status, snapshots and alarms of the channels that are started from now on.
    Listener owner;

    // False when there are 64 channels, or one for this id; that one then skips its pause before connecting
    // again. How the connecting goes is told to the owner.
    bool Start(Did did, const QString& user, const QString& password);
    void StopAll();  // no listener hears anything after it

    // Streams, sound and talk end when the link breaks, and are not started again by themselves.
    bool StartLiveStream(Did did, int streamId, int subStream, Listener listener);
    bool StopLiveStream(Did did);
    bool StartAudio(Did did);  // false also without a loudspeaker
    bool StopAudio(Did did);
    bool StartTalk(Did did);  // false also without a microphone
    bool StopTalk(Did did);
    bool isAudioOn(Did did);
    bool isTalkOn(Did did);
    bool StartPlayback(Did did, const QString& fileName, int offset);
    bool StopPlayback(Did did);

    bool hasDelivered(Did did);           // the camera has all that was sent to it
    bool GetCGI(Did did, int replyCode);  // statusReply, cameraParamsReply or formatCardReply
    bool PTZControl(Did did, int command);
    bool CameraControl(Did did, int parameter, int value);
    bool SetSystemParams(Did did, int messageType, const SystemParams& params = {});
    bool GetRecordFilePage(Did did, int pageIndex, int pageSize);
    bool SetWifi(Did did, const WifiSettings& wifi);
    bool SetAlarm(Did did, const AlarmParams& alarm);
    bool AutoDownloadFile(Did did, const QString& server, const QString& file, int type);

    // Each replaces the listener before it, and stays across a reconnection.
    bool SetPlaybackDelegate(Did did, Listener listener);
    bool SetWifiParamsDelegate(Did did, Listener listener);
    bool SetAlarmDelegate(Did did, Listener listener);
    bool SetSDCardSearchDelegate(Did did, Listener listener);
    bool SetStatusDelegate(Did did, Listener listener);

private:
    template <class Operation, class... Arguments>
    bool forward(Did did, Operation operation, const Arguments&... arguments);

    std::map<QString, std::shared_ptr<CP2PChannel>> channels_;
};

}  // namespace camera
