#include "adding/steps/gweditvc.h"

#include "adding/steps/wifientry.h"
#include "model/userdefault.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"

namespace adding {

using namespace ui;

void GWEditVC::viewDidLoad()
{
    ConfigStep::viewDidLoad();
    GWEditView& page = stepView();
    page.addHeading("匹配成功");
    page.addTip({0, 131, 320, 20}, "您已经成功匹配" + devName())->setTextColor(look::step);
    page.addPicture({.frame = {140, 175, 40, 40}, .name = picture_});
    page.addTip({50, 221, 220, 20}, devName())->setTextColor(Qt::black);
    nameTF_ = addField(265, "设备名称");
    page.addLabel({.frame = {20, 310, 280, 50},
                   .text = QStringLiteral("%1访问密码，用于连接APP和%1，对设备进行管理。"
                                          "您可在\"我的设备\"功能中进行密码修改。")
                               .arg(devName()),
                   .size = 10,
                   .color = look::tipText,
                   .lines = 0});
    pwdTF_ = addField(365, "设备密码");
    hideBehindEye(*pwdTF_);
    const auto buttons = page.addBottomButtons({{.title = "返回"}, {.title = "完成", .color = look::step}});
    const auto &backButton = buttons[0], &finishButton = buttons[1];
    backButton->onTap(this, &GWEditVC::leftButtonClick);
    finishButton->onTap(this, &GWEditVC::finishButtonClick);
}

std::shared_ptr<ZuvoTextField> GWEditVC::addField(double top, const QString& hint)
{
    const auto field = view()->add<ZuvoTextField>(QRectF(20, top, 280, 40));
    field->rightLabel().setText(hint);
    field->setFont(font(12));
    field->setDelegate(this);
    return field;
}

void GWEditVC::viewWillAppear(bool animated)
{
    ConfigStep::viewWillAppear(animated);
    nameTF_->setText(gateway()->gwAlias());
    pwdTF_->setText(model::ZDUserDefault::sharedDefault().gwPwdForGwId(gateway()->gwId));
}

void GWEditVC::finishButtonClick()
{
    if (nameTF_->text().isEmpty())
        return makeToast("请输入设备名字");
    if (binding_.isUnderWay())
        return;
    if (home::ownHub(gateway()->gwId))  // an earlier try has bound it after all
        return successToPage();
    const auto done = [this, bound = gateway()](bool ok, const cloud::Answer& answer) {
        answered(ok, answer, *bound);
    };
    const Waiting waiting(*view(), {.seconds = 60, .timeOut = hubTimedOut});
    binding_.send(bindingOf(*gateway()), waiting.until(guard(done)));
}

// The user may have gone back meanwhile. Then the flow searches for the device, and may have led here again.
void GWEditVC::answered(bool ok, const cloud::Answer& answer, const Gateway& bound)
{
    if (!ok)
        showBindingError(answer);
    if (isOnTop() && home::isSameId(bound.gwId, gateway()->gwId))
        ok ? successToPage() : fail();
}

}  // namespace adding
