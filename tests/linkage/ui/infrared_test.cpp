#include "editors.h"

#include "ir/irsensorvc.h"
#include "ir/remotes/irtelevisionvc.h"
#include "linkage/ui/chooser.h"
#include "linkage/ui/modelist.h"
#include "linkage/ui/modetables.h"

using namespace linkage;

namespace {

// The commands of the IR hub are keys of its remotes, all for the same data point.
class InfraredCommands : public Editors {
protected:
    void SetUp() override
    {
        Editors::SetUp();
        for (const auto& [type, protocol] : {std::pair{"电视", "2010001"}, {"机顶盒", "1010001"}}) {
            ir::ElecDeivce remote{
                .type = type, .brand = "青岚", .protocol = protocol, .epid = device(name)->epId()};
            ASSERT_TRUE(remote.insert());
        }
    }
    // Presses "power" on these remotes, which records it or takes it back.
    void visit(const QStringList& remotes = {})
    {
        press(name);
        ASSERT_EQ(pageName(), "IRSensorVC");
        wait(1s);  // then the page reads its device, under an overlay that takes the touches
        settle();
        wait(500ms);
        for (const auto& remote : remotes) {
            tap("青岚" + remote);
            ASSERT_TRUE(sees([&] { return pageName() != "IRSensorVC"; }));  // once its codes are there
            wait(500ms);
            tap(*pageView<ir::IRTelevisionView>().power_tv);
            tapBack();
        }
        tapBack();
    }
    bool receives(const QStringList& expected)
    {
        QStringList got;
        return sees([&] {
            for (const QJsonValue signal : home.call("irReceived").toArray())
                got += signal["code"].toString() + ' ' + signal["key"].toString();
            return got == expected;
        });
    }

    const QString name = "红外遥控";
};

TEST_F(InfraredCommands, RunInALinkage)
{
    openPage("SLLinkageListVC", true);
    press("开门亮灯");
    press("步骤二：添加执行任务");
    visit();
    EXPECT_FALSE(row<SLAddConditionCell>(name).selectButton().isSelected());
    visit({"电视", "机顶盒"});
    EXPECT_TRUE(row<SLAddConditionCell>(name).selectButton().isSelected());
    press("确定");
    picture("linkage editor infrared");
    press("保存");
    const auto saved = stored("开门亮灯");
    EXPECT_EQ(saved.actions().size(), 3);

    press("开门亮灯");
    visit();
    press("保存");
    EXPECT_EQ(json(stored("开门亮灯")), json(saved));
    home.call("openDoor");
    EXPECT_TRUE(receives({"02010001 POWER", "01010001 POWER"}));

    press("开门亮灯");
    visit({"电视", "机顶盒"});
    EXPECT_FALSE(shows(name));
    press("保存");
    EXPECT_EQ(stored("开门亮灯").actions().size(), 1);
}

TEST_F(InfraredCommands, NeitherDoubleNorVanishInAScene)
{
    const auto edit = [&](const QStringList& remotes) {
        tap(row<KRModeListCell>("旅游").settingBtn());
        visit(remotes);
        press("确定");
    };
    openPage("KRModeListVC");
    edit({"电视", "机顶盒"});
    const auto saved = json(mode(3));
    edit({});
    EXPECT_EQ(json(mode(3)), saved);
    press("旅游");
    EXPECT_TRUE(receives({"02010001 POWER", "01010001 POWER"}));

    auto scene = mode(3);
    scene.actions.insert(1, action("客厅开关", 1, R"({"sw":true})"));
    answerTo(
        [&](auto done) { cloud::userSDK().mode_modify(cloud::userToken(), scene.desc, 3, scene, done); });
    edit({"电视"});
    EXPECT_EQ(brief(mode(3).actions), brief(scene.actions.mid(1))) << "the others keep their places";
    press("旅游");
    EXPECT_TRUE(receives({"01010001 POWER"}));
}

}  // namespace
