#include "model/userdefault.h"

#include "platform/settings.h"
#include "support/folder.h"

#include <gtest/gtest.h>

#include <QDateTime>

using namespace model;

namespace {

struct UserDefaultTest : testing::Test {
    OwnDocuments documents;
    const ZDUserDefault& store = ZDUserDefault::sharedDefault();

    QString fileNamed(const QString& name)
    {
        return QString::fromUtf8(platform::readFile(documents.path("Preferences/" + name)).value_or(""));
    }
};

}  // namespace

TEST_F(UserDefaultTest, KeepsLoginsAndTheirSecretsApart)
{
    EXPECT_FALSE(store.isLoggedIn());
    store.setUserInfo("13800000000", "pa\"ss");
    store.logIn("t0ken", 3600'000);
    store.setGwPwd("hubpass", "HUB1");
    store.elecPrice.set("0.538");
    ASSERT_TRUE(store.synchronize());
    EXPECT_TRUE(store.isLoggedIn());
    EXPECT_EQ(store.userPassword(), "pa\"ss");
    for (const auto* secret : {"t0ken", "pa", "hubpass"}) {
        EXPECT_FALSE(fileNamed("preferences.json").contains(secret)) << secret;
        EXPECT_TRUE(fileNamed("secrets.json").contains(secret)) << secret;
    }

    const qint64 now = QDateTime::currentSecsSinceEpoch();
    EXPECT_NEAR(store.expiredTime().toLongLong(), now + 3600, 2);
    store.logIn("t0ken", 30 * 24 * 3600);  // a cloud that counts seconds
    EXPECT_NEAR(store.expiredTime().toLongLong(), now + 30 * 24 * 3600, 2);
    store.expiredTime.set(QString::number(now - 1));
    EXPECT_FALSE(store.isLoggedIn());
    store.expiredTime.set(QString::number(now + 100));
    store.logOut();
    EXPECT_FALSE(store.isLoggedIn());
    EXPECT_EQ(store.userName(), "13800000000");
    EXPECT_EQ(store.userPassword(), "");
    EXPECT_FALSE(fileNamed("secrets.json").contains("t0ken"));
}

TEST_F(UserDefaultTest, GivesHubsWithoutAPasswordTheirFirstOne)
{
    platform::changeSetting("hub.password", "firstone");
    EXPECT_EQ(store.gwPwdForGwId("HUB1"), "firstone");
    EXPECT_EQ(store.gwPwdForGwId({}), "firstone");
    store.setGwPwd("secret", {});
    store.setGwPwd("secret", "HUB1");
    store.setGwPwd({}, "HUB2");
    platform::changeSetting("hub.password", "other");
    EXPECT_EQ(store.gwPwdForGwId("HUB1"), "secret");
    EXPECT_EQ(store.gwPwdForGwId("HUB2"), "firstone");
    store.setGwPwd("changed", "hub2");
    EXPECT_EQ(store.gwPwdForGwId("HUB2"), "changed") << "ids mean the same in any letter case";
    EXPECT_EQ(store.gwPwdForGwId("HUB3"), "other");
    EXPECT_EQ(store.gwPwdForGwId({}), "other");
}

TEST_F(UserDefaultTest, KeepsHubPasswordsForEachUser)
{
    platform::changeSetting("hub.password", "firstone");
    const QString earlier = R"({"HUB1":"anns"})";
    platform::preferences().set("gwPwdStr", earlier);  // from before they were kept by user
    store.setUserInfo("ann", "x");
    EXPECT_EQ(store.gwPwdForGwId("hub1"), "anns") << "nobody's name was stored";
    store.setGwPwd("new", "HUB1");
    store.setUserInfo("bob", "x");
    EXPECT_EQ(store.gwPwdForGwId("HUB1"), "firstone");
    store.setGwPwd("bobs", "HUB1");

    platform::preferences().set("gwPwdStr", R"({"HUB2":"bobs too"})");
    store.setUserInfo("ann", "x");
    EXPECT_EQ(store.gwPwdForGwId("HUB1"), "new");
    EXPECT_EQ(store.gwPwdForGwId("HUB2"), "firstone") << "bob's name was stored";
    store.setUserInfo("bob", "x");
    EXPECT_EQ(store.gwPwdForGwId("HUB1") + store.gwPwdForGwId("HUB2"), "bobsbobs too");
    EXPECT_FALSE(fileNamed("preferences.json").contains("bobs"));
}

TEST_F(UserDefaultTest, KeepsMapsByUserAndDevice)
{
    EXPECT_EQ(store.cameraResorutionForUser("u", "A"), 3);
    store.setCameraResorution(2, "u", "A");
    EXPECT_EQ(store.cameraResorutionForUser("u", "A"), 2);
    EXPECT_EQ(store.cameraResorutionForUser("u", "B"), std::nullopt);
    EXPECT_EQ(store.cameraResorutionForUser("v", "A"), 3);

    store.pellik2TapForUser.set(true, "u", "ep.1");
    store.pellik2TapForUser.set(true, "u", "ep2");
    store.pellik2TapForUser.set(false, "u", "ep2");
    store.pellik2TapForUser.set(true, {}, "ep3");
    store.pellik2TapForUser.set(true, "u", {});
    platform::preferences().reload();  // maps are written with each change
    EXPECT_EQ(platform::preferences().text("pellik2TapStr"), R"({"u":{"ep.1":true,"ep2":false}})");
    EXPECT_TRUE(store.pellik2TapForUser("u", "ep.1"));
    EXPECT_FALSE(store.pellik2TapForUser("u", "ep2"));
    EXPECT_FALSE(store.pellik2TapForUser("v", "ep.1"));
    EXPECT_FALSE(store.pellik3TapForUser("u", "ep.1"));

    platform::preferences().set("kickQuiltTipStr", "{\"broken");
    EXPECT_FALSE(store.quiltTipStatus("ep1"));
    store.quiltTipStatus.set(true, "ep1");
    EXPECT_EQ(platform::preferences().text("kickQuiltTipStr"), R"({"ep1":true})");
}

TEST_F(UserDefaultTest, TellsWhenAUserCallsAMode)
{
    QStringList heard;
    const auto watching = store.modeCalledForUser.observe(
        [&] { heard += store.modeCalledForUser("u") + "/" + store.modeCalledForUser("v"); });
    store.modeCalledForUser.set("12", "u");
    store.modeCalledForUser.set("13", "v");
    store.modeCalledForUser.set({}, "u");
    store.modeCalledForUser.set("14", {});
    EXPECT_EQ(heard, QStringList({"12/", "12/13"}));
}

TEST_F(UserDefaultTest, MakesFoldersInsideTheDocumentsOnly)
{
    EXPECT_EQ(ZDPrimeConstant::appDocumentPath(), "");
    store.appId.set("hub 1");
    EXPECT_EQ(ZDPrimeConstant::appDocumentPath(), documents.path("hub 1"));
    EXPECT_TRUE(QFile::exists(documents.path("hub 1")));
    store.appId.set("../hub");
    EXPECT_EQ(ZDPrimeConstant::appDocumentPath(), "");
}
