#include "platform/fields.h"

#include <gtest/gtest.h>

using namespace platform;

namespace {

enum class Kind { Plain = 1, Night = 2 };

struct Base {
    virtual ~Base() = default;
    QString id;
};

struct Action {
    QString device;
    std::optional<int> delay;
    QList<Action> then;

    static Fields<Action> fields()
    {
        return {{"device", &Action::device}, {"delay", &Action::delay}, {"then", &Action::then}};
    }
};

struct Scene : Base {
    QString name;
    int floor = 7;
    bool on = false;
    Kind kind = Kind::Plain;
    qint64 time = 0;
    double level = 0;
    QByteArray key;
    QStringList tags;
    QMap<QString, double> limits;
    Action first;
    std::shared_ptr<Action> last;
    QJsonObject extras;

    static Fields<Scene> fields()
    {
        return {
            {"id", &Scene::id, "scene_id"}, {"name", &Scene::name},
            {"floor", &Scene::floor},       {"on", &Scene::on},
            {"kind", &Scene::kind},         {"time", &Scene::time},
            {"level", &Scene::level},       {"key", &Scene::key},
            {"tags", &Scene::tags},         {"limits", &Scene::limits},
            {"first", &Scene::first},       {"last", &Scene::last},
            {"order", &Scene::extras},
        };
    }
};

const QByteArray full =
    R"({"first":{"delay":0,"device":"a'b","then":[{"device":"\"","then":[]}]},"floor":-2,"key":"AP8=","kind":2,)"
    R"("last":{"device":"z","then":[]},"level":0.1,"limits":{"x":1.5},"name":"晚安","on":true,"order":{"a":[null]},)"
    R"("scene_id":"","tags":["1","2"],"time":9007199254740993})";

}  // namespace

TEST(Fields, SurviveJsonAndTable)
{
    const auto scene = fromJson<Scene>(parseJson(full));
    EXPECT_EQ(scene.kind, Kind::Night);
    EXPECT_EQ(scene.first.then[0].device, "\"");
    EXPECT_EQ(writeJson(toJson(scene)), full);

    Database db;
    ASSERT_TRUE(db.open(":memory:"));
    ASSERT_TRUE(prepareTable<Scene>(db, "scenes", "id_ text"));
    const QByteArray names = columnNames<Scene>();
    const auto marks = QByteArray("?,").repeated(int(fieldsOf<Scene>().size())).chopped(1);
    auto insert = db.query("insert into scenes(" + names + ") values(" + marks + ")");
    bindFields(scene, insert);
    insert.next();
    ASSERT_FALSE(insert.failed()) << db.error().toStdString();
    insert.reset();
    bindFields(Scene(), insert);
    insert.next();

    auto select = db.query("select " + names + " from scenes order by rowid");
    Scene read;
    ASSERT_TRUE(select.next());
    readFields(read, select);
    EXPECT_EQ(writeJson(toJson(read)), full);
    ASSERT_TRUE(select.next());
    readFields(read, select);
    EXPECT_EQ(read.name, "");
    EXPECT_EQ(read.floor, 7);
    EXPECT_EQ(read.last, nullptr);
}

TEST(Fields, KeepTheirDefaultsWhenPeersSendLittleOrNonsense)
{
    const auto scene = fromJson<Scene>(parseJson(QByteArray(
        R"({"floor":null,"on":"1","time":"12","tags":"[\"x\"]","first":[],"kind":99999999999,"limits":5})")));
    EXPECT_EQ(scene.floor, 7);
    EXPECT_TRUE(scene.on);
    EXPECT_EQ(scene.time, 12);
    EXPECT_EQ(scene.tags, QStringList("x"));
    EXPECT_EQ(int(scene.kind), std::numeric_limits<int>::max());
    EXPECT_FALSE(toJson(scene).contains("name"));
    EXPECT_FALSE(toJson(scene).contains("last"));
}

TEST(Fields, AddColumnsThatAnOlderTableLacks)
{
    Database db;
    ASSERT_TRUE(db.open(":memory:"));
    ASSERT_TRUE(db.exec("create table a(id_ text, device text); insert into a values('1', 'x')"));
    ASSERT_TRUE(prepareTable<Action>(db, "a"));
    ASSERT_TRUE(prepareTable<Action>(db, "a"));
    EXPECT_EQ(db.columns("a").size(), 4);
    auto select = db.query("select " + columnNames<Action>() + " from a");
    ASSERT_TRUE(select.next());
    Action action;
    action.delay = 3;
    readFields(action, select);
    EXPECT_EQ(action.device, "x");
    EXPECT_EQ(action.delay, 3);
}

namespace {

struct Order {
    QString orderId, desc;
    int count = 1;

    static Fields<Order> fields()
    {
        return {{"orderId", &Order::orderId, "id orderId"},
                {"desc", &Order::desc, "description desc"},
                {"count", &Order::count}};
    }
};

}  // namespace

TEST(Fields, TakeEitherKeyAndKeepNothingOld)
{
    Order order;
    const std::pair<QByteArray, QByteArray> steps[] = {
        {R"({"id":1,"orderId":2,"desc":"a","count":3})", R"({"count":3,"description":"a","id":"1"})"},
        {R"({"id":null,"orderId":2})", R"({"count":1,"id":"2"})"},
    };
    for (const auto& [read, written] : steps) {
        updateFromJson(order, parseJson(read));
        EXPECT_EQ(writeJson(toJson(order)), written);
    }
}
