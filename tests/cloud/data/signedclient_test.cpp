#include "cloud/data/signedclient.h"

#include "cloud/data/error.h"
#include "cloud/data/sdkcache.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "support/folder.h"
#include "support/httpserver.h"
#include "support/loop.h"

#include <QDateTime>
#include <QUrl>
#include <QUrlQuery>

#include <gtest/gtest.h>

using namespace cloud;

namespace {

constexpr Operation listAll{"/a/list", "user_token page?", Form::Get, Use::Read};
constexpr Operation callMode{"/a/call", "user_token mode_id kind=0 note?", Form::Post};
constexpr Operation dropAll{"/a/drop", "user_token orders", Form::PostQuery};

class SignedClientTest : public testing::Test {
protected:
    SignedClientTest()
    {
        platform::changeSetting("test.base", server.url("/v1"));
        ZuvoSdkCache::clearReplies();
        client.openLocalCache(true);
        client.setDevKey("K", "S");
    }

    Answer ask(const Operation& operation, const Values& values, Extras extras = {})
    {
        int calls = 0;
        Answer answer;
        client.send(
            operation, values,
            [&](const Answer& given) {
                ++calls;
                answer = given;
            },
            std::move(extras));
        EXPECT_EQ(calls, 0);
        EXPECT_TRUE(until([&] { return calls > 0; }));
        EXPECT_EQ(calls, 1);
        return answer;
    }

    void answerWith(const QByteArray& status, const QByteArray& body)
    {
        server.answer = [=](QTcpSocket& line) { HttpServer::reply(line, status, body); };
    }
    void breakOff()
    {
        server.answer = [](QTcpSocket& line) { line.abort(); };
    }

    OwnDocuments documents;
    HttpServer server;
    SignedClient client{"test.base"};
};

}  // namespace

// The digests come from "printf … | md5sum".
TEST_F(SignedClientTest, SignsKeyTimeAndSecretOnly)
{
    const struct {
        const char *key, *secret, *time, *signature;
    } cases[] = {
        {"K", "S", "2016-01-02T03:04:05", "EACCBEDEF79FFB6C949455B3B4472074"},
        {"9682412A23B6337FC4005DCEAD1DCFF9", "6FBA497C61709117C7651987BA17D05D", "2015-12-31T23:59:59",
         "23EB0CF2F6CE937E995C4AF4EB9506EC"},
    };
    for (const auto& [key, secret, time, signature] : cases) {
        client.setDevKey(key, secret);
        EXPECT_EQ(client.doZuvoSignature(time),
                  (platform::HttpFields{{"key", key}, {"timestamp", time}, {"signature", signature}}));
    }
    client.setDevKey("K", "");
    EXPECT_TRUE(client.doZuvoSignature("2016-01-02T03:04:05").isEmpty());
}

TEST_F(SignedClientTest, PutsFieldsWhereTheOperationSays)
{
    const struct {
        Operation operation;
        Values values;
        QString start;  // of the request, up to the signature
        QString body;
    } cases[] = {
        {listAll, {QString()}, "GET /v1/a/list?user_token=&key=K&timestamp=", ""},
        {listAll, {"t", 2}, "GET /v1/a/list?user_token=t&page=2&key=K&timestamp=", ""},
        {dropAll, {"t", QJsonArray{"1"}}, "POST /v1/a/drop?user_token=t&orders=%5B%221%22%5D&key=K&", ""},
        {callMode, {"空", 7}, "POST /v1/a/call?key=K&timestamp=", "user_token=%E7%A9%BA&mode_id=7&kind=0"},
        {callMode, {"t", QString(), ""}, "POST /v1/a/call?key=K&", "user_token=t&mode_id=&kind=0&note="},
    };
    for (const auto& [operation, values, start, body] : cases) {
        ask(operation, values);
        const auto sent = QString::fromUtf8(server.requests.takeLast());
        EXPECT_TRUE(sent.startsWith(start)) << sent.toStdString();
        EXPECT_EQ(sent.section("\r\n\r\n", 1), body);
        const QUrlQuery query(QUrl::fromEncoded(sent.section(' ', 1, 1).toLatin1()));
        const auto time = query.queryItemValue("timestamp", QUrl::FullyDecoded);
        EXPECT_LT(QDateTime::fromString(time, Qt::ISODate).secsTo(QDateTime::currentDateTime()), 10);
        EXPECT_EQ(query.queryItemValue("signature"), client.doZuvoSignature(time).value(2).second);
    }
}

TEST_F(SignedClientTest, MakesOneAnswerOfEveryReply)
{
    const struct {
        QByteArray status, body;
        bool ok;
        QJsonValue json;
    } cases[] = {
        {"200 OK", R"({"名":"空调"})", true, QJsonObject{{"名", "空调"}}},
        {"200 OK", "{\"a\":\"\xe9\"}", true, QJsonObject{{"a", "é"}}},
        {"200 OK", R"({"error_code":10301})", true, QJsonObject{{"error_code", 10301}}},
        {"200 OK", "<html>", true, "<html>"},
        {"200 OK", "", true, ""},
        {"200 OK", "[]", true, QJsonArray()},
        {"500 No", R"({"error_code":1})", false, QJsonObject{{"error_code", 1}}},
        {"502 No", "<html>", false, QJsonValue::Undefined},
        {"201 No", "{}", false, QJsonObject()},
    };
    for (const auto& [status, body, ok, json] : cases) {
        answerWith(status, body);
        const auto answer = ask(callMode, {});
        EXPECT_EQ(answer.ok, ok) << body.constData();
        EXPECT_EQ(answer.json, json) << body.constData();
        EXPECT_EQ(answer.list().has_value(), body == "[]") << "only a list is an empty list";
        EXPECT_EQ(answer.object().has_value(), ok && json["error_code"].isUndefined() && json.isObject());
    }
    breakOff();
    EXPECT_FALSE(ask(callMode, {}).json["error"].toString().isEmpty());
    client = SignedClient("test.base", "网络请求失败");
    EXPECT_EQ(ask(callMode, {}).json, (QJsonObject{{"error", "网络请求失败"}}));
}

// A paid renewal, for one, is given up only when it is refused for good.
TEST(AnswerTest, EachJudgementHasAMeaningOfItsOwn)
{
    const auto text = [](const QByteArray& json) { return platform::parseJson(json); };
    const struct {
        Answer answer;
        QString judgements;
    } cases[] = {
        {{.ok = true, .json = ""}, "accepted confirmed"},
        {{.ok = true, .json = QJsonArray()}, "accepted confirmed"},
        {{.ok = true, .json = QJsonArray(), .isStored = true}, "accepted confirmed"},
        {{.ok = true, .json = text(R"({"error_code":0,"error":"success"})")}, "accepted confirmed code"},
        {{.ok = true, .json = "OK"}, "accepted"},
        {{.ok = true, .json = "<html>"}, ""},
        {{.ok = true, .json = text(R"({"error":"记录不存在"})")}, ""},
        {{.ok = true, .json = text(R"({"error_code":40101})")}, "refused forGood password code"},
        {{.ok = true, .json = text(R"({"error_code":10303})")}, "refused password code"},
        {{.ok = true, .json = text(R"({"error_code":10102})")}, "refused code"},
        {{.json = text(R"({"error_code":"40101"})")}, "refused forGood password code"},
        {{.json = text(R"({"error_code":0})")}, "code"},
        {{.json = text(R"({"description":"库存不足"})")}, "forGood"},
        {{.json = text(R"({"description":"x"})"), .isBusy = true}, ""},
        {{.json = text(R"({"error_code":40101})"), .isBusy = true}, ""},
        {{.json = QJsonValue::Undefined}, ""},
        {Answer::failure("网络请求失败"), "unanswered"},
    };
    for (const auto& [answer, judgements] : cases) {
        QStringList holding;
        for (const auto& [holds, name] : {std::pair(answer.isAccepted(), "accepted"),
                                          {answer.isConfirmed(), "confirmed"},
                                          {answer.isRefused(), "refused"},
                                          {answer.isRefusedForGood(), "forGood"},
                                          {answer.refusesPassword(), "password"},
                                          {answer.hasCode(), "code"},
                                          {answer.isUnanswered(), "unanswered"}}) {
            if (holds)
                holding += name;
        }
        EXPECT_EQ(holding.join(' '), judgements) << platform::writeJson(answer.json).constData();
    }
}

TEST_F(SignedClientTest, OnlyReadsOutliveTheNetwork)
{
    answerWith("200 OK", R"(["1"])");
    ask(listAll, {"t", 1});
    ask(callMode, {"t", 1});
    answerWith("200 OK", R"({"error_code":10301})");
    ask(listAll, {"t", 1});
    answerWith("200 OK", "<html>the hotel's login</html>");
    ask(listAll, {"t", 1});

    breakOff();
    const auto stored = ask(listAll, {"a newer token", 1});
    EXPECT_TRUE(stored.ok && stored.isStored);
    EXPECT_EQ(stored.json, QJsonArray{"1"});
    EXPECT_FALSE(ask(listAll, {"t", 2}).ok) << "another page";
    EXPECT_FALSE(ask(callMode, {"t", 1}).ok) << "a write";
    ZuvoSdkCache::setPhoneNumber("138");
    EXPECT_FALSE(ask(listAll, {"t", 1}).ok) << "another user";
    ZuvoSdkCache::setPhoneNumber({});
    client.openLocalCache(false);
    EXPECT_FALSE(ask(listAll, {"t", 1}).ok);
    client.openLocalCache(true);
    EXPECT_TRUE(ask(listAll, {"t", 1}).ok);
    ZuvoSdkCache::clearReplies();
    EXPECT_FALSE(ask(listAll, {"t", 1}).ok) << "after the log-out";
}

TEST_F(SignedClientTest, AReplyThatComesAfterTheLogOutChangesNothingForTheNextUser)
{
    const auto answerLate = [this](const char* body) {
        server.answer = [body](QTcpSocket& line) {
            ZuvoSdkCache::clearReplies();
            HttpServer::reply(line, "200 OK", body);
        };
    };
    answerLate("[]");
    EXPECT_TRUE(ask(listAll, {"t"}).ok);
    breakOff();
    EXPECT_FALSE(ask(listAll, {"t"}).ok) << "kept";
    answerLate(R"({"error_code":10303,"error":"x"})");
    const auto refused = ask(callMode, {"t"});
    EXPECT_FALSE(refused.ok);
    EXPECT_EQ(refused.json, (QJsonObject{{"error", ""}})) << "the code would end the next login";
}

TEST_F(SignedClientTest, AFileIsReplacedOnlyByAGoodOne)
{
    const auto path = documents.path("new/code.zip");
    const Extras extras{.file = path, .check = [](const QString& path) {
                            return platform::readFile(path)->startsWith("PK");
                        }};
    answerWith("200 OK", "PK1");
    const auto answer = ask(listAll, {}, extras);
    EXPECT_TRUE(answer.ok);
    EXPECT_EQ(answer.file, path);
    for (const auto& [status, body] :
         {std::pair("200 OK", R"({"error_code":1})"), {"206 Part", "PK2"}, {"404 No", "PK3"}}) {
        answerWith(status, body);
        const auto refused = ask(listAll, {}, extras);
        EXPECT_FALSE(refused.ok);
        EXPECT_EQ(refused.json["error_code"].toInt(), QByteArray(body).startsWith('{'));
    }
    server.answer = [](QTcpSocket& line) {
        line.write("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nPK4");
        line.disconnectFromHost();
    };
    EXPECT_FALSE(ask(listAll, {}, extras).ok);
    EXPECT_EQ(platform::readFile(path), "PK1");
    EXPECT_EQ(platform::filesIn(documents.path("new")), QStringList("code.zip"));
}

TEST_F(SignedClientTest, SendsFilesAndReportsThoseThatAreMissing)
{
    ASSERT_TRUE(platform::writeFile(documents.path("conf.json"), "{}"));
    EXPECT_TRUE(ask(callMode, {"t"}, {.files = {{"configfile", documents.path("conf.json")}}}).ok);
    const auto sent = server.requests.takeLast();
    EXPECT_TRUE(
        sent.contains("name=\"configfile\"; filename=\"conf.json\"\r\nContent-Type: application/json"))
        << sent.constData();
    EXPECT_FALSE(ask(callMode, {"t"}, {.files = {{"configfile", documents.path("none")}}}).ok);
    EXPECT_TRUE(server.requests.isEmpty());
}

TEST_F(SignedClientTest, ReadsTheCharacterSetThatTheReplyNames)
{
    const std::tuple<QByteArray, QByteArray, QString> cases[] = {
        {"GBK", "\xbf\xd5\xb5\xf7", "空调"},
        {"\"gb2312\"", "\xc4\xbf\xc7\xb0", "目前"},     // would be good UTF-8, too
        {"GBK", "空调", "空调"},                        // named by habit
        {"GBK", "\xbf\xd5\xb5\xf7\xbf", "空调\ufffd"},  // cut in the middle of a letter
        {"utf-8", "\xe9", "é"},
        {"utf-8", "空调\xe5", "空调\ufffd"},
        {"unheard-of", "空调", "空调"},
        {"ISO-8859-1", "空调", "空调"},
        {"ISO-8859-1", "空调\xe5", "空调\ufffd"},
        {"ISO-8859-1", "caf\xe9", "café"},
    };
    for (const auto& [charset, bytes, text] : cases) {
        server.answer = [&, charset = charset, bytes = bytes](QTcpSocket& line) {
            HttpServer::reply(line, "200 OK", "{\"a\":\"" + bytes + "\"}",
                              "Content-Type: text/json; charset=" + charset + "\r\n");
        };
        EXPECT_EQ(ask(listAll, {"t"}).json["a"].toString(), text) << charset.constData();
    }
}

TEST_F(SignedClientTest, RepeatsOnlyReadsWhenAKeptConnectionBreaks)
{
    constexpr Operation sendCode{"/a/code", "phone", Form::Get};
    for (const auto& [operation, times] : {std::pair(sendCode, 1), {listAll, 2}}) {
        answerWith("200 OK", "{}");
        ask(operation, {"1"});
        server.requests.clear();
        server.answer = [](QTcpSocket& line) { line.disconnectFromHost(); };
        ask(operation, {"1"});
        EXPECT_EQ(server.requests.size(), times) << operation.path;
    }
}

TEST_F(SignedClientTest, OnlyTheCloudEndsALogin)
{
    for (const auto* status : {"200 OK", "403 No"}) {
        answerWith(status, R"({"error_code":10303})");
        EXPECT_TRUE(ZuvoError::endsLogin(ask(callMode, {}).json));
        const auto stranger = ask(callMode, {}, {.url = server.url("/hub")});
        EXPECT_FALSE(stranger.isAccepted());
        EXPECT_FALSE(ZuvoError::endsLogin(stranger.json));
    }
}

TEST_F(SignedClientTest, OnlyARefusedWriteLeavesATraceAndNothingOfItsFields)
{
    testing::internal::CaptureStderr();
    answerWith("200 OK", R"({"error_code":40101,"error":"no token secret"})");
    ask(callMode, {"secret", 7});
    ask(listAll, {"secret"});
    ask(callMode, {"secret", 7}, {.url = server.url("/hub")});
    answerWith("200 OK", R"({"error_code":0})");
    ask(callMode, {"secret", 7});
    const auto log = QString::fromStdString(testing::internal::GetCapturedStderr());
    EXPECT_EQ(log.section("] ", 1), "/a/call is refused: 40101\n");

    testing::internal::CaptureStderr();
    answerWith("200 OK", R"({"user_token":"secret")");  // was cut
    ask(callMode, {});
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::Not(testing::HasSubstr("secret")));
}

TEST_F(SignedClientTest, AHubMayAnswerWithAWebPageAndHangUpWithoutAWord)
{
    for (const auto* status : {"200 OK", "404 No"}) {
        server.answer = [status, isOver = QSet<QTcpSocket*>()](QTcpSocket& line) mutable {
            if (isOver.contains(&line))
                return line.disconnectFromHost();
            isOver += &line;
            HttpServer::reply(line, status, "<html>");
        };
        for (int command = 0; command < 2; ++command)
            EXPECT_EQ(ask(callMode, {}, {.url = server.url("/hub")}).isAccepted(), status[0] == '2');
    }
}

TEST_F(SignedClientTest, AHubsAnswerIsShort)
{
    const auto answer = [&](int size) {
        const auto list = "[1" + QByteArray(",1").repeated(size / 2) + "]";
        server.answer = [=](QTcpSocket& line) {
            HttpServer::reply(line, "200 OK", qCompress(list).mid(4), "Content-Encoding: deflate\r\n");
        };
        return ask(callMode, {}, {.url = server.url("/hub")}).ok;
    };
    EXPECT_TRUE(answer(20'000));
    EXPECT_FALSE(answer(15'000'000));
}
