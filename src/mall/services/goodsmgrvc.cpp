#include "mall/services/goodsmgrvc.h"

#include "home/datacache.h"
#include "linkage/newhubs.h"
#include "mall/dialogs.h"
#include "mall/goodspublic.h"
#include "mall/services/devicelistvc.h"
#include "mall/services/goodsmgrcells.h"
#include "screens/shop.h"
#include "ui/kit/toast.h"
#include "ui/widgets/cells.h"
#include "ui/widgets/readingnotice.h"

namespace mall {

using namespace ui;
using platform::textOf;

namespace {

std::shared_ptr<home::EPDevice> owned(const QString& epId)
{
    return epId.isEmpty() ? nullptr : home::KRDataCache::sharedInstance().getDeviceWithEpId(epId);
}

std::shared_ptr<home::EPDevice> deviceOf(const QJsonValue& type, const QJsonValue& stored = {})
{
    const auto device = std::make_shared<home::EPDevice>();
    device->epType = textOf(type);
    device->setEpId(textOf(stored["ep_id"]));
    device->setAlias(textOf(stored["alias"]));
    device->exists = owned(device->epId()) != nullptr;
    return device;
}

QJsonValue lastOf(const QJsonArray& list)
{
    return list.isEmpty() ? QJsonValue() : list.last();
}

}  // namespace

void MyGoodsMgrVC::viewDidLoad()
{
    setUp(QStringLiteral("管理"));
    const auto content = addFilling<MyGoodsMgrView>(*view(), barHeight, 0);
    content->doneButton->onTap(this, &MyGoodsMgrVC::commit);
    table_ = content->tableView;
    table_->setDataSource(this);
    table_->setDelegate(this);
    queryTemplate();
}

// Reading

void MyGoodsMgrVC::queryTemplate()
{
    conditionArray_.clear();
    actionArray_.clear();
    const auto answered = [this](const cloud::Answer& answer) {
        if (answer.object())
            return takeTemplate(answer.json["result"]["template"]);
        showUnread();
        sayRefusal(answer.json);
    };
    userSDK().goods_info(bill_.goodsId, "template", Waiting(*view()).until(guard(answered)));
}

void MyGoodsMgrVC::takeTemplate(const QJsonValue& json)
{
    template_.assignWithDictionary(json);
    alertMsg_ = textOf(platform::objectOf(lastOf(template_.actions)["alertJson"]).value("message"));
    if (template_.templateId.isEmpty()) {
        makeToast(QStringLiteral("模板生成信息为空"));
        return popPage();
    }
    isActive() ? queryRule() : queryRunning();
}

// Another one of its kind may run, perhaps for the very device that is proposed for this one. Unless they are
// free, it can be prolonged by this one, which beside it would be paid for nothing.
void MyGoodsMgrVC::queryRunning()
{
    const auto isOfItsKind = [this](const QJsonValue& entry) {
        const auto other = Bill::billWithDictionary(entry);
        return other.goodsId == bill_.goodsId && (other.isFree == 0 || other.spu.isMatchSPU(bill_.spu));
    };
    const auto answered = [=, this](const cloud::Answer& answer) {
        anotherRuns_ = std::ranges::any_of(answer.json["result"]["bills_list"].toArray(), isOfItsKind);
        takeOwnDevices();
        showRead();
    };
    userSDK().bills_list({1, 50}, userToken(), R"({"status":"2"})", Waiting(*view()).until(guard(answered)));
}

void MyGoodsMgrVC::takeOwnDevices()
{
    conditionArray_ = template_.conditionDevices();
    actionArray_ = template_.actionDevices();
    // An action without a type only pushes the message, and needs no device.
    actionArray_.removeIf([](const auto& device) { return !device->exists && device->epType.toInt() <= 0; });
}

// What is saved replaces the whole rule, so an earlier reply is not good enough to start from.
void MyGoodsMgrVC::queryRule()
{
    const auto answered = [this](const cloud::Answer& answer) {
        if (answer.isRefusedForGood()) {
            takePlaceholders();
        } else if (answer.object() && !answer.isStored) {
            takeRule(platform::objectOf(answer.json["result"]["line_config"]));
        } else {
            checkLogin(answer.json);
            showUnread();
            makeToast(QStringLiteral("服务设置读取失败，请稍后再试"));
        }
    };
    userSDK().query_rule(userToken(), bill_.billingId, Waiting(*view()).until(guard(answered)));
}

void MyGoodsMgrVC::takeRule(const QJsonValue& lineConfig)
{
    for (const QJsonValue entry : lineConfig["condition"].toArray())
        conditionArray_ += deviceOf(entry["ep_type"], entry);
    for (const QJsonValue entry : lineConfig["actions"].toArray()) {
        if (platform::integerOf(entry["ep_type"]) < 1)
            break;
        actionArray_ += deviceOf(entry["ep_type"], entry);
    }
    alert_ = lineConfig["alerts"][0].toObject();
    alertsOn_ = platform::boolOf(alert_.value("enable"));
    if (const auto message = textOf(alert_.value("message")); !message.isEmpty())
        alertMsg_ = message;
    showRead();
}

// The cloud has no rule any more: the user chooses the devices anew.
void MyGoodsMgrVC::takePlaceholders()
{
    conditionArray_ = {deviceOf(lastOf(template_.condition)["epType"])};
    if (const auto type = lastOf(template_.actions)["epType"]; platform::integerOf(type) > 0)
        actionArray_ = {deviceOf(type)};
    showRead();
}

void MyGoodsMgrVC::showRead()
{
    if (lacksDevice() && !hasReadDevices_)
        return readDevices();
    isRead_ = true;
    ReadingNotice::update(*table_, true, {});
    table_->reloadData();
    if (!isActive() && lacksDevice() && isOnTop())
        popToTmall();
}

// The data cache may be old: only a fresh list tells that the user lacks a device.
void MyGoodsMgrVC::readDevices()
{
    const auto answered = [this](const auto& devices, const cloud::Answer& answer) {
        hasReadDevices_ = devices && !answer.isStored;
        if (!hasReadDevices_) {
            makeToast(QStringLiteral("设备列表读取失败，请稍后再试"));
            return showUnread();
        }
        if (!isActive())
            takeOwnDevices();
        else
            for (const auto& device : deviceList())
                device->exists = owned(device->epId()) != nullptr;
        showRead();
    };
    home::KRDataCache::sharedInstance().endpoint_all(Waiting(*view()).until(guard(answered)));
}

void MyGoodsMgrVC::showUnread()
{
    ReadingNotice::update(*table_, false, [this] { queryTemplate(); });
}

// The rows

int MyGoodsMgrVC::numberOfRowsInSection(TableView&, int section)
{
    return section == Devices ? int(deviceList().size()) : section == Switch ? 1 : 2;
}

std::shared_ptr<TableViewCell> MyGoodsMgrVC::cellForRow(TableView& table, const IndexPath& path)
{
    if (path.section == Devices) {
        const auto cell = table.reusableCell<MyGoodsMgrCell>("MyGoodsMgrCell");
        cell->show(*deviceList()[path.row], isActive() ? "该设备已删除" : "暂无设备", roleOf(path.row));
        return cell;
    }
    if (path.section == Switch) {
        const auto cell = table.reusableCell<TitleSwitchCell>("TitleSwitchCell");
        cell->setSelectionStyle(TableViewCell::Selection::None);
        cell->lbl_title().setText(QStringLiteral("消息提醒"));
        cell->setSwOn(alertsOn_);
        cell->setBlock(whileAlive([this](bool on) {
            view()->endEditing();
            alertsOn_ = on;
            table_->reloadData();
        }));
        return cell;
    }
    const auto cell = table.reusableCell<LabelOrTFCell>("LabelOrTFCell");
    if (path.row == 0)
        cell->setTitle(QStringLiteral("服务消息内容"));
    else
        cell->setTfplaceholder(alertMsg_, customMsg_,
                               whileAlive([this](const QString& text) { setCustomMsg(text); }));
    return cell;
}

// Two rows of one kind need it: else it looks as if the service watched both devices, while one only acts.
QString MyGoodsMgrVC::roleOf(int row) const
{
    const bool isCondition = row < conditionArray_.size();
    const auto isOfThatKind = [type = deviceList()[row]->epType](const auto& other) {
        return other->epType == type;
    };
    if (std::ranges::none_of(isCondition ? actionArray_ : conditionArray_, isOfThatKind))
        return {};
    return isCondition ? "（启动条件）" : "（执行任务）";
}

void MyGoodsMgrVC::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    if (path.section != Devices)
        return;
    const auto place = deviceList()[path.row];
    const auto chosen = whileAlive([=, this](const home::EPDevice& device) { changeDevice(*place, device); });
    pushPage(std::make_shared<MGDeviceListVC>(*place, chosen));
}

void MyGoodsMgrVC::changeDevice(home::EPDevice& place, const home::EPDevice& chosen)
{
    place.setEpId(chosen.epId());
    place.setAlias(chosen.alias());
    place.epType = chosen.epType;
    place.appId = chosen.appId;
    place.exists = true;
    table_->reloadData();
}

// Saving

bool MyGoodsMgrVC::lacksDevice() const
{
    return std::ranges::any_of(deviceList(), [](const auto& device) { return !device->exists; });
}

void MyGoodsMgrVC::commit()
{
    view()->endEditing();
    if (!isRead_)
        return makeToast(QStringLiteral("服务设置读取失败，请稍后再试"));
    if (isActive())
        return updateRule();
    if (lacksDevice())
        return popToTmall();
    MyGoodsActiveView::Texts question;
    if (anotherRuns_ && !deviceList().isEmpty())
        question.content = QString("相同的服务正在使用\n%1是否仍要为“%2”同时激活?")
                               .arg(bill_.isFree == 0 ? "" : "在“全部服务”里点它的“续费”可延长\n",
                                    deviceList().first()->alias());
    MyGoodsActiveView::ask(question, whileAlive([this](bool confirmed) {
                               if (confirmed)
                                   buildRule();
                           }));
}

void MyGoodsMgrVC::popToTmall()
{
    MyGoodsActiveView::ask({.content = "您目前缺少对应此服务的设备\n请前往商城购买", .sureTitle = "购买"},
                           whileAlive([this](bool buys) {
                               popPage(!buys);
                               if (buys)
                                   screens::gotoTmall();
                           }));
}

void MyGoodsMgrVC::buildRule()
{
    if (deviceList().isEmpty())
        return makeToast(QStringLiteral("亲，抱歉！设备不完整，不能创建服务"));
    save(alertsOn_);
}

void MyGoodsMgrVC::updateRule()
{
    for (const auto& device : deviceList()) {
        const auto present = owned(device->epId());
        if (!present || present->appId.isEmpty())
            return makeToast(QStringLiteral("您的账号下缺少相应设备！"));
        if (device->appId.isEmpty())  // the user has chosen no other
            device->appId = present->appId;
    }
    save(true);
}

void MyGoodsMgrVC::save(bool sendsMessage)
{
    const auto message = customMsg_.isEmpty() ? alertMsg_ : customMsg_;
    if (message.isEmpty())
        return makeToast(QStringLiteral("消息不能为空"));
    const auto alert = platform::joined(
        alert_,
        {{"sound", ""}, {"enable", alertsOn_ ? "true" : "false"}, {"message", sendsMessage ? message : ""}});
    for (const auto& device : deviceList())  // one may have moved since it was read or chosen
        linkage::replaceHub(device->appId, device->epId(), linkage::movedDevices());
    const QJsonValue config = template_.line_config_from(actionArray_, conditionArray_, {alert});
    if (config["line_config"]["condition"][0].isUndefined() &&
        config["line_config"]["actions"][0].isUndefined())
        return makeToast(QStringLiteral("模板生成信息为空"));
    if (sending_.isUnderWay())
        return;
    const cloud::Done done =
        sending_.begin(*view()).until(guard([this](const cloud::Answer& answer) { saved(answer); }));
    if (isActive())
        userSDK().update_rule(userToken(), template_.templateId, textOf(config), bill_.billingId, done);
    else
        userSDK().build_rule(userToken(), template_.templateId, textOf(config), bill_.billingId, done);
}

void MyGoodsMgrVC::saved(const cloud::Answer& answer)
{
    if (dismissBLock())
        dismissBLock()(answer.isConfirmed(), {});
    if (!answer.isConfirmed())
        return sayRefusal(answer.json);
    bill_.status = Bill::Activated;
    popPage();
}

}  // namespace mall
