#include "screens/timeeditor.h"
#include "support/application.h"
#include "support/timeofday.h"
#include "ui/pages/jjnavigationcontroller.h"

using namespace screens;
using namespace linkage;
using namespace linkage::SLLinkagePublic;

namespace {

struct TimeEditor : ApplicationTest {
    TimeEditor() { setTime(home, "2016-05-03T07:58"); }

    void open(const QString& timeDesc = {})
    {
        const auto editor = std::make_shared<SLLinkageTimeVC>();
        editor->setTimeDesc(timeDesc);
        editor->retBlock([this](const Device& timer) { results += timer; });
        results.clear();
        stack().push(editor);
        wait(1s);
    }
    // The cron text that "done" hands back.
    QString done()
    {
        tap("完成");
        return results.size() == 1 ? platform::parseJson(results[0]->dpCommand)["execute_time"].toString()
                                   : "";
    }
    // By so many rows, with a slow finger.
    void turn(ui::TimeWheels& wheels, int column, int rows)
    {
        const auto& wheel = *wheels.subviews()[size_t(column)];
        const auto middle = wheel.convertTo(screen.window(), wheel.bounds()).center();
        for (int row = 0; row < std::abs(rows); ++row) {
            screen.tap(middle + QPointF(0, rows > 0 ? 36 : -36));
            wait(1s);
        }
    }
    void repeatOn(const QStringList& toggledDays)
    {
        tap("重复");
        tap("自定义");
        for (const auto& day : toggledDays)
            tap(day);
        tap("确定");
    }
    QString repeat()
    {
        return dynamic_cast<SLLinkageTimeCell&>(*view().tableView().cellForRow({0, 0}))
            .detailTitleLabel()
            .text();
    }
    SLLinkageTimeView& view() { return pageView<SLLinkageTimeView>(); }

    QList<Device> results;
};

}  // namespace

TEST_F(TimeEditor, ANewTimeRunsOnceWhenItIsNextSoLate)
{
    open();
    EXPECT_TRUE(shows("只执行一次") && shows("时间点"));
    picture("time point");
    EXPECT_EQ(done(), "0 58 7 4 5 ? ") << "the present minute is over";
    EXPECT_EQ(stack().viewControllers().size(), 1u);

    open();
    turn(view().pickerView(), 0, 2);
    turn(view().pickerView(), 2, 3);
    EXPECT_EQ(done(), "0 1 9 3 5 ? ");
    EXPECT_EQ(timeOf(*results.value(0)), CronTime::at(9, 1));

    open();
    tapBack();
    EXPECT_TRUE(results.isEmpty());
    EXPECT_EQ(stack().viewControllers().size(), 1u);
}

TEST_F(TimeEditor, HandsOverWhatTheWheelShows)
{
    open();
    const auto& hours = *view().pickerView().subviews()[0];
    const auto middle = hours.convertTo(screen.window(), hours.bounds()).center();
    screen.drag(middle, middle + QPointF(0, 70), 100ms);
    wait(800ms);  // it hardly moves any more
    const auto shown = QString::number(view().pickerView().selectedRow(0) % 24);
    EXPECT_NE(shown, "7");
    EXPECT_EQ(done().section(' ', 0, 2), "0 58 " + shown);
}

TEST_F(TimeEditor, RepeatsOnChosenDays)
{
    open();
    tap("重复");
    picture("time repeat");
    tap("自定义");
    picture("time days");
    tap("取消");
    EXPECT_EQ(repeat(), "自定义");
    EXPECT_EQ(done(), "");
    EXPECT_TRUE(toasted("请至少选择一天"));
    tap("重复");
    tap("工作日");
    EXPECT_EQ(repeat(), "工作日");
    repeatOn({"周日", "周六"});
    EXPECT_EQ(repeat(), "周一,周二,周三,周四,周五,周六,周日");
    picture("time all days");
    repeatOn({"周日", "周六"});
    EXPECT_EQ(repeat(), "工作日");
    repeatOn({"周一", "周二", "周三", "周四", "周五"});
    EXPECT_EQ(repeat(), "只执行一次");
    repeatOn({"周日", "周一"});
    EXPECT_EQ(repeat(), "周一,周日");
    EXPECT_EQ(done(), "0 58 7 ? * 2,1");
}

TEST_F(TimeEditor, APeriodEndsAfterItBegins)
{
    const auto choose = [&](const QString& section) {
        tap("时间区间");
        tap(section);
        wait(1s);
    };
    open();
    choose("时间段");
    turn(view().multiPickerView(), 5, 2);
    choose("时间点");
    choose("时间段");
    turn(view().multiPickerView(), 2, 1);
    EXPECT_EQ(done(), "") << "from 00:01 to 00:01";
    EXPECT_TRUE(toasted("结束时间不能小余开始时间哦"));
    turn(view().multiPickerView(), 5, -1);
    choose("时间段");  // it is one already
    picture("time period");
    EXPECT_EQ(done(), "0 1-1 0-23 3 5 ? ") << "its end is still ahead today";
}

TEST_F(TimeEditor, OpensWhatItMadeAndTakesTheUnreadableForNew)
{
    const struct {
        QString stored, repeat, cron;
    } cases[] = {
        {R"({"type":1,"hourSingle":6,"minuteSingle":5,"day":1,"month":1})", "只执行一次", "0 5 6 4 5 ? "},
        {R"({"type":2,"hourSingle":6,"weeks":[4,1]})", "周三,周日", "0 0 6 ? * 4,1"},
        {R"({"type":2,"hourSingle":6,"weeks":[0,4,8,1,4]})", "周三,周日", "0 0 6 ? * 4,1"},
        {R"({"type":2,"hourSingle":9,"weeks":[]})", "只执行一次", "0 0 9 3 5 ? "},
        {R"({"type":3,"hourStart":8,"minuteStart":45,"hourEnd":9,"minuteEnd":15,"weeks":[2,3,4,5,6]})",
         "工作日", "0 45-15 8-9 ? * 2,3,4,5,6"},
        {R"({"type":0,"hourStart":1,"hourEnd":2})", "只执行一次", "0 0-0 1-2 4 5 ? "},
        {R"({"type":9,"weeks":[4]})", "只执行一次", "0 58 7 4 5 ? "},
        {R"({"type":1,"hourSingle":99})", "只执行一次", "0 58 7 4 5 ? "},
        {"[1]", "只执行一次", "0 58 7 4 5 ? "},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.stored.toStdString());
        open(one.stored);
        EXPECT_EQ(repeat(), one.repeat);
        auto& wheels = *all<ui::TimeWheels>().value(0);
        const int hourShown = wheels.selectedRow(0) % 24;
        EXPECT_EQ(done(), one.cron);
        EXPECT_EQ(hourShown, one.cron.section(' ', 2, 2).section('-', 0, 0).toInt());
    }
}

TEST_F(TimeEditor, TheDelayPopupTellsHowItWasClosed)
{
    auto& window = screen.window();
    window.add<SLTimeConditionCell>()->setFrame(0, 30, 320, 60);
    window.add<SLDateView>(QRectF(0, 100, 320, 200));
    QString told;
    const auto show = [&] {
        const auto popup = std::make_shared<SLLinkageDelayTimeView>();
        popup->showInView(window, [&] { told += "deleted "; }, [&] { told += "sure "; });
        popup->updateMinute(3, 20);
        wait(1s);
        return popup;
    };
    const auto popup = show();
    picture("time delay");
    tap("确定");
    EXPECT_EQ(popup->pickerView().selectedRow(2), 20);
    show();
    tap("删除");
    show();
    screen.tap(QPointF(160, 20));
    wait(1s);
    EXPECT_EQ(told, "sure deleted deleted ");
    EXPECT_TRUE(all<SLLinkageDelayTimeView>().isEmpty());
}
