#include "adding/devices/krguidvc.h"
#include "adding/steps/configpreparevc.h"
#include "platform/files.h"
#include "stepstest.h"

namespace {

using adding::Role;
using AddingList = StepsTest;

TEST_F(AddingList, HasItsKindsUnderFiveTabs)
{
    openList();
    picture("add list of kinds");
    const std::pair<const char*, const char*> groups[] = {{"安防", "门磁感应器"},
                                                          {"控制", "正尚开关"},
                                                          {"感应", "汉威空气电台"},
                                                          {"能源", "普创插座"},
                                                          {"所有", "智能家庭主机"}};
    QString before = "智能家庭主机";
    for (const auto& [tab, row] : groups) {
        tap(tab);
        EXPECT_TRUE(shows(row)) << tab;
        EXPECT_FALSE(shows(std::exchange(before, row))) << tab;
    }
    tap("安防");
    picture("add list of guards");
    tap("门磁感应器");
    EXPECT_NE(stack().existViewController("QRScannVC"), nullptr);
}

TEST_F(AddingList, AGroupThatIsMissingIsEmptyAndTheOtherServicesCameraBeginsNothing)
{
    openList();
    tapBack();
    QTemporaryDir folder;
    QFile list(folder.filePath("DeviceGroup.json"));
    ASSERT_TRUE(list.open(QIODevice::WriteOnly));
    list.write(R"([[{"10090004": "别家摄像头"}, {}]])");
    list.close();
    QFile::link(QFileInfo(platform::resource("settings")).dir().filePath("pictures"),
                folder.filePath("pictures"));
    platform::setResourcesFolder(folder.path());
    tapRight();
    platform::setResourcesFolder({});
    tap("别家摄像头");
    EXPECT_EQ(pageName(), "KROneKeyVC");
    tap("能源");
    EXPECT_FALSE(shows("别家摄像头"));
}

TEST_F(AddingList, TheGreetingCanBeSkippedAndItsListLeadsBackToTheHomePage)
{
    startWithoutHub();
    tap("跳过");
    EXPECT_EQ(pageName(), "KRMainVC");
    tapRight();
    tap("智能一键添加");
    EXPECT_TRUE(reads("目前没有可关联的主机"));
    tap("知道了");

    for (const QStringList& taps : {QStringList(), {"智能摄像头", "有线模式"}, {"凯普勒wifi插座"}}) {
        restart();
        ASSERT_TRUE(comes("KRGuideHelloVC"));
        tap("开始");
        EXPECT_FALSE(shows("智能一键添加"));
        for (const auto& text : taps)
            tap(text);
        tapBack();
        EXPECT_EQ(pageName(), "KRMainVC");
    }
}

TEST_F(AddingList, AddingAllInOneGoAsksForOneOfTheHubsAtHome)
{
    openList();
    for (const auto& id : {hub, otherHub, QStringLiteral("A0B1C2D30003")})
        hear(id);
    tap("智能一键添加");
    picture("add choose hub");
    const auto& cache = home::KRDataCache::sharedInstance();
    EXPECT_TRUE(shows(cache.zuvoWithGwId(otherHub)->alias()));
    EXPECT_FALSE(shows(cache.zuvoWithGwId("A0B1C2D30003")->alias())) << "a camera has no end points to add";
    tap(cache.zuvoWithGwId(hub)->alias());
    tap("确定");
    EXPECT_TRUE(comes("OneKeyWaitingVC"));
}

TEST_F(AddingList, AHubWhoseCodeWasScannedWhileItStartedIsOfferedOnceItIsHeard)
{
    const auto id = unbox("moduleHub", {{"alias", "阁楼主机"}});
    openList();
    const auto code = box(id)["code"];
    home.call("showCode", {{"text", code}});
    home.call("fault", {{"path", "/device/get_status"}, {"device", code}, {"status", 500}, {"body", "{}"}});
    tap("门磁感应器");
    EXPECT_TRUE(toasted("主机添加成功"));
    ASSERT_TRUE(comes("KROneKeyVC"));
    home.call("switchOn", {{"hub", id}});
    find({id});
    ASSERT_TRUE(owns(id));
    tap("智能一键添加");
    tap("阁楼主机");
    tap("确定");
    EXPECT_TRUE(comes("OneKeyWaitingVC"));
}

TEST_F(AddingList, TheMotionSensorIsWokenBeforeItsCodeIsRead)
{
    openList();
    tap("感应");
    tap("移动多联感应器+");
    ASSERT_TRUE(comes("DrevoPrepareVC"));
    EXPECT_TRUE(shows("移动多联感应器+添加"));
    picture("add sensor prepare");
    const auto place = screen.find("开始")->convertTo(screen.window(), QPointF(5, 5));
    screen.tap(place);
    screen.tap(place);
    ASSERT_TRUE(comes("DrevoStartVC")) << "a second tap moves nothing";
    picture("add sensor start");
    tapBack();
    tapBack();
    ASSERT_TRUE(comes("KROneKeyVC"));
    EXPECT_EQ(added, QStringList());
    expectNothingLeft();
}

TEST_F(AddingList, AFlowKeepsToItsSteps)
{
    openList();
    const auto flow = adding::ConfigProcessMgr::startConfig(adding::Flow::KRCamLanConfigMgr, page());
    const auto stands = [&](const char* name, Role current) {
        wait(500ms);
        EXPECT_EQ(pageName(), name);
        EXPECT_EQ(flow->currentProcess()->processID, current) << name;
    };
    flow->retry();
    flow->subStepNext();
    stands("KRCamLanPrepareVC", Role::Prepare);
    flow->stepNext();
    flow->subStepNext();
    flow->subStepNext();
    stands("CamListVC", Role::Config);
    flow->subStepPrevious();
    stands("KRCamLanConfigingVC", Role::Config);
    flow->fail();
    stands("KRCamLanFailureVC", Role::Config);
    flow->stepToItem(Role::Fail);
    flow->stepNext();
    stands("KRCamLanFailureVC", Role::Fail);
    flow->subStepPrevious();
    stands("KROneKeyVC", Role::Fail);
    EXPECT_EQ(added, QStringList("-")) << "four of five, with the sub-step";
}

TEST_F(AddingList, AFlowIsPutTogetherByHandAndWalksAChainOfSubSteps)
{
    using adding::ConfigPrepareVC;
    openList();
    const auto item = [](Role id, const QString& title) {
        return adding::ProcessItem::processWithID(
            id, std::make_shared<ConfigPrepareVC>(ConfigPrepareVC::Look{.title = title}));
    };
    auto flow = std::make_shared<adding::ConfigProcessMgr>(page());
    auto scan = item(Role::Scann, "乙"), last = item(Role::Start, "戊");
    flow->addProcess(scan);
    flow->addProcess(last);
    flow->insertProcess(item(Role::Start, "甲"), 0);
    scan->setSubProcess(item(Role::SnInput, "丙"));
    scan->subProcess()->setSubProcess(item(Role::List, "丁"));
    EXPECT_EQ(flow->processWithID(Role::Start), last);
    EXPECT_EQ(flow->processWithID(Role::List), nullptr);
    EXPECT_EQ(flow->processWithFuzzyID("can"), scan);
    EXPECT_FALSE(flow->executeByProcessID(Role::Edit));

    const auto stands = [&](const char* title) { return wait(500ms), shows(title); };
    flow->startConfig();
    EXPECT_TRUE(stands("甲"));
    flow->stepNext();
    for (const auto* title : {"丙", "丁", "丁"}) {
        flow->subStepNext(7);
        EXPECT_TRUE(stands(title)) << title;
    }
    EXPECT_EQ(page<ConfigPrepareVC>().param<int>(), 7);
    EXPECT_EQ(flow->existViewController("ConfigPrepareVC"), &page());
    for (const auto* title : {"丙", "乙"}) {
        flow->subStepPrevious();
        EXPECT_TRUE(stands(title)) << title;
    }
    flow->subStepNext();
    EXPECT_TRUE(stands("丙"));

    // Pages that are on the stack outlive their place in the flow.
    flow->replaceProcess(std::exchange(scan, nullptr), item(Role::Config, "己"));
    ASSERT_TRUE(comes("ConfigPrepareVC"));
    flow->stepToItem(Role::Config);
    EXPECT_TRUE(stands("己"));
    std::exchange(flow, nullptr)->exit();
    ASSERT_TRUE(comes("KROneKeyVC"));
    expectNothingLeft();
}

TEST(DeviceGroups, BothListsHaveARowForEachKindInAllAndUnderATab)
{
    const auto codesOf = [](const QString& list, int firstGroup, int lastGroup) {
        const auto groups = platform::parseJson(platform::readFile(platform::resource(list)).value());
        std::set<QString> codes;
        for (int group = firstGroup; group <= lastGroup; ++group) {
            for (const auto& row : groups[group].toArray())
                codes.insert(row.toObject().keys().value(0));
        }
        return codes;
    };
    auto general = codesOf("DeviceGroup", 0, 0);
    EXPECT_EQ(codesOf("DeviceGroup", 1, 4), general);
    general.insert("100");  // a hub by its code
    EXPECT_EQ(codesOf("DeviceGroupGw", 0, 0), general);
    EXPECT_EQ(codesOf("DeviceGroupGw", 1, 4), general);
}

}  // namespace
