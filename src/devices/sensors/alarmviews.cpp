#include "devices/sensors/alarmviews.h"

#include "cloud/data/datasdk.h"
#include "model/dates.h"
#include "ui/kit/colors.h"
#include "ui/kit/forms.h"

namespace devices {

using namespace ui;

namespace {

QString alarmStr(bool isSafe)
{
    return isSafe ? "安全" : "报警";
}

}  // namespace

AlarmSign::AlarmSign(const QRectF& frame) : AlarmSign(frame, Look()) {}

AlarmSign::AlarmSign(const QRectF& frame, const Look& look) : ImageView(frame), look_(look)
{
    caption_ = addLabel({.frame = look.caption, .size = 17, .align = Qt::AlignCenter});
    draw();
}

void AlarmSign::setIsSecurity(bool safe)
{
    isSecurity_ = safe;
    draw();
}

void AlarmSign::setOnline(bool online)
{
    online_ = online;
    draw();
}

void AlarmSign::setIsKnown(bool known)
{
    isKnown_ = known;
    draw();
}

void AlarmSign::draw()
{
    const bool isDoubtful = isSecurity_ && !(online_ && isKnown_);
    setImage(Image::named(isDoubtful ? look_.unknown : isSecurity_ ? look_.safe : look_.alarm));
    caption_->setText(!isDoubtful ? alarmStr(isSecurity_) : online_ ? "未知" : "离线");
}

HistoryCell::HistoryCell()
{
    setBackgroundColor(Qt::transparent);
    timeStamp_ = addLabel({.frame = {20, 0, 200, 40}, .size = 13, .color = look::stampText});
    alertInfo_ = addLabel({.frame = {230, 9, 50, 22}, .size = 13, .align = Qt::AlignCenter, .radius = 11});
}

void HistoryCell::show(const QString& time, bool isSafe)
{
    timeStamp_->setText(time);
    alertInfo_->setText(alarmStr(isSafe));
    alertInfo_->setTextColor(isSafe ? look::blue : rgb(0xe9afa1));
    alertInfo_->setBackgroundColor(isSafe ? QColor(Qt::transparent) : rgb(0x8A1C14));
}

HistoryPanel::HistoryPanel(const QRectF& frame, const Source& source) : source_(source)
{
    dress(*this, ViewForm{.frame = frame,
                          .fill = look::plain,
                          .radius = 5,
                          .border = Qt::gray,
                          .borderWidth = 0.3,
                          .clips = true});
    setGrowsWithParent(true);
    addLabel({.frame = {(width() - 50) / 2, 18, 50, 20},
              .text = "历史记录",
              .size = 12,
              .align = Qt::AlignCenter});
    // Else an empty list would say that there never was an alarm.
    addLabel({.frame = {20, 18, 90, 20}, .text = "最近12小时", .size = 12, .color = look::stampText});
    failure_ = addButton({.frame = {width() - 116, 16, 100, 24},
                          .title = "加载失败，重试",
                          .size = 12,
                          .fill = look::red,
                          .radius = 12,
                          .hidden = true});
    failure_->onTap(this, [this] { retry(); });
    addLine({16, 45, 275, 0.3}, rgb(0xb2b2b2));

    historyTable_ = add<TableView>(QRectF(0, 50, width(), height() - 50));
    historyTable_->setGrowsWithParent(true);
    historyTable_->setBackgroundColor(look::white);
    historyTable_->setRowHeight(40);
    historyTable_->setAllowsSelection(false);
    historyTable_->setShowsVerticalScrollIndicator(false);
    historyTable_->setDataSource(this);
}

void HistoryPanel::listHistory(const home::EPDevice& device, platform::Newest::Ticket ticket, Listed done)
{
    const auto take = [=, this](const cloud::Answer& answer) {
        const auto records = answer.list();
        const bool isCurrent = records && !answer.isStored;
        failure_->setHidden(isCurrent);
        if (records && *records != msghistory_) {
            msghistory_ = *records;
            historyTable_->reloadData();
        }
        done(isCurrent, answer);
    };
    const auto now = platform::timeOfDay();
    cloud::ZuvoDataSDK::sharedDataSDK().listRecordDetailDatapointData(
        device.appId, device.epId(), source_.dpId, model::cloudTime(now.addSecs(-12 * 3600)),
        model::cloudTime(now), guard(std::move(ticket), take));
}

std::shared_ptr<TableViewCell> HistoryPanel::cellForRow(TableView& table, const IndexPath& path)
{
    const QJsonValue record = msghistory_[path.row];
    const auto cell = table.reusableCell<HistoryCell>("record");
    cell->show(platform::textOf(record["timestamp"]),
               platform::integerOf(record[source_.key]) == source_.safe);
    return cell;
}

}  // namespace devices
