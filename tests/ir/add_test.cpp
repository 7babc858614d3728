#include "ir/add/irdevicescanvc.h"
#include "ir/remotes/irairconditionervc.h"
#include "ownlibrary.h"
#include "transmitter.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <QGuiApplication>

#include <gmock/gmock.h>

namespace {

using namespace ir;

class Adding : public TransmitterTest {
protected:
    void chooseBrand(const QString& type, const QString& brand = "青岚")
    {
        if (stored().isEmpty())
            openDevice(name);
        open("添加遥控器");
        tap(type);
        tap(brand);
    }
    void startScan()
    {
        chooseBrand("电视");
        tap("手动扫描红外库匹配");
    }
    QString stored()
    {
        QStringList remotes;
        for (const auto all = ElecDeivce::select(); const auto& one : all.value())
            remotes += QStringList{one.type, one.brand, one.model, one.protocol}.join('/');
        return remotes.join(' ');
    }
    QString answer(const QString& text)
    {
        received();
        screen.tapText(text);
        return received();
    }

    const QPointF circle{160, 183};
};

TEST_F(Adding, ByKindBrandAndModel)
{
    openDevice(name);
    open("添加遥控器");
    picture("ir add type");
    EXPECT_TRUE(shows(name));
    tap("电视");
    picture("ir add brand");
    EXPECT_TRUE(shows("添加电视遥控器") && shows("共有12种品牌"));
    screen.drag({280, 300}, {40, 300});
    wait(1s);
    EXPECT_EQ(all<ui::PageDots>().last()->currentPage(), 1);
    tap("白鹭洲");
    EXPECT_TRUE(shows("添加白鹭洲电视遥控器"));
    tapBack();
    screen.drag({40, 300}, {280, 300});
    wait(1s);
    tap("青岚");
    picture("ir add model");

    const auto& field = *all<ui::TextField>().last();
    fill(field, "pRO");
    wait(300ms);
    EXPECT_THAT(texts().filter("QL-"), testing::UnorderedElementsAre("QL-50B7 Pro", "QL-55C8 Pro"));
    picture("ir add search");
    fill(field, "b");
    screen.key(Qt::Key_Return);
    EXPECT_FALSE(field.isFirstResponder());
    wait(300ms);
    EXPECT_EQ(texts().filter("QL-").size(), 3);
    open("QL-50B5");
    picture("ir add done");
    EXPECT_TRUE(shows("您成功添加了遥控器!"));
    EXPECT_EQ(stored(), "电视/青岚/QL-50B5/2010002");
    timesAsked({});
    open("完成添加");
    EXPECT_EQ(timesAsked("get_ircode"), 0);
    tap("7");
    wait(1s);
    EXPECT_EQ(received(), "02010002 CH7");
    tapBack();
    EXPECT_EQ(pageName(), "IRSensorVC");
    EXPECT_TRUE(shows("青岚电视"));
}

TEST_F(Adding, TheModelThatWasTouchedWhileTheSearchComposes)
{
    chooseBrand("电视");
    tap(*all<ui::TextField>().last());
    screen.compose("b");
    const auto* row = screen.find("QL-40A1");
    screen.press(row->toWindow().map(row->bounds().center()));
    wait(1s);
    screen.release();
    arrive();
    EXPECT_EQ(stored(), "电视/青岚/QL-40A1/2010001");
}

TEST_F(Adding, EachNewAirConditionerHasItsOwnState)
{
    for (const QString brand : {"青岚", "星澜"}) {
        chooseBrand("空调", brand);
        open(texts().filter("-35G Plus").value(0));
        open("完成添加");
        EXPECT_TRUE(received().endsWith("AUTO ON AUTO 18 AUTO"));
        sentBy(pageView<IRAirConditionerView>().modeKeys[1]);
        tapBack();
        open(brand + "空调");
        EXPECT_EQ(received(), "");
        EXPECT_EQ(pageView<IRAirConditionerView>().temperatureView->temperature(), 24);
        tapBack();
    }
    EXPECT_EQ(timesAsked("get_scan"), 1);
}

TEST_F(Adding, WaitsForTheScanPackage)
{
    openDevice(name);
    refuse("get_scan");
    open("添加遥控器");
    EXPECT_TRUE(toasted("服务繁忙"));
    EXPECT_EQ(pageName(), "IRSensorVC");

    timesAsked({});
    hold("get_scan");
    tap("添加遥控器");
    EXPECT_TRUE(sees([&] { return timesAsked("get_scan") > 0; }));
    release("get_scan");
    EXPECT_EQ(pageName(), "IRDeviceTypeVC");
}

TEST_F(Adding, ASlowScanPackageIsSaidAndStillTaken)
{
    openDevice(name);
    hold("get_scan");
    screen.tapText("添加遥控器");
    ASSERT_TRUE(until([&] { return timesAsked("get_scan") > 0; }));
    const auto keepWaiting = [&](int seconds) {
        for (int i = 0; i < seconds; ++i) {
            home.call("keepWaiting");
            wait(1s);
        }
    };
    keepWaiting(39);
    EXPECT_EQ(toasts(), QStringList());
    keepWaiting(2);
    EXPECT_EQ(toasts(), QStringList{"下载红外扫描协议超时"});
    EXPECT_EQ(pageName(), "IRSensorVC");
    keepWaiting(9);
    release("get_scan");
    EXPECT_EQ(pageName(), "IRDeviceTypeVC");
    EXPECT_EQ(toasts(), QStringList());
}

TEST_F(Adding, AModelIsKeptWhateverBecomesOfItsDownload)
{
    chooseBrand("电视");
    hold("get_ircode");
    tap("QL-32A1");
    EXPECT_TRUE(sees([&] { return timesAsked("get_ircode") > 0; }));
    tap("QL-32A1");
    tap("手动扫描红外库匹配");
    release("get_ircode");
    tapBack();
    EXPECT_EQ(pageName(), "IRDeviceModelVC");
    hold("get_ircode");
    tap("QL-32A1");
    tapBack();
    release("get_ircode");
    EXPECT_EQ(pageName(), "IRDeviceBrandVC");

    tap("青岚");
    refuse("get_ircode");
    open("QL-50B5");
    EXPECT_TRUE(toasted("服务繁忙"));
    EXPECT_EQ(stored(), "电视/青岚/QL-32A1/2010001 电视/青岚/QL-50B5/2010002");
    refuse("get_ircode");
    open("完成添加");
    EXPECT_TRUE(toasted("服务繁忙"));
    EXPECT_EQ(pageName(), "IRDeviceAddTipVC");
    open("完成添加");
    EXPECT_EQ(pageName(), "IRTelevisionVC");
}

TEST_F(Adding, ASlipOnASlowLineIsPutRightByTheNextTap)
{
    chooseBrand("电视");
    hold("get_ircode");
    for (const auto* model : {"QL-32A1", "QL-50B5", "QL-32A1", "QL-50B5"})
        tap(model);
    release("get_ircode");
    EXPECT_EQ(stored(), "电视/青岚/QL-32A1/2010001 电视/青岚/QL-50B5/2010002");
    open("完成添加");
    tap("7");
    wait(1s);
    EXPECT_EQ(received(), "02010002 CH7");
}

TEST_F(Adding, NothingIsAddedWithoutACodeSetOrAStore)
{
    startAtHome();
    const OwnLibrary library("delete from protocols where typebrandid = 201");
    chooseBrand("电视");
    open("QL-32A1");
    EXPECT_EQ(pageName(), "IRDeviceModelVC");
    open("手动扫描红外库匹配");
    EXPECT_TRUE(reads("抱歉！"));
    EXPECT_EQ(received(), "");
    wait(500ms);
    tapBack();
    ASSERT_EQ(pageName(), "IRSensorVC");

    refuseToStore("insert");
    open("添加遥控器");
    tap("电视");
    tap("星澜");
    open("XL-43A3");
    EXPECT_TRUE(toasted("添加失败"));
    EXPECT_EQ(pageName(), "IRDeviceModelVC");
    tap("手动扫描红外库匹配");
    screen.tap(circle);
    for (int i = 0; i < 3; ++i)
        tap("成功");
    EXPECT_TRUE(toasted("添加失败"));
    EXPECT_EQ(stored(), "");
    IRDeviceConfig::db().exec("drop trigger broken");
    tap("成功");
    EXPECT_TRUE(reads("完成！"));
    EXPECT_EQ(stored(), "电视/星澜//02020001");
}

TEST_F(Adding, ByScanning)
{
    startScan();
    EXPECT_EQ(received(), "02010001 Test");
    wait(1500ms);
    EXPECT_EQ(received(), "02010001 Test");
    screen.press(circle);
    screen.moveTo({160, 450});
    screen.release();
    picture("ir scan one");
    EXPECT_TRUE(shows("第一步") && !shows("成功"));
    screen.tap(circle);
    picture("ir scan two");

    EXPECT_EQ(answer("成功"), "02010001 Confirm");
    stack().push(std::make_shared<ui::Controller>());
    wait(5s);
    received();
    stack().pop();
    wait(500ms);
    EXPECT_EQ(received(), "02010001 Confirm") << "what he is to answer for is sent again";
    Q_EMIT qGuiApp->applicationStateChanged(Qt::ApplicationSuspended);
    wait(5s);
    EXPECT_EQ(received(), "") << "nobody can answer";
    Q_EMIT qGuiApp->applicationStateChanged(Qt::ApplicationActive);
    EXPECT_EQ(answer("无响应"), "02010002 Test");
    EXPECT_EQ(answer("成功"), "02010002 Confirm");
    screen.tapText("成功");  // a double click counts once
    wait(500ms);
    EXPECT_EQ(answer("成功"), "");
    EXPECT_EQ(toasts(), (QStringList{"30%适配成功，发送第二组红外码", "适配失败，正在尝试下一组红外码",
                                     "30%适配成功，发送第二组红外码", "60%适配成功，发送第三组红外码"}));
    wait(2s);
    EXPECT_EQ(received(), "02010002 Confirm");
    EXPECT_EQ(stored(), "");
    hold("get_ircode");
    for (const auto* text : {"成功", "无响应", "成功"})
        EXPECT_EQ(answer(text), "");
    picture("ir scan three");
    wait(500ms);
    stack().push(std::make_shared<ui::Controller>());
    release("get_ircode");
    wait(1s);
    stack().pop();
    EXPECT_TRUE(toasted("完美适配"));
    EXPECT_TRUE(reads("完成！"));
    EXPECT_EQ(stored(), "电视/青岚//2010002");
    received();
    wait(10s);
    EXPECT_EQ(received(), "");
}

TEST_F(Adding, AScanSendsWhatAPowerCutHasTaken)
{
    chooseBrand("电视");
    const auto folder = CodePackage::scan().folder();
    const auto lose = [&] {
        platform::writeFile(folder + "/protocol/02010001/Test.bin", {});
        platform::removePath(folder + "/protocol/02010001/Confirm.bin");
    };
    const auto scan = [&] {
        open("手动扫描红外库匹配");
        return received();
    };
    lose();
    timesAsked({});
    EXPECT_EQ(scan(), "02010001 Test");
    screen.tap(circle);
    EXPECT_EQ(answer("成功"), "02010001 Confirm");
    EXPECT_EQ(timesAsked("get_scan"), 0);

    tapBack();
    lose();
    platform::writeFile(folder + ".zip", {});
    refuse("get_scan");
    EXPECT_EQ(scan(), "");
    EXPECT_TRUE(toasted("服务繁忙"));
    EXPECT_EQ(pageName(), "IRDeviceModelVC");
    EXPECT_EQ(scan(), "02010001 Test");
}

TEST_F(Adding, AScanSaysOnceForEachCandidateThatNothingIsSent)
{
    chooseBrand("电视");
    goAway();
    refuse("/datapoint/publish", -1);
    open("手动扫描红外库匹配");
    screen.tap(circle);
    wait(4s);
    settle();
    EXPECT_EQ(toasts(), QStringList{"服务繁忙"});
    open("无响应");
    EXPECT_TRUE(toasted("服务繁忙"));
}

TEST_F(Adding, AScanSendsTheNextCodeWithoutAnAnswerToTheLast)
{
    chooseBrand("电视");
    goAway();
    hold("/datapoint/publish");
    tap("手动扫描红外库匹配");
    screen.tap(circle);
    screen.tapText("无响应");
    qsizetype sent = 0;
    EXPECT_TRUE(until([&] { return (sent += home.call("irReceived").toArray().size()) == 2; }));
}

TEST_F(Adding, AScanEndsWithItsLastCandidateOrItsPage)
{
    startScan();
    tapBack();
    received();
    wait(5s);
    EXPECT_EQ(received(), "");

    tap("手动扫描红外库匹配");
    screen.tap(circle);
    wait(500ms);
    EXPECT_EQ(answer("无响应"), "02010002 Test");
    EXPECT_EQ(answer("无响应"), "") << "a double click skips none";
    wait(500ms);
    EXPECT_EQ(answer("无响应"), "02010004 Test");
    wait(500ms);
    EXPECT_EQ(answer("无响应"), "");
    wait(5s);
    EXPECT_EQ(received(), "");
    picture("ir add failed");
    tap("返回智能感应器");
    EXPECT_EQ(pageName(), "IRSensorVC");
    EXPECT_EQ(stored(), "");
}

}  // namespace
