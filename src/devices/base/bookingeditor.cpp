#include "devices/base/bookingeditor.h"

#include "cloud/data/error.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"
#include "ui/widgets/autodialog.h"
#include "ui/widgets/loadingview.h"

namespace devices {

using namespace linkage;
using cloud::Answer;
using cloud::ZuvoError;

std::shared_ptr<ui::Button> addDeleteTimeButton(ui::View& page, const QString& title)
{
    auto button = page.addButton({.frame = {0, page.height() - 40, page.width(), 40},
                                  .title = title,
                                  .color = ui::look::red,
                                  .fill = ui::look::white,
                                  .hidden = true});
    button->setStaysAtBottom(true);
    return button;
}

void showFixedPeriod(screens::SLLinkageTimeView& page, const CronTime& period)
{
    page.updateBeginHour(period.hourStart, period.minuteStart, period.hourEnd, period.minuteEnd);
    page.multiPickerView().setUserInteractionEnabled(false);
    page.multiPickerView().setAlpha(0.6);
}

ui::KRFakeNavigationBar& BookingEditor::bar()
{
    return static_cast<screens::SLLinkageTimeView&>(*view()).fakeNavigationBar();
}

void BookingEditor::setUp(const QString& title, ui::Button& deleteButton)
{
    bar().titleLabel().setText(title);
    bar().leftButton().onTap(this, &BookingEditor::leftButtonClick);
    auto& done = bar().setRightTitle(QStringLiteral("完成"));
    done.setTitleColor(ui::look::timeSign);
    done.onTap(this, &BookingEditor::rightButtonClick);
    done.setNeedsCalmTap();  // it lies where "+" was
    deleteButton.setHidden(!isEdit());
    deleteButton.onTap(this, &BookingEditor::deleteTimeButtonClick);
    deleteButton.setNeedsCalmTap();  // the list's last row lay there, and its own popups do
    if (isEdit())
        ruleDetailInfo();
}

void BookingEditor::viewWillAppear(bool)
{
    if (auto* window = ui::Window::key())
        window->setStatusBar(bar().statusBar());
}

void BookingEditor::ruleDetailInfo()
{
    if (request_.isUnderWay())
        return;
    const auto answered = [this](const std::optional<StoredLinkage>& stored, const Answer& answer) {
        if (!stored)
            return ZuvoError::httpFailureWithInfo(answer.json);
        stored_ = stored;
        takeRule(*stored);
    };
    readLinkage(ruleId_, request_.begin(*view()).until(guard(answered)));
}

void BookingEditor::rightButtonClick()
{
    view()->endEditing();
    if (isEdit() && !stored_) {
        ui::makeToast(*view(), QStringLiteral("预约尚未加载，请稍后再试"));
        return ruleDetailInfo();
    }
    if (request_.isUnderWay())
        return;
    auto booking = chosenBooking();
    if (!booking)
        return;
    if (booking->time.hasPassed())
        return ui::makeToast(QStringLiteral("预约时间已过，请重新选择"));
    booking->ruleId = ruleId_;
    booking->editor = this;
    hasWritten_ = true;
    // If the user has left the page before the save fails, the list may show what the failed save has undone
    // since: finish() has it read again.
    const auto answered = [this](const Saved& saved) {
        if (saved.ok || !navigationController())
            finish(saved.ok ? saved.ruleId : 0);
    };
    saveBooking(*device_, *booking, request_.begin(*view()).until(guard(answered)));
}

void BookingEditor::deleteTimeButtonClick()
{
    if (request_.isUnderWay())
        return;
    hasWritten_ = true;
    const auto answered = [this](bool ok, const Answer& answer) {
        if (ok)
            finish(int(platform::integerOf(answer.json["rule_id"])));
        else
            ZuvoError::httpFailureWithInfo(answer.json);
    };
    deleteRuleWithId(ruleId_, request_.begin(*view()).until(guard(answered)));
}

void BookingEditor::leftButtonClick()
{
    view()->endEditing();
    const auto dialog = ui::Window::key()->add<ui::ZuvoAutoDialog>();
    dialog->whichBgAction(ui::ZuvoAutoDialog::Message);
    dialog->setBackWarningTitle(QStringLiteral("是否放弃该预约的设置？"));
    dialog->setLeftButtonTitle(QStringLiteral("取消"), Qt::black);
    dialog->setRightButtonTitle(QStringLiteral("确定"), ui::look::answer);
    dialog->setReturnRightBtnAction(whileAlive([this] { continueAddKR(); }));
    dialog->loadUiConfig();
    question_ = dialog;
}

void BookingEditor::continueAddKR()
{
    hasWritten_ ? finish(0) : popPage();
}

void BookingEditor::finish(int ruleId)
{
    if (const auto question = question_.lock())
        question->removeFromSuperview();
    popPage();
    removeFromParent();  // also from below a camera's page: when it is seen again, 完成 would book it twice
    if (retBlock_)
        retBlock_(ruleId);
}

}  // namespace devices
