#include "support/home.h"
#include "cloud/data/datasdk.h"
#include "cloud/user/usersdk.h"
#include "platform/files.h"
#include "support/answers.h"
#include "support/folder.h"

#include <gtest/gtest.h>

using namespace cloud;

namespace {

constexpr auto hub = "5d1f0a6c7b2e4f01";
constexpr auto wallSwitch = "00124b0000000001";
constexpr auto doorContact = "00124b000000000b";

// The furnished home of the simulator, with its user logged in.
class UserAtHome : public testing::Test {
protected:
    UserAtHome()
    {
        const auto answer = answerTo([&](auto done) { sdk.login("13800000000", "home2014", done); });
        token = answer.json["user_token"].toString();
        EXPECT_FALSE(token.isEmpty());
    }

    template <typename Ask>
    static bool isDone(Ask ask)
    {
        const auto answer = answerTo(ask);
        return answer.object() && answer.json["code"].toInt() == 0;
    }
    QStringList hubs() const
    {
        QStringList names;
        const auto found = foundBy<QList<GatewayBinding>>([&](auto done) { sdk.search_gw(token, done); });
        for (const auto& binding : found.value_or(QList<GatewayBinding>()))
            names += binding.app_id + ' ' + binding.gw_alias;
        return names;
    }
    std::optional<Mode_Content> mode(int id) const
    {
        return foundBy<Mode_Content>([&](auto done) { sdk.query_mode(token, id, done); });
    }
    QString rules(const QString& sourceType) const
    {
        QStringList texts;
        const auto found =
            foundBy<QList<Rule_With_Mode>>([&](auto done) { sdk.rule_list(token, sourceType, done); });
        for (const auto& rule : found.value_or(QList<Rule_With_Mode>()))
            texts += rule.description();
        return texts.join('\n');
    }

    OwnDocuments documents;
    SimulatedHome home;
    ZuvoUserSDK sdk;
    QString token;
};

}  // namespace

TEST_F(UserAtHome, KeepsAccountAndHubs)
{
    const auto refused = answerTo([&](auto done) { sdk.login("13800000000", "guess", done); });
    EXPECT_FALSE(refused.object());
    EXPECT_FALSE(refused.json["error"].toString().isEmpty());
    EXPECT_TRUE(isDone(
        [&](auto done) { sdk.publishUserInfo({{"user_token", token}, {"nick_name", "小红"}}, done); }));
    EXPECT_TRUE(isDone([&](auto done) { sdk.publishUserHeadImg("JPEG", token, done); }));
    const auto info = answerTo([&](auto done) { sdk.get_userInfo(token, done); }).json["result"];
    EXPECT_EQ(info["nick_name"], "小红");
    EXPECT_FALSE(info["avatar"].toString().isEmpty());

    const auto before = hubs();
    ASSERT_EQ(before.size(), 4);
    EXPECT_EQ(before[0], QString(hub) + " 客厅主机");
    const GatewayBinding renamed{.app_id = hub, .gw_id = "A0B1C2D30001", .gw_alias = "\"厅\""};
    EXPECT_TRUE(isDone([&](auto done) { sdk.update_gw(token, {{hub, renamed}}, done); }));
    EXPECT_EQ(hubs()[0], QString(hub) + " \"厅\"");
    EXPECT_TRUE(isDone([&](auto done) { sdk.del_gw_list(token, {hub}, done); }));
    EXPECT_EQ(hubs(), before.mid(1));
    EXPECT_TRUE(isDone([&](auto done) { sdk.add_gw(token, {renamed}, done); }));
    EXPECT_FALSE(isDone([&](auto done) { sdk.add_gw(token, {renamed}, done); })) << "bound already";
    EXPECT_EQ(hubs().size(), 4);
}

TEST_F(UserAtHome, EditsAndRunsAMode)
{
    const auto modes =
        foundBy<QList<Rule_Content_Mode>>([&](auto done) { sdk.mode_list(token, done); }).value();
    const auto movie =
        std::find_if(modes.begin(), modes.end(), [](const auto& mode) { return mode.desc == "看电影"; });
    ASSERT_NE(movie, modes.end());
    auto content = mode(movie->mode_id);
    ASSERT_TRUE(content && !content->actions.isEmpty());
    EXPECT_EQ(content->actions[0].cmd, R"({"sw":false})");
    EXPECT_EQ(content->actions[0].dest.ep_id, wallSwitch);

    content->actions[0].cmd = R"({"sw":true})";
    EXPECT_TRUE(isDone([&](auto done) { sdk.mode_modify(token, "电影", movie->mode_id, *content, done); }));
    EXPECT_EQ(mode(movie->mode_id)->actions[0].cmd, R"({"sw":true})");
    EXPECT_TRUE(isDone([&](auto done) { sdk.mode_call(token, movie->mode_id, done); }));
    ZuvoDataSDK data;
    const auto last = answerTo([&](auto done) { data.getDatapointLast(hub, wallSwitch, 1, done); });
    EXPECT_EQ(last.json["sw"], true);

    EXPECT_TRUE(isDone([&](auto done) { sdk.del_mode_list(token, {movie->mode_id}, done); }));
    EXPECT_FALSE(mode(movie->mode_id));
}

TEST_F(UserAtHome, MakesSwitchesAndDeletesARule)
{
    const auto idOf = [](const char* name, auto ask) {
        return int(platform::integerOf(answerTo(ask).json[name]));
    };
    const Mode_Content lights{
        .desc = "anonymity_mode",
        .actions = {{.cmd = R"({"sw":true})", .dest = {.access_id = hub, .ep_id = wallSwitch, .dp_id = 2}}}};
    const int modeId = idOf("mode_id", [&](auto done) { sdk.build_mode(token, lights, done); });
    const QJsonObject door{{"access_id", hub}, {"ep_id", doorContact}, {"dp_id", 1}};
    const Rule_Content content{
        .desc = "夜归",
        .condition = {{.method = "=",
                       .args = {{.type = "self", .data = door},
                                {.type = "data", .data = QJsonObject{{"alarm", true}}}}}},
        .modes = {{.mode_id = modeId}},
        .trigger_mode = "ET"};
    const int ruleId = idOf("rule_id", [&](auto done) { sdk.build_rule(token, "2", content, done); });
    const auto line = [&](int on) {
        return QStringLiteral("rule_id:%1,desc:夜归,property:%2,modes:(mode_id:%3,desc:anonymity_mode)")
            .arg(ruleId)
            .arg(on)
            .arg(modeId);
    };
    EXPECT_TRUE(rules("2").contains(line(1))) << rules("2").toStdString();
    EXPECT_FALSE(rules("1").contains("夜归"));

    const Mode_Content_Rule off{.rule_id = ruleId, .desc = "夜归"};
    EXPECT_TRUE(isDone([&](auto done) { sdk.rule_property_modify(token, {off}, done); }));
    EXPECT_TRUE(rules("2").contains(line(0)));
    const auto read = [&] {
        return foundBy<Rule_Content>([&](auto done) { sdk.rule_query(token, ruleId, done); });
    };
    auto found = read();
    ASSERT_TRUE(found && found->condition.size() == 1);
    EXPECT_EQ(found->condition[0].args.value(0).data, door);
    found->trigger_mode = "LT";
    EXPECT_TRUE(isDone([&](auto done) { sdk.update_rule(token, ruleId, *found, done); }));
    EXPECT_EQ(read()->trigger_mode, "LT");
    EXPECT_TRUE(isDone([&](auto done) { sdk.del_rule_list(token, {ruleId}, done); }));
    EXPECT_FALSE(read());
}

TEST_F(UserAtHome, BuysGoodsAndFetchesCodes)
{
    const auto result = [](auto ask) { return answerTo(ask).json["result"]; };
    const auto goods = result([&](auto done) { sdk.goods_list({}, done); })["list_goods"][0];
    const auto goodsId = platform::textOf(goods["id"]);
    const auto details = result([&](auto done) { sdk.goods_info(goodsId, "template", done); });
    const ZMallOrderInfo line{.goodsId = goodsId,
                              .goodsNum = "1",
                              .goodsPrice = platform::textOf(details["sku"][0]["price"]),
                              .skuId = platform::textOf(details["sku"][0]["id"])};
    const auto order = result([&](auto done) { sdk.buy_goods(token, {line}, done); })["orderId"].toString();
    ASSERT_FALSE(order.isEmpty());
    const auto orders = [&] {
        return result([&](auto done) { sdk.order_list({}, token, {}, done); })["orders_list"]
            .toArray()
            .size();
    };
    const auto count = orders();
    EXPECT_TRUE(isDone([&](auto done) { sdk.order_delete(token, {order}, done); }));
    EXPECT_EQ(orders(), count - 1);
    const auto key = result([&](auto done) { sdk.payPublicKeyWithToken(token, "1", done); });
    EXPECT_FALSE(key[0]["publicKey"].toString().isEmpty());

    const auto codes = answerTo([&](auto done) { sdk.get_scan(token, {}, done); });
    EXPECT_TRUE(codes.ok);
    EXPECT_GT(platform::sizeOf(documents.path("irp/scan_protocol.zip")), 100);
}
