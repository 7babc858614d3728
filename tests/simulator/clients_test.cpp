#include "cloud/data/datasdk.h"
#include "cloud/user/usersdk.h"
#include "platform/files.h"
#include "support/folder.h"
#include "support/home.h"
#include "support/loop.h"

#include <QDateTime>

#include <gtest/gtest.h>

using namespace cloud;

// The application's two clients and the simulated cloud understand each other.
namespace {

constexpr auto hub = "5d1f0a6c7b2e4f01";
constexpr auto wallSwitch = "00124b0000000001";

class CloudClients : public testing::Test {
protected:
    // The answer to a call that must succeed.
    template <typename Call>
    static Answer ask(Call call)
    {
        std::optional<Answer> answer;
        call([&](const Answer& came) { answer = came; });
        EXPECT_TRUE(until([&] { return answer.has_value(); }));
        const auto got = answer.value_or(Answer());
        EXPECT_TRUE(got.ok && got.json["error_code"].toInt() == 0) << platform::writeJson(got.json).data();
        return got;
    }
    template <typename Model, typename Call>
    static Model find(Call call)
    {
        std::optional<Model> found;
        ask([&](Done done) {
            call([&, done](const std::optional<Model>& came, const Answer& answer) {
                found = came;
                done(answer);
            });
        });
        EXPECT_TRUE(found);
        return found.value_or(Model());
    }
    QString logIn(const QString& phone = "13800000000", const QString& password = "home2014")
    {
        return ask([&](Done done) { user.login(phone, password, done); }).json["user_token"].toString();
    }

    SimulatedHome home;
    ZuvoUserSDK user;
    ZuvoDataSDK data;
};

}  // namespace

TEST_F(CloudClients, KeepAnAccount)
{
    const QString phone = "13900000001";
    const auto checkCode = [&] {
        ask([&](Done done) { user.get_mobile_checknum(phone, done); });
        return home.call("checkCode", {{"phone", phone}}).toString();
    };
    ask([&, code = checkCode()](Done done) { user.reg(phone, code, "first", done); });
    ask([&](Done done) { user.update_passwd(phone, "first", "second", done); });
    ask([&, code = checkCode()](Done done) { user.reset_user_passwd(phone, code, "third", done); });
    const auto token = logIn(phone, "third");
    ask([&](Done done) { user.publishUserInfo({{"user_token", token}, {"nick_name", "小红"}}, done); });
    ask([&](Done done) { user.publishUserHeadImg("picture", token, done); });
    const auto information = ask([&](Done done) { user.get_userInfo(token, done); }).json["result"];
    EXPECT_EQ(information["nick_name"], "小红");

    GatewayBinding own{.app_id = "new", .gw_id = "A0", .gw_alias = "一楼"};
    ask([&](Done done) { user.add_gw(token, {own}, done); });
    own.gw_alias = "二楼";
    ask([&](Done done) { user.update_gw(token, {{"new", own}}, done); });
    const auto hubs = find<QList<GatewayBinding>>([&](auto done) { user.search_gw(token, done); });
    ASSERT_EQ(hubs.size(), 1);
    EXPECT_EQ(hubs[0].gw_alias, "二楼");
    ask([&](Done done) { user.del_gw_list(token, {"new"}, done); });
    ask([&](Done done) { user.logout(token, done); });
}

TEST_F(CloudClients, KeepModesAndRules)
{
    const auto token = logIn();
    Mode_Content mode;
    mode.desc = "晚餐";
    mode.actions = {{.cmd = R"({"sw":true})", .dest = {hub, wallSwitch, 3}}};
    const auto id = [](const Answer& answer, const char* key) {
        return answer.json[QLatin1String(key)].toInt();
    };
    const int modeId = id(ask([&](Done done) { user.build_mode(token, mode, done); }), "mode_id");
    ask([&](Done done) { user.mode_modify(token, "早餐", modeId, mode, done); });
    const auto modes = find<QList<Rule_Content_Mode>>([&](auto done) { user.mode_list(token, done); });
    EXPECT_EQ(modes.last().desc, "早餐");

    Rule_Content rule;
    rule.desc = "开灯";
    rule.modes = {{modeId, ""}};
    const int ruleId = id(ask([&](Done done) { user.build_rule(token, "2", rule, done); }), "rule_id");
    ask([&](Done done) { user.update_rule(token, ruleId, rule, done); });
    ask([&](Done done) { user.rule_property_modify(token, {{ruleId, "", {false}}}, done); });
    const auto rules = find<QList<Rule_With_Mode>>([&](auto done) { user.rule_list(token, "2", done); });
    EXPECT_FALSE(rules.last().property.enable);
    EXPECT_EQ(rules.last().modes.value(0).desc, "早餐");
    EXPECT_EQ(find<Rule_Content>([&](auto done) { user.rule_query(token, ruleId, done); }).desc, "开灯");
    EXPECT_EQ(find<Mode_Content>([&](auto done) { user.query_mode(token, modeId, done); }).actions.size(), 1);
    ask([&](Done done) { user.del_rule_list(token, {ruleId}, done); });
    ask([&](Done done) { user.del_mode_list(token, {modeId}, done); });
}

TEST_F(CloudClients, BuyAndRenewAService)
{
    const auto token = logIn();
    const auto goods = ask([&](Done done) { user.goods_list({2, 5}, done); }).json["result"];
    EXPECT_EQ(goods["list_goods"].toArray().size(), 5);
    const auto sku =
        ask([&](Done done) { user.goods_info("103", "template", done); }).json["result"]["sku"][0];
    const auto buy = [&] {
        const ZMallOrderInfo line{"103", "1", platform::textOf(sku["price"]), sku["id"].toString()};
        const auto order = ask([&](Done done) { user.buy_goods(token, {line}, done); });
        home.call("payOrder", {{"order", order.json["result"]["orderId"]}});
        return order.json["result"]["orderId"].toString();
    };
    const auto first = buy();
    const auto newestBill = [&] {
        return ask([&](Done done) { user.bills_list({1, 10}, token, {}, done); })
            .json["result"]["bills_list"][0];
    };
    const auto bill = newestBill()["id"].toString();
    const QString lines = R"({"line_config":{"condition":[],"actions":[],"alerts":[{"message":"好"}]}})";
    ask([&](Done done) { user.build_rule(token, "3", lines, bill, done); });
    const auto rule =
        ask([&](Done done) { user.query_rule(token, bill, done); }).json["result"]["line_config"];
    EXPECT_EQ(rule["alerts"][0]["message"], "好");
    const auto second = buy();
    ask([&](Done done) { user.renewGoodsWithUserToken(token, bill, {}, second, done); });
    EXPECT_EQ(newestBill()["remainderNum"], 60);
    ask([&](Done done) { user.order_delete(token, {first, second}, done); });
    ask([&](Done done) { user.payPublicKeyWithToken(token, "1", done); });
    ask([&](Done done) { user.pay_signature(token, "1", "order", done); });
}

TEST_F(CloudClients, ReadAndCommandDevices)
{
    const OwnDocuments documents;
    const auto token = logIn();
    ask([&](Done done) { user.get_ircode(token, "02010001", {}, done); });
    ask([&](Done done) { user.get_scan(token, {}, done); });
    EXPECT_EQ(ask([&](Done done) { data.listDeviceEp(hub, done); }).json.toArray().size(),
              home.deviceCount(hub));
    const auto last = [&] {
        return ask([&](Done done) { data.getDatapointLast(hub, wallSwitch, 2, done); }).json["sw"].toBool();
    };
    const auto publish = [&](bool on, const QString& url) {
        const Publish command{.data = QJsonObject{{"sw", on}}, .url = url};
        ask([&](Done done) { data.publishDatapointWithToken(token, hub, wallSwitch, 2, command, done); });
    };
    publish(true, {});
    EXPECT_TRUE(last());
    publish(false, "http://10.77.0.10:5683/v1/datapoint/publish");
    EXPECT_FALSE(last());

    const auto time = [](int hours) {
        return QDateTime::currentDateTime().addSecs(3600 * hours).toString("yyyy-MM-dd'T'HH:mm:ss");
    };
    const QString cameraHub = "5d1f0a6c7b2e4f03";
    const auto pictures = ask([&](Done done) {
        data.listDatapointData(cameraHub, "00124b0000000011", 5, time(-12), time(0), done);
    });
    ask([&](Done done) {
        data.getDatapointData(cameraHub, "00124b0000000011", 5, pictures.json[0]["name"].toString(), "a.jpg",
                              done);
    });
    EXPECT_TRUE(platform::readFile(platform::documentsFolder() + "/a.jpg")->startsWith("\xff\xd8"));
}
