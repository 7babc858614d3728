#include "screens/timeeditor.h"

#include "ui/kit/toast.h"

namespace screens {

using namespace ui;
using namespace linkage;
using namespace linkage::SLLinkagePublic;

namespace {

const QString repeatTitle = QStringLiteral("重复");
const QString sectionTitle = QStringLiteral("时间区间");

QTime beginOf(const CronTime& time)
{
    return {time.hourStart, time.minuteStart};
}

QTime endOf(const CronTime& time)
{
    return {time.hourEnd, time.minuteEnd};
}

bool checkTimeSection(const CronTime& time)
{
    return beginOf(time) < endOf(time);
}

bool isReadable(const CronTime& time)
{
    return time.isKnown() && QTime(time.hour, time.minute).isValid() && beginOf(time).isValid() &&
           endOf(time).isValid();
}

}  // namespace

void SLLinkageTimeVC::loadView()
{
    setView(std::make_shared<SLLinkageTimeView>(wholeScreen()));
}

void SLLinkageTimeVC::viewDidLoad()
{
    auto& bar = timeView().fakeNavigationBar();
    bar.titleLabel().setText("定时预约");
    bar.leftButton().onTap(this, [this] { popPage(); });
    bar.setRightTitle("完成").onTap(this, &SLLinkageTimeVC::rightButtonClick);
    timeView().pickerView().pickerSelect(whileAlive([this](int hour, int minute) {
        time_.hour = hour;
        time_.minute = minute;
    }));
    timeView().multiPickerView().pickerMultiSelect(
        whileAlive([this](int beginHour, int endHour, int beginMinute, int endMinute) {
            time_.hourStart = beginHour;
            time_.minuteStart = beginMinute;
            time_.hourEnd = endHour;
            time_.minuteEnd = endMinute;
        }));
    initTimeDesc();
}

void SLLinkageTimeVC::viewWillAppear(bool)
{
    auto& bar = timeView().fakeNavigationBar();
    bar.setIsLightContent(true);
    bar.rightButton()->setTitleColor(look::timeSign);
}

void SLLinkageTimeVC::initTimeDesc()
{
    const auto stored = parseCronTimeDesc(platform::parseJson(timeDesc_));
    if (!stored || !isReadable(*stored))
        return setTimeSection(TimePoint);
    time_ = *stored;
    time_.delayTime = 0;
    time_.week = time_.repeatedOn();
    section_ = time_.section();
    showTime();
}

void SLLinkageTimeVC::setTimeSection(int section)
{
    section_ = section == TimePoint ? TimePoint : TimePeriod;
    if (section_ == TimePoint) {
        const auto now = todayDate().time();
        time_.hour = now.hour();
        time_.minute = now.minute();
    } else {
        time_.hourStart = time_.minuteStart = time_.hourEnd = 0;
        time_.minuteEnd = 1;
    }
    showTime();
}

void SLLinkageTimeVC::showTime()
{
    timeView().setSectionType(section_);
    if (section_ == TimePoint)
        timeView().updateHour(time_.hour, time_.minute);
    else
        timeView().updateBeginHour(time_.hourStart, time_.minuteStart, time_.hourEnd, time_.minuteEnd);
    updateData();
}

void SLLinkageTimeVC::updateData()
{
    timeView().setRows(
        {{repeatTitle, repeatShown(), whileAlive([this] { askRepeat(); })},
         {sectionTitle, timeSectionType2String(section_), whileAlive([this] { askSection(); })}});
}

QString SLLinkageTimeVC::repeatShown() const
{
    return awaitsDays_ ? timeRepeatType2String(OnChosenDays) : repeatText(time_.week);
}

void SLLinkageTimeVC::askRepeat()
{
    const auto customizing = whileAlive([this] {
        awaitsDays_ = true;
        updateData();
    });
    chooseRepeat(
        {.title = repeatTitle, .week = time_.week, .shown = repeatShown(), .customizing = customizing},
        whileAlive([this](const Week& week) {
            awaitsDays_ = false;
            time_.week = week;
            updateData();
        }));
}

void SLLinkageTimeVC::askSection()
{
    chooseOne(sectionTitle, {timeSectionType2String(TimePoint), timeSectionType2String(TimePeriod)},
              timeSectionType2String(section_), whileAlive([this](const QString& option) {
                  if (const int section = string2TimeSectionType(option); section != section_)
                      setTimeSection(section);
              }));
}

void SLLinkageTimeVC::rightButtonClick()
{
    if (!isOnTop())
        return;
    if (awaitsDays_ && time_.week.isEmpty())
        return makeToast(*view(), "请至少选择一天");
    if (section_ == TimePeriod && !checkTimeSection(time_))
        return makeToast(*view(), "结束时间不能小余开始时间哦");
    time_.schedule(section_);
    if (section_ == TimePeriod)  // a weekly period has a date, too: today, or tomorrow when its end is past
        time_.setDate(CronTime::at(time_.hourEnd, time_.minuteEnd).date());
    if (retBlock_)
        retBlock_(timerDevice(time_));
    popPage();
}

}  // namespace screens
