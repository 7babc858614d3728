#include "devices/sockets/kpltimevc.h"

#include "cloud/data/error.h"
#include "linkage/bookings.h"
#include "platform/timeofday.h"
#include "ui/kit/toast.h"
#include "ui/widgets/autodialog.h"
#include "ui/widgets/loadingview.h"

namespace devices {

using namespace linkage;
using cloud::Answer;
using cloud::ZuvoError;
using ui::ZuvoLoadingView;

namespace {

const QString repeatTitle = QStringLiteral("时间周期");
const QString onText = QStringLiteral("打开"), offText = QStringLiteral("关闭");
const QString clockKind = QStringLiteral("timing"), countdownKind = QStringLiteral("delayTime");

}  // namespace

KPLTimeVC::KPLTimeVC(Device device, BookedSwitch booked, int ruleId)
    : device_(std::move(device)), booked_(std::move(booked)), ruleId_(ruleId)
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
    auto& bar = page.fakeNavigationBar();
    bar.titleLabel().setText(QStringLiteral("预约"));
    bar.leftButton().onTap(this, &KPLTimeVC::leftButtonClick);
    auto& done = bar.setRightTitle(QStringLiteral("完成"));
    done.setTitleColor(ui::rgb(0x48B6FB));
    done.onTap(this, &KPLTimeVC::rightButtonClick);

    page.setIsOnlyTiming(booked_.isOnlyTiming);
    page.timingButton().onTap(this, [this] { setIsTiming(true); });
    page.delayTimeButton().onTap(this, [this] { setIsTiming(false); });
    page.pickerView().pickerSelect(whileAlive([this](int hour, int minute) {
        time_.hour = hour;
        time_.minute = minute;
    }));
    page.deleteTimeButton().setHidden(!isEdit());
    page.deleteTimeButton().onTap(this, &KPLTimeVC::deleteTimeButtonClick);

    if (isEdit()) {
        ruleDetailInfo();
    } else {
        weekData_.emplace();
        switchesOn_ = true;
    }
    setIsTiming(true);
}

void KPLTimeVC::viewWillAppear(bool)
{
    if (auto* window = ui::Window::key())
        window->setStatusBar(timeView().fakeNavigationBar().statusBar());
}

void KPLTimeVC::setIsTiming(bool isTiming)
{
    timeView().setIsTiming(isTiming);
    const auto start = isTiming ? platform::timeOfDay().time() : QTime(0, 1);
    setTime(start.hour(), start.minute());
    updateData();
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
    rows.append({booked_.switchTitle, powerShown(), whileAlive([this] { askPower(); })});
    timeView().setRows(rows);
}

QString KPLTimeVC::powerShown() const
{
    return !switchesOn_ ? QString() : *switchesOn_ ? onText : offText;
}

void KPLTimeVC::askRepeat()
{
    screens::chooseRepeat({.title = repeatTitle, .week = weekData_.value_or(Week()), .hasEveryDay = true},
                          whileAlive([this](const Week& week) {
                              weekData_ = week;
                              updateData();
                          }));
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

void KPLTimeVC::ruleDetailInfo()
{
    if (!beginRequest())
        return;
    readLinkage(ruleId_, guard([this](const std::optional<StoredLinkage>& stored, const Answer& answer) {
                    endRequest();
                    if (stored)
                        takeRule(*stored);
                    else
                        ZuvoError::httpFailureWithInfo(answer.json);
                }));
}

void KPLTimeVC::takeRule(const StoredLinkage& stored)
{
    modeId_ = stored.modeId();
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
    weekData_ = time.isWeekly() ? time.week : Week();
    timeView().setSectionType(time.section());
    if (time.section() == TimePeriod) {  // it can't be changed here, and is saved as it was
        time_.hourStart = time.hourStart;
        time_.minuteStart = time.minuteStart;
        time_.hourEnd = time.hourEnd;
        time_.minuteEnd = time.minuteEnd;
        timeView().updateBeginHour(time.hourStart, time.minuteStart, time.hourEnd, time.minuteEnd);
    } else if (timeView().isTiming()) {
        setTime(time.hour, time.minute);
    }
}

// Saving, deleting and leaving

CronTime KPLTimeVC::chosenTime()
{
    if (!timeView().isTiming())
        return CronTime::countdown(time_.hour, time_.minute);
    auto time = time_;
    time.week = weekData_.value_or(Week());
    time.schedule(TimeSection(timeView().sectionType()));
    return time;
}

void KPLTimeVC::rightButtonClick()
{
    if (isEdit() && !modeId_) {
        ui::makeToast(*view(), QStringLiteral("预约尚未加载，请稍后再试"));
        return ruleDetailInfo();
    }
    if (!beginRequest())
        return;
    const bool on = switchesOn_.value_or(false);
    BookingDraft booking{
        .tag = on ? tags::on : tags::off,
        .time = chosenTime(),
        .dpId = booked_.dpId,
        .command = QString::fromUtf8(platform::writeJson(on ? booked_.onCmd : booked_.offCmd)),
        .ruleId = ruleId_,
        .modeId = modeId_.value_or(0),
        .editor = this};
    if (!booked_.isOnlyTiming)
        booking.name = timeView().isTiming() ? clockKind : countdownKind;
    saveBooking(*device_, booking, guard([this](const Saved& saved) {
        endRequest();
        if (saved.ok)
            finish(saved.ruleId);
    }));
}

void KPLTimeVC::deleteTimeButtonClick()
{
    if (!beginRequest())
        return;
    deleteRuleWithId(ruleId_, guard([this](bool ok, const Answer& answer) {
                         endRequest();
                         if (ok)
                             finish(int(platform::integerOf(answer.json["rule_id"])));
                         else
                             ZuvoError::httpFailureWithInfo(answer.json);
                     }));
}

void KPLTimeVC::leftButtonClick()
{
    const auto dialog = ui::Window::key()->add<ui::ZuvoAutoDialog>();
    dialog->whichBgAction(ui::ZuvoAutoDialog::Message);
    dialog->setBackWarningTitle(QStringLiteral("是否放弃该预约的设置？"));
    dialog->setLeftButtonTitle(QStringLiteral("取消"), Qt::black);
    dialog->setRightButtonTitle(QStringLiteral("确定"), ui::rgb(0x00b6ff));
    dialog->setReturnRightBtnAction(whileAlive([this] { popPage(); }));
    dialog->loadUiConfig();
}

bool KPLTimeVC::beginRequest()
{
    ZuvoLoadingView::showInView(*view());  // again, when a request outlasts it
    return !std::exchange(isBusy_, true);
}

void KPLTimeVC::endRequest()
{
    isBusy_ = false;
    ZuvoLoadingView::hideInView(*view());
}

void KPLTimeVC::finish(int ruleId)
{
    popPage();
    if (retBlock_)
        retBlock_(ruleId);
}

}  // namespace devices
