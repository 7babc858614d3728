#include "benches/report.h"
#include "model/stmodel.h"
#include "platform/files.h"

#include <QCoreApplication>
#include <QTemporaryDir>

#include <sqlite3.h>

#include <cstdlib>

using namespace model;

namespace {

constexpr int count = 10000;

struct Event : STModel<Event> {
    QString eventId, epId, time, message;
    int type = 0;

    QString id_() const { return eventId; }
    static platform::Fields<Event> fields()
    {
        return {{"eventId", &Event::eventId},
                {"epId", &Event::epId},
                {"time", &Event::time},
                {"message", &Event::message},
                {"type", &Event::type}};
    }
};

Event event(int number)
{
    Event event;
    event.eventId = QString::number(number);
    event.epId = QStringLiteral("00124b0004%1").arg(number % 30);
    event.time = QStringLiteral("2016-03-01 12:%1").arg(number % 60);
    event.message = QStringLiteral("客厅的门磁感应器打开了");
    event.type = number % 7;
    return event;
}

void need(bool done)
{
    if (!done) {
        std::fprintf(stderr, "the bench's database fails\n");
        std::exit(EXIT_FAILURE);
    }
}

void storeRecords(const std::vector<Event>& events)
{
    platform::Transaction transaction(STDBUtil::getDatabase());
    for (const auto& event : events)
        need(event.insert());
    need(transaction.commit());
}

// The same statements by hand.
class Plain {
public:
    explicit Plain(const QString& path)
    {
        need(sqlite3_open(path.toUtf8().constData(), &handle_) == SQLITE_OK);
        run("pragma journal_mode=wal; pragma synchronous=normal;"
            "create table eventtable(id_ text, eventId text, epId text, time text, message text, type "
            "integer);"
            "create index eventtable_id on eventtable(id_)");
        insert_ = prepare(
            "insert into eventtable select ?1, ?, ?, ?, ?, ? "
            "where not exists (select 1 from eventtable where id_ = ?1)");
        select_ = prepare("select eventId, epId, time, message, type from eventtable");
    }
    ~Plain()
    {
        sqlite3_finalize(insert_);
        sqlite3_finalize(select_);
        sqlite3_close(handle_);
    }

    void run(const char* sql) { need(sqlite3_exec(handle_, sql, nullptr, nullptr, nullptr) == SQLITE_OK); }

    void store(const std::vector<Event>& events)
    {
        run("begin");
        for (const auto& event : events) {
            const QByteArray texts[] = {event.eventId.toUtf8(), event.eventId.toUtf8(), event.epId.toUtf8(),
                                        event.time.toUtf8(), event.message.toUtf8()};
            int position = 0;
            for (const auto& text : texts)
                sqlite3_bind_text(insert_, ++position, text.constData(), int(text.size()), SQLITE_STATIC);
            sqlite3_bind_int64(insert_, ++position, event.type);
            need(sqlite3_step(insert_) == SQLITE_DONE);
            sqlite3_reset(insert_);
        }
        run("commit");
    }

    std::vector<Event> select()
    {
        std::vector<Event> events;
        while (sqlite3_step(select_) == SQLITE_ROW) {
            auto& event = events.emplace_back();
            int column = 0;
            for (auto* text : {&event.eventId, &event.epId, &event.time, &event.message}) {
                const auto* bytes = reinterpret_cast<const char*>(sqlite3_column_text(select_, column));
                *text = QString::fromUtf8(bytes, sqlite3_column_bytes(select_, column++));
            }
            event.type = sqlite3_column_int(select_, column);
        }
        sqlite3_reset(select_);
        return events;
    }

private:
    sqlite3_stmt* prepare(const char* sql)
    {
        sqlite3_stmt* statement = nullptr;
        need(sqlite3_prepare_v2(handle_, sql, -1, &statement, nullptr) == SQLITE_OK);
        return statement;
    }

    sqlite3* handle_ = nullptr;
    sqlite3_stmt* insert_ = nullptr;
    sqlite3_stmt* select_ = nullptr;
};

}  // namespace

// Storing 10,000 records in one transaction, and reading them all.
int main(int argc, char** argv)
{
    QCoreApplication application(argc, argv);
    QTemporaryDir folder;
    platform::setDocumentsFolder(folder.path());
    std::vector<Event> events;
    for (int i = 0; i < count; ++i)
        events.push_back(event(i));

    Plain plain(folder.filePath("plain.sqlite"));
    need(event(0).insert());  // makes the table
    // In turns, so that both meet the same disk and the same load.
    std::vector<double> stored[2], read[2];
    for (int run = 0; run < 31; ++run) {
        need(Event::removeAll());
        plain.run("delete from eventtable");
        stored[0].push_back(bench::medianTime(1, [&] { storeRecords(events); }).number);
        stored[1].push_back(bench::medianTime(1, [&] { plain.store(events); }).number);
        read[0].push_back(bench::medianTime(1, [&] { need(Event::selectAll()->size() == count); }).number);
        read[1].push_back(bench::medianTime(1, [&] { need(plain.select().size() == count); }).number);
    }
    const auto median = [](std::vector<double>& times) {
        std::ranges::nth_element(times, times.begin() + times.size() / 2);
        return bench::Value{times[times.size() / 2], "ms"};
    };
    bench::report("storing 10,000 records", median(stored[0]), "the same statements in C", median(stored[1]));
    bench::report("reading 10,000 records", median(read[0]), "the same statements in C", median(read[1]));
}
