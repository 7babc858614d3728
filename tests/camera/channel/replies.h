/*
 * Builds replies in the form of script lines, "var name=value;", which carry a prefix for alarm
 * and wifi and none for status. Within one reply the numbers differ, so a reader that takes one
 * setting for another shows it.
 */
#pragma once

#include <QByteArray>

// Replies as cameras write them.
namespace replies {

// "a=1 b=\"x\"" becomes a line for each.
inline QByteArray lines(const QByteArray& prefix, const QByteArray& settings)
{
    QByteArray body;
    // A blank separates the settings, so none of the values may contain one.
    for (const auto& setting : settings.split(' '))
        body += "var " + prefix + setting + ";\r\n";
    return body;
}

inline QByteArray schedule(const QByteArray& prefix)
{
    QByteArray body;
    int value = 100;
    for (const auto day : {"sun", "mon", "tue", "wed", "thu", "fri", "sat"}) {
        // Three words a day for seven days: with the prefix alarm_, alarm_schedule_sun_0 is 100
        // and alarm_schedule_sat_2 is 120.
        for (const auto word : {"_0=", "_1=", "_2="})
            body += lines(prefix + "schedule_" + day + word, QByteArray::number(value++));
    }
    return body;
}

inline const QByteArray alarm =
    lines("alarm_",
          "motion_armed=1 motion_sensitivity=2 input_armed=3 ioin_level=4 iolinkage=5 ioout_level=6 "
          "presetsit=7 mail=8 snapshot=9 record=10 upload_interval=11 schedule_enable=12") +
    schedule("alarm_");
inline const QByteArray wifi =
    lines("wifi_", R"(enable=1 ssid="家" mode=2 authtype=3 encrypt=4 keyformat=5 defkey=6 key1="a" key2="b" )"
                   R"(key3="c" key4="d" key1_bits=7 key2_bits=8 key3_bits=9 key4_bits=10 wpa_psk="Sesame")");

inline QByteArray status(const QByteArray& version = "1.2.3")
{
    return "var sys_ver=\"" + version + "\";\r\n" +
           lines("",
                 R"(alias="door" deviceid="ID" wifimac="W" mac="M" alarm_status=1 sdtotal=2 upnp_status=3 )"
                 "dns_status=4 record_sd_status=5 sdfree=6");
}

}  // namespace replies
