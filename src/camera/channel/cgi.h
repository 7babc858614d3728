#pragma once

#include "camera/channel/records.h"

#include <optional>

// The texts that a camera speaks: its replies, and the requests to it.
namespace camera {

// Reads replies into fresh records. A key counts where its text comes first, even inside a longer key:
// cameras rely on that. A record that needs all its keys is read up to the first missing one, and the answer
// is false.
class CCgiPacket {
public:
    using Body = const QByteArray&;

    static bool ParseNetwork(Body body, NetworkParams& record);
    static bool ParseAlarm(Body body, AlarmParams& record);
    static bool ParseUsers(Body body, UserParams& record);
    static bool ParseStatus(Body body, StatusParams& record);
    static bool ParseDateTime(Body body, DateTimeParams& record);  // needs no key
    static bool ParseDdns(Body body, DdnsParams& record);
    static bool ParseFtp(Body body, FtpParams& record);
    static bool ParseMail(Body body, MailParams& record);
    static bool ParseRecordSchedule(Body body, RecordScheduleParams& record);
    static bool ParsePtz(Body body, PtzParams& record);
    static bool ParseWifi(Body body, WifiSettings& record);
    // An empty list is a failure.
    static bool ParseWifiScan(Body body, std::vector<AccessPoint>& list);
    static bool ParseRecordFileList(Body body, CardFileList& list);

    static bool ParseCameraParams(Body body, CameraParams& record);  // unless the camera refused
    static bool isRefusal(Body body);
    static AlarmInfo alarmOf(Body body);
};

// A request without its login: "name.cgi?key=value&key=value&". Cameras know no escapes, so a text with "&"
// or a control character, or one longer than its field, spoils it.
class Request {
public:
    Request(const char* name) : text_(name + QByteArray(".cgi?")) {}
    // Nothing for an unknown type, or without the record that it takes.
    static std::optional<Request> of(int messageType, const SystemParams& params);

    Request& add(const QByteArray& key, int number);
    Request& add(const QByteArray& key, const QString& text, int fieldSize = longest);

    QByteArray name() const { return text_.left(text_.indexOf('?')); }
    // As it is sent; nothing when it is spoilt or too long.
    QByteArray withLogin(const QString& user, const QString& password) const;
    static bool canCarryLogin(const QString& user, const QString& password);

private:
    static constexpr int longest = 2048;

    QByteArray text_;
    bool spoilt_ = false;
};

}  // namespace camera
