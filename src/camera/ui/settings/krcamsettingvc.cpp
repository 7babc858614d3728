#include "camera/ui/settings/krcamsettingvc.h"

#include "camera/ui/tfcard/sdcardfilelistvc.h"
#include "camera/ui/timedpush/krcmtimelistvc.h"
#include "cloud/data/datasdk.h"
#include "ui/kit/toast.h"

namespace camera {
namespace {

linkage::NoticeRule linkagePhoto()
{
    return {.dpId = picturesPoint,
            .cmd = {{"picture_control", ""}},
            .message = "%1有新的图片",
            .namesDevice = true};
}

linkage::NoticeRule linkageVideo()
{
    return {
        .dpId = videosPoint, .cmd = {{"video_control", ""}}, .message = "%1有新的视频", .namesDevice = true};
}

}  // namespace

KRCAMSettingVC::KRCAMSettingVC(devices::Device device, SharedSession session)
    : KRDevSettingVC(std::move(device), {linkagePhoto(), linkageVideo()}), session_(std::move(session))
{
}

// The page

void KRCAMSettingVC::viewDidLoad()
{
    KRDevSettingVC::viewDidLoad();
    session_->follow(this);
    cloud::ZuvoDataSDK::sharedDataSDK().setNotifyDelegate(this);
}

void KRCAMSettingVC::viewWillAppear(bool animated)
{
    KRDevSettingVC::viewWillAppear(animated);
    readingCard_.readSoon();
    getMotionAlarmStatus();
    session_->checkFirmware();
    localMediaSize();
}

// The main page has the firmware checked when the camera comes back, but an upgrade may outlast that page.
void KRCAMSettingVC::cameraDidGoOnline()
{
    if (isShown())
        getMotionAlarmStatus();
    else if (isUpgrading())
        session_->checkFirmware();
}

ui::Menu KRCAMSettingVC::rows()
{
    constexpr auto plain = ui::MenuRow::Kind::Plain;
    const auto known = [](const QString& text, const char* meanwhile) {
        return text.isEmpty() ? meanwhile : text;
    };
    return {{{.title = "TF卡记录", .action = [this] { popToSDCardFilelist(); }},
             noticeRow(),
             {.title = "定时推送", .action = [this] { timeInfo(); }}},
            {modifyRow(),
             {.title = "配置wifi信息", .action = [this] { wifiConfig(); }},
             {.title = "移动侦测开关",
              .detail = isMotionKnown_ || !isEnabled(motionAlarm) ? "" : "状态未知",
              .on = motionDetect_,
              .toggled = [this](bool) { motionSense(); },
              .enabled = isEnabled(motionAlarm)},
             {.title = "清除本地媒体文件",
              .detail = known(totalCacheSize_, "努力计算中"),
              .kind = plain,
              .action = [this] { clearMediaCache(); }},
             {.title = "TF卡当前容量", .detail = known(card_.tfCapacity, "正在读取中...")},
             upgradeRow(version_, hasNewer_),
             {.title = "TF卡格式化", .kind = plain, .action = [this] { formatTFCard(); }}}};
}

void KRCAMSettingVC::popToSDCardFilelist()
{
    if (isFormatting() || isUpgrading())
        return;
    if (card_.isUsable())
        pushPage(std::make_shared<SDCardFilelistVC>(session_));
    else
        sayCardIsNotReady();
}

void KRCAMSettingVC::sayCardIsNotReady()
{
    ui::makeToast(*view(), card_.whyNot());
    getTFCardInfo();  // it may have changed unheard
}

void KRCAMSettingVC::timeInfo()
{
    pushPage(std::make_shared<KRCMTimeListVC>(device()));
}

// What the cloud tells of card and upgrade

void KRCAMSettingVC::getTFCardInfo()
{
    CardStatus::read(*device(), guard(readingCard_.next(), [this](const cloud::Answer& answer) {
        const auto shown = card_.tfCapacity;
        card_.takeAnswer(answer, CardStatus::Wording::Short);
        readingCard_.ended(answer.isAccepted() && !answer.isStored);
        if (card_.tfCapacity != shown)
            reloadTableView();
    }));
}

void KRCAMSettingVC::didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                                        const QString& command, const QString&)
{
    const int dpId = devices::dataPointAtPath(*device(), pointPath).value_or(0);
    if (type == 1 || (dpId != cardPoint && dpId != upgradePoint))
        return;
    if (const auto value = platform::parseJson(command); value.isObject())
        updateDpCmd(value.toObject(), dpId);
    else
        updateDp(dpId);
}

// After a gap in which nothing was told.
void KRCAMSettingVC::didSubscribeNotify()
{
    readingCard_.readSoon();
    if (upgraded_ != Upgrade::None)
        updateDp(upgradePoint, false);
}

void KRCAMSettingVC::updateDp(int dpId, bool tellsFailure)
{
    const auto take = [this, dpId](const cloud::Answer& answer) {
        const auto value = answer.object();
        // Until this upgrade is known to run, an end that is read may be that of an earlier one.
        const bool isDoubtful =
            dpId == upgradePoint && upgraded_ == Upgrade::Asked && value && (*value)["upgrade"] != "running";
        if (value && !answer.isStored && !isDoubtful)
            updateDpCmd(*value, dpId);
    };
    device()->lastDataFromDP(dpId, guard(take), tellsFailure);
}

void KRCAMSettingVC::updateDpCmd(const QJsonObject& value, int dpId)
{
    if (dpId == cardPoint)
        takeCard(value);
    else
        takeUpgradeState(value["upgrade"].toString());
    reloadTableView();
}

void KRCAMSettingVC::takeCard(const QJsonObject& value)
{
    const bool wasFormatting = card_.tfCardStatus == CardStatus::Formatting;
    readingCard_.next();  // an answer that is on its way is an older one
    readingCard_.ended(true);
    card_.take(value);
    if (!value.contains("tf_status"))
        return;
    unlockWhenFinishFormat();
    if (isShown() && !isUpgrading())
        ui::hideToast();
    if (wasFormatting && card_.tfCardStatus == CardStatus::Ready)
        ui::makeToast(*view(), "格式化成功！");
}

}  // namespace camera
