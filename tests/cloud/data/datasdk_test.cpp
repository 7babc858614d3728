#include "cloud/data/datasdk.h"
#include "cloud/data/history.h"

#include "cloud/data/jsonrequest.h"
#include "cloud/data/sdkcache.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "support/answers.h"
#include "support/folder.h"
#include "support/httpserver.h"

#include <QUrl>
#include <QUrlQuery>

#include <gtest/gtest.h>

using namespace cloud;

namespace {

// A cloud that answers by path, and notes what it was asked as "path p1=v1 …" without the signature.
class DataSdkTest : public testing::Test {
protected:
    DataSdkTest()
    {
        platform::changeSetting("cloud.data", server.url("/v2"));
        server.answer = [this](QTcpSocket& line) {
            const auto sent = server.requests.last();
            const QUrl url = QUrl::fromEncoded(sent.split(' ').value(1));
            auto asked = url.path().mid(3);
            for (const auto& [name, value] : QUrlQuery(url).queryItems(QUrl::FullyDecoded)) {
                if (name != "key" && name != "timestamp" && name != "signature")
                    asked += ' ' + name + '=' + value;
            }
            requests += asked;
            const auto reply = replies.value(asked, replies.value(url.path().mid(3)));
            if (reply.isNull())
                HttpServer::reply(line, "500 No", R"({"error_code":9,"error":"x"})");
            else
                HttpServer::reply(line, "200 OK", reply);
        };
    }

    ~DataSdkTest() override { platform::loadSettings(); }

    Answer publish(const Publish& params)
    {
        return answerTo([&](Done done) { sdk.publishDatapoint("h", "e", 1, params, done); });
    }
    bool wasAsked(const QStringList& expected)
    {
        EXPECT_TRUE(until([&] { return requests.size() >= expected.size(); }));
        EXPECT_EQ(requests.join('\n').toStdString(), expected.join('\n').toStdString());
        return std::exchange(requests, {}) == expected;
    }

    OwnDocuments documents;
    HttpServer server;
    QHash<QString, QByteArray> replies;
    QStringList requests;
    ZuvoDataSDK sdk;
};

}  // namespace

TEST_F(DataSdkTest, AsksForADescriptionOnce)
{
    replies["/datapoint/get_info"] = "{}";
    const auto ask = [&] { return answerTo([&](Done done) { sdk.getDatapointInfo("h", "e", "1", done); }); };
    EXPECT_TRUE(ask().ok);
    replies["/datapoint/get_info"] = R"({"dp_type":"json"})";
    EXPECT_EQ(ask().json["dp_type"], "json") << "an empty description isn't kept";
    replies.clear();
    EXPECT_EQ(ask().json["dp_type"], "json");
    const QString info = "/datapoint/get_info access_id=h ep_id=e dp_id=1";
    wasAsked({info, info});
    sdk.setDpInfoAtCache("text", "h/e/1");
    EXPECT_FALSE(sdk.getDpInfoAtCacheForPath("h/e/1").isEmpty());
    sdk.setDpInfoAtCache({}, "h/e/1");
    EXPECT_FALSE(ask().ok);
    sdk.setDpInfoAtCache(QJsonObject{{"dp_type", "json"}}, "h/e/2");
    sdk.clearAllDpInfoAtCache();
    EXPECT_TRUE(sdk.getDpInfoAtCacheForPath("h/e/2").isEmpty());
}

TEST_F(DataSdkTest, TakesTheLastValueAsItsDescriptionSays)
{
    replies["/datapoint/get_last"] = R"({"sw":true})";
    const auto last = [&](int dpId) {
        return answerTo([&](Done done) { sdk.getDatapointLast("h", "e", dpId, done); });
    };
    EXPECT_EQ(last(1).json, (QJsonObject{{"sw", true}})) << "without a description";
    replies["/datapoint/get_info"] = R"({"dp_type":"raw"})";
    EXPECT_EQ(last(2).bytes, R"({"sw":true})");
    replies["/datapoint/get_info"] = R"({"dp_type":"file"})";
    const auto one = last(3), two = last(3);
    EXPECT_NE(one.file, two.file);
    EXPECT_TRUE(one.file.startsWith(documents.path("dp_last_cache/"))) << one.file.toStdString();
    EXPECT_EQ(platform::readFile(one.file), R"({"sw":true})");
    EXPECT_EQ(answerTo([&](Done done) { sdk.getKPLDatapointLast("h", "e", 3, done); }).bytes,
              R"({"sw":true})");
    const ZuvoDataSDK nextStart;
    EXPECT_FALSE(platform::readFile(one.file));
}

TEST_F(DataSdkTest, ListsOfRecordsAskForTheirTimes)
{
    sdk.setDpInfoAtCache(QJsonObject{{"dp_type", "json"}}, "h/e/1");
    replies["/datapoint/list_data"] = R"({"data_list":[{"a":1}]})";
    const auto records = [&] {
        return answerTo([&](Done done) { sdk.listDatapointData("h", "e", 1, "s", "t", done); });
    };
    EXPECT_EQ(records().list(), QJsonArray({QJsonObject{{"a", 1}}}));
    replies["/datapoint/list_data"] = "[]";
    EXPECT_EQ(records().list(), QJsonArray());
    replies["/datapoint/list_data"] = "{}";
    EXPECT_TRUE(records().ok);
    EXPECT_FALSE(records().list());
    answerTo(
        [&](Done done) { sdk.listDeviceInfo("h", {}, 1, "s", "t", "{\"currentPage\":\"1\"}", "", done); });
    answerTo([&](Done done) { sdk.getDeviceMapInfo("h", "e", 1, "s", "t", "gradient", "{}", "-", done); });
    const QString plain = "/datapoint/list_data access_id=h ep_id=e dp_id=1 start=s end=t";
    wasAsked(
        {plain, plain, plain, plain, "/datapoint/get_info access_id=h ep_id= dp_id=1",
         "/datapoint/list_data access_id=h ep_id= dp_id=1 start=s end=t page={\"currentPage\":\"1\"} sort=",
         plain + " method=gradient methodParam={} sort=-"});
}

TEST_F(DataSdkTest, DescribesAllPointsOfAnEndPoint)
{
    QList<DataPoint> points;
    std::optional<bool> ok;
    const auto ask = [&] {
        ok.reset();
        sdk.listEndpointDpEx("h", "e", [&](bool good, const QList<DataPoint>& found) {
            EXPECT_FALSE(ok) << "completed twice";
            ok = good;
            points = found;
        });
        EXPECT_TRUE(until([&] { return ok.has_value(); }));
        return *ok;
    };
    EXPECT_FALSE(ask());
    replies["/endpoint/list_dp"] = "{}";
    EXPECT_FALSE(ask()) << "no list is a failure";
    replies["/endpoint/list_dp"] = R"({"dp_list":[]})";
    EXPECT_TRUE(ask());
    EXPECT_TRUE(points.isEmpty());

    replies["/endpoint/list_dp"] = R"({"dp_list":[1,2,3]})";
    replies["/datapoint/get_info access_id=h ep_id=e dp_id=1"] = R"({"dp_desc":"开关","dp_type":"json"})";
    replies["/datapoint/get_info access_id=h ep_id=e dp_id=3"] =
        R"({"dp_type":"raw","dp_schema":"{\"a\":1}"})";
    EXPECT_TRUE(ask());
    ASSERT_EQ(points.size(), 2);
    EXPECT_EQ(points[0].name, "开关");
    EXPECT_EQ(points[1].dpId, "3");
    EXPECT_EQ(points[1].schema, (QJsonObject{{"a", 1}}));

    const auto values = [&] { return answerTo([&](Done done) { sdk.listDpLastEx("h", "e", done); }); };
    EXPECT_FALSE(values().ok) << "no value could be read";
    replies["/datapoint/get_last access_id=h ep_id=e dp_id=2"] = R"({"error_code":9,"error":"x"})";
    EXPECT_FALSE(values().ok) << "a refusal is no value";
    replies["/datapoint/get_last access_id=h ep_id=e dp_id=2"] = R"({"b":2})";
    EXPECT_EQ(values().json, (QJsonObject{{"b", 2}}));
}

TEST_F(DataSdkTest, PublishesInTheOrderThatTheCloudKnows)
{
    const QString info = "/datapoint/get_info access_id=h ep_id=e dp_id=1", publishing = "/datapoint/publish";
    replies[publishing] = "{}";
    const Publish command{.data = QJsonObject{{"sw", true}}, .file = "ignored"};

    EXPECT_TRUE(publish(command).ok) << "also without a description";
    wasAsked({info, publishing});
    replies["/datapoint/get_info"] = R"({"dp_type":"json"})";
    publish(command);
    wasAsked({info, publishing});
    server.requests.clear();
    publish(command);
    wasAsked({publishing});
    auto sent = server.requests.value(0);
    for (const auto* part :
         {"name=\"access_id\"\r\n\r\nh\r\n", "name=\"ep_id\"\r\n\r\ne\r\n", "name=\"dp_id\"\r\n\r\n1\r\n",
          "name=\"dp_data\"; filename=\"file\"\r\nContent-Type: application/octet-stream"
          "\r\n\r\n{\"sw\":true}\r\n"})
        EXPECT_TRUE(sent.contains(part)) << part << sent.constData();
    EXPECT_FALSE(sent.contains("user_token"));

    EXPECT_TRUE(publish({.data = QByteArray("\0\1", 2)}).ok);
    EXPECT_TRUE(until([&] { return requests.size() == 2; }));
    requests.sort();  // two connections
    wasAsked({info, publishing});

    HttpServer hub;
    hub.answer = [](QTcpSocket& line) { HttpServer::reply(line, "200 OK", "{}"); };
    server.answer = [](QTcpSocket&) {};  // the cloud is silent
    answerTo([&](Done done) {
        sdk.publishDatapointWithToken("t", "h", "e", 2,
                                      {.data = QJsonObject(), .url = hub.url("/v1/datapoint/publish")}, done);
    });
    EXPECT_TRUE(hub.requests.value(0).startsWith("POST /v1/datapoint/publish?key="));
    EXPECT_TRUE(hub.requests.value(0).contains("name=\"user_token\"\r\n\r\nt\r\n"));

    EXPECT_FALSE(publish({}).ok);
    EXPECT_FALSE(publish({.file = documents.path("none")}).ok);
}

TEST_F(DataSdkTest, DownloadsStayInTheDocumentsFolderAndAreWhole)
{
    const auto get = [&](const QString& path) {
        return answerTo([&](Done done) { sdk.getDatapointData("h", "e", 1, "clip", path, done); });
    };
    replies["/datapoint/get_data"] = "video";
    float progress = 0;
    const auto answer = answerTo([&](Done done) {
        sdk.getDatapointData("h", "e", 1, "clip", "cam/clip.mp4", done, [&](float done) { progress = done; });
    });
    EXPECT_TRUE(answer.ok);
    EXPECT_EQ(progress, 1);
    EXPECT_EQ(platform::readFile(documents.path("cam/clip.mp4")), "video");
    requests.clear();
    for (const auto* name :
         {"../clip.mp4", "Preferences/secrets.json", "preferences//preferences.json", "DBFile/App.sqlite"})
        EXPECT_FALSE(get(name).ok) << name;
    EXPECT_TRUE(requests.isEmpty());
    replies["/datapoint/get_data"] = R"({"error_code":10303})";
    const auto refused = get("cam/clip.mp4");
    EXPECT_FALSE(refused.ok);
    EXPECT_EQ(refused.json["error_code"], 10303);
    replies["/datapoint/get_data"] = "";
    EXPECT_FALSE(get("cam/clip.mp4").ok);
    server.answer = [](QTcpSocket& line) {
        line.write("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf");
        line.disconnectFromHost();
    };
    EXPECT_FALSE(get("cam/clip.mp4").ok);
    EXPECT_EQ(platform::readFile(documents.path("cam/clip.mp4")), "video");
    EXPECT_EQ(platform::filesIn(documents.path("cam")), QStringList("clip.mp4"));
}

TEST_F(DataSdkTest, AHistoryWithoutAListIsEmpty)
{
    for (const auto& [reply, isGood] : {std::pair("{}", true),
                                        {"null", true},
                                        {"", true},
                                        {R"({"data_list":[{"a":)", false},
                                        {R"({"data_list":7})", false},
                                        {R"({"error_code":1})", false}}) {
        replies["/datapoint/list_data"] = reply;
        const auto answer = answerTo([&](Done done) { sdk.listDatapointData("h", "e", 1, "s", "t", done); });
        EXPECT_EQ(cloud::historyOf(answer), isGood ? std::optional(QJsonArray()) : std::nullopt) << reply;
    }
}

TEST_F(DataSdkTest, RecordsComeNewestFirst)
{
    const auto flat = [&] {
        return answerTo([&](Done done) { sdk.listRecordDetailDatapointData("h", "e", 1, "s", "t", done); });
    };
    EXPECT_FALSE(flat().ok);
    replies["/datapoint/list_data"] = R"({"error_code":10303})";
    EXPECT_FALSE(flat().ok) << "a refusal is no empty list";
    EXPECT_EQ(flat().json["error_code"], 10303);
    replies["/datapoint/list_data"] = "{}";
    EXPECT_EQ(flat().list(), QJsonArray());
    replies["/datapoint/list_data"] = R"({"data_list":[{},"x",{"timestamp":9,"data":"no json"},
        {"timestamp":10,"data":"{\"kick\":1,\"timestamp\":0}"}]})";
    EXPECT_EQ(flat().list(),
              QJsonArray({QJsonObject{{"timestamp", 10}, {"kick", 1}}, QJsonObject{{"timestamp", 9}}}));

    const auto stored = [&] {
        return answerTo([&](Done done) { sdk.listRecordDatapointData("h", "e", 1, "s", "t", done); });
    };
    replies["/datapoint/list_data"] =
        R"([{"timestamp":"2016-01-01","name":"a"},{"timestamp":"2016-01-02","name":"b"}])";
    const QString get = "/datapoint/get_data access_id=h ep_id=e dp_id=1 dp_name=";
    replies[get + "a"] = R"({"v":1})";
    EXPECT_FALSE(stored().ok) << "one value is missing";
    replies[get + "b"] = R"({"error_code":9,"error":"x"})";
    EXPECT_FALSE(stored().ok) << "a refusal is no value";
    replies[get + "b"] = R"({"v":2})";
    const auto records = stored().list().value_or(QJsonArray());
    ASSERT_EQ(records.size(), 2);
    EXPECT_EQ(records[0], (QJsonObject{{"timestamp", "2016-01-02"}, {"name", "b"}, {"v", 2}}));
    replies["/datapoint/list_data"] = "[]";
    EXPECT_EQ(stored().list(), QJsonArray());
}

TEST_F(DataSdkTest, WithoutANetworkARecordOfOneTimeIsNotTakenForThatOfAnother)
{
    using Span = std::pair<QString, QString>;
    const struct {
        const char* what;
        Span before, later;
        bool isFound;
    } cases[] = {
        {"the last hours", {"03T08:00:00", "03T20:00:00"}, {"03T08:05:07", "03T20:05:07"}, true},
        {"those of the next morning", {"03T08:00:00", "03T20:00:00"}, {"03T20:30:00", "04T08:30:00"}, true},
        {"more hours", {"03T08:00:00", "03T20:00:00"}, {"03T07:05:00", "03T20:05:00"}, false},
        {"the same day", {"03T00:00:00", "04T00:00:00"}, {"03T00:00:00", "04T00:00:00"}, true},
        {"another day", {"03T00:00:00", "04T00:00:00"}, {"04T00:00:00", "05T00:00:00"}, false},
        {"another day to its last second",
         {"03T00:00:00", "03T23:59:59"},
         {"04T00:00:00", "04T23:59:59"},
         false},
    };
    sdk.openLocalCache(true);
    replies["/datapoint/get_info"] = "{}";
    replies["/datapoint/list_data"] = R"([{"name":"a"}])";
    replies["/datapoint/get_data"] = R"({"v":1})";
    const auto answering = server.answer;
    for (const auto& [what, before, later, isFound] : cases) {
        SCOPED_TRACE(what);
        ZuvoSdkCache::clearReplies();
        const auto ask = [&](const Span& span) {
            const QString month = "2016-05-";
            return answerTo([&](Done done) {
                sdk.listRecordDatapointData("h", "e", 1, month + span.first, month + span.second, done);
            });
        };
        server.answer = answering;
        const auto fresh = ask(before);
        EXPECT_TRUE(fresh.ok && !fresh.isStored);
        server.answer = [](QTcpSocket& line) { line.abort(); };
        const auto stored = ask(later);
        EXPECT_EQ(stored.ok, isFound);
        EXPECT_EQ(stored.isStored, isFound);
        EXPECT_EQ(stored.list(), isFound ? fresh.list() : std::nullopt);
    }
}

TEST_F(DataSdkTest, ForeignJsonNeedsAGoodStatus)
{
    for (const auto& [status, ok] : {std::pair("200 OK", true), {"500 No", false}}) {
        server.answer = [=](QTcpSocket& line) { HttpServer::reply(line, status, R"({"name":"v2"})"); };
        int calls = 0;
        KRJsonRequest::jsonFromPath(server.url("/fw"), {{"id", "1"}}, [&](bool good, const QJsonValue& json) {
            ++calls;
            EXPECT_EQ(good, ok);
            EXPECT_EQ(json["name"].toString(), ok ? "v2" : "");
        });
        EXPECT_TRUE(until([&] { return calls == 1; }));
    }
    EXPECT_TRUE(server.requests.value(0).endsWith("id=1"));
}

TEST_F(DataSdkTest, NeedsNoCompletion)
{
    replies = {{"/endpoint/list_dp", R"({"dp_list":[]})"}, {"/datapoint/list_data", "[]"}};
    sdk.setDpInfoAtCache(QJsonObject{{"dp_type", "json"}}, "h/e/1");
    sdk.listEndpointDpEx("h", "e", {});
    sdk.listDpLastEx("h", "e", {});
    sdk.listDatapointData("h", "e", 1, "s", "t", {});
    sdk.listRecordDatapointData("h", "e", 1, "s", "t", {});
    sdk.listRecordDetailDatapointData("h", "e", 1, "s", "t", {});
    ASSERT_TRUE(until([&] { return requests.size() == 5; }));
    EXPECT_TRUE(answerTo([&](Done done) { sdk.listDpLastEx("h", "e", done); }).ok);  // answered after them
}
