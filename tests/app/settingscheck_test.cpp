#include "app/settingscheck.h"

#include "platform/settings.h"

#include <QJsonArray>

#include <gtest/gtest.h>

TEST(SettingsCheck, NamesWhatIsMissingOrOfTheWrongKind)
{
    const auto found = [] {
        const auto faults = app::checkSettings();
        return (faults.fatal.join('|') + '/' + faults.others.join('|')).toStdString();
    };
    ASSERT_EQ(found(), "/");
    const struct {
        const char* key;
        QJsonValue value;
        const char* fault;
    } cases[] = {
        {"developer.secret", "", "the setting \"developer.secret\" is missing/"},
        {"cloud.data", "10.77.0.2", "the setting \"cloud.data\" must be an address (https://…)/"},
        {"mqtt.port", "11883", "/the setting \"mqtt.port\" must be a port number"},
        {"deviceKeys.camera", "8x",
         "/the setting \"deviceKeys.camera\" must be a text of hexadecimal digits"},
        {"ir.bitOrder", QJsonArray{0, 1},
         "/the setting \"ir.bitOrder\" must be a list of the numbers 0 to 7"},
        {"phone.ownCamera", "no", "/the setting \"phone.ownCamera\" must be true or false"},
        {"desk", QJsonValue::Undefined, "/"},
    };
    for (const auto& [key, value, fault] : cases) {
        const auto usual = platform::setting(key);
        platform::changeSetting(key, value);
        EXPECT_EQ(found(), fault) << key;
        platform::changeSetting(key, usual);
    }
}
