#include "platform/database.h"
#include "support/folder.h"
#include "support/fulldisk.h"

#include <QFile>

#include <gtest/gtest.h>

using namespace platform;

namespace {

QStringList texts(Query query)
{
    QStringList texts;
    while (query.next())
        texts += query.text(0);
    return texts;
}

struct DatabaseTest : testing::Test {
    OwnDocuments documents;
    Database db;
    void SetUp() override
    {
        ASSERT_TRUE(db.open(documents.path("a.sqlite")));
        ASSERT_TRUE(db.exec("create table t(name text, n integer, b blob); create index i on t(name)"));
    }
};

}  // namespace

TEST_F(DatabaseTest, KeepsValuesAsTheyAre)
{
    const QString quoted = "it's \"中文\"'); drop table t; --";
    const QByteArray bytes("\0'\xff", 3);
    ASSERT_TRUE(db.exec("insert into t values(?, ?, ?)", quoted, Q_INT64_C(9007199254740993), bytes));
    auto found = db.query("select * from t where name = ?", quoted);
    ASSERT_TRUE(found.next());
    EXPECT_EQ(found.text(0), quoted);
    EXPECT_EQ(found.integer(1), 9007199254740993);
    EXPECT_EQ(found.bytes(2), bytes);
    EXPECT_FALSE(found.next());
    EXPECT_FALSE(found.failed());
    ASSERT_TRUE(db.exec("insert into t values(?, ?, ?)", QString(), nullptr, QByteArray()));
    EXPECT_EQ(texts(db.query("select count(*) from t where name = '' and n is null and b = x''")),
              QStringList("1"));
}

TEST_F(DatabaseTest, RunsTheSameStatementWithinItself)
{
    for (const auto name : {"a", "b", "c"})
        db.exec("insert into t(name) values(?)", name);
    QStringList seen;
    const char* sql = "select name from t where name > ? order by name";
    for (auto outer = db.query(sql, ""); outer.next();) {
        for (auto inner = db.query(sql, outer.text(0)); inner.next();)
            seen += outer.text(0) + inner.text(0);
    }
    EXPECT_EQ(seen, QStringList({"ab", "ac", "bc"}));
}

TEST_F(DatabaseTest, TellsFailureFromNothingFound)
{
    EXPECT_TRUE(db.query("select * from nowhere").failed());
    EXPECT_TRUE(db.error().contains("nowhere"));
    EXPECT_FALSE(db.exec("insert into t values(?)", 1));
    EXPECT_FALSE(db.exec("delete from t where n = ?; drop table t", 1));
    EXPECT_TRUE(db.query("select name from t where n = ?", 1, 2).failed());
    EXPECT_FALSE(db.query("select name from t where n = ?", 1).failed());
    EXPECT_EQ(db.columns("t").size(), 3);
    EXPECT_TRUE(db.columns("nowhere").empty());

    const QString path = documents.path("no.sqlite");
    writeFile(path, QByteArray(5000, 'x'));
    EXPECT_FALSE(db.open(path));
    EXPECT_FALSE(db.error().isEmpty());
    EXPECT_FALSE(db.exec("select 1"));
    EXPECT_TRUE(db.query("select 1").failed());
    EXPECT_EQ(readFile(path)->size(), 5000);
}

TEST_F(DatabaseTest, TransactionsHappenWhollyOrNotAtAll)
{
    {
        Transaction outer(db);
        db.exec("insert into t(name) values('kept')");
        {
            Transaction inner(db);
            db.exec("insert into t(name) values('dropped')");
        }
        EXPECT_TRUE(outer.commit());
        EXPECT_FALSE(outer.commit());
    }
    {
        Transaction dropped(db);
        db.exec("delete from t");
    }
    Database other;
    ASSERT_TRUE(other.open(documents.path("a.sqlite")));
    EXPECT_EQ(texts(other.query("select name from t")), QStringList("kept"));
}

TEST_F(DatabaseTest, BeginsAnewOnlyWhereTheFileIsDamaged)
{
    const QString path = documents.path("a.sqlite");
    for (int row = 0; row < 500; ++row)
        db.exec("insert into t(name) values(?)", QString(200, 'x'));
    db.close();
    const auto sound = *readFile(path);
    const auto rows = [&] { return texts(db.query("select count(*) from t")).value(0).toInt(); };
    auto holed = sound;
    holed.replace(sound.size() / 2, 4096, QByteArray(4096, '\xff'));
    const QByteArray noDatabase(5000, 'x');
    writeFile(path, holed);
    {
        const testing_support::FullDisk full(2 * holed.size());  // enough for a copy
        ASSERT_TRUE(db.openOrBeginAnew(path));
    }
    EXPECT_TRUE(rows() > 400 && rows() < 500) << rows() << " can still be read";
    db.close();
    writeFile(path, noDatabase);
    ASSERT_TRUE(db.openOrBeginAnew(path));
    EXPECT_TRUE(db.columns("t").empty());
    EXPECT_EQ(readFile(path + ".broken"), holed);
    EXPECT_EQ(readFile(path + ".broken2"), noDatabase);
    db.close();

    writeFile(path, sound);
    Database other;
    ASSERT_TRUE(other.open(path) && other.exec("pragma locking_mode=exclusive; begin exclusive"));
    EXPECT_FALSE(db.openOrBeginAnew(path)) << "it is locked";
    other.close();
    {
        const testing_support::FullDisk full(0);
        db.openOrBeginAnew(path);
    }
    ASSERT_TRUE(db.openOrBeginAnew(path));
    EXPECT_EQ(rows(), 500);
}

TEST_F(DatabaseTest, KeepsWhatCanStillBeReadOfADamagedFile)
{
    const QString path = documents.path("a.sqlite"), broken = path + ".broken", mended = path + ".mended";
    db.exec("create table numbered(id integer primary key autoincrement, name text)");
    db.exec("insert into numbered values(700, 'gone'); delete from numbered");
    {
        Transaction rows(db);
        for (int row = 0; row < 500; ++row)
            db.exec("insert into t(name, b) values(?, ?)", row, QByteArray(200, 'x'));
        ASSERT_TRUE(rows.commit());
    }
    db.close();
    const auto sound = *readFile(path);
    const auto changed = [&](std::initializer_list<qsizetype> places, const QByteArray& bytes) {
        auto file = sound;
        for (const auto place : places)
            file.replace(place, bytes.size(), bytes);
        return file;
    };
    const auto page = [&](int part) { return sound.size() * part / 4 / 4096 * 4096; };
    const struct {
        const char* what;
        QByteArray file;
        int rows;
    } damages[] = {{"two pages", changed({page(2), page(3)}, QByteArray(4096, '\xff')), 450},
                   {"cut short", sound.first(page(3)), 300},
                   {"no writing", changed({18}, "\3"), 499},
                   {"another text encoding", changed({59}, "\3"), 0},
                   {"another file format", changed({47}, "\7"), 0}};
    for (const auto& damage : damages) {
        SCOPED_TRACE(damage.what);
        removePath(broken);
        writeFile(path, damage.file);
        ASSERT_TRUE(db.openOrBeginAnew(path));
        EXPECT_EQ(readFile(broken), damage.file);
        if (damage.rows) {
            EXPECT_GT(texts(db.query("select count(*) from t")).value(0).toInt(), damage.rows);
            EXPECT_EQ(texts(db.query("select name from sqlite_master where type = 'index'")),
                      QStringList("i"));
            EXPECT_TRUE(db.exec("insert into numbered(name) values('next')"));
            EXPECT_EQ(texts(db.query("select id from numbered")), QStringList("701"))
                << "no id is used twice";
        }
        EXPECT_TRUE(db.exec("create table another(name text)"));
        db.close();
    }
    // The program was ended when the old file was away and the new one not yet in its place.
    writeFile(path, sound);
    ASSERT_TRUE(QFile::rename(path, mended) && db.openOrBeginAnew(path));
    EXPECT_EQ(texts(db.query("select count(*) from t")), QStringList("500"));
}
