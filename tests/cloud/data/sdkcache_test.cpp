#include "cloud/data/sdkcache.h"

#include "platform/preferences.h"
#include "support/folder.h"

#include <gtest/gtest.h>

using cloud::ZuvoSdkCache;

TEST(SdkConstants, ReplaceWhatIsNoMapAndIgnoreMissingTexts)
{
    const OwnDocuments documents;
    platform::preferences().set("kovraSdkConstant", QString("no map"));
    EXPECT_TRUE(ZuvoSdkCache::kovraSdkConstantKey("mqtt_port").isNull());

    ZuvoSdkCache::setKovraSdkConstantKey("mqtt_port", "1");
    ZuvoSdkCache::setKovraSdkConstantKey("mqtt_address", "broker");
    ZuvoSdkCache::setKovraSdkConstantKey("mqtt_port", "2");
    ZuvoSdkCache::setKovraSdkConstantKey("mqtt_port", {});
    ZuvoSdkCache::setKovraSdkConstantKey({}, "3");
    EXPECT_EQ(ZuvoSdkCache::kovraSdkConstantKey("mqtt_port"), "2");
    EXPECT_EQ(platform::preferences().value("kovraSdkConstant"),
              (QJsonObject{{"mqtt_address", "broker"}, {"mqtt_port", "2"}}));
}
