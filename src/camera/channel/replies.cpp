#include "camera/channel/replies.h"

#include "camera/channel/cgi.h"
#include "platform/json.h"
#include "platform/log.h"

// A listener may stop the channel, or go, in the middle of a list: so it is asked for anew before each call.
namespace camera {
namespace {

using Did = const QString&;
using To = const Listeners&;

template <class Record>
std::optional<Record> parsed(const QByteArray& body, bool (*parse)(const QByteArray&, Record&))
{
    Record record;
    return parse(body, record) ? std::optional(record) : std::nullopt;
}

Mailbox::News ofStatus(const QByteArray& body)
{
    return [status = parsed(body, CCgiPacket::ParseStatus)](Did, To to) {
        if (status && to.status)
            to.status->P2PCameraStatusSysver(status->sys_ver, status->app_version, status->oem_id);
    };
}

Mailbox::News ofParams(const QByteArray& body)
{
    const auto wifi = parsed(body, CCgiPacket::ParseWifi);
    const auto alarm = parsed(body, CCgiPacket::ParseAlarm);
    return [wifi, alarm](Did did, To to) {
        if (wifi && to.wifi)
            to.wifi->WifiParams(did, *wifi);
        if (alarm && to.alarm)
            to.alarm->AlarmProtocolResult(*alarm);
    };
}

Mailbox::News ofCameraParams(const QByteArray& body)
{
    return [params = parsed(body, CCgiPacket::ParseCameraParams)](Did, To to) {
        if (params && to.live)
            to.live->ParamNotify(cameraParamsReply, *params);
    };
}

Mailbox::News ProcessRecordParam(const QByteArray& body)
{
    if (const auto schedule = parsed(body, CCgiPacket::ParseRecordSchedule))
        LOG(QStringLiteral("ProcessRecordParam   total=%1").arg(schedule->sdtotal));
    return {};
}

Mailbox::News ofCardFiles(const QByteArray& body)
{
    return [page = parsed(body, CCgiPacket::ParseRecordFileList)](Did did, To to) {
        for (size_t i = 0; page && i < page->files.size() && to.card; ++i)
            to.card->SDCardRecordFileSearchResult(did, page->files[i], *page, i + 1 == page->files.size());
    };
}

// The reply holds few of the settings that the camera took, or none, so no key is required.
Mailbox::News ofSetWifi(const QByteArray& body)
{
    WifiSettings wifi;
    CCgiPacket::ParseWifi(body, wifi);
    return [wifi, isRefused = CCgiPacket::isRefusal(body)](Did did, To to) {
        if (to.wifi)
            isRefused ? to.wifi->WifiWasRefused(did) : to.wifi->WifiParams(did, wifi);
    };
}

Mailbox::News ofSnapshot(const QByteArray& body)
{
    return [body](Did did, To to) {
        if (to.owner)
            to.owner->SnapshotNotify(did, body);
    };
}

Mailbox::News ofWifiScan(const QByteArray& body)
{
    return [found = parsed(body, CCgiPacket::ParseWifiScan)](Did did, To to) {
        for (size_t i = 0; found && i < found->size() && to.wifi; ++i) {
            const auto& one = found->at(i);
            const int signal = int(platform::integerOf(one.dbm0));
            to.wifi->WifiScanResult(did,
                                    {one.ssid, one.mac, one.security, signal, 100, one.mode, one.channel},
                                    i + 1 == found->size());
        }
    };
}

Mailbox::News ofAlarm(const QByteArray& body)
{
    return [alarm = CCgiPacket::alarmOf(body)](Did did, To to) {
        if (to.owner)
            to.owner->Camera(did, alarm);
    };
}

Mailbox::News ofCheckUser(const QByteArray& body)
{
    return [status = CCgiPacket::isRefusal(body) ? wrongLogin : online](Did did, To to) {
        if (to.owner)
            to.owner->P2PStatus(did, connectionStatus, status);
    };
}

}  // namespace

Mailbox::News ProcessCommand(int code, const QByteArray& body)
{
    static constexpr std::pair<int, Mailbox::News (*)(const QByteArray&)> readers[]{
        {statusReply, ofStatus},
        {paramsReply, ofParams},
        {cameraParamsReply, ofCameraParams},
        {recordScheduleReply, ProcessRecordParam},
        {cardFilesReply, ofCardFiles},
        {setWifiReply, ofSetWifi},
        {snapshotReply, ofSnapshot},
        {wifiScanReply, ofWifiScan},
        {alarmNotice, ofAlarm},
        {checkUserReply, ofCheckUser},
    };
    for (const auto& [known, read] : readers) {
        if (known == code)
            return read(body);
    }
    return {};
}

}  // namespace camera
