#include "cloud/data/error.h"

#include "model/login.h"
#include "platform/notifications.h"
#include "support/screen.h"
#include "ui/kit/label.h"

#include <QJsonArray>
#include <QJsonObject>

#include <gtest/gtest.h>

namespace {

QStringList textsIn(const ui::View& view)
{
    QStringList texts;
    if (const auto* label = dynamic_cast<const ui::Label*>(&view))
        texts += label->text();
    for (const auto& child : view.subviews())
        texts += textsIn(*child);
    return texts;
}

}  // namespace

TEST(ZuvoError, TellsTheReasonAndEndsTheLogin)
{
    const struct {
        QJsonValue info;
        const char* text;
        int notices;
    } cases[] = {
        {QJsonObject{{"error_code", 60502}, {"error", "x"}}, "x", 1},
        {QJsonObject{{"error_code", "10303"}}, "操作失败!", 1},
        {QJsonObject{{"error_code", 10102}, {"error", "x"}}, "请正确设置您的手机时间", 0},
        {QJsonObject{{"error", "网络请求失败"}}, "网络请求失败", 0},
        {QJsonObject(), "操作失败!", 0},
        {QJsonObject{{"error", ""}}, "操作失败!", 0},
        {QJsonArray(), "操作失败", 0},
        {"", "操作失败", 0},
        {QJsonValue::Undefined, "操作失败", 0},
    };
    Screen screen;
    int notices = 0;
    const auto heard = platform::observe(cloud::tokenInvalid, [&](const platform::Notice&) { ++notices; });
    for (const auto& [info, text, count] : cases) {
        notices = 0;
        cloud::ZuvoError::httpFailureWithInfo(info);
        EXPECT_EQ(textsIn(screen.window()), QStringList(text));
        EXPECT_EQ(notices, count) << text;
    }
    notices = 0;
    const model::Login earlier{"somebody", "t0"};
    const model::Login::Work late(earlier);
    cloud::ZuvoError::httpFailureWithInfo(cases[0].info);
    EXPECT_EQ(notices, 0) << "that login had ended already";
    EXPECT_EQ(textsIn(screen.window()), QStringList("操作失败")) << "from before";
}
