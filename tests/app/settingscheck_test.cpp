#include "app/settingscheck.h"

#include "platform/settings.h"

#include <QFile>
#include <QJsonArray>
#include <QTemporaryDir>

#include <gtest/gtest.h>

TEST(SettingsCheck, NamesWhatIsMissingOrOfTheWrongKind)
{
    const auto found = [] {
        const auto faults = app::checkSettings();
        return (faults.fatal.join('|') + '/' + faults.others.join('|')).toStdString();
    };
    const QTemporaryDir folder;
    QFile certificate(folder.filePath("own.pem"));
    ASSERT_TRUE(certificate.open(QFile::WriteOnly));
    certificate.write("-----END CERTIFICATE-----");
    certificate.close();
    platform::changeSetting("certificates", QJsonArray{certificate.fileName()});
    ASSERT_EQ(found(), "/");
    const struct {
        const char* key;
        QJsonValue value;
        const char* fault;
    } cases[] = {
        {"developer.secret", "", "the setting \"developer.secret\" is missing/"},
        {"cloud.data", "10.77.0.2", "the setting \"cloud.data\" must be an address (https://…)/"},
        {"cloud.mall", "http://10.77.0.2/mall",
         "/the setting \"cloud.mall\" must be HTTPS (https://…) to be safe"},
        {"certificates", QJsonArray{certificate.fileName(), "/gone.pem"},
         "/the setting \"certificates\" must be a list of files with certificates (PEM): /gone.pem can't be "
         "read or has none"},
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
    platform::loadSettings();
}
