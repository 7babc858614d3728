#include "devices/base/kpltimevc.h"

#include "cloud/user/account.h"
#include "platform/timeofday.h"
#include "ui/kit/toast.h"

namespace devices {

using namespace linkage;

namespace {

const QString repeatTitle = QStringLiteral("时间周期");
const QString onText = QStringLiteral("打开"), offText = QStringLiteral("关闭");
const QString clockKind = QStringLiteral("timing"), countdownKind = QStringLiteral("delayTime");

}  // namespace

KPLTimeVC::KPLTimeVC(Device device, BookedSwitch booked, int ruleId)
    : BookingEditor(std::move(device), ruleId), booked_(std::move(booked))
{
}

// The page

void KPLTimeVC::loadView()
{
    setView(std::make_shared<KPLTimeView>(wholeScreen()));
}

void KPLTimeVC::viewDidLoad()
{
    auto& page = timeView();
    setUp(QStringLiteral("预约"), page.deleteTimeButton());
    page.setIsOnlyTiming(booked_.isOnlyTiming);
    page.timingButton().onTap(this, &KPLTimeVC::timingButtonClick);
    page.delayTimeButton().onTap(this, &KPLTimeVC::delayTimeButtonClick);
    page.pickerView().pickerSelect(whileAlive([this](int hour, int minute) {
        time_.hour = hour;
        time_.minute = minute;
    }));
    if (!isEdit()) {
        weekData_.emplace();
        switchesOn_ = true;
    }
    setIsTiming(true);
}

void KPLTimeVC::setIsTiming(bool isTiming)
{
    timeView().setIsTiming(isTiming);
    timeView().setSectionType(isTiming ? timeSection_ : TimePoint);
    isTiming ? getNowTime() : setTime(0, 1);
    updateData();
}

// A tap on the kind that it is already keeps the chosen time.
void KPLTimeVC::changeKind(bool isTiming)
{
    if (timeView().isTiming() != isTiming)
        setIsTiming(isTiming);
}

void KPLTimeVC::getNowTime()
{
    const auto now = platform::timeOfDay().time();
    setTime(now.hour(), now.minute());
}

void KPLTimeVC::setTime(int hour, int minute)
{
    time_.hour = std::clamp(hour, 0, 23);
    time_.minute = std::clamp(minute, 0, 59);
    timeView().updateHour(time_.hour, time_.minute);
}

// The rows

void KPLTimeVC::updateData()
{
    QList<KPLTimeView::Row> rows;
    if (timeView().isTiming()) {
        rows.append({repeatTitle, weekData_ ? repeatText(*weekData_, true) : QString(),
                     whileAlive([this] { askRepeat(); })});
    }
    // The switch's name alone would read like what it is now.
    rows.append({timeView().isTiming() ? booked_.switchTitle : QStringLiteral("结束后"), powerShown(),
                 whileAlive([this] { askPower(); })});
    timeView().setRows(rows);
}

QString KPLTimeVC::powerShown() const
{
    return !switchesOn_ ? QString() : *switchesOn_ ? onText : offText;
}

void KPLTimeVC::askRepeat()
{
    screens::chooseRepeat({.title = repeatTitle, .week = weekData_.value_or(Week()), .hasEveryDay = true},
                          whileAlive([this](const Week& week) { exeCycleHandle(week); }));
}

void KPLTimeVC::exeCycleHandle(const Week& week)
{
    weekData_ = week;
    updateData();
}

void KPLTimeVC::askPower()
{
    screens::chooseOne(booked_.switchTitle, {onText, offText}, powerShown(),
                       whileAlive([this](const QString& option) {
                           switchesOn_ = option == onText;
                           updateData();
                       }));
}

// The stored booking

void KPLTimeVC::takeRule(const StoredLinkage& stored)
{
    // Only an editor with count-downs writes the kind into the description.
    const auto timer = Description::parse(stored.rule.desc);
    if (timer && timer->time && timer->name.has_value() != booked_.isOnlyTiming) {
        setIsTiming(timer->name.value_or(clockKind) == clockKind);
        switchesOn_ = timer->tag == tags::on;
    }
    if (const auto time = stored.time())
        takeTime(*time);
    updateData();
}

void KPLTimeVC::takeTime(const CronTime& time)
{
    if (!timeView().isTiming())
        setTime(time.delayTime / 3600, time.delayTime / 60 % 60);
    if (!time.isKnown())
        return;
    weekData_ = time.repeatedOn();
    if (!timeView().isTiming())
        return;
    setTime(time.hour, time.minute);
    timeSection_ = time.section();
    timeView().setSectionType(timeSection_);
    if (timeSection_ == TimePeriod) {
        time_.hourStart = time.hourStart;
        time_.minuteStart = time.minuteStart;
        time_.hourEnd = time.hourEnd;
        time_.minuteEnd = time.minuteEnd;
        showFixedPeriod(timeView(), time);
    }
}

// Saving

CronTime KPLTimeVC::chosenTime()
{
    if (!timeView().isTiming())
        return CronTime::countdown(time_.hour, time_.minute);
    auto time = time_;
    time.week = weekData_.value_or(Week());
    time.schedule(timeSection_);
    return time;
}

std::optional<BookingDraft> KPLTimeVC::chosenBooking()
{
    if (!switchesOn_) {  // the stored description didn't tell
        ui::makeToast(QStringLiteral("请选择打开或关闭"));
        return {};
    }
    if (!timeView().isTiming() && time_.hour == 0 && time_.minute == 0) {
        cloud::say(timeHasPassed());
        return {};
    }
    const bool on = *switchesOn_;
    BookingDraft booking{
        .tag = on ? tags::on : tags::off,
        .time = chosenTime(),
        .dpId = booked_.dpId,
        .command = QString::fromUtf8(platform::writeJson(on ? booked_.onCmd : booked_.offCmd))};
    if (!booked_.isOnlyTiming)
        booking.name = timeView().isTiming() ? clockKind : countdownKind;
    return booking;
}

}  // namespace devices
