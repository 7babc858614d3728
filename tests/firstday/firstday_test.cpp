#include "adding/gateway/gatewaytest.h"
#include "camera/channel/threads.h"
#include "camera/ui/events/cmeventlistvc.h"
#include "camera/ui/live/cmlivevc.h"
#include "devices/sockets/socketvc.h"
#include "linkage/ui/fieldcell.h"
#include "support/sound.h"
#include "support/timeofday.h"
#include "ui/widgets/combox.h"

namespace {

const QString phone = "19912345678", password = "secret1";
const QString door = "家门", plug = "新插座", eye = "新摄像头", linkageName = "进门通电";

// A new user in an empty home. Only touches reach the application; the home is steered as a hand would.
class Household : public GatewayTest {
protected:
    template <class What>
    void press(const What& what)  // and the cloud answers, and the page that follows stands
    {
        tap(what);
        settle();
        wait(500ms);
        settle();
    }
    void reach(const QString& text)
    {
        ASSERT_TRUE(sees([&] {
            if (screen.find(text))
                return true;
            screen.drag({160, 450}, {160, 250}, 1s);
            wait(2s);
            settle();
            return false;
        })) << qPrintable(text);
    }
    void open(const QString& tile)
    {
        press(tile);
        wait(1s);
        settle();
        ASSERT_TRUE(isUncovered());
    }
    void backTo(const QString& name)
    {
        for (int page = 0; page < 4 && pageName() != name; ++page)
            tapBack();
        ASSERT_TRUE(comes(name));
        settle();
    }
    void swipeAway(const QString& row)
    {
        const auto& label = *screen.find(row);
        const double y = label.toWindow().map(label.bounds().center()).y();
        screen.drag({280, y}, {60, y});
        wait(500ms);
        screen.tap(QPointF(295, y));
        wait(500ms);
        press("确定");
    }
    bool isSocketOn() { return valueOf(plug, 1)["Relay_Switch"].toBool(); }
    static devices::MeteringSocketView& socketView() { return pageView<devices::MeteringSocketView>(); }

    void registers()
    {
        home.call("emptyHome");
        setTime(home, "2016-05-03T07:58");
        start();
        join();
        tap("注册账号");
        fill("手机号", phone);
        press("获取验证码");
        fill("短信验证码", home.call("checkCode", {{"phone", phone}}).toString());
        screen.key(Qt::Key_Tab);
        screen.type(password);
        screen.key(Qt::Key_Return);
        ASSERT_TRUE(comes("KRGuideHelloVC"));
    }

    void addsAHub()
    {
        hubId_ = unbox("hub");
        for (const char* text : {"开始", "智能家庭主机", "下一步"})
            tap(text);
        home.call("joinHub");
        ASSERT_TRUE(sees([] { return home::currentWifiSSID() != homeWifi; }));
        tap("下一步");
        ASSERT_TRUE(comes("ZuvoOnlineVC"));
        enterWifi("扫描并添加");
        wait(3s);
        ASSERT_TRUE(comes("ZuvoConfigVC"));
        ASSERT_TRUE(sees([] { return home::currentWifiSSID() == homeWifi; }));
        find({hubId_});
        ASSERT_TRUE(comes("ZuvoEditVC"));
        tap("完成");
        ASSERT_TRUE(comes("KRMainVC"));
        ASSERT_TRUE(owns(hubId_));
    }

    void addsADoorSensorByItsCode()
    {
        const auto code = home.call("unbox", {{"kind", "endPoint"}, {"type", 10080000}})["code"];
        home.call("showCode", {{"text", code}});
        tapRight();
        tap("门磁感应器");
        ASSERT_TRUE(comes("EPConfigVC"));
        home.call("showCode");
        fill(*all<ui::TextField>().first(), door);
        tap(*all<ui::KRCombox>().first());
        tap(aliasOf(hubId_));
        tap("添加");
        ASSERT_TRUE(comes("KROneKeyVC"));
        tapBack();
        ASSERT_TRUE(hasTile(door));
    }

    void addsByWifi(const QString& kind, const QStringList& rows, const QString& lastPage,
                    const QString& tile)
    {
        const auto id = unbox(kind);
        tapRight();
        for (const auto& text : rows + QStringList("开始"))
            tap(text);
        enterWifi("添加");
        find({id});
        ASSERT_TRUE(comes(lastPage));
        tap("完成");
        ASSERT_TRUE(comes("KROneKeyVC"));
        tapBack();
        ASSERT_TRUE(hasTile(tile));
    }

    void booksTheSocket()
    {
        open(plug);
        ASSERT_TRUE(isSocketOn());
        tap(socketView().timingBtn());
        // The next minute.
        screen.tap(QPointF(190, pageView<devices::KPLTimeView>().pickerView().center().y() + 40));
        wait(1s);
        for (const char* text : {"插座开关", "关闭", "时间周期", "工作日"})
            tap(text);
        press("完成");
        ASSERT_TRUE(reads("07:59"));
        passTime(home, 1min);
        EXPECT_TRUE(sees([] { return !socketView().switchBtn().isSelected(); }));
        EXPECT_FALSE(isSocketOn());
        backTo("KRMainVC");
    }

    void buysServices()
    {
        for (const char* text : {"商城", "视频云存储", "立即购买", "付款"})
            press(text);
        ASSERT_TRUE(reads("付款成功"));
        EXPECT_EQ(home.call("payments"), QJsonArray{"18.00"});
        press("继续购买");
        reach("自定义联动");
        press("自定义联动");
        press("应用服务");
        ASSERT_TRUE(comes("MyBillsListVC"));
        EXPECT_TRUE(reads("视频云存储"));
    }

    void linksDoorAndSocket()
    {
        press("自定义联动");
        tap("知道了");
        tapRight();
        const QStringList steps[] = {{"步骤一：设置启动条件", door}, {"步骤二：添加执行任务", plug}};
        for (const auto& step : steps) {
            for (const auto& text : step)
                press(text);
            tap(all<linkage::CDTableViewCell>().first()->valueBtn());
            tap("打开");
            screen.tap(QPointF(160, 120));  // beside the popup
            wait(500ms);
            press("确定");
            press("确定");
        }
        reach("是否推送本条联动");
        press("是否推送本条联动");
        fill("自定义名称", linkageName);
        screen.key(Qt::Key_Return);
        press("保存");
        ASSERT_TRUE(comes("SLLinkageListVC"));
        EXPECT_TRUE(reads(linkageName));
        backTo("KRMainVC");
        press("首页");
    }

    void opensTheDoor()
    {
        open(plug);
        ASSERT_FALSE(isSocketOn());
        home.call("openDoor");
        EXPECT_TRUE(sees([] { return socketView().switchBtn().isSelected(); }));
        EXPECT_TRUE(isSocketOn());
        EXPECT_TRUE(toasted(linkageName + "联动被触发"));
        picture("first day door opened");
        home.call("closeDoor");
        tap(socketView().switchBtn());
        EXPECT_TRUE(becomes(plug, 1, {{"Relay_Switch", false}}));
        backTo("KRMainVC");
    }

    void watchesTheCamera(bool isFirstTime)
    {
        open(eye);
        if (isFirstTime)
            tap("知道了");
        ASSERT_TRUE(sees([] { return page<camera::CMEventListVC>().online(); }));
        tap(*pageView<camera::CMEventListView>().liveBtn);
        ASSERT_TRUE(comes("CMLiveVC"));
        EXPECT_TRUE(sees([] { return page<camera::CMLiveVC>().isLive(); }));
        if (isFirstTime)
            tap("知道了");
        picture("first day camera");
        tap(*pageView<camera::CMLiveView>().sender_close);
        backTo("KRMainVC");
        EXPECT_TRUE(sees([] { return camera::threadsApart() == 0; }));
    }

    void findsEverythingAfterARestart()
    {
        restart();
        ASSERT_TRUE(comes("KRMainVC"));
        for (const auto& tile : {door, plug, eye})
            EXPECT_TRUE(reads(tile));
        picture("first day home");
        open(plug);
        EXPECT_TRUE(reads("07:59") && reads("关闭(重复)"));
        backTo("KRMainVC");
        press("我的");
        for (const auto& [row, text] : {std::pair<QString, QString>{"智慧联动", linkageName},
                                        {"我的服务", "视频云存储"},
                                        {"我的设备", aliasOf(hubId_)}}) {
            press(row);
            EXPECT_TRUE(reads(text));
            backTo("KRMainVC");
        }
        press("首页");
    }

    void deletesTheDevices()
    {
        hear(hubId_);
        open(door);
        tapRight();
        settle();
        ASSERT_TRUE(isUncovered());
        tap("删除设备");
        tap("确定");
        ASSERT_TRUE(comes("KRMainVC"));
        ASSERT_TRUE(sees([&] { return !shows(door); }));

        const auto hubName = aliasOf(hubId_);
        press("我的");
        press("我的设备");
        for (const auto& row : {eye, plug, hubName}) {
            ASSERT_TRUE(reads(row));
            swipeAway(row);
        }
        EXPECT_TRUE(reads("暂无数据"));
        backTo("KRMainVC");
        EXPECT_TRUE(sees([] { return home::KRDataCache::sharedInstance().endpoint_all().isEmpty(); }));
    }

    void logsOut()
    {
        for (const char* text : {"设置", "退出登录", "确定"})
            press(text);
        ASSERT_TRUE(comes("KRLoginVC"));
        restart();
        settle();
        EXPECT_TRUE(comes("KRLoginVC"));
        EXPECT_EQ(model::ZDUserDefault::sharedDefault().userToken(), "");
    }

private:
    OwnSound sound_;
    QString hubId_;
};

TEST_F(Household, FirstDay)
{
    ASSERT_NO_FATAL_FAILURE(registers());
    ASSERT_NO_FATAL_FAILURE(addsAHub());
    ASSERT_NO_FATAL_FAILURE(addsADoorSensorByItsCode());
    ASSERT_NO_FATAL_FAILURE(addsByWifi("socket", {"凯普勒wifi插座"}, "WSEditVC", plug));
    ASSERT_NO_FATAL_FAILURE(addsByWifi("camera", {"智能摄像头", "无线模式"}, "CamEditVC", eye));
    ASSERT_NO_FATAL_FAILURE(booksTheSocket());
    ASSERT_NO_FATAL_FAILURE(buysServices());
    ASSERT_NO_FATAL_FAILURE(linksDoorAndSocket());
    ASSERT_NO_FATAL_FAILURE(opensTheDoor());
    ASSERT_NO_FATAL_FAILURE(watchesTheCamera(true));

    ASSERT_NO_FATAL_FAILURE(findsEverythingAfterARestart());
    ASSERT_NO_FATAL_FAILURE(opensTheDoor());
    ASSERT_NO_FATAL_FAILURE(watchesTheCamera(false));

    ASSERT_NO_FATAL_FAILURE(deletesTheDevices());
    ASSERT_NO_FATAL_FAILURE(logsOut());
}

}  // namespace
