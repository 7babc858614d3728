#pragma once

#include <QString>

#include <array>
#include <variant>
#include <vector>

// What a camera's replies hold, and what the requests that set it carry.
namespace camera {

using Schedule = std::array<int, 21>;  // three words for each day, from Sunday on

struct NetworkParams {
    QString ip{}, mask{}, gateway{}, dns1{}, dns2{};
    int dhcpen = 0, port = 0;
};

struct AlarmParams {
    int motion_armed = 0, motion_sensitivity = 0, input_armed = 0, ioin_level = 0, iolinkage = 0;
    int ioout_level = 0, presetsit = 0, mail = 0, snapshot = 0, record = 0, upload_interval = 0;
    int schedule_enable = 0;
    Schedule schedule{};
};

struct UserParams {
    QString user1{}, pwd1{}, user2{}, pwd2{}, user3{}, pwd3{};
};

struct StatusParams {
    QString sys_ver{}, app_version{}, oem_id{}, alias{}, deviceid{};
    int alarm_status = 0, sdstatus = 0, sdtotal = 0, sdlevel = 0;
    QString mac{}, wifimac{};
    int dns_status = 0, upnp_status = 0;
};

struct DateTimeParams {
    int now = 0, tz = 0, ntp_enable = 0;
    QString ntp_svr{};
};

struct DdnsParams {
    int service = 0;
    QString user{}, pwd{}, host{}, proxy_svr{};
    int mode = 0, proxy_port = 0, status = 0;
};

struct FtpParams {
    QString svr{}, user{}, pwd{}, dir{};
    int port = 0, mode = 0, upload_interval = 0;
};

struct MailParams {
    QString svr{}, user{}, pwd{}, sender{}, receiver1{}, receiver2{}, receiver3{}, receiver4{};
    int port = 0, ssl = 0;
};

struct RecordScheduleParams {
    int record_cover_enable = 0, record_timer = 0, record_size = 0, record_time_enable = 0;
    Schedule schedule{};
    int record_sd_status = 0, sdtotal = 0, sdfree = 0;
};

struct PtzParams {
    int led_mode = 0, ptz_center_onstart = 0, ptruntimes = 0, ptz_patrol_rate = 0, ptz_patrol_up_rate = 0;
    int ptz_patrol_down_rate = 0, ptz_patrol_left_rate = 0, ptz_patrol_right_rate = 0, ptz_disppreset = 0;
    int preset_onstart = 0;
};

struct tag_STRU_WIFI_PARAMS {
    int enable = 0;
    QString ssid{};
    int channel = 0;  // no reply holds it
    int mode = 0, authtype = 0, encrypt = 0, keyformat = 0, defkey = 0;
    QString key1{}, key2{}, key3{}, key4{};
    int key1_bits = 0, key2_bits = 0, key3_bits = 0, key4_bits = 0;
    QString wpa_psk{};
};
using WifiSettings = tag_STRU_WIFI_PARAMS;

struct AccessPoint {
    QString ssid{}, mac{};
    int security = 0;
    QString dbm0{}, dbm1{};
    int mode = 0, channel = 0;
};

struct CardFile {
    QString name{};
    int size = 0;
};

struct CardFileList {
    int recordCount = 0, pageCount = 0, pageIndex = 0, pageSize = 0;
    std::vector<CardFile> files{};
};

struct CardPage {
    int pageIndex = 0, pageSize = 0;
};

struct CameraParams {
    int resolution = 0, vbright = 0, vcontrast = 0, vhue = 0, vsaturation = 0, OSDEnable = 0, mode = 0,
        flip = 0;
};

// A plain alarm has only its value, in Enable.
struct AlarmInfo {
    quint32 Enable = 0;
    std::array<quint32, 3> SensorID{};
    quint32 LinkPreset = 0;
    QString SensorName{};
};

// What SetSystemParams asks for. Those that set something take the record of that name, and getCardFiles
// takes a CardPage.
enum MessageType {
    getCameraParams = 2,
    getParams = 4,
    getSnapshot = 5,
    rebootCamera = 8,
    restoreFactory = 9,
    setUsers = 10,
    setWifi = 11,
    setDateTime = 12,
    getStatus = 13,
    getMisc = 14,
    setMail = 16,
    setFtp = 17,
    setAlarm = 18,
    scanWifi = 20,
    getAlarmLog = 21,
    getRecordSchedule = 22,
    getCardFiles = 23,
    setRecordSchedule = 28,
};
using SystemParams = std::variant<std::monostate, UserParams, WifiSettings, DateTimeParams, MailParams,
                                  FtpParams, AlarmParams, CardPage, RecordScheduleParams>;

// The codes of what a camera sends.
enum ReplyCode {
    statusReply = 0x6001,
    paramsReply = 0x6002,
    cameraParamsReply = 0x6003,
    recordScheduleReply = 0x6006,
    cardFilesReply = 0x6007,
    setUsersReply = 0x600E,
    setWifiReply = 0x6011,
    snapshotReply = 0x6015,
    formatCardReply = 0x6028,
    wifiScanReply = 0x602A,
    alarmNotice = 0x6040,
    videoKindNotice = 0x6040,  // to ParamNotify, from the channel itself
    checkUserReply = 0x60A0,
};

}  // namespace camera
