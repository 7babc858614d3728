#include "devices/sensors/kickquiltvc.h"

#include "cloud/data/error.h"
#include "model/dates.h"
#include "model/userdefault.h"
#include "platform/log.h"
#include "platform/preferences.h"
#include "ui/kit/alert.h"
#include "ui/kit/touches.h"
#include "ui/kit/window.h"
#include "ui/widgets/alerts.h"

namespace devices {

using account::ShareTarget;
using platform::preferences;

KickRating ratingOfKicks(int count)
{
    const int steps = count <= 0 ? 0 : (count - 1) / 10 + 1;
    const int percent = steps == 0 ? 1 : steps < 20 ? 5 * steps : steps == 20 ? 98 : 99;
    return {percent, percent > 70 ? 3 : percent > 30 ? 2 : 1};
}

void KickQuiltVC::loadView()
{
    const auto start = std::make_shared<KickQuiltView>(wholeScreen());
    start->btn_back().onTap(this, &KickQuiltVC::popViewController);
    start->btn_start().onTap(this, &KickQuiltVC::startCount);
    setView(start);
}

void KickQuiltVC::viewDidLoad()
{
    if (!model::ZDUserDefault::sharedDefault().quiltTipStatus(device()->epId()))
        quickTip();
}

void KickQuiltVC::viewWillAppear(bool)
{
    ui::Window::key()->setStatusBar(ui::Window::StatusBar::Dark);
    sdk().setNotifyDelegate(this);
    checkKickRecord();
}

void KickQuiltVC::viewWillDisappear(bool)
{
    sdk().unsetNotifyDelegate(this);
    storeCount();
}

void KickQuiltVC::quickTip()
{
    const auto remember = [epId = device()->epId()](bool isEnough) {
        return [=] { model::ZDUserDefault::sharedDefault().quiltTipStatus.set(isEnough, epId); };
    };
    const auto tip = std::make_shared<ui::ZuvoAlertView>();
    tip->titleMessage().setText("亲，请先关闭设备相关的智慧联动哦！");
    tip->cancelButton().setTitle("知道了");
    tip->sureButton().setTitle("不再提示");
    tip->showInView(*ui::Window::key(), remember(false), remember(true));
}

// The run

void KickQuiltVC::startCount()
{
    preferences().set(startStoreKey(), platform::timeOfDay().toString(u"yyyy-MM-dd HH:mm:ss"));
    goToCountView();
    setShakeCount(0);
    storeCount();
}

void KickQuiltVC::goToCountView()
{
    if (countView_)
        return;
    countView_ = view()->add<KickCountView>(view()->bounds());
    countView_->btn_back().onTap(this, &KickQuiltVC::popViewController);
    countView_->btn_finish().onTap(this, &KickQuiltVC::finishCount);
}

void KickQuiltVC::checkKickRecord()
{
    if (preferences().text(startStoreKey()).isEmpty())
        return;
    goToCountView();
    setShakeCount(int(preferences().integer(countStoreKey())));
    countFromHistory(true);
}

// No report comes while the phone sleeps, or is without a network.
void KickQuiltVC::countFromHistory(bool tellsFailure)
{
    const auto start = preferences().text(startStoreKey()).replace(' ', 'T');
    if (start.isEmpty())
        return;
    const auto end = model::cloudTime(platform::timeOfDay());
    LOG("kick startTime:" + start);
    LOG("kick endTime:" + end);
    const auto count = [=, this](const cloud::Answer& answer) {
        // Replies are stored by the length of the time that was asked for, so a stored one may be about
        // another night.
        const auto records = answer.isStored ? std::nullopt : answer.list();
        rereading_.ended(records.has_value());
        if (!records && tellsFailure)
            cloud::ZuvoError::httpFailureWithInfo(answer.json);
        if (!records)  // the count stays, and may be too low
            return;
        int moves = 0;
        for (const QJsonValue record : *records)
            moves += platform::integerOf(record["move"]) == 1;
        setShakeCount(std::max(moves, shakeCount_));
    };
    sdk().listRecordDetailDatapointData(device()->appId, device()->epId(), 1, start, end,
                                        guard(rereading_.next(), count));
}

void KickQuiltVC::shakerDidReport(const QJsonObject& report)
{
    if (platform::boolOf(report["move"]))
        setShakeCount(shakeCount_ + 1);
}

void KickQuiltVC::setShakeCount(int count)
{
    shakeCount_ = count;
    if (countView_)
        countView_->label_count().setText(QString::number(std::min(count, 999)));
}

void KickQuiltVC::storeCount()
{
    preferences().set(countStoreKey(), shakeCount_);
    preferences().synchronize();
}

void KickQuiltVC::finishCount()
{
    rereading_.next();  // what is on its way doesn't count any more
    rereading_.ended(true);
    preferences().remove(startStoreKey());
    preferences().remove(countStoreKey());
    preferences().synchronize();

    resultView_ = view()->add<KickResultView>(view()->bounds());
    resultView_->btn_back().onTap(this, &KickQuiltVC::popViewController);
    resultView_->btn_share().onTap(this, &KickQuiltVC::showPopView);
    const auto [percent, stars] = ratingOfKicks(shakeCount_);
    resultView_->label_percent().setText(QString::number(percent) + '%');
    resultView_->setStarLevel(stars);
}

// Sharing

void KickQuiltVC::showPopView()
{
    if (!sharePopView_) {
        sharePopView_ = view()->add<account::SharePopView>(view()->bounds());
        sharePopView_->weixin().onTap(this, &KickQuiltVC::shareToWeixin);
        sharePopView_->friends().onTap(this, &KickQuiltVC::shareToFriends);
        sharePopView_->cancel().onTap(this, &KickQuiltVC::hidePop);
    }
    sharePopView_->setHidden(false);
    ui::popupOpened(*sharePopView_);
}

void KickQuiltVC::shareTo(ShareTarget target)
{
    hidePop();
    account::share(ui::Image::of(*resultView_), {}, target);
    if (account::shareClient().hasWeixin())
        shakeCount_ = 0;
}

void KickQuiltVC::shareEnded(ShareTarget target, bool sent)
{
    LOG("shared to:" + QString::number(int(target)));
    if (sent)
        ui::showAlert({.title = "发送成功",
                       .message = target == ShareTarget::WeixinMoments ? "内容成功发送到朋友圈！"
                                                                       : "内容成功发送到微信！",
                       .buttons = {"确定"}});
}

}  // namespace devices
