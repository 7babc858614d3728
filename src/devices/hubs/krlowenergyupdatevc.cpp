#include "devices/hubs/krlowenergyupdatevc.h"

#include "cloud/data/datasdk.h"
#include "devices/hubs/firmware.h"
#include "home/datacache.h"
#include "platform/phone.h"
#include "ui/kit/forms.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/geometry.h"

namespace devices {
namespace {

using namespace ui;
using namespace std::chrono_literals;
using Step = KRLowEnergyUpdateView::Step;

constexpr auto startPicture = "G【固件升级】$固件升级示意图1.png";
constexpr const char* tips[] = {"升级完成", "根据上图开始同步...", "固件下载中...",
                                "安装固件，请勿断电..."};  // by step

}  // namespace

KRLowEnergyUpdateView::KRLowEnergyUpdateView(const QRectF& frame) : KRFakeNavigationView(frame)
{
    fakeNavigationBar().titleLabel().setText(QStringLiteral("固件升级"));
    setBackgroundColor(look::formGround);
    headerImageView_ = addPicture({.frame = {0, barHeight, 320, 220}, .name = startPicture});
    tailImageView_ =
        addPicture({.frame = {30, barHeight + 220, 260, 60}, .name = "G【固件升级】$固件升级进程1.png"});
    liveImageView_ =
        addPicture({.frame = {148, 384, 24, 24}, .name = "Y【用户管理】$旋转.png", .hidden = true});
    rotate360DegreeWithTime(*liveImageView_, 2);
    tip_ = addLabel({.frame = {0, 400, 320, 50},
                     .text = tips[Waiting],
                     .size = 12,
                     .color = look::step,
                     .align = Qt::AlignCenter,
                     .hidden = true});
    upgrade_ = addButton({.frame = {60, 400, 200, 50},
                          .title = "开始",
                          .size = 17,
                          .background = "G【固件升级】$按钮开始.png",
                          .pressedBackground = "G【固件升级】$按钮开始_h.png"});
    line_ = addView({.frame = {0, height() - 44.5, 320, 0.5}, .fill = look::rule, .hidden = true});
    finish_ = addButton(
        {.frame = {0, height() - 44, 320, 44}, .title = "完成", .color = look::step, .hidden = true});
}

void KRLowEnergyUpdateView::updateStep(Step step)
{
    tailImageView_->setImage(Image::named(QStringLiteral("G【固件升级】$固件升级进程%1.png").arg(step)));
    if (step == Waiting)
        return;
    const bool isDone = step == Done;
    headerImageView_->setImage(
        Image::named(isDone ? "G【固件升级】$图示完成.png" : "G【固件升级】$固件升级示意图2.png"));
    upgrade_->setHidden(true);
    tip_->setHidden(false);
    liveImageView_->setHidden(isDone);
    line_->setHidden(!isDone);
    finish_->setHidden(!isDone);
}

void KRLowEnergyUpdateView::offerStart()
{
    updateStep(Waiting);
    headerImageView_->setImage(Image::named(startPicture));
    upgrade_->setHidden(false);
    for (const auto& part :
         std::initializer_list<std::shared_ptr<View>>{tip_, liveImageView_, line_, finish_})
        part->setHidden(true);
}

void KRLowEnergyUpdateVC::viewDidLoad()
{
    steps().fakeNavigationBar().leftButton().onTap(this, &KRLowEnergyUpdateVC::leftButtonClick);
    steps().upgradeButton().onTap(this, &KRLowEnergyUpdateVC::connectToGwWithUpgrade);
    steps().finishButton().onTap(this, &KRLowEnergyUpdateVC::finishButtonClick);
}

void KRLowEnergyUpdateVC::finishButtonClick()
{
    JJNavigationController::sharedInstance().popToMain();
}

void KRLowEnergyUpdateVC::connectToGwWithUpgrade()
{
    upgradeFirmware(*this, device_, [this](const screens::HubOutcome& outcome) {
        if (outcome.ok)
            versionData();
    });
}

void KRLowEnergyUpdateVC::versionData()
{
    platform::cancel(nextPoll_);
    if (!navigationController())  // it was left, and lives only until a silent hub is given up
        return;
    nextPoll_ = platform::after(this, 15s, [this] { versionData(); });
    if (platform::phone().isInBackground())
        return;
    auto& cache = home::KRDataCache::sharedInstance();
    cache.gateWay_list(guard(polling_.current(), [this, &cache](const auto&, const cloud::Answer&) {
        if (const auto hub = cache.zuvoWithDevice(*device_))
            announcesUpgrade(*hub) ? askHub() : askCloud(hub->appId);
    }));
}

void KRLowEnergyUpdateVC::askHub()
{
    readVersions(device_->gwId, guard(polling_.current(), [this](const home::HubAnswer& answer) {
                     if (!answer.gateway)
                         return;
                     for (const auto& version : answer.gateway->gwVersions) {
                         if (model::isSameId(version->verEpId, device_->epId()))
                             follow(version);
                     }
                 }));
}

// If the hub calls the upgrade done, but still offers it, it has lost the upgrade: the user starts it again.
void KRLowEnergyUpdateVC::follow(const std::shared_ptr<Version>& version)
{
    const int step = version->upgradeStatus;
    if (step == Step::Done && version->verCode != 0) {
        device_->version = version;
        steps().offerStart();
    } else if (step >= Step::Done && step <= Step::Installing) {
        steps().tipLabel().setText(tips[step]);
        steps().updateStep(Step(step));
    }
}

// A hub that announces nothing has finished its last upgrade, or is out of reach. So the upgrade is done only
// when the cloud knows the new version.
void KRLowEnergyUpdateVC::askCloud(const QString& accessId)
{
    const auto take = guard(polling_.current(), [this](const cloud::Answer& answer) {
        const QString version = platform::textOf(answer.json["ver_sw"]);
        if (!answer.object() || version != device_->version->verString)
            return;
        stopPolling();
        steps().updateStep(Step::Done);
        steps().tipLabel().setText(QStringLiteral("固件版本:") + version);
    });
    cloud::ZuvoDataSDK::sharedDataSDK().getEndpointInfo(accessId, device_->epId(), take);
}

void KRLowEnergyUpdateVC::stopPolling()
{
    platform::cancel(std::exchange(nextPoll_, 0));
    polling_.drop();
}

}  // namespace devices
