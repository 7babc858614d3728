/*
 * Turns what a channel tells its listener into data that a test can look at afterwards. News
 * becomes lines of text in heard, in the order of arrival, each followed by a call of onNews if
 * that is set. Decoded pictures and H.264 frames are kept apart from it and don't set off onNews.
 */
#pragma once

#include "camera/channel/circlebuf.h"
#include "camera/channel/manager.h"

// A listener that notes all that it hears.
struct Page : platform::Owner, camera::ChannelListener {
    template <class... Values>
    void note(const Values&... values)
    {
        // QVariant writes true for a bool and nothing for an empty string, so an alarm without a
        // name ends in a blank, as in "alarm 1 0 0 0 ".
        heard.push_back(QStringList{QVariant(values).toString()...}.join(' ').toStdString());
        if (onNews)
            onNews();
    }
    void P2PStatus(Did, camera::StatusType type, int status) override
    {
        note(type == 0 ? "status" : "path", status);
    }
    void SnapshotNotify(Did did, const QByteArray& jpeg) override
    {
        // Stored before the note, so whoever waits for the news finds the picture.
        snapshot = jpeg;
        note("snapshot", did);
    }
    void Camera(Did, const camera::AlarmInfo& a) override
    {
        note("alarm", a.Enable, a.SensorID[0], a.SensorID[2], a.LinkPreset, a.SensorName);
    }
    void ParamNotify(int code, const Params& params) override
    {
        // Two kinds of parameters are expected here; std::get throws on a third.
        if (const auto* p = std::get_if<camera::CameraParams>(&params))
            note(QString::number(code, 16), p->resolution, p->vbright, p->OSDEnable, p->mode, p->flip);
        else
            note(QString::number(code, 16), int(std::get<camera::VideoKind>(params)));
    }
    void WifiParams(Did, const camera::WifiSettings& w) override { note("wifi", w.enable, w.ssid); }
    void WifiScanResult(Did, const ScanResult& r, bool end) override
    {
        note("found", r.ssid, r.mac, r.security, r.db0, r.db1, r.mode, r.channel, end);
    }
    void AlarmProtocolResult(const camera::AlarmParams& a) override { note("armed", a.motion_armed); }
    void SDCardRecordFileSearchResult(Did, const camera::CardFile& file, const camera::CardFileList& page,
                                      bool end) override
    {
        note("file", file.name, file.size, page.recordCount, end);
    }
    void P2PCameraStatusSysver(const QString& sysver, const QString& appver, const QString&) override
    {
        note("version", sysver, appver);
    }

    void YUVNotify(const ui::YuvPicture& yuv, quint32 timestamp, Did) override
    {
        // Only the newest picture is kept, but the time of each.
        picture = yuv;
        times.push_back(timestamp);
    }
    void ImageNotify(const QImage& jpeg, quint32 timestamp, Did) override
    {
        image = jpeg;
        times.push_back(timestamp);
    }
    void H264Data(const QByteArray& frame, int type, quint32 timestamp, Did) override
    {
        // Kept as it came, so it can be decoded or recorded later.
        frames.push_back({type, timestamp, frame});
    }

    std::vector<std::string> heard;
    std::function<void()> onNews;
    QByteArray snapshot;
    ui::YuvPicture picture;
    QImage image;
    std::vector<quint32> times;  // of the pictures
    std::vector<camera::Frame> frames;
};
