#include "editors.h"

#include "linkage/ui/modepopup.h"
#include "linkage/ui/modetables.h"
#include "linkage/ui/startpage.h"
#include "linkage/ui/statepanels.h"

using namespace linkage;

namespace {

class OfferedViews : public Editors {
protected:
    ui::View& blankPage() { return *openPage(std::make_shared<ui::Controller>()).view(); }
};

TEST_F(OfferedViews, StartPageOpensAnEmptyEditor)
{
    openPage(std::make_shared<SLLinkageAddVC>());
    picture("linkage start page");
    auto& carousel = *all<ui::Carousel>().first();
    screen.drag({290, 130}, {190, 130});
    wait(2s);
    EXPECT_EQ(carousel.currentPage(), 1);
    EXPECT_EQ(texts().count("灯光"), 2);
    for (const auto* example : {"晚上自动打开灯光", "白天自动关闭灯光"}) {
        tap(example);
        EXPECT_TRUE(shows("您还没有设置任何启动条件"));
        EXPECT_EQ(nameField().text(), "");
        tapBack();
    }
}

TEST_F(OfferedViews, StatePanelsHandBackTheirChoice)
{
    struct Case {
        StatePanel kind;
        const char* device;
        QList<int> taps;
        const char *untouched, *touched;
    };
    const Case cases[] = {
        {StatePanel::Door, "大门门磁", {1, 0}, R"(1:{"alarm":false})", R"(1:{"alarm":true})"},
        {StatePanel::GasAlarm, "厨房燃气", {1}, R"(4:{"alarm":false})", R"(4:{"alarm":true})"},
        {StatePanel::Infrared, "走廊感应器", {0}, R"(6:{"iralarm":false})", R"(6:{"iralarm":true})"},
        {StatePanel::Socket, "电视插座", {0, 0}, R"(6:{"sw":false})", R"(6:{"sw":true})"},
        {StatePanel::Switch,
         "场景面板",
         {0, 1, 0},
         R"(1:{"sw":false} 2:{"sw":false})",
         R"(1:{"sw":false} 2:{"sw":true})"},
        {StatePanel::Zerovo,
         "红外报警",
         {1},
         R"(1:{"LowValtage":false} 4:{"Tamp":false} 3:{"Alarm":false})",
         R"(1:{"LowValtage":false} 4:{"Tamp":true} 3:{"Alarm":false})"}};
    auto& host = blankPage();
    for (const auto& one : cases) {
        SCOPED_TRACE(one.device);
        Actions result;
        ui::Button* sender = nullptr;
        const auto show = [&] {
            host.removeAllSubviews();
            const auto panel = host.add<SLDoorSensorConditionView>(host.bounds(), one.kind);
            panel->setAppId(device(one.device)->appId, device(one.device)->epId());
            panel->closeIconBlock = [&](ui::Button* by, const Actions& list) { sender = by, result = list; };
            settle();
            return panel;
        };
        auto panel = show();
        tap(panel->titleLabel());
        EXPECT_TRUE(result.isEmpty());
        tap(panel->closeIconButton());
        EXPECT_EQ(sender, &panel->closeIconButton());
        EXPECT_EQ(brief(result), one.untouched);
        for (const int index : one.taps)
            tap(panel->stateButton(index));
        picture(QString("state panel %1").arg(int(one.kind)));
        closePopup();
        EXPECT_EQ(sender, nullptr);
        EXPECT_EQ(brief(result), one.touched);
        EXPECT_EQ(result.last().dest.ep_id, device(one.device)->epId());

        show()->setCondition(std::exchange(result, {}));
        closePopup();
        EXPECT_EQ(brief(result), one.touched);
    }
}

TEST_F(OfferedViews, StatePanelsTellTapsAndKnowNoGangsWithoutTheCloud)
{
    auto& host = blankPage();
    const auto door = host.add<SLDoorSensorView>(host.bounds());
    QString told;
    door->openBlock = [&](ui::Button&) { told += "open "; };
    door->closeBlock = [&](ui::Button&) { told += "close "; };
    tap(door->closeButton());
    tap(door->openButton());
    EXPECT_EQ(told, "close open ");

    const auto gangs = host.add<SLSwitchConditionView>(host.bounds());
    refuse("/list_dp");
    gangs->setAppId(hubAccessId, device("客厅开关")->epId());
    gangs->closeIconBlock = [&](ui::Button*, const Actions& list) { told = QString::number(list.size()); };
    settle();
    closePopup();
    EXPECT_EQ(told, "0");
}

TEST_F(OfferedViews, ModePopupMarksAndTellsAScene)
{
    auto modes = home::KRDataCache::sharedInstance().modes_named();
    modes += modes.last();
    modes.last().modeId = "70";
    const auto& store = model::ZDUserDefault::sharedDefault();
    auto& host = blankPage();
    const auto popup = host.add<HomeModePopView>(QRectF(0, 60, 320, 480));
    const auto marked = [&] {
        QStringList names;
        for (auto* button : all<HomeModeButton>())
            if (button->subviews().size() > 2)
                names += button->label().text();
        return names;
    };
    popup->setModes(modes.mid(0, 2));
    EXPECT_EQ(marked(), QStringList());
    store.modeCalled.set("4");
    popup->setModes(modes);
    ASSERT_EQ(all<HomeModeButton>().size(), 7);
    EXPECT_EQ(all<HomeModeButton>().last()->frame().topLeft(), QPointF(60, 415));
    EXPECT_EQ(marked(), QStringList{"睡眠"});
    picture("scene popup");

    QString chosen;
    popup->setSelectBlock([&](const model::KRMode& mode) { chosen = mode.name(); });
    tap(all<HomeModeButton>()[1]->icon());
    EXPECT_EQ(chosen, "离开");
    EXPECT_TRUE(popup->isHidden());
    store.modeCalled.set("1");
    popup->setHidden(false);
    EXPECT_EQ(marked(), QStringList{"回家"});

    EXPECT_EQ(KRModeScrollView({0, 0, 320, 130}, {"a", "b", "c"}).contentSize(), QSizeF(400, 130));
}

TEST_F(OfferedViews, LinkageTableEditsTheRulesOfAScene)
{
    auto& host = blankPage();
    const auto table = host.add<KRLinkageTable>(QRectF(0, 64, 320, 200));
    table->rules = home::KRDataCache::sharedInstance().linkage_named();
    table->reloadData();
    const auto entries = [&] {
        QStringList all;
        for (const auto& entry : table->mode_content.rules)
            all += entry.desc + (entry.property.enable ? "+" : "-");
        return all.join(' ');
    };
    tap(row<KRLinkageCell>("开门亮灯").selectBtn());
    tap(row<KRLinkageCell>("开门亮灯").switchBtn());
    tap(row<KRLinkageCell>("离家布防").switchBtn());
    EXPECT_EQ(entries(), "开门亮灯-");
    tap(row<KRLinkageCell>("离家布防").selectBtn());
    EXPECT_EQ(entries(), "开门亮灯- 离家布防+");
    tap(row<KRLinkageCell>("开门亮灯").selectBtn());
    EXPECT_EQ(entries(), "离家布防+");
    EXPECT_FALSE(row<KRLinkageCell>("开门亮灯").choosen());

    const auto box = host.add<Combox>(QRectF(120, 300, 80, 35));
    box->setUnit("分");
    box->setValues({"5", "10"});
    tap(*box);
    tap("10");
    EXPECT_EQ(box->value(), "10");
    picture("scene linkage table");
}

}  // namespace
