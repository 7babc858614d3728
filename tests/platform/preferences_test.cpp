#include "platform/preferences.h"
#include "platform/display.h"
#include "platform/fields.h"
#include "platform/notifications.h"
#include "support/folder.h"
#include "support/fulldisk.h"
#include "support/loop.h"

#include <QCoreApplication>

#include <gtest/gtest.h>

using namespace platform;

namespace {

struct PreferencesTest : testing::Test {
    OwnDocuments documents;
    Preferences store;
    const QString plain = documents.path("Preferences/preferences.json");
    const QString secrets = documents.path("Preferences/secrets.json");
};

struct Price {
    double perHour = 0;
    QString currency;

    static Fields<Price> fields() { return {{"perHour", &Price::perHour}, {"currency", &Price::currency}}; }
};

// A key store in memory, which may refuse.
struct Entry {
    std::optional<QByteArray> content = QByteArray();
    bool writable = true;

    KeyStore store()
    {
        return {[this](KeyStore::Found found) { found(content); },
                [this](const QByteArray& entry, KeyStore::Written written) {
                    if (writable)
                        content = entry;
                    written(writable);
                }};
    }
};

}  // namespace

TEST_F(PreferencesTest, KeepTypedValuesOnceWritten)
{
    store.set("text", "中文 \"x\"");
    store.set("flag", true);
    store.set("none", 0);
    store.set("time", Q_INT64_C(9007199254740993));
    store.set("price", toJson(Price{0.538, "CNY"}));
    store.set("gone", "x");
    ASSERT_TRUE(store.synchronize());
    store.set("gone", QString());
    ASSERT_TRUE(store.synchronize());
    store.set("text", "never written");
    store.reload();
    EXPECT_EQ(store.text("text"), "中文 \"x\"");
    EXPECT_TRUE(store.flag("flag"));
    EXPECT_EQ(store.value("none"), 0);
    EXPECT_EQ(store.integer("time"), 9007199254740993);
    EXPECT_EQ(fromJson<Price>(store.value("price")).perHour, 0.538);
    EXPECT_TRUE(store.value("gone").isUndefined());
    EXPECT_FALSE(store.flag("gone"));
}

TEST_F(PreferencesTest, TellObserversOfEverySetUntilTheyEnd)
{
    QStringList heard;
    Registration once;
    once = store.observe("mode", [&](const QJsonValue& value) {
        heard += "once " + textOf(value);
        once.reset();
    });
    const auto always = store.observe("mode", [&](const QJsonValue& value) {
        heard += textOf(value);
        EXPECT_EQ(store.text("mode"), textOf(value));
    });
    QVariantList changes;
    const auto all =
        observe(preferencenotice::didChange, [&](const Notice& notice) { changes += notice.info; });
    store.set("mode", "a");
    store.set("mode", "a");
    store.set("other", "b");
    store.remove("mode");
    EXPECT_EQ(heard, QStringList({"once a", "a", "a", ""}));
    ASSERT_EQ(changes.size(), 4);
    const QVariantMap other{{preferencenotice::key, "other"}, {preferencenotice::value, "b"}};
    EXPECT_EQ(changes[2], other);
    EXPECT_EQ(changes[3], (QVariantMap{{preferencenotice::key, "mode"}}));
}

TEST_F(PreferencesTest, TellTheNewestValueWhenAnObserverSetsItAnew)
{
    QString last;
    const auto corrects = store.observe("mode", [&](const QJsonValue& value) {
        if (textOf(value) == "wrong")
            store.set("mode", "right");
    });
    const auto listens = store.observe("mode", [&](const QJsonValue& value) { last = textOf(value); });
    store.set("mode", "wrong");
    EXPECT_EQ(last, "right");
}

TEST_F(PreferencesTest, KeepSecretsInAFileForTheOwnerOnly)
{
    store.set("token", "s3cret");
    store.set("name", "x");
    store.synchronize();
    EXPECT_TRUE(readFile(plain)->contains("s3cret"));
    store.declareSecrets({"token"});
    ASSERT_TRUE(store.synchronize());
    EXPECT_EQ(readFile(plain), R"({"name":"x"})");
    const auto others = QFile::ReadGroup | QFile::WriteGroup | QFile::ReadOther | QFile::WriteOther;
    EXPECT_EQ(QFile::permissions(secrets) & others, QFile::Permissions());
    store.reload();
    EXPECT_EQ(store.text("token"), "s3cret");
}

TEST_F(PreferencesTest, MoveSecretsToTheKeyStoreAndBackWhenItRefuses)
{
    store.declareSecrets({"token", "password", "hubs"});
    store.set("token", "new");
    store.synchronize();

    Entry entry{R"({"password":"kept","token":"old"})"};
    bool open = false;
    store.openKeyStore(entry.store(), [&] { open = true; });
    ASSERT_TRUE(open);
    EXPECT_EQ(store.text("token"), "new");
    EXPECT_EQ(store.text("password"), "kept");
    EXPECT_TRUE(until([&] { return !QFile::exists(secrets); }));
    EXPECT_TRUE(entry.content->contains("new"));

    entry.writable = false;
    store.remove("password");
    store.synchronize();
    EXPECT_TRUE(until([&] { return QFile::exists(secrets); }));

    // The next start finds the old entry, but what was removed stays removed.
    store.reload();
    entry.writable = true;
    store.openKeyStore(entry.store(), [] {});
    EXPECT_EQ(store.text("password"), "");
    EXPECT_EQ(store.text("token"), "new");

    // The program ends before the key store has answered.
    store.set("token", "last");
    store.finish();
    store.reload();
    EXPECT_EQ(store.text("token"), "last");

    // Passwords by hub, one of them set while the store couldn't be read.
    store.set("hubs", QStringLiteral(R"({"b":"new","c":"new"})"));
    store.finish();
    store.reload();
    Entry hubs{R"({"hubs":"{\"a\":\"old\",\"b\":\"old\"}"})"};
    store.openKeyStore(hubs.store(), [] {});
    EXPECT_EQ(store.text("hubs"), R"({"a":"old","b":"new","c":"new"})");

    store.reload();
    Entry missing{std::nullopt};
    store.openKeyStore(missing.store(), [] {});
    EXPECT_EQ(store.text("token"), "last");
}

TEST_F(PreferencesTest, RemoveASecretThoughTheKeyStoreNeverAnswers)
{
    const QByteArray entry = R"({"hub":"kept","token":"s3cret"})";
    const KeyStore slow{[&](KeyStore::Found found) { found(entry); }, [](const QByteArray&, const auto&) {}};
    store.declareSecrets({"token", "hub"});
    store.openKeyStore(slow, [] {});
    store.set("token", "");
    EXPECT_TRUE(store.synchronizeRemoval());
    store.reload();  // the program was killed
    store.openKeyStore(slow, [] {});
    EXPECT_EQ(store.text("token") + store.text("hub"), "kept");
}

// At each it may ask the user for a password.
TEST_F(PreferencesTest, GiveTheKeyStoreOneEntryAfterTheOther)
{
    std::vector<std::pair<QByteArray, KeyStore::Written>> given;
    const KeyStore slow{
        [](KeyStore::Found found) { found(QByteArray()); },
        [&](const QByteArray& entry, KeyStore::Written written) { given.emplace_back(entry, written); }};
    const auto change = [&](const char* token) {
        store.set("token", token);
        store.synchronize();
        QCoreApplication::processEvents();
    };
    store.declareSecrets({"token"});
    store.openKeyStore(slow, [] {});
    change("first");
    change("second");
    ASSERT_EQ(given.size(), 1U);
    given[0].second(true);
    QCoreApplication::processEvents();
    ASSERT_EQ(given.size(), 2U);
    EXPECT_TRUE(given[1].first.contains("second"));
    change("third");
    given[1].second(false);
    QCoreApplication::processEvents();
    EXPECT_EQ(given.size(), 2U);
    EXPECT_TRUE(readFile(secrets)->contains("third"));
}

TEST_F(PreferencesTest, PutABrokenFileAside)
{
    writeFile(plain, "{\"a\": 1");
    store.reload();
    EXPECT_EQ(store.integer("a"), 0);
    store.set("a", 2);
    EXPECT_TRUE(store.synchronize());
    EXPECT_EQ(readFile(plain), R"({"a":2})");
    EXPECT_EQ(readFile(plain + ".broken"), "{\"a\": 1");
}

TEST_F(PreferencesTest, LeaveNoRemovedSecretOnAFullDisk)
{
    store.declareSecrets({"token", "hub"});
    store.set("token", "s3cret");
    store.set("hub", "kept");
    ASSERT_TRUE(store.synchronize());
    {
        const testing_support::FullDisk full(0);
        store.set("token", "");
        EXPECT_FALSE(store.synchronize());
        EXPECT_TRUE(readFile(secrets)->contains("s3cret")) << "what only changes keeps its old place";
        EXPECT_FALSE(store.synchronizeRemoval());
        EXPECT_FALSE(QFile::exists(secrets));
    }
    EXPECT_TRUE(store.synchronize());
    store.reload();
    EXPECT_EQ(store.text("token"), "");
    EXPECT_EQ(store.text("hub"), "kept");
}

TEST_F(PreferencesTest, SayOnceThatNeitherTheKeyStoreNorTheDiskTakesThem)
{
    static struct : Display {
        mutable int alerts = 0;
        void alert(const QString&, const QString&, const QString&) const override { ++alerts; }
    } display;
    QCoreApplication::processEvents();  // of earlier tests
    Display::fillIn(display);
    display.alerts = 0;  // of an earlier run
    store.declareSecrets({"token"});
    Entry entry;
    for (const int alerts : {1, 2}) {  // there is room again in between
        entry.writable = true;
        store.openKeyStore(entry.store(), [] {});
        QCoreApplication::processEvents();
        entry.writable = false;
        const testing_support::FullDisk full(0);
        for (const auto* token : {"first", "second"}) {
            store.set("token", QString(token) + QString::number(alerts));
            store.synchronize();
            EXPECT_TRUE(until([&] { return display.alerts == alerts; }));
            QCoreApplication::processEvents();
        }
        EXPECT_EQ(display.alerts, alerts);
    }
}

TEST_F(PreferencesTest, KeepNoCopiesOfSecrets)
{
    const QStringList copies{secrets + ".broken", secrets + ".aB3xYz", secrets};
    for (const auto& copy : copies)
        writeFile(copy, R"({"token": "s3cret")");
    store.reload();
    EXPECT_EQ(store.text("token"), "");
    for (const auto& copy : copies)
        EXPECT_FALSE(QFile::exists(copy)) << copy.toStdString();
}
