#include "platform/settings.h"
#include "support/folder.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(Settings, LeadToTheSimulatorByDefault)
{
    ASSERT_EQ(loadSettings(), "");
    EXPECT_TRUE(settingText("cloud.data").startsWith("https://" + settingText("hosts.cloud") + ":8443/"));
    EXPECT_EQ(settingInteger("mqtt.port"), 11883);
    EXPECT_EQ(settingText("developer.key").size(), 32);
    changeSetting("mqtt.port", 5);
    EXPECT_EQ(settingInteger("mqtt.port"), 5);
    ASSERT_EQ(loadSettings(), "");
    EXPECT_EQ(settingInteger("mqtt.port"), 11883);
    EXPECT_EQ(settingText("no.such.key"), QString());
}

TEST(Settings, NameFileAndLineOfAFaultAndStayAsTheyWere)
{
    const OwnDocuments documents;
    const QString path = documents.path("broken.json");
    struct Case {
        QByteArray content;
        QString where;
    };
    for (const auto& [content, where] :
         std::initializer_list<Case>{{"{\n\"mqtt\": {\n\"port\": }}", ":3: "},
                                     {"{\"a\": 1,\n\"b\": \"${a}${no.key}\"}", ":2: "},
                                     {"[]", ":1: "},
                                     {"", ":1: "}}) {
        writeFile(path, content);
        const auto fault = loadSettings(path);
        EXPECT_TRUE(fault.startsWith(path + where)) << fault.toStdString();
    }
    EXPECT_TRUE(loadSettings(documents.path("missing.json")).contains("missing.json"));
    EXPECT_EQ(settingInteger("mqtt.port"), 11883);
}
