#include "editors.h"

#include "cloud/data/datasdk.h"
#include "linkage/ui/commonvc.h"
#include "linkage/ui/valuesheets.h"

using namespace linkage;

namespace {

class GenericEditor : public Editors {
protected:
    void open(const QString& name, Purpose purpose, const Actions& given = {})
    {
        answer.reset();
        openPage(std::make_shared<CommonVC>(device(name), purpose, given,
                                            [this](const Actions& a) { answer = a; }));
    }
    std::string confirm()
    {
        tap("确定");
        return brief(answer.value());
    }
    std::string rows(bool onlyTicked = false)
    {
        QMap<double, QString> names;
        for (const auto* cell : all<CDTableViewCell>())
            if (!onlyTicked || cell->select())
                names[cell->center().y()] = cell->name();
        return names.values().join(' ').toStdString();
    }
    // The device has these data points from 1 on, each with one field.
    void pretend(const QString& name, const QList<std::pair<QString, QJsonObject>>& fields)
    {
        QJsonArray ids;
        for (const auto& [key, field] : fields) {
            ids += int(ids.size() + 1);
            const QJsonObject schema{{"fields", QJsonObject{{key, field}}}};
            cloud::ZuvoDataSDK::sharedDataSDK().setDpInfoAtCache(
                QJsonObject{{"dp_type", "obj"}, {"dp_mode", "rw"}, {"dp_schema", schema}},
                QString("%1/%2/%3").arg(device(name)->appId, device(name)->epId()).arg(ids.size()));
        }
        const auto body = platform::textOf(QJsonObject{{"dp_list", ids}});
        home.call("fault", {{"path", "/list_dp"}, {"status", 200}, {"body", body}});
    }

    std::optional<Actions> answer;
};

TEST_F(GenericEditor, OffersTheDataPointsThatCanServe)
{
    const std::tuple<const char*, Purpose, const char*> cases[] = {
        {"电视插座", Purpose::Commands, "开关"},
        {"电视插座", Purpose::Conditions, "功率 开关"},
        {"空调插座", Purpose::Conditions, "开关"},  // tells its power only when its page asks
        {"书房窗帘", Purpose::Commands, "动作 开合度 速度"},
        {"门口摄像头", Purpose::Commands, "录像 拍照"},
        {"门口摄像头", Purpose::Conditions, ""},
        {"红外遥控", Purpose::Conditions, "温度 湿度 空气质量"},
        {"空气电台", Purpose::Commands, ""}};
    for (const auto& [name, purpose, offered] : cases) {
        open(name, purpose);
        EXPECT_EQ(rows(), offered) << name;
        EXPECT_EQ(shows("该设备没有可设置的项目"), !*offered);
        EXPECT_EQ(confirm(), "");
    }
}

TEST_F(GenericEditor, WatchesOnlyTheMotionOfACamera)
{
    const QJsonObject flag{{"type", "boolean"}};
    pretend("门口摄像头", {{"move_detect", flag}, {"video_control", flag}});
    open("门口摄像头", Purpose::Conditions);
    ASSERT_EQ(all<CDTableViewCell>().size(), 1);
    setLevel(all<CDTableViewCell>().first()->name(), "打开");
    EXPECT_EQ(confirm(), R"(1:{"move_detect":true})");
}

TEST_F(GenericEditor, ComparesNumbers)
{
    const Actions given{action("阳台气象站", 1, R"({"temp":25.5})", ">"),
                        action("阳台气象站", 2, R"({"rh":40})", "<")};
    open("阳台气象站", Purpose::Conditions, given);
    EXPECT_TRUE(shows(">25.5℃"));
    openValue("temp");
    picture("value sheet condition");
    closePopup();
    openValue("noise");
    tap("<");
    slideToEnd();
    closePopup();
    EXPECT_TRUE(shows("<130dB"));
    press("co2");  // ticked, but without a value
    picture("generic editor conditions");
    tap("确定");
    EXPECT_TRUE(toasted("请选择“co2”的值") && !answer) << "else the linkage would lack it";
    press("co2");
    EXPECT_EQ(confirm(), R"(1>{"temp":25.5} 2<{"rh":40} 3<{"noise":130})");

    open("阳台气象站", Purpose::Conditions, given);
    press("temp");
    tapBack();
    EXPECT_FALSE(answer);
}

TEST_F(GenericEditor, TakesOneOutOfAllWhereTheDeviceWantsThat)
{
    open("多联感应器", Purpose::Conditions, {action("多联感应器", 4, R"({"open":true})", "=")});
    EXPECT_EQ(rows(true), "open");
    openValue("shake");
    closePopup();
    EXPECT_EQ(rows(true), "shake");
    press("双击");
    press("移动");
    picture("generic editor gestures");
    EXPECT_EQ(confirm(), R"(1:{"move":1})");

    open("书房窗帘", Purpose::Commands, {action("书房窗帘", 1, R"({"control":1})")});
    openValue("速度");
    tap("3档");
    picture("value sheet levels");
    closePopup();
    EXPECT_EQ(rows(true), "动作 速度");
    press("动作");
    EXPECT_EQ(rows(true), "速度") << "it may go alone";
    press("动作");
    press("开合度");
    EXPECT_EQ(rows(true), "开合度 速度");
    openValue("开合度");
    EXPECT_TRUE(shows("0%"));
    picture("value sheet command");
    closePopup();
    picture("generic editor motor");
    EXPECT_EQ(confirm(), R"(3:{"setloc":0} 7:{"speed":3})");
}

TEST_F(GenericEditor, HandsBackWhatItHasNoRowFor)
{
    const Actions given{action("扫地机器人", 2, R"({"work_mode":99})"),
                        action("扫地机器人", 2, R"({"work_mode":3})"),
                        action("扫地机器人", 5, R"({"cleaning_area":2})")};
    for (const auto* path : {"/list_dp", "/datapoint/get_info"}) {
        refuse(path, -1);
        open("扫地机器人", Purpose::Commands, given);
        EXPECT_TRUE(toasted("不行"));
        EXPECT_EQ(rows(), "");
        EXPECT_EQ(confirm(), brief(given));
        mend(path);
    }
    open("扫地机器人", Purpose::Commands, given);
    EXPECT_TRUE(shows("自动")) << "the later of two";
    EXPECT_EQ(confirm(), brief(given));

    open("扫地机器人", Purpose::Commands, given);
    setLevel("工作模式", "定点");
    EXPECT_EQ(confirm(), R"(2:{"work_mode":2} 5:{"cleaning_area":2})");
}

TEST_F(GenericEditor, ShowsLateDescriptionsInTheirPlaces)
{
    open("电视插座", Purpose::Conditions);
    tapBack();
    const auto path = device("电视插座")->appId + '/' + device("电视插座")->epId() + "/4";
    cloud::ZuvoDataSDK::sharedDataSDK().setDpInfoAtCache({}, path);
    hold("/datapoint/get_info");
    stack().push(std::make_shared<CommonVC>(device("电视插座"), Purpose::Conditions, Actions(),
                                            [this](const Actions& a) { answer = a; }));
    wait(500ms);
    tap("请选择");
    tap("关闭");
    mend("/datapoint/get_info");
    EXPECT_TRUE(reads("功率"));
    closePopup();
    EXPECT_EQ(rows(), "功率 开关");
    EXPECT_EQ(confirm(), R"(6:{"sw":false})");
}

TEST_F(GenericEditor, KeepsTheChoicesOfRowsOutOfSight)
{
    QList<std::pair<QString, QJsonObject>> fields;
    for (int id = 1; id <= 30; ++id)
        fields.append({QString("k%1").arg(id), {{"type", "boolean"}}});
    pretend("移动插座", fields);
    open("移动插座", Purpose::Commands);
    setLevel("开关", "打开");
    setLevel("k30", "关闭");
    EXPECT_EQ(rows(true), "k30");
    EXPECT_EQ(confirm(), R"(1:{"k1":true} 30:{"k30":false})");
}

TEST_F(GenericEditor, TakesTexts)
{
    pretend("大门门磁",
            {{"a", {{"type", "string"}}}, {"b", {{"type", "string"}}}, {"c", {{"type", "string"}}}});
    open("大门门磁", Purpose::Commands, {action("大门门磁", 1, R"({"a":"你好"})")});
    EXPECT_TRUE(shows("你好"));
    for (const auto* point : {"b", "c"}) {
        openValue(point);
        fill(*all<ui::TextField>().last(), R"(say "hi")");
        screen.key(Qt::Key_Return);
        picture("value sheet text");
        closePopup();
    }
    EXPECT_EQ(rows(true), "门磁") << "typing ticks nothing";
    press("c");
    EXPECT_EQ(confirm(), R"(1:{"a":"你好"} 3:{"c":"say \"hi\""})");
}

TEST_F(GenericEditor, HasPopupsThatAnswerWhenTheyClose)
{
    const auto closed = [&](const std::shared_ptr<ui::ZuvoDialogBaseView>& popup, double height) {
        QString result = "none";
        popup->setCloseBlock([&](const QJsonObject& object) { result = platform::textOf(object); });
        popup->showInView(screen.window());
        wait(500ms);
        EXPECT_EQ(popup->popUpBgView().height(), height);
        tap(popup->closeButton());
        return result;
    };
    const auto condition = std::make_shared<ZuvoSliderConditionView>();
    condition->setMethod(">");
    condition->setMethod("?");
    condition->setValue(37.9);
    EXPECT_EQ(condition->valueLabel().text(), "37");
    EXPECT_EQ(closed(condition, 190), R"({"method":">","value":37})");
    EXPECT_EQ(closed(std::make_shared<ZuvoSliderView>(), 140), R"({"value":0})");
    for (const auto& [count, height] : {std::pair{0, 100}, {3, 172}, {5, 210}})
        EXPECT_EQ(
            closed(std::make_shared<ZuvoFactorView>(ui::Sheet::screen(), QStringList(count, "a")), height),
            "{}");
}

}  // namespace
