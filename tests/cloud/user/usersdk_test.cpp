#include "cloud/user/usersdk.h"

#include "cloud/data/sdkcache.h"
#include "platform/files.h"
#include "platform/phone.h"
#include "platform/settings.h"
#include "simulator/peers/ircodes.h"
#include "support/answers.h"
#include "support/folder.h"
#include "support/httpserver.h"

#include <QProcess>
#include <QRegularExpression>
#include <QUrl>

#include <gtest/gtest.h>

using namespace cloud;

namespace {

using Sdk = const ZuvoUserSDK&;

// A server with a certificate of its own, which the settings trust.
class UserSdkTest : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        folder = std::make_unique<QTemporaryDir>();
        ASSERT_EQ(QProcess::execute("openssl",
                                    {"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256",
                                     "-nodes", "-subj", "/CN=test", "-addext", "subjectAltName=IP:127.0.0.1",
                                     "-keyout", folder->filePath("key"), "-out", folder->filePath("cert")}),
                  0);
        platform::changeSetting("certificates", QJsonArray{folder->filePath("cert")});
        platform::phone().info = [] {
            platform::PhoneInfo info;
            info.model = "M";
            info.systemName = "S";
            info.applicationName = "家";
            return info;
        };
    }
    static void TearDownTestSuite()
    {
        folder.reset();
        platform::loadSettings();
    }

    UserSdkTest()
    {
        platform::changeSetting("cloud.user", server.url("/api"));
        platform::changeSetting("cloud.mall", server.url("/mall"));
        ZuvoSdkCache::clearReplies();
        sdk.openLocalCache(true);
        answerWith("[]");
    }

    void answerWith(const QByteArray& body, const QByteArray& status = "200 OK")
    {
        server.answer = [=](QTcpSocket& line) { HttpServer::reply(line, status, body); };
    }
    void breakOff()
    {
        server.answer = [](QTcpSocket& line) { line.abort(); };
    }

    Answer ask(const std::function<void(Sdk, Done)>& operation)
    {
        return answerTo([&](Done done) { operation(sdk, done); });
    }

    static inline std::unique_ptr<QTemporaryDir> folder;
    OwnDocuments documents;
    HttpServer server{folder->filePath("cert"), folder->filePath("key")};
    ZuvoUserSDK sdk;
};

// For operations that give models where only the request counts.
template <typename Model>
Found<Model> only(const Done& done)
{
    return [done](const std::optional<Model>&, const Answer& answer) { done(answer); };
}

// "POST /api/user/logout: user_token=t", with "?" where the fields stand in the query.
QString described(const QByteArray& request)
{
    const auto text = QString::fromUtf8(request);
    auto query = text.section(' ', 1, 1).section('?', 1).split('&');
    EXPECT_TRUE(query.size() >= 3 && query.takeLast().startsWith("signature="));
    EXPECT_TRUE(query.takeLast().startsWith("timestamp="));
    EXPECT_TRUE(query.takeLast().startsWith("key="));
    const auto body = text.section("\r\n\r\n", 1);
    EXPECT_TRUE(query.isEmpty() || body.isEmpty());
    const auto fields = body.isEmpty() ? '?' + query.join("&") : ':' + body;
    return text.section('?', 0, 0) + QUrl::fromPercentEncoding(fields.toUtf8());
}

}  // namespace

TEST_F(UserSdkTest, SendsEachOperationInItsForm)
{
    const QString info = R"({"app_identifier":"","app_name":"家","app_ver":"","device_model":"M",)"
                         R"("device_name":"iphone","system_name":"S","system_ver":""})";
    const QString mode = R"({"actions":[],"alerts":[],"desc":"m","rules":[]})";
    const QString rule = R"({"condition":[],"desc":"r","modes":[],"trigger_mode":""})";
    const QString hub = R"("meta_datas":"{\"gw_alias\":\"\",\"gw_id\":\"G\"}")";
    const QString page = R"(page={"currentPage":"2","pageSize":"10"})";
    const PageInfo second{.currentPage = 2};
    const QString none;

    const struct {
        QString request;
        std::function<void(Sdk, Done)> operation;
    } cases[] = {
        {"GET /api/user/get_mobile_checknum?user_mobile_num=138",
         [](Sdk sdk, Done done) { sdk.get_mobile_checknum("138", done); }},
        {"POST /api/user/reg:user_mobile_num=138&user_mobile_checknum=12&user_passwd=p&app_info=" + info,
         [](Sdk sdk, Done done) { sdk.reg("138", "12", "p", done); }},
        {"POST /api/user/login:user_mobile_num=138&user_passwd=&app_info=" + info,
         [=](Sdk sdk, Done done) { sdk.login("138", none, done); }},
        {"POST /api/user/update_passwd:user_mobile_num=138&user_old_passwd=a&user_new_passwd=b+& =",
         [](Sdk sdk, Done done) { sdk.update_passwd("138", "a", "b+& =", done); }},
        {"POST /api/user/reset_user_passwd:user_mobile_num=138&user_mobile_checknum=12&user_new_passwd=b",
         [](Sdk sdk, Done done) { sdk.reset_user_passwd("138", "12", "b", done); }},
        {"POST /api/user/logout:user_token=t", [](Sdk sdk, Done done) { sdk.logout("t", done); }},
        {"POST /api/user/user_query_expansion:user_token=t",
         [](Sdk sdk, Done done) { sdk.get_userInfo("t", done); }},
        {"POST /api/user/extended_user_modify:nick_name=小明&sex=1&user_token=t",
         [](Sdk sdk, Done done) {
             sdk.publishUserInfo({{"user_token", "t"}, {"nick_name", "小明"}, {"sex", 1}}, done);
         }},
        {"GET /api/user/help?client_version=v2.1.0",
         [](Sdk sdk, Done done) { sdk.helpListWithVersion("v2.1.0", done); }},

        {"GET /api/gw/search_gw?user_token=t",
         [](Sdk sdk, Done done) { sdk.search_gw("t", only<QList<GatewayBinding>>(done)); }},
        {"POST /api/gw/add_gw:user_token=t&gw_list=[{\"app_id\":\"A\"," + hub + "}]",
         [](Sdk sdk, Done done) { sdk.add_gw("t", {{.app_id = "A", .gw_id = "G"}}, done); }},
        {"POST /api/gw/add_gw:user_token=t&gw_list=[]&unlan_bind=1",
         [](Sdk sdk, Done done) { sdk.add_gw("t", {}, done, 1); }},
        {"POST /api/gw/update_gw:user_token=t&gw_updatelist=[{" + hub +
             R"(,"new_app_id":"B","old_app_id":"A"}])",
         [](Sdk sdk, Done done) { sdk.update_gw("t", {{"A", {.app_id = "B", .gw_id = "G"}}}, done); }},
        {R"(POST /api/gw/del_gw_list:user_token=t&app_id_list=[{"app_id":"A"},{"app_id":"B"}])",
         [](Sdk sdk, Done done) { sdk.del_gw_list("t", {"A", "B"}, done); }},
        {"POST /api/user/download:user_token=t",
         [=](Sdk sdk, Done done) { sdk.conf_download("t", none, done); }},

        {"POST /api/mode/mode_list:user_token=t",
         [](Sdk sdk, Done done) { sdk.mode_list("t", only<QList<Rule_Content_Mode>>(done)); }},
        {"POST /api/mode/build_mode:user_token=t&mode_content=" + mode,
         [](Sdk sdk, Done done) { sdk.build_mode("t", {.desc = "m"}, done); }},
        {"POST /api/mode/mode_modify:user_token=t&mode_desc=n&mode_id=7&mode_content=" + mode,
         [](Sdk sdk, Done done) { sdk.mode_modify("t", "n", 7, {.desc = "m"}, done); }},
        {R"(POST /api/mode/del_mode_list:user_token=t&mode_list=[{"mode_id":7}])",
         [](Sdk sdk, Done done) { sdk.del_mode_list("t", {7}, done); }},
        {R"(POST /api/mode/del_mode_list:user_token=t&mode_list=[{"mode_id":"7"}])",
         [](Sdk sdk, Done done) { sdk.del_scene("t", "7", done); }},
        {"POST /api/mode/query_mode:user_token=t&mode_id=7",
         [](Sdk sdk, Done done) { sdk.query_mode("t", 7, only<Mode_Content>(done)); }},
        {"POST /api/mode/mode_call:user_token=t&mode_id=7",
         [](Sdk sdk, Done done) { sdk.mode_call("t", 7, done); }},

        {"POST /api/rule/rule_list:user_token=t",
         [](Sdk sdk, Done done) { sdk.rule_list("t", only<QList<Rule_With_Mode>>(done)); }},
        {"POST /api/rule/rule_list:user_token=t",
         [](Sdk sdk, Done done) { sdk.rule_list("t", "", only<QList<Rule_With_Mode>>(done)); }},
        {"POST /api/rule/rule_list:user_token=t&source_type=2",
         [](Sdk sdk, Done done) { sdk.rule_list("t", "2", only<QList<Rule_With_Mode>>(done)); }},
        {"POST /api/rule/build_rule:user_token=t&rule_content=" + rule,
         [](Sdk sdk, Done done) { sdk.build_rule("t", {.desc = "r"}, done); }},
        {"POST /api/rule/build_rule:user_token=t&source_type=1&rule_content=" + rule,
         [](Sdk sdk, Done done) { sdk.build_rule("t", "1", {.desc = "r"}, done); }},
        {"POST /api/rule/update_rule:user_token=t&rule_id=8&rule_content=" + rule,
         [](Sdk sdk, Done done) { sdk.update_rule("t", 8, {.desc = "r"}, done); }},
        {R"(POST /api/rule/del_rule_list:user_token=t&rule_list=[{"rule_id":8},{"rule_id":9}])",
         [](Sdk sdk, Done done) { sdk.del_rule_list("t", {8, 9}, done); }},
        {"POST /api/rule/rule_query:user_token=t&rule_id=8",
         [](Sdk sdk, Done done) { sdk.rule_query("t", 8, only<Rule_Content>(done)); }},
        {R"(POST /api/rule/rule_property_modify:user_token=t&rule_property=[{"desc":"r","property":{"enable":true},)"
         R"("rule_id":8}])",
         [](Sdk sdk, Done done) {
             sdk.rule_property_modify("t", {{.rule_id = 8, .desc = "r", .property = {.enable = true}}}, done);
         }},

        {"GET /api/protocol/get_ircode?user_token=t&protocol_id=5",
         [=](Sdk sdk, Done done) { sdk.get_ircode("t", "5", none, done); }},
        {"GET /api/protocol/get_scan?user_token=t",
         [=](Sdk sdk, Done done) { sdk.get_scan("t", none, done); }},
        {"POST /api/protocol/reset_count?user_token=t&protocol_id=",
         [=](Sdk sdk, Done done) { sdk.reset_count("t", none, done); }},
        {"POST /api/version/version_update?version_type=0&current_version=-3&channel_tag=c",
         [](Sdk sdk, Done done) { sdk.version_update(-3, "c", done); }},

        {"POST /mall/orders/list_orders:" + page + "&user_token=t&filter=F",
         [=](Sdk sdk, Done done) { sdk.order_list(second, "t", "F", done, "", ""); }},
        {R"(POST /mall/orders/delete_orders?user_token=t&orders=[{"order_id":"o"}])",
         [](Sdk sdk, Done done) { sdk.order_delete("t", {"o"}, done); }},
        {"POST /mall/goods/list_goods:" + page, [=](Sdk sdk, Done done) { sdk.goods_list(second, done); }},
        {"POST /mall/goods/get_goods:goods_id=g&query_type=template",
         [](Sdk sdk, Done done) { sdk.goods_info("g", "template", done); }},
        {R"(POST /mall/goods/buy_goods:user_token=t&goods_list={"goods_list":[{"goods_id":"g","num":"1","price":"",)"
         R"("sku_id":"s"}]})",
         [](Sdk sdk, Done done) {
             sdk.buy_goods("t", {{.goodsId = "g", .goodsNum = "1", .skuId = "s"}}, done);
         }},
        {"POST /mall/linkage/query_rule?user_token=t&billing_id=b",
         [](Sdk sdk, Done done) { sdk.query_rule("t", "b", done); }},
        {"POST /mall/linkage/build_rule:user_token=t&template_id=m&line_config={}&billing_id=b",
         [](Sdk sdk, Done done) { sdk.build_rule("t", "m", "{}", "b", done); }},
        {"POST /mall/linkage/update_rule:user_token=t&template_id=m&line_config={}&billing_id=b",
         [](Sdk sdk, Done done) { sdk.update_rule("t", "m", "{}", "b", done); }},
        {"POST /mall/pays/signature:user_token=t&pay_type=1&content=",
         [=](Sdk sdk, Done done) { sdk.pay_signature("t", "1", none, done); }},
        {"POST /mall/pays/get_public_key:user_token=t&pay_type=1,2",
         [](Sdk sdk, Done done) { sdk.payPublicKeyWithToken("t", "1,2", done); }},
        {"POST /mall/bills/list_bills:" + page + "&user_token=t&sort=S&fields=F",
         [=](Sdk sdk, Done done) { sdk.bills_list(second, "t", none, done, "S", "F"); }},
        {"POST /mall/pays/renew:user_token=t&billingId=b&billingIds=12,15",
         [](Sdk sdk, Done done) {
             sdk.renewGoodsWithUserToken("t", "b", QStringList{"12", "15"}, "o", done);
         }},
        {"POST /mall/pays/renew:user_token=t&billingId=b&billingIds=",
         [](Sdk sdk, Done done) { sdk.renewGoodsWithUserToken("t", "b", QStringList(), "o", done); }},
        {"POST /mall/pays/renew:user_token=t&billingId=b&orderId=o",
         [](Sdk sdk, Done done) { sdk.renewGoodsWithUserToken("t", "b", {}, "o", done); }},
        {"POST /mall/pays/renew:user_token=t&billingId=b",
         [=](Sdk sdk, Done done) { sdk.renewGoodsWithUserToken("t", "b", {}, none, done); }},
        {"POST /mall/skus/list_renew_skus:user_token=t&goods_id=g&sku_id=s&service_type=3",
         [](Sdk sdk, Done done) { sdk.listRenewSkusWithToken("t", "g", "s", "3", done); }},
    };
    for (const auto& [request, operation] : cases) {
        ask(operation);
        ASSERT_EQ(server.requests.size(), 1) << request.toStdString();
        EXPECT_EQ(described(server.requests.takeLast()).toStdString(), request.toStdString());
    }
}

TEST_F(UserSdkTest, NamesEachCallAnew)
{
    const auto name = [] {
        return ZuvoUserSDK::_methodSymbolStringFromSelector("mode_call:mode_id:", {"t", 12, true, "x"});
    };
    EXPECT_TRUE(QRegularExpression("^mode_call:t&12&x:[0-9A-F]{32}$").match(name()).hasMatch());
    EXPECT_NE(name(), name());
}

TEST_F(UserSdkTest, SendsPicturesAndFilesAsParts)
{
    ask([](Sdk sdk, Done done) { sdk.publishUserHeadImg("JPEG", "t", done); });
    const auto avatar = server.requests.takeLast();
    EXPECT_TRUE(avatar.startsWith("POST /api/user/extended_user_modify?key="));
    EXPECT_TRUE(
        avatar.contains("name=\"avatar\"; filename=\"tmp.png\"\r\nContent-Type: image/jpeg\r\n\r\nJPEG"));
    EXPECT_TRUE(avatar.contains("name=\"user_token\""));

    ASSERT_TRUE(platform::writeFile(documents.path("c.json"), "{}"));
    ask([&](Sdk sdk, Done done) { sdk.conf_upload("t", documents.path("c.json"), done); });
    EXPECT_TRUE(server.requests.last().startsWith("POST /api/user/upload?key="));
    EXPECT_TRUE(server.requests.last().contains("name=\"configfile\"; filename=\"c.json\""));
}

TEST_F(UserSdkTest, TellsFailedFromEmptyFromFound)
{
    const auto modes = [this] {
        return foundBy<QList<Rule_Content_Mode>>([&](auto done) { sdk.mode_list("t", done); });
    };
    const auto mode = [this](int id) {
        return foundBy<Mode_Content>([&](auto done) { sdk.query_mode("t", id, done); });
    };
    for (const auto& [status, body] :
         {std::pair("200 OK", R"({"error_code":10301})"), {"200 OK", "<html>"}, {"502 Bad", "[]"}}) {
        answerWith(body, status);
        EXPECT_FALSE(modes()) << body;
        EXPECT_FALSE(mode(1)) << body << ": saved again, an empty mode would replace the real one";
    }
    answerWith("[]");
    ASSERT_TRUE(modes());
    EXPECT_TRUE(modes()->isEmpty());
    answerWith(R"([{"mode_id":"5","mode_desc":"睡眠"},{"mode_id":6,"desc":"x"}])");
    const auto found = modes();
    ASSERT_TRUE(found && found->size() == 2);
    EXPECT_EQ(found->at(0).description(), "mode_id:5,desc:睡眠");
    EXPECT_EQ(found->at(1).description(), "mode_id:6,desc:");

    answerWith(R"({"desc":"m","actions":[{"desc":"a"},{"desc":"b"}]})");
    ASSERT_TRUE(mode(1));
    breakOff();
    ASSERT_TRUE(mode(1)) << "the last good reply stands in";
    EXPECT_EQ(mode(1)->actions.value(1).desc, "b");
    EXPECT_FALSE(mode(2));
}

TEST_F(UserSdkTest, TellsWhetherTheCloudDidWhatWasAsked)
{
    const auto call = [](Sdk sdk, Done done) { sdk.mode_call("t", 1, done); };
    const auto rename = [](Sdk sdk, Done done) { sdk.publishUserInfo({{"nick_name", "n"}}, done); };
    const auto read = [](Sdk sdk, Done done) { sdk.get_userInfo("t", done); };
    const struct {
        std::function<void(Sdk, Done)> operation;
        const char* reply;
        bool accepted;
    } cases[] = {{call, "", true},
                 {call, R"({"error_code":0,"error":"success"})", true},
                 {call, R"({"error_code":40101})", false},
                 {call, R"({"error":"记录不存在"})", false},
                 {call, "\n<html>", false},
                 {read, R"({"code":200,"result":{}})", true},
                 {rename, R"({"code":0})", true},
                 {rename, R"({"code":3})", false}};
    for (const auto& [operation, reply, accepted] : cases) {
        answerWith(reply);
        EXPECT_EQ(ask(operation).isAccepted(), accepted) << reply;
    }
}

TEST_F(UserSdkTest, GivesNoModeOrRuleFromBeforeItsLastChange)
{
    const auto mode = [](int id) {
        return [=](Sdk sdk, Done done) { sdk.query_mode("t", id, only<Mode_Content>(done)); };
    };
    const auto rule = [](Sdk sdk, Done done) { sdk.rule_query("t", 1, only<Rule_Content>(done)); };
    answerWith(R"({"desc":"old"})");
    ask(mode(1));
    ask(mode(2));
    ask(rule);
    answerWith("{}");
    ask([](Sdk sdk, Done done) { sdk.mode_modify("t", "new", 1, {}, done); });
    ask([](Sdk sdk, Done done) { sdk.update_rule("t", 1, {}, done); });
    breakOff();
    EXPECT_FALSE(ask(mode(1)).ok) << "saved again, it would undo the change";
    EXPECT_FALSE(ask(rule).ok);
    EXPECT_TRUE(ask(mode(2)).ok);
}

TEST_F(UserSdkTest, ReadsRulesAndHubs)
{
    answerWith(R"([{"rule_id":8,"desc":"r","property":{"enable":1},"modes":[{"mode_id":5,"desc":"m"}]},{}])");
    const auto rules = foundBy<QList<Rule_With_Mode>>([&](auto done) { sdk.rule_list("t", done); });
    ASSERT_TRUE(rules && rules->size() == 2);
    EXPECT_EQ(rules->at(0).description(), "rule_id:8,desc:r,property:1,modes:(mode_id:5,desc:m)");
    EXPECT_EQ(rules->at(1).description(), "rule_id:0,desc:,property:0,modes:()");

    answerWith(R"([{"app_id":"A","status":true,"meta_datas":"{\"gw_id\":\"G\",\"gw_alias\":\"家\"}"},)"
               R"({"app_id":"B","meta_datas":"broken"}])");
    const auto hubs = foundBy<QList<GatewayBinding>>([&](auto done) { sdk.search_gw("t", done); });
    ASSERT_TRUE(hubs && hubs->size() == 2);
    EXPECT_EQ(hubs->at(0).gw_alias, "家");
    EXPECT_TRUE(hubs->at(0).status);
    EXPECT_EQ(hubs->at(1).app_id, "B");
    EXPECT_EQ(hubs->at(1).gw_id, "");
}

TEST_F(UserSdkTest, WithoutNetworkNothingButReadsSucceeds)
{
    using Operation = std::function<void(Sdk, Done)>;
    const Operation login = [](Sdk sdk, Done done) { sdk.login("138", "p", done); };
    const Operation information = [](Sdk sdk, Done done) { sdk.get_userInfo("t", done); };
    const Operation key = [](Sdk sdk, Done done) { sdk.payPublicKeyWithToken("t", "1", done); };
    answerWith("{}");
    for (const auto& operation : {login, information, key})
        EXPECT_TRUE(ask(operation).ok);
    breakOff();
    EXPECT_FALSE(ask(login).ok);
    EXPECT_FALSE(ask(key).ok);
    EXPECT_TRUE(ask(information).ok);
    ask([](Sdk sdk, Done done) { sdk.login("139", "p", done); });
    EXPECT_FALSE(ask(information).ok) << "another user's";
    ask(login);
    EXPECT_TRUE(ask(information).ok);
    ask([](Sdk sdk, Done done) { sdk.logout("t", done); });
    EXPECT_FALSE(ask(information).ok);
}

TEST_F(UserSdkTest, OnlyPackagesAndConfigurationsBecomeFiles)
{
    const auto code = [](const QString& id) {
        return [id](Sdk sdk, Done done) { sdk.get_ircode("t", id, {}, done); };
    };
    const auto scan = [](Sdk sdk, Done done) { sdk.get_scan("t", {}, done); };
    const auto configuration = [](Sdk sdk, Done done) { sdk.conf_download("t", {}, done); };
    const auto package = simulator::zipped({{"5/POWER", "code"}, {"5/MUTE", "code"}});
    const struct {
        QString name;
        std::function<void(Sdk, Done)> operation;
        QByteArray content;
    } cases[] = {{"irp/control_protocol/5.zip", code("5"), package},
                 {"irp/scan_protocol.zip", scan, package},
                 {"configures/conf.json", configuration, R"({"页":1})"}};
    for (const auto& [name, operation, content] : cases) {
        answerWith(content);
        EXPECT_EQ(ask(operation).file, documents.path(name));
        answerWith(R"({"error_code":10301,"error":"x"})");
        const auto refused = ask(operation);
        EXPECT_FALSE(refused.ok);
        EXPECT_EQ(refused.json["error_code"], 10301);
        answerWith("");
        EXPECT_FALSE(ask(operation).ok);
        if (content == package) {
            answerWith(package.chopped(30));
            EXPECT_FALSE(ask(operation).ok) << "cut";
        }
        EXPECT_EQ(platform::readFile(documents.path(name)), content);
    }
    server.requests.clear();
    for (const auto* id : {"../../x", "/x", "a/../../../x"})
        EXPECT_FALSE(ask(code(id)).ok) << id;
    EXPECT_TRUE(server.requests.isEmpty());
}

TEST_F(UserSdkTest, TakesPaymentKeysAlsoFromAMallWithoutHttps)
{
    HttpServer open;
    open.answer = server.answer;
    platform::changeSetting("cloud.mall", open.url("/mall"));
    EXPECT_TRUE(ask([](Sdk sdk, Done done) { sdk.payPublicKeyWithToken("t", "1", done); }).ok);
}
