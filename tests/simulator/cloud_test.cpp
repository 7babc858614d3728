#include "platform/http.h"
#include "platform/json.h"
#include "platform/settings.h"
#include "support/home.h"
#include "support/loop.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QNetworkDatagram>
#include <QTcpSocket>
#include <QUdpSocket>

#include <gtest/gtest.h>

using platform::HttpFields;
using platform::HttpReply;
using platform::HttpRequest;

namespace {

constexpr auto hub = "5d1f0a6c7b2e4f01";
constexpr auto wallSwitch = "00124b0000000001";

class SimulatedCloud : public testing::Test {
protected:
    SimulatedCloud() { platform::trustCertificates(platform::trustedCertificates()); }

    static HttpFields signedNow()
    {
        const auto key = platform::settingText("developer.key");
        const auto time = QDateTime::currentDateTime().toString("yyyy-MM-dd'T'HH:mm:ss");
        const auto text = "key" + key + "timestamp" + time + platform::settingText("developer.secret");
        const auto digest = QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Md5);
        return {
            {"key", key}, {"timestamp", time}, {"signature", QString::fromLatin1(digest.toHex().toUpper())}};
    }

    static HttpReply send(const HttpRequest& request)
    {
        std::optional<HttpReply> answer;
        platform::send(request, [&](const HttpReply& reply) { answer = reply; });
        EXPECT_TRUE(until([&] { return answer.has_value(); }));
        return answer.value_or(HttpReply());
    }

    static HttpRequest question(const QString& path, const HttpFields& query)
    {
        HttpRequest request;
        request.url = platform::settingText("cloud.user") + path;
        request.query = query;
        return request;
    }

    static HttpReply post(const QString& path, const HttpFields& form,
                          const QList<platform::HttpPart>& parts = {})
    {
        auto request = question(path, signedNow());
        request.method = HttpRequest::Post;
        request.form = form;
        request.parts = parts;
        return send(request);
    }

    static QJsonValue get(const QString& path, const HttpFields& fields)
    {
        return platform::parseJson(send(question(path, fields + signedNow())).body);
    }

    static QString logIn()
    {
        const auto reply =
            post("/user/login", {{"user_mobile_num", "13800000000"}, {"user_passwd", "home2014"}});
        return platform::parseJson(reply.body)["user_token"].toString();
    }

    static QJsonValue last(const QString& point)
    {
        return get("/datapoint/get_last", {{"access_id", hub}, {"ep_id", wallSwitch}, {"dp_id", point}});
    }

    SimulatedHome home;
};

}  // namespace

TEST_F(SimulatedCloud, AcceptsOnlyTheRightSignatureOfThePresentTime)
{
    home.call("clock", {{"time", "2015-06-01T12:00:00"}});
    // The digest is what md5sum says of "key9682…timestamp2015-06-01T12:00:006FBA…".
    const struct {
        QString time, signature;
        int code;
    } cases[] = {
        {"2015-06-01T12:00:00", "B87DE6B600EDAA63D10D2702CFD7A4BA", 0},
        {"2015-06-01T12:00:00", "b87de6b600edaa63d10d2702cfd7a4ba", 10103},
        {"2015-06-01T12:00:01", "B87DE6B600EDAA63D10D2702CFD7A4BA", 10103},
        {"2015-06-01T11:50:00", "BDE37608B4A0A28212625109E10D379E", 10102},
    };
    for (const auto& [time, signature, code] : cases) {
        const auto reply = send(question("/device/get_status", {{"access_id", hub},
                                                                {"key", "9682412A23B6337FC4005DCEAD1DCFF9"},
                                                                {"timestamp", time},
                                                                {"signature", signature}}));
        EXPECT_EQ(platform::parseJson(reply.body)["error_code"].toInt(), code)
            << qPrintable(time + signature);
        EXPECT_EQ(reply.status, code == 0 ? 200 : 400);
    }
}

TEST_F(SimulatedCloud, TellsThePhonesOfACommandThroughTheBroker)
{
    const auto token = logIn();
    const auto publishAndHear = [&](const QByteArray& notice) {
        QProcess phone;
        phone.start("stdbuf", {"-oL", "mosquitto_sub", "-d", "-h", platform::settingText("mqtt.host"), "-p",
                               platform::settingText("mqtt.port"), "-V", "mqttv31", "-t", hub, "-C", "1"});
        QByteArray heard;
        const auto hears = [&](const QByteArray& text) {
            return until([&] { return (heard += phone.readAllStandardOutput()).contains(text); });
        };
        ASSERT_TRUE(hears("Subscribed"));
        const auto reply =
            post("/datapoint/publish",
                 {{"access_id", hub}, {"ep_id", wallSwitch}, {"dp_id", "2"}, {"user_token", token}},
                 {{"dp_data", R"({"sw":true})", "file", "application/octet-stream"}});
        EXPECT_EQ(reply.status, 200);
        EXPECT_TRUE(hears(notice));
        EXPECT_TRUE(until([&] { return phone.state() == QProcess::NotRunning; }));
    };
    const auto notice = R"({"command":"eyJzdyI6dHJ1ZX0=","message":"","path":"00124b0000000001/2","type":0})";
    publishAndHear(notice);
    EXPECT_EQ(last("2"), QJsonValue(QJsonObject{{"sw", true}}));
    home.call("killBroker");
    home.call("startBroker");
    publishAndHear(notice);
}

TEST_F(SimulatedCloud, RunsAModeWhenCalledAndWhenARuleComesTrue)
{
    const auto call = [&, token = logIn()](const QString& mode) {
        return post("/mode/mode_call", {{"user_token", token}, {"mode_id", mode}}).body;
    };
    const auto isOn = [](const QString& endPoint) {
        return get("/datapoint/get_last", {{"access_id", hub}, {"ep_id", endPoint}, {"dp_id", "1"}})["sw"];
    };
    EXPECT_EQ(isOn(wallSwitch), true);
    EXPECT_EQ(call("2"), R"({"error_code":0})");  // leaving home
    EXPECT_EQ(isOn(wallSwitch), false);
    EXPECT_EQ(platform::parseJson(call("99"))["error_code"], 40101);

    // Leaving home has also armed the door, which alerts the user beside the light that it always switches.
    const auto openDoor = [&](bool open) {
        home.call("change", {{"accessId", hub},
                             {"endPoint", "00124b000000000b"},
                             {"point", 1},
                             {"value", QJsonObject{{"alarm", open}}}});
    };
    home.call("change", {{"accessId", hub},
                         {"endPoint", "00124b0000000003"},
                         {"point", 1},
                         {"value", QJsonObject{{"sw", false}}}});
    openDoor(true);
    openDoor(true);
    EXPECT_EQ(isOn("00124b0000000003"), true);
    EXPECT_EQ(home.call("alerts").toArray().size(), 2);
}

TEST_F(SimulatedCloud, HearsOfCommandsThatAHubTookOnTheHomeNetwork)
{
    // Confirmable POST number 7, the path and the query in one option each, then the command.
    const auto query = QByteArray("?app_token=t&access_id=") + hub + "&ep_id=" + wallSwitch + "&dp_id=3";
    const auto command = QByteArray::fromHex("40020007bd08") + "/v1/datapoint/publish" +
                         QByteArray::fromHex("1200323d") + char(query.size() - 13) + query + '\xff' +
                         R"({"sw":true})";
    QUdpSocket phone;
    const auto send = [&] { phone.writeDatagram(command, QHostAddress("10.77.0.10"), 5683); };
    const auto answer = [&] {
        EXPECT_TRUE(until([&] { return phone.hasPendingDatagrams(); }));
        return phone.receiveDatagram().data().toHex();
    };
    send();
    EXPECT_EQ(answer(), "60440007");
    EXPECT_EQ(last("3"), QJsonValue(QJsonObject{{"sw", true}}));

    const auto heard = [&] { return home.call("commands", {{"hub", "A0B1C2D30001"}}).toArray().size(); };
    EXPECT_EQ(heard(), 1);
    send();  // once more, since the answer could have been lost
    EXPECT_EQ(answer(), "60440007");
    EXPECT_EQ(heard(), 0);
}

TEST_F(SimulatedCloud, EndsALoginWithTheNextOne)
{
    const auto first = logIn();
    const auto second = logIn();
    EXPECT_EQ(get("/gw/search_gw", {{"user_token", first}})["error_code"].toInt(), 10303);
    EXPECT_EQ(get("/gw/search_gw", {{"user_token", second}}).toArray().size(), 4);
}

TEST_F(SimulatedCloud, SpoilsTheAnswersOfAPath)
{
    const auto ask = [] {
        return question("/device/get_status", HttpFields{{"access_id", hub}} + signedNow());
    };
    const auto spoil = [&](QJsonObject fault) {
        fault["path"] = "/device/get_status";
        home.call("fault", fault);
    };
    spoil({{"status", 502}, {"body", "<html>"}, {"times", 1}});
    EXPECT_EQ(send(ask()).status, 502);
    EXPECT_EQ(send(ask()).status, 200);
    spoil({{"garble", true}});
    EXPECT_TRUE(platform::parseJson(send(ask()).body).isUndefined());
    spoil({{"cut", true}});
    EXPECT_FALSE(send(ask()).reached);

    // A caller may have given up when its answer comes.
    home.call("requests");
    spoil({{"hold", true}});
    bool late = false;
    const auto request = platform::send(ask(), [&](const HttpReply&) { late = true; });
    EXPECT_TRUE(until([&] { return !home.call("requests").toArray().isEmpty(); }));
    platform::cancel(request);
    EXPECT_TRUE(until([&] { return late; }));
    spoil({});
    EXPECT_EQ(send(ask()).status, 200);
}

TEST_F(SimulatedCloud, SpoilsTheAnswersAboutOneDataPoint)
{
    const QJsonValue off(QJsonObject{{"sw", false}});
    const auto spoil = [&](int point, const QString& body) {
        home.call("fault", {{"path", "/datapoint/get_last"},
                            {"device", "客厅开关"},
                            {"point", point},
                            {"status", 200},
                            {"body", body}});
    };
    spoil(2, "null");
    spoil(3, "3");
    EXPECT_EQ(last("1")["sw"], true);
    EXPECT_EQ(last("2"), QJsonValue());
    EXPECT_EQ(last("3"), 3);
    home.call("fault", {{"path", "/datapoint/get_last"}, {"device", "客厅开关"}, {"point", 2}});
    EXPECT_EQ(last("2"), off);
    EXPECT_EQ(last("3"), 3);
    home.call("fault", {{"path", "/datapoint/get_last"}});
    EXPECT_EQ(last("3"), off);
}

TEST_F(SimulatedCloud, TakesCommandsThatADeafDeviceDoesNotDo)
{
    const auto command = [&](const char* value) {
        post("/datapoint/publish", {{"access_id", hub}, {"ep_id", wallSwitch}, {"dp_id", "2"}},
             {{"dp_data", value, "file", "application/octet-stream"}});
        return last("2")["sw"];
    };
    home.call("setDeaf", {{"device", "客厅开关"}});
    EXPECT_EQ(command(R"({"sw":true})"), false);
    home.call("setDeaf", {{"device", "客厅开关"}, {"deaf", false}});
    EXPECT_EQ(command(R"({"sw":true})"), true);
}

TEST_F(SimulatedCloud, AnswersAfterManyHaveHungUp)
{
    const QUrl cloud(platform::settingText("cloud.user"));
    for (int i = 0; i < 100; ++i) {
        QTcpSocket caller;
        caller.connectToHost(cloud.host(), quint16(cloud.port()));
        ASSERT_TRUE(caller.waitForConnected());
        caller.abort();
    }
    EXPECT_EQ(send(question("/device/get_status", HttpFields{{"access_id", hub}} + signedNow())).status, 200);
}
