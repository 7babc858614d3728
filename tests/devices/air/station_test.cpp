#include "devices/air/airstationvc.h"
#include "devices/air/locationservice.h"
#include "platform/geocoder.h"
#include "platform/settings.h"
#include "support/application.h"
#include "support/httpserver.h"
#include "ui/kit/switch.h"

#include <QScopeGuard>

using namespace devices::air;
using platform::changeSetting;

namespace {

const QString name = "空气电台";

struct Station : ApplicationTest {
    static ASChartTextView& tile(int dpId) { return *pageView<AirStationView>().tiles()[dpId]; }
    static QString textOf(int dpId)
    {
        return tile(dpId).textView().lbl_value().text() + ' ' + tile(dpId).textView().lbl_desc().text();
    }
    bool isRefreshing() { return all<ui::KRRefreshHeaderView>().at(0)->isLoading(); }
    void pull()
    {
        screen.drag({160, 120}, {160, 420}, 1s);
        wait(1s);
    }
};

}  // namespace

TEST_F(Station, ShowsEachMeasurementWithItsLevel)
{
    openDevice(name);
    EXPECT_EQ(textOf(1), "48 %");
    EXPECT_EQ(textOf(2), "24 ℃");
    const std::tuple<int, const char*, QList<int>> limits[] = {
        {3, "pm25", {100, 101, 199, 200}}, {4, "aqi", {70, 71, 149, 150}}, {5, "voc", {20, 21, 39, 40}}};
    const QStringList words{"良好", "较差", "较差", "污染"};
    picture("station");
    for (const auto& [dpId, key, values] : limits) {
        for (int i = 0; i < values.size(); ++i) {
            change(name, dpId, {{key, values[i]}});
            const auto expected = QString::number(values[i]) + ' ' + words[i];
            EXPECT_TRUE(sees([&, dpId = dpId] { return textOf(dpId) == expected; })) << qPrintable(expected);
        }
    }
    picture("station polluted");
    screen.drag({160, screen.window().height() - 40}, {160, 80});
    wait(3s);
    picture("station lower end");

    pageView<AirStationView>().updateDpCmd({{"other", 1}}, 6);
    pageView<AirStationView>().updateDpCmd({}, 3);
    EXPECT_EQ(textOf(3), "-- 离线");
    EXPECT_EQ(textOf(4), "150 污染");
}

TEST_F(Station, APullTurnsTheTilesBackAndWaitsForAValue)
{
    openDevice(name);
    tap(tile(4).textView().btn_chart());
    tap(tile(3).textView().btn_chart());
    EXPECT_EQ(tile(3).contentOffset().x(), 320);
    tap(tile(3).chartView().btn_text());
    EXPECT_EQ(tile(3).contentOffset().x(), 0);
    picture("station chart");

    pull();
    EXPECT_TRUE(isRefreshing());
    EXPECT_EQ(tile(4).contentOffset().x(), 0);
    picture("station pulled");
    change(name, 1, {{"rh", 50}});
    EXPECT_TRUE(sees([&] { return textOf(1) == "50 %"; }) && !isRefreshing());

    wait(5s);
    pull();
    wait(28s);
    EXPECT_TRUE(isRefreshing());
    wait(3s);
    EXPECT_FALSE(isRefreshing());
    EXPECT_EQ(pageView<AirStationView>().scrollView().contentOffset().y(), 0);
}

TEST_F(Station, ItsValuesGoWhileItIsOffLine)
{
    openDevice(name);
    setOnline(name, false);
    wait(60s);
    EXPECT_TRUE(sees([] { return textOf(1) == "-- 离线" && textOf(4) == "-- 离线"; }));

    setOnline(name, true);
    change(name, 1, {{"rh", 50}});
    EXPECT_TRUE(until([] { return textOf(1) == "50 %"; }));
    settle();
    wait(1s);
    settle();
    EXPECT_EQ(textOf(2), "24 ℃") << "long before the next minute";

    setOnline(name, false);
    wait(60s);
    EXPECT_TRUE(reads("离线"));
    home.call("fault", {{"path", "/datapoint/get_last"}, {"status", 502}, {"body", ""}});
    setOnline(name, true);
    wait(60s);
    EXPECT_TRUE(sees([&] { return !shows("离线"); })) << "though its values can't be read";
    EXPECT_EQ(textOf(4), "-- ");
}

TEST_F(Station, OffLineItHasNoValuesAndItsAlertsCantBeHad)
{
    setOnline(name, false);
    openDevice(name);
    for (int dpId = 1; dpId <= 5; ++dpId)
        EXPECT_EQ(textOf(dpId), "-- 离线");
    picture("station off line");

    tapRight();
    settle();
    tap(*all<ui::Switch>().at(1));
    EXPECT_FALSE(all<ui::Switch>()[1]->isOn());
    picture("station settings");
}

// Outdoors

namespace {

struct Outdoors : ApplicationTest {
    Outdoors() { start(); }
    ~Outdoors() override
    {
        changeSetting("phone", phone);
        changeSetting("outdoors", services);
    }

    template <class Answer>
    static Answer answerTo(const std::function<void(std::function<void(Answer)>)>& ask)
    {
        QList<Answer> answers;
        ask([&](Answer answer) { answers += answer; });
        EXPECT_TRUE(answers.isEmpty());
        EXPECT_TRUE(until([&] { return answers.size() == 1; }));
        return answers.value(0);
    }
    QString city()
    {
        return answerTo<QString>(
            [&](auto done) { service.locationBlock([=](const auto&, const QString& city) { done(city); }); });
    }
    std::optional<QJsonObject> weather(const QString& city)
    {
        return answerTo<std::optional<QJsonObject>>(
            [&](auto done) { service.weatherWithLocality(city, done); });
    }
    QList<int> pm(const QString& city)
    {
        const auto found = answerTo<std::optional<LocationService::OutdoorPm>>(
            [&](auto done) { service.pmInfoWithLocality(city, done); });
        return found ? QList{found->average, found->index} : QList<int>();
    }

    LocationService& service = LocationService::sharedClient();
    const QJsonValue phone = platform::setting("phone"), services = platform::setting("outdoors");
};

}  // namespace

TEST_F(Outdoors, TheCityItsWeatherAndItsAirAreFound)
{
    EXPECT_EQ(city(), "") << "the phone doesn't know where it is";
    changeSetting("phone", QJsonObject{{"latitude", 22.54}, {"longitude", 114.06}, {"city", "深圳市"}});
    EXPECT_EQ(city(), "深圳");
    EXPECT_EQ(service.currentCityCode(), "");

    EXPECT_EQ(weather("深圳"),
              platform::parseJson(QByteArray(R"({"weatherInfo": {"city": "深圳", "today1": {}, "today2": {},
        "today": {"tempCurrent": "", "tempHigh": "29℃", "tempLow": "23℃", "weather": "多云"}}})"))
                  .toObject());
    EXPECT_EQ(pm("深圳"), (QList{20, 43}));
    city();
    EXPECT_EQ(service.currentCityCode(), "101280601");

    const auto cityAt = [&](platform::Location location) {
        return answerTo<QString>([&](auto done) { service.reverseGeocodeLocation(location, done); });
    };
    EXPECT_EQ(cityAt({39.9, 116.4}), "");
    const auto desktop = std::exchange(
        platform::geocoder(), [](const auto&, auto done) { platform::post([=] { done({"市中区"}); }); });
    const auto restore = qScopeGuard([&] { platform::geocoder() = desktop; });
    EXPECT_EQ(cityAt({36.6, 117}), "市中区");
    EXPECT_EQ(cityAt({91, 117}), "");
    EXPECT_EQ(service.locality(), "深圳");

    changeSetting("outdoors.token", "wrong");
    EXPECT_EQ(pm("深圳"), QList<int>());
}

TEST_F(Outdoors, OddRepliesAndFailuresAreAnswered)
{
    HttpServer server;
    changeSetting("outdoors",
                  QJsonObject{{"weather", server.url("")}, {"pm25", server.url("")}, {"token", "t"}});
    const auto reply = [&](const QByteArray& body, const QByteArray& status = "200 OK") {
        server.answer = [=](QTcpSocket& line) { HttpServer::reply(line, status, body); };
    };
    EXPECT_FALSE(weather("没有的城市"));
    EXPECT_TRUE(server.requests.isEmpty());

    reply(R"([{"pm2_5_24h": 10}, {"pm2_5_24h": "20"}, 7])");
    EXPECT_EQ(pm("a&token=b"), (QList{10, 21}));
    EXPECT_TRUE(
        server.requests.value(0).startsWith("GET /api/querys/pm2_5.json?city=a%26token%3Db&token=t "));
    reply("[]");
    EXPECT_EQ(pm("北京"), (QList{0, 0}));
    EXPECT_FALSE(weather("北京"));
    reply(R"({"weatherinfo": {"temp1": "5℃"}})");
    EXPECT_EQ(platform::valueAt(weather("北京").value(), {"weatherInfo", "today", "tempLow"}), "");

    reply("[]", "503 Service Unavailable");
    EXPECT_EQ(pm("北京"), QList<int>());
    server.answer = [](QTcpSocket& line) { line.abort(); };
    EXPECT_EQ(pm("北京"), QList<int>());
    EXPECT_FALSE(weather("北京"));
}
