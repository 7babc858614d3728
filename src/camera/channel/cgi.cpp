#include "camera/channel/cgi.h"

#include "camera/channel/words.h"

#include <cstdlib>
#include <cstring>

namespace camera {
namespace {

// One value of a record: its key in replies and in the request that sets it, each without the "=".
struct Field {
    Field(QByteArray inReply, int& number, QByteArray inRequest = {})
        : inReply(std::move(inReply)), inRequest(std::move(inRequest)), number(&number)
    {
    }
    // The size counts the zero that ends a text in the camera.
    Field(QByteArray inReply, QString& text, int size, QByteArray inRequest = {})
        : inReply(std::move(inReply)), inRequest(std::move(inRequest)), text(&text), size(size)
    {
    }

    QByteArray inReply, inRequest;
    int* number = nullptr;
    QString* text = nullptr;
    int size = 0;
};
using Fields = QList<Field>;

Fields fieldsOf(const QByteArray& prefix, Schedule& schedule)
{
    Fields fields;
    for (const QByteArray day : {"sun", "mon", "tue", "wed", "thu", "fri", "sat"}) {
        for (const char word : {'0', '1', '2'}) {
            const QByteArray name = "schedule_" + day + '_' + word;
            fields.append({prefix + name, schedule[fields.size()], name});
        }
    }
    return fields;
}

// clang-format off
Fields fieldsOf(NetworkParams& r)
{
    return {{"ip", r.ip, 64}, {"mask", r.mask, 64}, {"gateway", r.gateway, 64}, {"dns1", r.dns1, 64},
            {"dns2", r.dns2, 64}, {"dhcpen", r.dhcpen}, {"port", r.port}};
}

Fields fieldsOf(AlarmParams& r)
{
    return Fields{{"alarm_motion_armed", r.motion_armed, "motion_armed"},
                  {"alarm_motion_sensitivity", r.motion_sensitivity, "motion_sensitivity"},
                  {"alarm_input_armed", r.input_armed, "input_armed"},
                  {"alarm_ioin_level", r.ioin_level, "ioin_level"},
                  {"alarm_iolinkage", r.iolinkage, "iolinkage"},
                  {"alarm_ioout_level", r.ioout_level, "ioout_level"},
                  {"alarm_presetsit", r.presetsit, "preset"},
                  {"alarm_mail", r.mail, "mail"},
                  {"alarm_snapshot", r.snapshot},
                  {"alarm_record", r.record, "record"},
                  {"alarm_upload_interval", r.upload_interval, "upload_interval"},
                  {"alarm_schedule_enable", r.schedule_enable, "schedule_enable"}} +
           fieldsOf("alarm_", r.schedule);
}

Fields fieldsOf(UserParams& r)
{
    return {{"user1_name", r.user1, 64, "user1"}, {"user1_pwd", r.pwd1, 64, "pwd1"},
            {"user2_name", r.user2, 64, "user2"}, {"user2_pwd", r.pwd2, 64, "pwd2"},
            {"user3_name", r.user3, 64, "user3"}, {"user3_pwd", r.pwd3, 64, "pwd3"}};
}

// Those that every camera tells.
Fields fieldsOf(StatusParams& r)
{
    return {{"sys_ver", r.sys_ver, 32}, {"alias", r.alias, 96}, {"deviceid", r.deviceid, 32}, {"mac", r.mac, 32},
            {"wifimac", r.wifimac, 32}, {"alarm_status", r.alarm_status}, {"sdtotal", r.sdtotal},
            {"upnp_status", r.upnp_status}, {"dns_status", r.dns_status}};
}

Fields fieldsOf(DateTimeParams& r)
{
    return {{"now", r.now, r.now != 0 ? "now" : ""}, {"tz", r.tz, "tz"},
            {"ntp_enable", r.ntp_enable, "ntp_enable"}, {"ntp_svr", r.ntp_svr, 64, "ntp_svr"}};
}

Fields fieldsOf(DdnsParams& r)
{
    return {{"ddns_service", r.service}, {"ddns_user", r.user, 64}, {"ddns_pwd", r.pwd, 64},
            {"ddns_host", r.host, 64}, {"ddns_proxy_svr", r.proxy_svr, 64}, {"ddns_mode", r.mode},
            {"ddns_proxy_port", r.proxy_port}, {"ddns_status", r.status}};
}

Fields fieldsOf(FtpParams& r)
{
    return {{"ftp_svr", r.svr, 64, "svr"}, {"ftp_user", r.user, 64, "user"}, {"ftp_pwd", r.pwd, 64, "pwd"},
            {"ftp_dir", r.dir, 64, "dir"}, {"ftp_port", r.port, "port"}, {"ftp_mode", r.mode, "mode"},
            {"ftp_upload_interval", r.upload_interval, "interval"}};
}

Fields fieldsOf(MailParams& r)
{
    return {{"mail_svr", r.svr, 64, "svr"}, {"mail_user", r.user, 64, "user"}, {"mail_pwd", r.pwd, 64, "pwd"},
            {"mail_sender", r.sender, 64, "sender"},
            {"mail_receiver1", r.receiver1, 64, "receiver1"}, {"mail_receiver2", r.receiver2, 64, "receiver2"},
            {"mail_receiver3", r.receiver3, 64, "receiver3"}, {"mail_receiver4", r.receiver4, 64, "receiver4"},
            {"mail_port", r.port, "port"}, {"mailssl", r.ssl, "ssl"}};
}

Fields fieldsOf(RecordScheduleParams& r)
{
    return Fields{{"record_cover_enable", r.record_cover_enable, "record_cover"},
                  {"record_timer", r.record_timer, "record_timer"},
                  {"record_size", r.record_size},
                  {"record_time_enable", r.record_time_enable, "time_schedule_enable"}} +
           fieldsOf("record_", r.schedule) +
           Fields{{"record_sd_status", r.record_sd_status}, {"sdtotal", r.sdtotal}, {"sdfree", r.sdfree}};
}

Fields fieldsOf(PtzParams& r)
{
    return {{"led_mode", r.led_mode}, {"ptz_center_onstart", r.ptz_center_onstart}, {"ptruntimes", r.ptruntimes},
            {"ptz_patrol_rate", r.ptz_patrol_rate}, {"ptz_patrol_up_rate", r.ptz_patrol_up_rate},
            {"ptz_patrol_down_rate", r.ptz_patrol_down_rate}, {"ptz_patrol_left_rate", r.ptz_patrol_left_rate},
            {"ptz_patrol_right_rate", r.ptz_patrol_right_rate}, {"ptz_disppreset", r.ptz_disppreset},
            {"preset_onstart", r.preset_onstart}};
}

Fields fieldsOf(WifiSettings& r)
{
    return {{"wifi_enable", r.enable, "enable"}, {"wifi_ssid", r.ssid, 128, "ssid"}, {"", r.channel, "channel"},
            {"wifi_mode", r.mode, "mode"}, {"wifi_authtype", r.authtype, "authtype"},
            {"wifi_encrypt", r.encrypt, "encrypt"}, {"wifi_keyformat", r.keyformat, "keyformat"},
            {"wifi_defkey", r.defkey, "defkey"},
            {"wifi_key1", r.key1, 128, "key1"}, {"wifi_key2", r.key2, 128, "key2"},
            {"wifi_key3", r.key3, 128, "key3"}, {"wifi_key4", r.key4, 128, "key4"},
            {"wifi_key1_bits", r.key1_bits, "key1_bits"}, {"wifi_key2_bits", r.key2_bits, "key2_bits"},
            {"wifi_key3_bits", r.key3_bits, "key3_bits"}, {"wifi_key4_bits", r.key4_bits, "key4_bits"},
            {"wifi_wpa_psk", r.wpa_psk, 128, "wpa_psk"}};
}

Fields fieldsOf(AccessPoint& r)
{
    return {{"ap_ssid[%d] ", r.ssid, 64}, {"ap_mac[%d]", r.mac, 64}, {"ap_security[%d]", r.security},
            {"ap_dbm0[%d]", r.dbm0, 32}, {"ap_dbm1[%d]", r.dbm1, 32}, {"ap_mode[%d]", r.mode},
            {"ap_channel[%d]", r.channel}};
}

Fields fieldsOf(CardFile& r)
{
    return {{"record_name0[%d]", r.name, 128}, {"record_size0[%d]", r.size}};
}

Fields fieldsOf(CardPage& r)
{
    return {{"", r.pageIndex, "PageIndex"}, {"", r.pageSize, "PageSize"}};
}

Fields fieldsOf(CameraParams& r)
{
    return {{"resolution", r.resolution}, {"vbright", r.vbright}, {"vcontrast", r.vcontrast}, {"vhue", r.vhue},
            {"vsaturation", r.vsaturation}, {"OSDEnable", r.OSDEnable}, {"mode", r.mode}, {"flip", r.flip}};
}
// clang-format on

// A reply ends at its first zero byte.
const char* after(const QByteArray& body, const QByteArray& pattern)
{
    const char* found = std::strstr(body.constData(), pattern.constData());
    return found ? found + pattern.size() : nullptr;
}

// A key without a number counts as found.
bool GetIntValue(const QByteArray& body, const QByteArray& key, int& number)
{
    const char* value = after(body, key + '=');
    if (!value)
        return false;
    char* end = nullptr;
    const auto wide = std::strtoll(value, &end, 10);  // a schedule's words may come as unsigned numbers
    if (end != value)
        number = int(wide);
    return true;
}

bool GetStringValue(const QByteArray& body, const QByteArray& key, QString& text, int fieldSize)
{
    constexpr int longestText = 128;
    const char* value = after(body, key + "=\"");
    const char* quote = value ? std::strchr(value, '"') : nullptr;
    if (!quote || quote - value > longestText)
        return false;
    text = QString::fromUtf8(value, std::min<qsizetype>(quote - value, fieldSize - 1));
    return true;
}

bool read(const QByteArray& body, const Field& field)
{
    return field.text ? GetStringValue(body, field.inReply, *field.text, field.size)
                      : GetIntValue(body, field.inReply, *field.number);
}

bool readAll(const QByteArray& body, const Fields& fields)
{
    return std::ranges::all_of(fields,
                               [&](const Field& one) { return one.inReply.isEmpty() || read(body, one); });
}

void readWhatIsThere(const QByteArray& body, const Fields& fields)
{
    for (const auto& field : fields)
        read(body, field);
}

int numberOf(const QByteArray& body, const char* key)
{
    int number = 0;
    GetIntValue(body, key, number);
    return number;
}

template <class Entry>
bool readList(const QByteArray& body, int count, std::vector<Entry>& list)
{
    for (int i = 0; i < count; ++i) {
        for (auto& field : fieldsOf(list.emplace_back())) {
            field.inReply.replace("%d", QByteArray::number(i));
            read(body, field);
        }
    }
    return count > 0;
}

// The fields that the order names come first, the others as their record lists them.
template <class Record>
std::optional<Request> setting(const char* name, const SystemParams& params, const QByteArray& order = {})
{
    if (!std::holds_alternative<Record>(params))
        return {};
    auto record = std::get<Record>(params);
    if constexpr (std::is_same_v<Record, AlarmParams>) {  // an armed camera watches all week
        record.schedule_enable = record.motion_armed > 0 || record.input_armed > 0;
        record.schedule.fill(-1);
    }
    auto fields = fieldsOf(record);
    const auto first = order.split(' ');
    std::ranges::stable_sort(fields, {},
                             [&](const Field& one) { return size_t(first.indexOf(one.inRequest)); });
    Request request(name);
    for (const auto& field : fields) {
        if (field.inRequest.isEmpty())
            continue;
        if (field.text)
            request.add(field.inRequest, *field.text, field.size);
        else
            request.add(field.inRequest, *field.number);
    }
    return request;
}

}  // namespace

// clang-format off
bool CCgiPacket::ParseNetwork(Body body, NetworkParams& record) { return readAll(body, fieldsOf(record)); }
bool CCgiPacket::ParseAlarm(Body body, AlarmParams& record) { return readAll(body, fieldsOf(record)); }
bool CCgiPacket::ParseUsers(Body body, UserParams& record) { return readAll(body, fieldsOf(record)); }
bool CCgiPacket::ParseDdns(Body body, DdnsParams& record) { return readAll(body, fieldsOf(record)); }
bool CCgiPacket::ParseFtp(Body body, FtpParams& record) { return readAll(body, fieldsOf(record)); }
bool CCgiPacket::ParseMail(Body body, MailParams& record) { return readAll(body, fieldsOf(record)); }
bool CCgiPacket::ParsePtz(Body body, PtzParams& record) { return readAll(body, fieldsOf(record)); }
bool CCgiPacket::ParseWifi(Body body, WifiSettings& record) { return readAll(body, fieldsOf(record)); }
// clang-format on

bool CCgiPacket::ParseRecordSchedule(Body body, RecordScheduleParams& record)
{
    return readAll(body, fieldsOf(record));
}

bool CCgiPacket::ParseDateTime(Body body, DateTimeParams& record)
{
    readWhatIsThere(body, fieldsOf(record));
    return true;
}

bool CCgiPacket::ParseStatus(Body body, StatusParams& record)
{
    if (!readAll(body, fieldsOf(record)))
        return false;
    record.app_version = record.oem_id = "non";
    readWhatIsThere(body, {{"app_version", record.app_version, 32}, {"oem_id", record.oem_id, 32}});
    return readAll(body, {{"sdstatus", record.sdstatus}, {"sdlevel", record.sdlevel}}) ||
           readAll(body, {{"record_sd_status", record.sdstatus}, {"sdfree", record.sdlevel}});
}

bool CCgiPacket::ParseWifiScan(Body body, std::vector<AccessPoint>& list)
{
    return readList(body, std::min(numberOf(body, "ap_number"), 50), list);
}

bool CCgiPacket::ParseRecordFileList(Body body, CardFileList& list)
{
    constexpr int most = 500;
    const int count = std::min(numberOf(body, "record_num0"), most);
    const int pageSize = std::min(numberOf(body, "PageSize"), most);
    list.recordCount = pageSize != 0 ? numberOf(body, "RecordCount") : count;
    list.pageCount = numberOf(body, "PageCount");
    list.pageIndex = numberOf(body, "PageIndex");
    list.pageSize = pageSize != 0 ? pageSize : count;
    return readList(body, pageSize > 0 ? std::min(count, pageSize) : count, list.files);
}

bool CCgiPacket::ParseCameraParams(Body body, CameraParams& record)
{
    if (isRefusal(body))
        return false;
    readWhatIsThere(body, fieldsOf(record));
    return true;
}

bool CCgiPacket::isRefusal(Body body)
{
    return numberOf(body, "result") != 0;
}

AlarmInfo CCgiPacket::alarmOf(Body body)
{
    const auto record = body.leftJustified(96, 0, true);
    const auto word = [&](int index) { return wordAt<quint32>(record, 4 * index); };
    return {word(0), {word(1), word(2), word(3)}, word(4), QString::fromUtf8(record.constData() + 20)};
}

std::optional<Request> Request::of(int messageType, const SystemParams& params)
{
    static const std::map<int, const char*> plain{
        {getCameraParams, "get_camera_params"}, {getParams, "get_params"}, {getSnapshot, "snapshot"},
        {restoreFactory, "restore_factory"},    {rebootCamera, "reboot"},  {getStatus, "get_status"},
        {getRecordSchedule, "get_record"},      {getMisc, "get_misc"},     {scanWifi, "wifi_scan"},
        {getAlarmLog, "get_alarmlog"}};
    switch (messageType) {
        case setUsers:
            return setting<UserParams>("set_users", params, "user1 user2 user3");
        case setWifi:
            return setting<WifiSettings>("set_wifi", params,
                                         "enable ssid encrypt defkey key1 key2 key3 key4 authtype keyformat "
                                         "key1_bits key2_bits key3_bits key4_bits");
        case setDateTime:
            return setting<DateTimeParams>("set_datetime", params);
        case setMail:
            return setting<MailParams>("set_mail", params);
        case setFtp:
            return setting<FtpParams>("set_ftp", params, "svr port user pwd mode");
        case setAlarm:
            return setting<AlarmParams>("set_alarm", params,
                                        "motion_armed motion_sensitivity input_armed ioin_level preset");
        case getCardFiles:
            return setting<CardPage>("get_record_file", params);
        case setRecordSchedule:
            return setting<RecordScheduleParams>("set_recordsch", params);
    }
    const auto found = plain.find(messageType);
    return found == plain.end() ? std::nullopt : std::optional<Request>(found->second);
}

Request& Request::add(const QByteArray& key, int number)
{
    return add(key, QString::number(number));
}

Request& Request::add(const QByteArray& key, const QString& text, int fieldSize)
{
    const auto value = text.toUtf8();
    const auto breaksOut = [](QChar one) { return one == '&' || one.category() == QChar::Other_Control; };
    spoilt_ |= value.size() >= fieldSize || std::ranges::any_of(text, breaksOut);
    text_ += key + '=' + value + '&';
    return *this;
}

QByteArray Request::withLogin(const QString& user, const QString& password) const
{
    auto whole = *this;
    whole.add("loginuse", user, 64).add("loginpas", password, 64).add("user", user).add("pwd", password);
    const QByteArray text = "GET /" + whole.text_;
    return whole.spoilt_ || text.size() >= longest ? QByteArray() : text;
}

bool Request::canCarryLogin(const QString& user, const QString& password)
{
    return !Request("check_user").withLogin(user, password).isEmpty();
}

}  // namespace camera
