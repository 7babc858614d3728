#include "camera/ui/timedpush/krcmtimevc.h"

#include "home/givenname.h"
#include "platform/timeofday.h"
#include "screens/namelimit.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"

namespace camera {

using namespace linkage;

namespace {

const QString repeatTitle = QStringLiteral("执行周期");

}  // namespace

// The view

KRCMTimeCell::KRCMTimeCell()
{
    setAccessoryType(Accessory::Disclosure);
    titleLabel().setText("设置名称");
    detailTitleLabel().setHidden(true);
    field_ = addField({.placeholder = "请输入名字", .size = 12, .align = Qt::AlignRight});
}

void KRCMTimeCell::layoutSubviews()
{
    SLLinkageTimeCell::layoutSubviews();
    field_->setFrame(detailTitleLabel().frame());
}

KRCMTimeView::KRCMTimeView(const QRectF& frame) : SLLinkageTimeView(frame)
{
    setSectionType(TimePoint);
    delete_ = devices::addDeleteTimeButton(*this, "删除此推送");
}

std::shared_ptr<ui::TableViewCell> KRCMTimeView::cellForRow(ui::TableView& table, const ui::IndexPath& path)
{
    return path.row == 0 ? nameCell_ : SLLinkageTimeView::cellForRow(table, path);
}

// The page

KRCMTimeVC::KRCMTimeVC(const devices::Device& device, int ruleId)
    : BookingEditor(device, ruleId), alias_(home::givenName(*device))
{
}

void KRCMTimeVC::viewDidLoad()
{
    auto& page = timeView();
    page.fakeNavigationBar().setIsLightContent(true);
    page.titleTextField().on(ui::Event::EditingEnded, this, &KRCMTimeVC::titleTextFieldEnd);
    page.pickerView().pickerSelect(whileAlive(
        [this](int hour, int minute) { std::tie(time_.hour, time_.minute) = std::pair(hour, minute); }));

    const auto now = platform::timeOfDay().time();
    time_ = CronTime::at(now.hour(), now.minute());
    showTime();
    setUp("定时推送", page.deleteTimeButton());
}

// A period can't be made here, but a stored one is shown, and saved as it was.
void KRCMTimeVC::showTime()
{
    timeView().setSectionType(time_.section());
    if (time_.section() == TimePoint)
        timeView().updateHour(time_.hour, time_.minute);
    else
        timeView().updateBeginHour(time_.hourStart, time_.minuteStart, time_.hourEnd, time_.minuteEnd);
    timeView().multiPickerView().setUserInteractionEnabled(false);
    updateData();
}

void KRCMTimeVC::updateData()
{
    const auto askRepeat = [this] {
        view()->endEditing();
        screens::chooseRepeat({.title = repeatTitle, .week = time_.week},
                              whileAlive([this](const Week& week) {
                                  time_.week = week;
                                  updateData();
                              }));
    };
    QList<KRCMTimeView::Row> rows(1);
    if (knowsRepeat_)
        rows.append({repeatTitle, repeatText(time_.week), whileAlive(askRepeat)});
    timeView().setRows(rows);
}

// An emptied field leaves the name as it was.
void KRCMTimeVC::titleTextFieldEnd()
{
    auto& field = timeView().titleTextField();
    screens::limitName(field);
    if (field.text().isEmpty())
        return field.setText(name_);
    name_ = field.text();
    timeView().fakeNavigationBar().titleLabel().setText(name_);
}

// Reading and saving

void KRCMTimeVC::takeRule(const StoredLinkage& stored)
{
    knowsRepeat_ = true;
    if (const auto description = Description::parse(stored.rule.desc); description && description->name)
        timeView().titleTextField().setText(name_ = *description->name);
    if (const auto time = stored.time()) {
        time_ = *time;
        time_.hour = std::clamp(time_.hour, 0, 23);
        time_.minute = std::clamp(time_.minute, 0, 59);
        if (!time_.isKnown())
            time_.cronType = CronTime::OncePoint;
        time_.week = time_.repeatedOn();
    }
    showTime();
}

std::optional<BookingDraft> KRCMTimeVC::chosenBooking()
{
    if (name_.isEmpty()) {
        ui::makeToast(*view(), "请设置名称");
        return {};
    }
    auto time = time_;
    time.year = time.month = time.day = 0;
    time.schedule(time_.section());
    return BookingDraft{.tag = tags::push, .name = name_, .time = time, .alert = alias_ + name_ + "定时推送"};
}

}  // namespace camera
