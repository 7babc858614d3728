#pragma once

#include "camera/channel/records.h"
#include "platform/delegate.h"
#include "ui/kit/videoview.h"

namespace camera {

enum StatusType { connectionStatus = 0, pathStatus = 1 };
// After `disconnected` a channel tries again; from `connectFailed` down it stays silent until it is stopped.
enum ConnectionStatus {
    connecting = 0,
    initialising = 1,
    online = 2,
    disconnected = 4,
    wrongLogin = 8,
    connectFailed = 3,
    invalidId = 5,
    notOnline = 6,
    connectTimedOut = 7,
};
enum Path { direct = 1, relayed = 2 };
enum VideoKind { jpegVideo = 0, h264Video = 1 };

// What a camera's channel tells, always on the main loop and in a later turn. Which of it a listener hears
// depends on how it was given to the manager.
class ChannelListener {
public:
    using Did = const QString&;

    virtual ~ChannelListener() = default;

    // The manager's owner. It hears `online` twice: when the link stands, and when the login was taken.
    // The listener of the live stream hears the status of the link, too.
    virtual void P2PStatus(Did, StatusType, int /*status*/) {}
    virtual void SnapshotNotify(Did, const QByteArray& /*jpeg*/) {}
    virtual void Camera(Did, const AlarmInfo&) {}

    // The live stream, and the pictures of a playback. A picture that the main loop had no time for is left
    // out; H264Data gets every frame from the first key frame on.
    virtual void YUVNotify(const ui::YuvPicture&, quint32 /*timestamp*/, Did) {}
    virtual void ImageNotify(const QImage&, quint32 /*timestamp*/, Did) {}
    virtual void H264Data(const QByteArray& /*frame*/, int /*type*/, quint32 /*timestamp*/, Did) {}
    // With cameraParamsReply the record, with videoKindNotice the kind.
    using Params = std::variant<CameraParams, VideoKind>;
    virtual void ParamNotify(int /*code*/, const Params&) {}

    struct ScanResult {
        QString ssid, mac;
        int security, db0, db1, mode, channel;
    };
    virtual void WifiParams(Did, const WifiSettings&) {}
    virtual void WifiWasRefused(Did) {}
    virtual void WifiScanResult(Did, const ScanResult&, bool /*bEnd*/) {}
    virtual void AlarmProtocolResult(const AlarmParams&) {}
    // Once for each file of the page.
    virtual void SDCardRecordFileSearchResult(Did, const CardFile&, const CardFileList& /*page*/,
                                              bool /*bEnd*/)
    {
    }
    virtual void P2PCameraStatusSysver(const QString& /*sysver*/, const QString& /*appver*/,
                                       const QString& /*oemid*/)
    {
    }
};
using ImageNotifyProtocol = ChannelListener;
using ParamNotifyProtocol = ChannelListener;

// Held weakly: any page that implements the interface gives `this`.
using Listener = platform::Delegate<ChannelListener>;

}  // namespace camera
