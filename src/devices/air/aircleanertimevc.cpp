#include "devices/air/aircleanertimevc.h"

#include "devices/air/cleanerstate.h"
#include "platform/timeofday.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"

namespace devices::air {

using namespace linkage;

namespace {

const QString cycleTitle = QStringLiteral("时间周期"), actionTitle = QStringLiteral("执行任务");
const QString weekly = QStringLiteral("重复");
const QStringList nextDays{"今天一次", "明天一次", "后天一次"};

struct Action {
    QString text, tag;
    CleanerPoint point;
    QString key;
    QJsonValue value;
};

const QList<Action> actions{
    {"开机", tags::on, Power, "power", true},
    {"开机自动模式", tags::automatic, Mode, "mode", "auto"},
    {"开机睡眠模式", tags::sleep, Mode, "mode", "sleep"},
    {"关机", tags::off, Power, "power", false},
};

QString actionType2String(int actionType)
{
    return actionType > 0 ? actions[actionType - 1].text : QString();
}

int string2ActionType(const QString& text)
{
    const auto found = std::ranges::find(actions, text, &Action::text);
    return found == actions.end() ? 0 : int(found - actions.begin()) + 1;
}

std::nullopt_t refuse(const QString& why)
{
    ui::makeToast(why);
    return std::nullopt;
}

}  // namespace

KRAirCleanerTimeView::KRAirCleanerTimeView(const QRectF& frame) : SLLinkageTimeView(frame)
{
    setSectionType(TimePoint);
    delete_ = addDeleteTimeButton(*this);
}

BookingKind KRAirCleanerTimeVC::bookingKind()
{
    BookingKind kind{.limit = 5};
    for (const auto& action : actions)
        kind.actions.insert(action.tag, action.text);
    return kind;
}

// The page

void KRAirCleanerTimeVC::loadView()
{
    setView(std::make_shared<KRAirCleanerTimeView>(wholeScreen()));
}

void KRAirCleanerTimeVC::viewDidLoad()
{
    setUp(QStringLiteral("定时预约"), timeView().deleteTimeButton());
    getNowTime();
    timeView().pickerView().pickerSelect(
        whileAlive([this](int hour, int minute) { timePicked(hour, minute); }));
    if (isEdit())
        return;
    chooseDay(0);
    actionType_ = 1;
    updateData();
}

void KRAirCleanerTimeVC::getNowTime()
{
    const auto now = platform::timeOfDay().time();
    time_.hour = now.hour();
    time_.minute = now.minute();
    timeView().updateHour(time_.hour, time_.minute);
}

void KRAirCleanerTimeVC::timePicked(int hour, int minute)
{
    time_.hour = hour;
    time_.minute = minute;
    const auto today = platform::timeOfDay().date();
    if (!repeats_ && chosenDay_ <= today)
        time_.setDate(today.addDays(SLLinkagePublic::isTodayFutureTimeWithHour(hour, minute) ? 0 : 1));
    updateData();
}

void KRAirCleanerTimeVC::chooseDay(int ahead)
{
    repeats_ = false;
    chosenDay_ = platform::timeOfDay().date().addDays(ahead);
    time_.setDate(chosenDay_);
}

// The rows

QString KRAirCleanerTimeVC::cycleText() const
{
    if (!repeats_)
        return SLLinkagePublic::dateShowWithYear(time_.year, time_.month, time_.day, time_.hour,
                                                 time_.minute);
    return time_.week.isEmpty() ? QString() : repeatText(time_.week);
}

void KRAirCleanerTimeVC::updateData()
{
    timeView().setRows({{cycleTitle, cycleText(), whileAlive([this] { askCycle(); })},
                        {actionTitle, actionType2String(actionType_), whileAlive([this] { askAction(); })}});
}

void KRAirCleanerTimeVC::askCycle()
{
    screens::chooseOne(cycleTitle, QStringList{weekly} + nextDays, repeats_ ? weekly : cycleText(),
                       whileAlive([this](const QString& cycle) {
                           if (cycle == weekly)
                               return askDays();
                           chooseDay(int(nextDays.indexOf(cycle)));
                           time_.week.clear();
                           updateData();
                       }));
}

void KRAirCleanerTimeVC::askDays()
{
    screens::chooseDays(cycleTitle, time_.week, whileAlive([this](const Week& week) {
                            time_.week = week;
                            if (!week.isEmpty())
                                repeats_ = true;
                            updateData();
                        }));
}

void KRAirCleanerTimeVC::askAction()
{
    QStringList options;
    for (const auto& action : actions)
        options += action.text;
    screens::chooseOne(actionTitle, options, actionType2String(actionType_),
                       whileAlive([this](const QString& action) {
                           actionType_ = string2ActionType(action);
                           updateData();
                       }));
}

// The stored booking

void KRAirCleanerTimeVC::takeRule(const StoredLinkage& stored)
{
    if (const auto time = stored.time(); time && time->isKnown())
        takeTime(*time);
    if (const auto command = stored.actions().value(0))
        updateAction(platform::objectOf(command->dpCommand));
    updateData();
}

// If the command has a mode beside the power, the mode is the action.
void KRAirCleanerTimeVC::updateAction(const QJsonObject& command)
{
    for (int type = 1; type <= actions.size(); ++type) {
        const auto& action = actions[type - 1];
        const auto value = command[action.key];
        if (action.point == Mode && value == action.value) {
            actionType_ = type;
            return;
        }
        if (action.point == Power && !value.isUndefined() && platform::boolOf(value) == action.value.toBool())
            actionType_ = type;
    }
}

void KRAirCleanerTimeVC::takeTime(const CronTime& time)
{
    time_ = time;
    chosenDay_ = time.date();
    time_.week = time.repeatedOn();
    time_.hour = std::clamp(time.hour, 0, 23);
    time_.minute = std::clamp(time.minute, 0, 59);
    repeats_ = !time_.week.isEmpty();
    if (time.isWeekly() && !repeats_)
        chooseDay(0);
    timeView().setSectionType(time.section());
    if (time.section() == TimePoint)
        timeView().updateHour(time_.hour, time_.minute);
    else
        showFixedPeriod(timeView(), time);
}

std::optional<BookingDraft> KRAirCleanerTimeVC::chosenBooking()
{
    if (cycleText().isEmpty())
        return refuse(QStringLiteral("请选择时间周期"));
    if (actionType_ == 0)
        return refuse(QStringLiteral("请选择执行任务"));

    const auto& action = actions[actionType_ - 1];
    auto time = time_;
    if (!repeats_)
        time.week.clear();
    time.schedule(TimeSection(timeView().sectionType()));
    if (!repeats_)
        time.setDate(time_.date());
    return BookingDraft{.tag = action.tag,
                        .time = time,
                        .dpId = action.point,
                        .command = platform::textOf(QJsonObject{{action.key, action.value}})};
}

}  // namespace devices::air
