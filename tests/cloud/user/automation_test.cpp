#include "cloud/user/automation.h"

#include <gtest/gtest.h>

using namespace cloud;
using platform::parseJson;
using platform::writeJson;

namespace {

// Reads the text as a model and writes it again.
template <typename Model>
QByteArray again(const QByteArray& text)
{
    return writeJson(platform::toJson(platform::fromJson<Model>(parseJson(text))));
}

}  // namespace

TEST(Automation, WritesItsOwnMembersAndNoneOfTheReply)
{
    const auto inReply = [](const QByteArray& text) {
        return QByteArray(text).replace(R"("desc":)", R"("error_code":0,"id":4,"desc":)");
    };
    const QByteArray mode =
        R"({"actions":[{"cmd":"{\"sw\":true}","delay_time":5,"desc":"开灯","dest":{"access_id":"a","dp_id":3,)"
        R"("ep_id":"e"}}],"alerts":[{"extras":{"epinfos":"a/e/3"},"message":"m","sound":"default","type":2}],)"
        R"("desc":"睡眠","rules":[{"desc":"r","property":{"enable":true},"rule_id":7}]})";
    EXPECT_EQ(again<Mode_Content>(inReply(mode)), mode);
    const QByteArray rule =
        R"({"condition":[{"args":[{"data":{"ep_id":"e"},"type":"self"},{"data":[1.5],"type":"data"}],)"
        R"("desc":"c","method":"<"}],"desc":"r","modes":[{"desc":"m","mode_id":4}],"trigger_mode":"LT"})";
    EXPECT_EQ(again<Rule_Content>(inReply(rule)), rule);
}

TEST(Automation, WritesEveryMemberAlsoOfWhatIsUnset)
{
    EXPECT_EQ(again<Mode_Content>("{}"), R"({"actions":[],"alerts":[],"desc":"","rules":[]})");
    EXPECT_EQ(again<Rule_Content>("{}"), R"({"condition":[],"desc":"","modes":[],"trigger_mode":""})");
    EXPECT_EQ(again<Rule_Content_Condition_Arg>(R"({"type":null})"), R"({"data":{},"type":""})");
    EXPECT_EQ(again<Mode_Content_Rule>("{}"), R"({"desc":"","property":{"enable":false},"rule_id":0})");
    EXPECT_EQ(again<Mode_Content_Alert>("{}"), R"({"extras":{},"message":"","sound":"","type":0})");
    const Mode_Content_Action action{.cmd = QString(), .dest = {.ep_id = QString()}, .method = "m"};
    EXPECT_EQ(writeJson(platform::toJson(action)),
              R"({"cmd":"","delay_time":-1,"desc":"","dest":{"access_id":"","dp_id":0,"ep_id":""}})");
}

TEST(Automation, TakesACommandAsObjectOrText)
{
    for (const auto* sent : {R"({"cmd":{"sw":true}})", R"({"cmd":"{\"sw\":true}"})"})
        EXPECT_EQ(platform::fromJson<Mode_Content_Action>(parseJson(QByteArray(sent))).cmd, R"({"sw":true})");
}
