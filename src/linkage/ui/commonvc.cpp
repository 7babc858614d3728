#include "linkage/ui/commonvc.h"

#include "cloud/data/datasdk.h"
#include "cloud/user/account.h"
#include "linkage/commands.h"
#include "linkage/ui/fieldcell.h"
#include "linkage/ui/valuesheets.h"
#include "platform/gather.h"
#include "platform/log.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/prompts.h"

namespace linkage {

using namespace ui;
using cloud::Answer;
using model::KRField;
using platform::textOf;

CommonVC::CommonVC(const Device& device, Purpose purpose, const Actions& cmdActions, Complete complete)
    : choices_(asCached(device), purpose, cmdActions), complete_(std::move(complete))
{
    setTitle(device->alias());
}

void CommonVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpBar(title(), Back, Text);
    topBar().setRightTitle("确定").titleLabel().setFont(font(14));
    table_ = addTable(*view(), barHeight, 60, look::quietGround);
    serve(*table_, this);
    loadDataPoints();
}

void CommonVC::loadDataPoints()
{
    const auto& device = *choices_.device();
    const auto listed = [this](const Answer& answer) {
        if (const auto dpIds = answer.list("dp_list"))
            describe(*dpIds);
        else
            say(answer);
    };
    cloud::ZuvoDataSDK::sharedDataSDK().listEndpointDp(device.appId, device.epId(),
                                                       Waiting(*view()).until(guard(listed)));
}

void CommonVC::describe(const QJsonArray& dpIds)
{
    const auto described = platform::gather(int(dpIds.size()), whileAlive([this] {
                                                if (choices_.points().isEmpty() && !hasFailed_)
                                                    view()->addLabel({.frame = {0, 220, view()->width(), 30},
                                                                      .text = "该设备没有可设置的项目",
                                                                      .color = look::softText,
                                                                      .align = Qt::AlignCenter});
                                            }));
    for (int place = 0; place < dpIds.size(); ++place) {
        auto point = *choices_.device();
        point.dpid = int(platform::integerOf(dpIds[place]));
        SLLinkagePublic::dpInfo(point, guard([=, this](const auto& schema, const Answer& answer) {
                                    LOG("useInfo:" + textOf(answer.json));
                                    if (schema) {
                                        choices_.offer(*schema, place);
                                        table_->reloadData();
                                    } else if (!answer.object() && !std::exchange(hasFailed_, true)) {
                                        say(answer);
                                    }
                                    described();
                                }));
    }
}

std::shared_ptr<TableViewCell> CommonVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto& point = choices_.points()[path.row];
    auto row = table.reusableCell<CDTableViewCell>("CDTableViewCell");
    row->show(point);
    row->changeBtnImg(choices_.isExclusive(point.schema.dpId));
    row->valueBtn().setTag(path.row);
    row->valueBtn().onTap(this, &CommonVC::popToSetValue);
    return row;
}

void CommonVC::didSelectRow(TableView& table, const IndexPath& path)
{
    choices_.tap(choices_.points()[path.row].schema.dpId);
    table.reloadData();
}

// The popups

void CommonVC::popToSetValue(Button& button)
{
    const auto& point = choices_.points()[button.tag()];
    if (point.field().isFactor())
        comboxPopup(point);
    else if (point.field().kind() == KRField::Kind::KRStringField)
        textFieldPopup(point);
    else if (point.field().kind() == KRField::Kind::KRValueField)
        sliderPopup(point);
}

void CommonVC::showPopup(ZuvoDialogBaseView& popup, ZuvoDialogBaseView::CloseBlock take)
{
    popup.setCloseBlock(whileAlive([this, take](const QJsonObject& result) {
        LOG("closeBlock:" + textOf(result));
        take(result);
        table_->reloadData();
    }));
    popup.showInView(*Window::key());
}

void CommonVC::sliderPopup(const PointChoice& point)
{
    const auto& field = point.field();
    const auto popup = std::make_shared<ZuvoSliderView>(Sheet::screen(), choices_.isCondition());
    popup->titleLabel().setText(field.desc);
    if (choices_.isCondition()) {
        LOG("self.mcAction.method:" + point.action.method);
        popup->setMethod(point.action.method);
    } else if (choices_.isCurtainMotor()) {
        popup->setUnitStr("%");
    }
    if (field.max > field.min)
        popup->setRange(field.min, field.max);
    popup->setValue(field.value);
    showPopup(*popup, [this, dpId = point.schema.dpId](const QJsonObject& result) {
        choices_.setNumber(dpId, result["value"].toInt(), result["method"].toString());
    });
}

void CommonVC::textFieldPopup(const PointChoice& point)
{
    const auto popup = std::make_shared<ZuvoTextFieldView>();
    addSheetTitle(*popup)->setText(point.field().desc);
    popup->textField().setText(point.field().string);
    showPopup(*popup, [this, dpId = point.schema.dpId](const QJsonObject& result) {
        choices_.setString(dpId, result["string"].toString());
    });
}

void CommonVC::comboxPopup(const PointChoice& point)
{
    const auto& field = point.field();
    LOG("field:" + field.key());
    const auto popup = std::make_shared<ZuvoFactorView>(Sheet::screen(), field.levels());
    popup->titleLabel().setText(field.desc);
    popup->setSelectedData(field.level);
    showPopup(*popup, [this, dpId = point.schema.dpId](const QJsonObject& result) {
        if (!result.isEmpty())
            choices_.setLevel(dpId, result["factor"].toString());
    });
}

void CommonVC::saveCondition()
{
    if (!isOnTop())
        return;
    if (const auto name = choices_.withoutValue(); !name.isEmpty())
        return makeToast(*view(), QStringLiteral("请选择“%1”的值").arg(name));
    if (complete_)
        complete_(choices_.answer());
    popPage();
}

}  // namespace linkage
