#pragma once

#include "cloud/data/error.h"
#include "devices/base/krdevicevc.h"
#include "devices/base/krdevsettingvc.h"
#include "ui/kit/button.h"
#include "ui/kit/tableview.h"
#include "ui/widgets/rereading.h"

// What the pages of alarms share.
namespace devices {

// Whether all is well, as a picture and a word. A sensor looks safe only while it is on line and its state is
// known. An alarm stays until it is heard to have ended.
class AlarmSign : public ui::ImageView {
public:
    struct Look {
        const char* safe = "门磁安全.png";
        const char* alarm = "门磁警报.png";
        const char* unknown = "门磁离线.png";
        QRectF caption{0, 123, 120, 26};
    };

    AlarmSign(const QRectF& frame, const Look& look);
    explicit AlarmSign(const QRectF& frame);

    bool isSecurity() const { return isSecurity_; }
    void setIsSecurity(bool safe);
    void setOnline(bool online);
    void setIsKnown(bool known);
    ui::Label& caption() { return *caption_; }

private:
    void draw();

    Look look_;
    std::shared_ptr<ui::Label> caption_;
    bool isSecurity_ = true, online_ = true, isKnown_ = false;
};

// When something was reported, and whether it was an alarm.
class HistoryCell : public ui::TableViewCell {
public:
    HistoryCell();
    void show(const QString& time, bool isSafe);

private:
    std::shared_ptr<ui::Label> timeStamp_, alertInfo_;
};
using ZerovoHistoryCell = HistoryCell;
using GasAlarmCell = HistoryCell;

// What an alarm has reported during the last 12 hours, the newest first.
class HistoryPanel : public ui::View, public ui::TableDataSource {
public:
    struct Source {
        int dpId;
        const char* key;
        int safe;  // the value that is no alarm
    };

    HistoryPanel(const QRectF& frame, const Source& source);

    platform::Task retry;  // what a tap on the failure does

    // Reads the history and shows it, unless the ticket is no longer valid. After a failure the rows stay.
    using Listed = std::function<void(bool isCurrent, const cloud::Answer& answer)>;
    void listHistory(const home::EPDevice& device, platform::Newest::Ticket ticket, Listed done);
    const QJsonArray& msghistory() const { return msghistory_; }

    int numberOfRowsInSection(ui::TableView&, int) override { return int(msghistory_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    Source source_;
    QJsonArray msghistory_;
    std::shared_ptr<ui::TableView> historyTable_;
    std::shared_ptr<ui::Button> failure_;
};

// One switch for all that an alarm pushes, and its name.
class AlarmSettingVC : public KRDevSettingVC {
public:
    using KRDevSettingVC::KRDevSettingVC;

private:
    ui::Menu rows() override { return {{noticeRow(), modifyRow()}}; }
};
using GasAlarmSettingVC = AlarmSettingVC;
using KPLIRAlertSettingVC = AlarmSettingVC;

// A page with an AlarmSign for one of its data points, and perhaps with the history of that data point.
template <class Page>
class AlarmPage : public Page {
public:
    using Page::Page;

    void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                            const QString& command, const QString& message) override
    {
        Page::didReceiveNotifyMessageAtPointPath(pointPath, type, command, message);
        if (history_ && dataPointAtPath(*this->device(), pointPath) == dpId_)
            rereading_.readSoon(platform::Ms(500));
    }
    void didSubscribeNotify() override  // reports may have been missed
    {
        Page::didSubscribeNotify();
        rereading_.readSoon();
    }
    void viewWillAppear(bool animated) override
    {
        Page::viewWillAppear(animated);
        notices_.reset();  // the settings may have switched them
        showWhatIsKnown();
    }

protected:
    void setSign(AlarmSign& sign, int dpId) { std::tie(sign_, dpId_) = std::pair(&sign, dpId); }
    void setHistory(HistoryPanel& panel)
    {
        history_ = &panel;
        history_->retry = [this] { readHistory(true); };
        readHistory(true);
    }

    void deviceStatusFetched(bool online) override { sign_->setOnline(online); }
    void showWhatIsKnown() override
    {
        const bool isKnown = this->isCurrent(dpId_);
        sign_->setIsKnown(isKnown);
        if (history_ && isKnown && sign_->isSecurity())
            tellSilence();
    }
    bool saysOffLine() const override { return sign_->isSecurity(); }  // else the sign shows the alarm

private:
    // That nobody would be warned. An alarm is shown without that: it would take a login.
    void tellSilence()
    {
        if (!notices_) {
            notices_.emplace(this->device(), QList<linkage::NoticeRule>());
            notices_->readAgain([this](bool) { showWhatIsKnown(); });
        } else if (notices_->state() == linkage::NoticeSwitch::Off && !this->isMarked()) {
            this->bar()->setNote("内容推送已关闭");
        }
    }
    void readHistory(bool tellsFailure)
    {
        if (!history_)
            return;
        tellsFailure_ |= tellsFailure;  // a quiet reading may take the place of one that tells
        const auto listed = [this](bool isCurrent, const cloud::Answer& answer) {
            if (std::exchange(tellsFailure_, false) && !answer.list())
                cloud::ZuvoError::httpFailureWithInfo(answer.json);
            rereading_.ended(isCurrent);
        };
        history_->listHistory(*this->device(), rereading_.next(), this->guard(listed));
    }

    AlarmSign* sign_ = nullptr;
    HistoryPanel* history_ = nullptr;
    bool tellsFailure_ = false;  // of the history, with its next answer
    int dpId_ = 0;
    std::optional<linkage::NoticeSwitch> notices_;
    ui::Rereading rereading_{*this, [this] { readHistory(false); }};
};

}  // namespace devices
