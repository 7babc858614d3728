#include "model/stmodel.h"

#include "model/mode.h"
#include "model/room.h"
#include "support/folder.h"
#include "ui/kit/image.h"

#include <QDir>

#include <gtest/gtest.h>

using namespace model;

namespace {

struct StModelTest : testing::Test {
    OwnDocuments documents;
};

struct Message : STModel<Message> {
    QString text;
    int count = 0;
    QStringList pictures;

    static platform::Fields<Message> fields()
    {
        return {{"text", &Message::text}, {"count", &Message::count}, {"pictures", &Message::pictures}};
    }
};

KRRoom room(const QString& id, const QString& name)
{
    KRRoom room;
    room.roomId = id;
    room.roomName = name;
    return room;
}

QStringList names(const std::optional<std::vector<KRRoom>>& rooms)
{
    QStringList names;
    for (const auto& room : rooms.value())
        names += room.roomName;
    return names;
}

}  // namespace

TEST_F(StModelTest, KeepsOneRowForEachKey)
{
    const QString name = "Tom's \"room\"'); drop table krroomtable; --客厅";
    EXPECT_EQ(KRRoom::selectAll(), std::nullopt);
    EXPECT_EQ(KRRoom::selectWithColumn("roomId"), std::nullopt);
    EXPECT_TRUE(KRRoom::getDBColumns().empty());
    EXPECT_FALSE(room("1", "a").update());
    EXPECT_FALSE(KRRoom::removeAll());
    EXPECT_TRUE(room("1", name).insert());
    EXPECT_TRUE(room("1", "other").insert());
    EXPECT_TRUE(room("it's", "b").insert());
    const auto columns = KRRoom::getDBColumns();
    ASSERT_EQ(columns.size(), 5u);
    EXPECT_EQ(columns[0].name + columns[0].type, "id_text");
    EXPECT_EQ(names(KRRoom::selectAll()), QStringList({name, "b"}));
    EXPECT_EQ(names(KRRoom::selectWithCondition({{"roomName", name}, {"roomId", "1"}})), QStringList({name}));
    EXPECT_EQ(names(KRRoom::selectWithCondition({}, "roomName")), QStringList({"b", name}));
    EXPECT_EQ(KRRoom::selectWithCondition({{"nonsense", "nonsense"}}), std::nullopt);

    EXPECT_TRUE(room("it's", "c'").update());
    STDBUtil::closeDB();
    EXPECT_EQ(KRRoom::roomWithId("it's")->roomName, "c'");
    EXPECT_EQ(KRRoom::roomWithId("2"), std::nullopt);
    EXPECT_EQ(room("3", "d").propertyDictionary(), QJsonObject({{"roomId", "3"}, {"roomName", "d"}}));
    EXPECT_TRUE(room("it's", "").remove());
    EXPECT_FALSE(KRRoom::existsById("it's"));
    EXPECT_TRUE(KRRoom::existsById("1"));
    EXPECT_TRUE(KRRoom::removeWithCondition({}));
    EXPECT_TRUE(KRRoom::selectAll()->empty());
    EXPECT_TRUE(QFile::exists(documents.path("DBFile/App.sqlite")));
}

TEST_F(StModelTest, AddsRecordsWithoutAKey)
{
    Message message;
    message.pictures = {"a'b"};
    EXPECT_TRUE(message.insert());
    message.text = "x";
    message.count = 3;
    EXPECT_TRUE(message.insert());
    EXPECT_TRUE(message.update());
    EXPECT_TRUE(message.remove());
    const auto all = Message::selectAll().value();
    ASSERT_EQ(all.size(), 2u);
    EXPECT_EQ(all[0].text, "");
    EXPECT_EQ(all[0].pictures, QStringList{"a'b"});
    EXPECT_EQ(all[1].count, 3);
    EXPECT_EQ(Message::selectWithCondition({{"count", "3"}, {"text", "x"}})->size(), 1u);

    using List = QJsonArray;
    EXPECT_EQ(Message::selectWithColumn("pictures", {{"text", ""}}), List{QJsonValue(List{"a'b"})});
    EXPECT_EQ(Message::selectWithColumn("count", {}, "count"), List({3, 0}));
    EXPECT_EQ(Message::selectWithColumn("text", {}, "text"), List({"x", ""}));
    EXPECT_EQ(Message::selectWithColumn("nonsense"), std::nullopt);
}

TEST_F(StModelTest, FollowsAClassThatGainsFields)
{
    auto& database = STDBUtil::getDatabase();
    ASSERT_TRUE(
        database.exec("create table krroomtable(id_ text ,roomId text,roomName text);"
                      "insert into krroomtable values('1', '1', 'old')"));
    auto added = room("2", "new");
    added.roomIcon = "icon";
    EXPECT_TRUE(added.insert());
    EXPECT_EQ(names(KRRoom::selectAll()), QStringList({"old", "new"}));
    EXPECT_EQ(KRRoom::roomWithId("2")->roomIcon, "icon");
    added.roomId = "1";
    EXPECT_TRUE(added.update());
    EXPECT_EQ(KRRoom::roomWithId("1")->roomIcon, "icon");
}

TEST_F(StModelTest, OutlivesARolledBackTransaction)
{
    {
        platform::Transaction transaction(STDBUtil::getDatabase());
        EXPECT_TRUE(room("1", "a").insert());
    }
    EXPECT_TRUE(room("2", "b").insert());
    EXPECT_EQ(names(KRRoom::selectAll()), QStringList{"b"});
}

TEST_F(StModelTest, BeginsADamagedDatabaseAnewAndReportsOneThatCantBeOpened)
{
    const auto path = documents.path("DBFile/App.sqlite");
    platform::writeFile(path, QByteArray(4096, 'x'));
    EXPECT_TRUE(room("1", "a").insert());
    EXPECT_EQ(names(KRRoom::selectAll()), QStringList{"a"});

    STDBUtil::closeDB();
    platform::removePath(path);
    QDir().mkdir(path);
    EXPECT_FALSE(room("1", "a").insert());
    EXPECT_EQ(KRRoom::selectAll(), std::nullopt);
}

TEST(ModeTest, IsNamedAndPicturedByItsDescription)
{
    const struct {
        const char* desc;
        const char* name;
        const char* icon;
        bool isDefault;
    } cases[] = {
        {"default_回家", "回家", "zuvo_main_interface_home_small.png", true},
        {"default_睡眠", "睡眠", "zuvo_main_interface_sleep_small.png", true},
        {"看电影", "看电影", "zuvo_main_interface_other_small.png", false},
        {"a_default_b_旅游", "旅游", "zuvo_main_interface_travel_small.png", true},
    };
    for (const auto& [desc, name, icon, isDefault] : cases) {
        KRMode mode;
        mode.desc = desc;
        EXPECT_EQ(mode.name(), name);
        EXPECT_EQ(mode.icon(), icon);
        EXPECT_EQ(mode.isDefault(), isDefault);
        EXPECT_FALSE(ui::Image::named(mode.icon()).isNull());
        mode.ownIcon = "own.png";
        EXPECT_EQ(mode.icon(), "own.png");
    }
}
