#include "devices/hubs/epeditvc.h"

#include "cloud/data/datasdk.h"
#include "home/datacache.h"
#include "home/notices.h"
#include "platform/notifications.h"
#include "screens/hubvisit.h"
#include "screens/namelimit.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"

namespace devices {

using namespace ui;

EPEditView::EPEditView(const QRectF& frame) : KRFakeNavigationView(frame)
{
    fakeNavigationBar().titleLabel().setText(QStringLiteral("设备编辑"));
    fakeNavigationBar().setIsLightContent(true);
    setBackgroundColor(look::formGround);
    serial_ =
        addLabel({.frame = {20, 70, 280, 30}, .size = 13, .color = look::softText, .align = Qt::AlignRight});
    addLine({20, 100, 280, 0.5}, look::pale);
    addLabel({.frame = {20, 112, 280, 24}, .text = "自定义设备名称", .size = 13});
    name_ = addField({.frame = {20, 140, 280, 40},
                      .placeholder = "输入设备名称",
                      .clears = true,
                      .fill = look::formGround,
                      .radius = 5,
                      .border = look::pale});
    name_->setLeftPadding(15);
    name_->setReturnKeyNeedsText(true);
    addLabel({.frame = {20, 196, 280, 24}, .text = "该设备从属主机", .size = 13});
    const auto hubBar = addPicture({.frame = {20, 224, 280, 40},
                                    .name = "S【设备管理】$归属Ostrel下拉筐.png",
                                    .mode = ContentMode::Stretch});
    hubBar->addPicture({.frame = {10, 7, 26, 26}, .name = "S【Ostrel管理】$Ostrel图标.png"});
    hubName_ = hubBar->addLabel({.frame = {44, 0, 220, 40}, .size = 10});
    addLabel({.frame = {20, 280, 280, 24},
              .text = "归类房间(该功能正在研发中，目前尚未支持)",
              .size = 13,
              .color = look::softText});
}

void EPEditVC::viewDidLoad()
{
    auto& bar = form().fakeNavigationBar();
    bar.titleLabel().setText(device_->alias());
    bar.leftButton().onTap(this, &EPEditVC::popViewController);
    auto& save = bar.setRightTitle(QStringLiteral("更新"));
    save.titleLabel().setFont(font(14));
    save.setTitleColor(QColor(29, 172, 230));
    save.onTap(this, &EPEditVC::commitModify);
    form().serialabel().setText(device_->epId());
    form().devNameField().setText(device_->alias());
    screens::keepNameLimit(form().devNameField());
    cloud::ZuvoDataSDK::sharedDataSDK().getDeviceStatus(
        device_->appId, guard([this](const cloud::Answer& answer) {
            if (answer.object())
                form().zuvoTitleLabel().setText(platform::textOf(answer.json["alias"]));
        }));
}

void EPEditVC::commitModify()
{
    if (!screens::limitName(form().devNameField()))
        return;
    view()->endEditing();
    const QString name = form().devNameField().text();
    if (name.isEmpty())
        return makeToast(*view(), QStringLiteral("设备名称不能为空"));
    if (saving_.isUnderWay())
        return;
    const screens::HubVisit how{.texts = {{event_endpoint_modify_refused, "修改失败!"},
                                          {event_hello_refused, "连接失败!"},
                                          {event_status_2, "主机拒绝访问!"},
                                          {0, "操作超时"}},
                                .failure = "主机连接失败!"};
    const auto rename = [=, this](home::HubDone done) { device_->updateAlias(name, std::move(done)); };
    const auto answered = [=, this, saving = saving_.begin()](const screens::HubOutcome& outcome) {
        outcome.ok ? renamed(KovraConfigSDK::nameAsKept(name), saving) : saving.end();
    };
    screens::visitHub(*this, device_->gwId, how, rename, answered);
}

void EPEditVC::renamed(const QString& name, const Waiting& saving)
{
    makeToast(QStringLiteral("修改成功!"));
    form().fakeNavigationBar().titleLabel().setText(name);
    device_->setAlias(name);
    const auto listed = [this](const auto&, const cloud::Answer&) {
        platform::notify(home::deviceRenamed, device_);
        popViewController();
    };
    home::KRDataCache::sharedInstance().gateWay_list(saving.until(guard(listed)));
}

}  // namespace devices
