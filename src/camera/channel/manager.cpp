#include "camera/channel/manager.h"

#include "camera/channel/channel.h"
#include "platform/log.h"

namespace camera {
namespace {

constexpr size_t mostChannels = 64;

void setLiveListener(CP2PChannel& channel, const Listener& listener)
{
    channel.listeners().live = listener;
}

}  // namespace

// An operation that answers nothing succeeds.
template <class Operation, class... Arguments>
bool CP2PChannelManagement::forward(Did did, Operation operation, const Arguments&... arguments)
{
    const auto found = channels_.find(did);
    if (found == channels_.end())
        return false;
    if constexpr (std::is_void_v<std::invoke_result_t<Operation, CP2PChannel&, const Arguments&...>>) {
        std::invoke(operation, *found->second, arguments...);
        return true;
    } else {
        return int(std::invoke(operation, *found->second, arguments...)) == 1;
    }
}

CP2PChannelManagement::~CP2PChannelManagement()
{
    if (!channels_.empty())
        StopAll();
}

bool CP2PChannelManagement::Start(Did did, const QString& user, const QString& password)
{
    if (forward(did, &CP2PChannel::ReconnectNow) || channels_.size() == mostChannels)
        return false;
    const auto& channel = channels_[did] = std::make_shared<CP2PChannel>(did, user, password);
    channel->listeners().owner = owner;
    channel->Start();
    return true;
}

void CP2PChannelManagement::StopAll()
{
    LOG("StopAll begin....");
    for (const auto& [did, channel] : std::exchange(channels_, {}))
        channel->Stop();
}

bool CP2PChannelManagement::StartLiveStream(Did did, int streamId, int subStream, Listener listener)
{
    LOG("cpp liveStream");
    return forward(did, setLiveListener, listener) &&
           forward(did, &CP2PChannel::LiveStream, true, streamId, subStream);
}

bool CP2PChannelManagement::StopLiveStream(Did did)
{
    return forward(did, setLiveListener, nullptr) && forward(did, &CP2PChannel::LiveStream, false, 16, 1);
}

bool CP2PChannelManagement::GetRecordFilePage(Did did, int pageIndex, int pageSize)
{
    LOG(QStringLiteral("szDID  %3  PageIndex  %1    PageSize   %2").arg(pageIndex).arg(pageSize).arg(did));
    return SetSystemParams(did, getCardFiles, CardPage{pageIndex, pageSize});
}

bool CP2PChannelManagement::StartAudio(Did did)
{
    return forward(did, &CP2PChannel::StartAudio);
}

bool CP2PChannelManagement::StopAudio(Did did)
{
    return forward(did, &CP2PChannel::StopAudio);
}

bool CP2PChannelManagement::StartTalk(Did did)
{
    return forward(did, &CP2PChannel::StartTalk);
}

bool CP2PChannelManagement::StopTalk(Did did)
{
    return forward(did, &CP2PChannel::StopTalk);
}

bool CP2PChannelManagement::isAudioOn(Did did)
{
    return forward(did, &CP2PChannel::isAudioOn);
}

bool CP2PChannelManagement::isTalkOn(Did did)
{
    return forward(did, &CP2PChannel::isTalkOn);
}

bool CP2PChannelManagement::StartPlayback(Did did, const QString& fileName, int offset)
{
    return forward(did, &CP2PChannel::StartPlayback, fileName, offset);
}

bool CP2PChannelManagement::StopPlayback(Did did)
{
    return forward(did, &CP2PChannel::StopPlayback);
}

bool CP2PChannelManagement::hasDelivered(Did did)
{
    return forward(did, &CP2PChannel::hasDelivered);
}

bool CP2PChannelManagement::GetCGI(Did did, int replyCode)
{
    return forward(did, &CP2PChannel::GetCGI, replyCode);
}

bool CP2PChannelManagement::PTZControl(Did did, int command)
{
    return forward(did, &CP2PChannel::PTZControl, command);
}

bool CP2PChannelManagement::CameraControl(Did did, int parameter, int value)
{
    return forward(did, &CP2PChannel::CameraControl, parameter, value);
}

bool CP2PChannelManagement::SetSystemParams(Did did, int messageType, const SystemParams& params)
{
    return forward(did, &CP2PChannel::SetSystemParams, messageType, params);
}

bool CP2PChannelManagement::SetWifi(Did did, const WifiSettings& wifi)
{
    return forward(did, &CP2PChannel::SetWifi, wifi);
}

bool CP2PChannelManagement::SetAlarm(Did did, const AlarmParams& alarm)
{
    return forward(did, &CP2PChannel::SetAlarm, alarm);
}

bool CP2PChannelManagement::AutoDownloadFile(Did did, const QString& server, const QString& file, int type)
{
    return forward(did, &CP2PChannel::AutoDownloadFile, server, file, type);
}

bool CP2PChannelManagement::SetPlaybackDelegate(Did did, Listener listener)
{
    return forward(did, &CP2PChannel::SetPlaybackDelegate, listener);
}

bool CP2PChannelManagement::SetWifiParamsDelegate(Did did, Listener listener)
{
    return forward(did, &CP2PChannel::SetWifiParamsDelegate, listener);
}

bool CP2PChannelManagement::SetAlarmDelegate(Did did, Listener listener)
{
    return forward(did, &CP2PChannel::SetAlarmDelegate, listener);
}

bool CP2PChannelManagement::SetSDCardSearchDelegate(Did did, Listener listener)
{
    return forward(did, &CP2PChannel::SetSDCardSearchDelegate, listener);
}

bool CP2PChannelManagement::SetStatusDelegate(Did did, Listener listener)
{
    return forward(did, &CP2PChannel::SetStatusDelegate, listener);
}

}  // namespace camera
